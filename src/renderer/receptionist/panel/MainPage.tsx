/*
 * Builds the panel's start page from foldable groups that are edited in place and rows that lead
 * elsewhere. Headings carry a summary drawn from the record or a load, so the settings can be read
 * while a group is folded. The page holds no state of its own: the open groups, the record and the
 * crisis data come from the parent, and edits to the record go back through change. Line answers
 * and practice knowledge are read here only to word their rows.
 */
import type { ReactNode } from 'react'

import { lineAnswersSummary, useLineAnswers } from '#renderer/receptionist/answers/useLineAnswers.ts'
import { CrisisChoice } from '#renderer/receptionist/crisis/CrisisChoice.tsx'
import type { Crisis } from '#renderer/receptionist/crisis/useCrisis.ts'
import { useCrisisSummary } from '#renderer/receptionist/crisis/useCrisisSummary.ts'
import { KNOWS_TITLE, practiceKnowledgeSummary } from '#renderer/receptionist/knowledge/knowledgeSummary.ts'
import { usePracticeKnowledge } from '#renderer/receptionist/knowledge/usePracticeKnowledge.ts'
import { Hint } from '#ui/Hint.tsx'
import {
  BookOpenIcon,
  ChevronRightIcon,
  InfoIcon,
  MessageReplyIcon,
  PhoneAiIcon,
  SirenIcon,
  SlidersIcon,
  SpeakerIcon,
} from '#ui/icons/icons.ts'
import { PanelGroup } from '#ui/panel/PanelGroup.tsx'

import { Advanced } from './Advanced.tsx'
import { CanDoRows, type CanDoProps } from './CanDo.tsx'
import { LINE_ANSWERS_TITLE, type PanelPage, type PanelSection } from './pages.ts'
import { Sounds } from './Sounds.tsx'
import { advancedSummary, canDoSummary, soundsSummary } from './summaries.ts'

interface MainPageProps extends CanDoProps {
  lineId: string
  /**
   * The parent creates this one object for both this page and the crisis page.
   */
  crisis: Crisis
  /**
   * Kept above the keyed panel, so the same groups are open when the panel is closed and opened
   * again without a focus.
   */
  expanded: readonly PanelSection[]
  onToggle: (section: PanelSection) => void
  onPage: (page: PanelPage) => void
  /**
   * Leaves the panel for the settings, unlike onPage, which stays inside it.
   */
  onKnowledge: () => void
}

/**
 * What isn't named here is gathered in canDo and passed on whole to CanDoRows, so a new member of
 * CanDoProps reaches the rows without a change here.
 */
export function MainPage({ lineId, crisis, expanded, onToggle, onPage, onKnowledge, ...canDo }: MainPageProps) {
  const { record, admin, change, calendar, options } = canDo
  // For these two loads a failure is tested before the data is worded, so the row says so instead
  // of going blank.
  const answers = useLineAnswers(lineId)
  const knowledge = usePracticeKnowledge()
  // The hook returns a function, which words crisis.stored below unless the crisis load has
  // failed.
  const crisisWords = useCrisisSummary()
  // Gives a group its open flag and its toggle, ready to spread. With expanded at ['cando',
  // 'crisis'], section('sounds') is closed, and its toggle asks the parent to add 'sounds'.
  const section = (name: PanelSection) => ({ open: expanded.includes(name), onToggle: () => onToggle(name) })
  return (
    <>
      <p className="kivo-text-quiet kivo-ai-panel__promise">
        <InfoIcon size={16} />
        It always tells callers it’s an AI, and never gives medical advice.
      </p>
      <div className="kivo-ai-panel__sections">
        <PanelGroup
          {...section('sounds')}
          icon={<SpeakerIcon size={18} />}
          title="How it sounds"
          summary={soundsSummary(record)}
        >
          <Sounds record={record} admin={admin} change={change} />
        </PanelGroup>
        <LinkRow
          icon={<BookOpenIcon size={18} />}
          title={KNOWS_TITLE}
          sub={knowledge.failed ? 'Couldn’t load' : knowledge.data && practiceKnowledgeSummary(knowledge.data.data)}
          action={admin ? 'Edit' : 'View'}
          onClick={onKnowledge}
        />
        <LinkRow
          icon={<MessageReplyIcon size={18} />}
          title={LINE_ANSWERS_TITLE}
          sub={answers.failed ? 'Couldn’t load' : lineAnswersSummary(answers.data)}
          onClick={() => onPage('knows')}
        />
        <PanelGroup
          {...section('cando')}
          icon={<PhoneAiIcon size={18} />}
          title="What it can do"
          summary={canDoSummary(record, calendar.data, options.data, canDo.canText)}
        >
          <CanDoRows {...canDo} onCanDo={() => onPage('cando')} />
        </PanelGroup>
        <PanelGroup
          {...section('crisis')}
          icon={<SirenIcon size={18} />}
          title="Crisis calls"
          summary={crisis.load.failed ? 'Couldn’t load' : crisisWords(crisis.stored)}
        >
          <CrisisChoice crisis={crisis} admin={admin} onOpen={() => onPage('crisis')} />
        </PanelGroup>
        <PanelGroup
          {...section('advanced')}
          icon={<SlidersIcon size={18} />}
          title="Advanced"
          summary={advancedSummary(record)}
        >
          <Advanced record={record} admin={admin} change={change} />
        </PanelGroup>
      </div>
      {!admin && <Hint>Only owners and admins can change this.</Hint>}
    </>
  )
}

interface LinkRowProps {
  icon: ReactNode
  title: string
  /**
   * Null, undefined or an empty text leaves the small line out, as when the knowledge has no data
   * yet.
   */
  sub: string | null | undefined
  /**
   * Only a word to show: the whole row is one button, so it has no click of its own.
   */
  action?: string
  onClick: () => void
}

const LinkRow = ({ icon, title, sub, action, onClick }: LinkRowProps) => (
  <button type="button" className="kivo-ai-panel__link" onClick={onClick}>
    {icon}
    <span className="kivo-ai-panel__words">
      {title}
      {sub && <small>{sub}</small>}
    </span>
    {action && <span className="kivo-link">{action}</span>}
    <ChevronRightIcon size={15} />
  </button>
)
