/*
 * Shows a line's AI receptionist settings in two columns: when it answers and its setup on the
 * left, who answers now and crisis calls on the right. Each setting is read by its own hook and
 * `known` turns the result into a summary, so one failed read spoils only the rows that use it.
 * Most rows open the one shared `AiPanel` through `focus`, while practice knowledge navigates to
 * Settings. The switch, rule, hours and clock are bundled into `times`, from which both columns
 * work out their sentences.
 */
import './aiTab.css'
import { useState, type ReactNode } from 'react'

import { reloadQueries } from '#renderer/data/reading/queryClient.ts'
import type { Load } from '#renderer/data/reading/useLoad.ts'
import type { PartProps } from '#renderer/frame/shell/feature.ts'
import { navigateTo } from '#renderer/frame/shell/navigation.ts'
import { useScreening } from '#renderer/lines/useScreening.ts'
import { lineAnswersSummary, useLineAnswers } from '#renderer/receptionist/answers/useLineAnswers.ts'
import { useStoredCrisis } from '#renderer/receptionist/crisis/useCrisis.ts'
import { useCrisisSummary } from '#renderer/receptionist/crisis/useCrisisSummary.ts'
import { KNOWS_TITLE, practiceKnowledgeSummary } from '#renderer/receptionist/knowledge/knowledgeSummary.ts'
import { usePracticeKnowledge } from '#renderer/receptionist/knowledge/usePracticeKnowledge.ts'
import { AiPanel, type AiFocus } from '#renderer/receptionist/panel/AiPanel.tsx'
import { advancedSummary, canDoSummary, soundsSummary } from '#renderer/receptionist/panel/summaries.ts'
import { useLineCalendar } from '#renderer/receptionist/panel/useLineCalendar.ts'
import { useStoredAssistant } from '#renderer/receptionist/panel/useStoredAssistant.ts'
import { useTransferOptions } from '#renderer/receptionist/panel/useTransferOptions.ts'
import { canTextFrom } from '#shared/lines/lines.ts'
import { hoursSummary } from '#shared/lines/practiceHours.ts'
import { AiGlyph } from '#ui/ai/AiGlyph.tsx'
import { LinkButton } from '#ui/LinkButton.tsx'
import { SettingsRow } from '#ui/page/SettingsRow.tsx'
import { SettingsSection } from '#ui/page/SettingsSection.tsx'
import { useNow } from '#ui/useNow.ts'

import { aiHears, rightNow } from './aiTimes.ts'
import { WhenItAnswers } from './WhenItAnswers.tsx'

/** What a read gave, in words: an unknown setting must not look like a setting. */
function known<Data>(from: Load<Data>, summaryOf: (data: Data) => string | null): ReactNode {
  // A failed or stale read shows the retry even if older data is still there. The dash stands for
  // two cases: nothing loaded yet, or a summary that came back empty.
  if (!from.failed && !from.stale) return (from.data !== undefined && summaryOf(from.data)) || '—'
  return (
    <>
      Couldn’t load. <LinkButton onClick={() => void from.reload()}>Try again</LinkButton>
    </>
  )
}

/** When the AI receptionist answers a line, how it is set up, and who answers right now. */
export function AiTab(props: PartProps['AiTab']) {
  const { line, hours, hoursNotSet, hoursUnread, admin, onRuleSaved, onHours } = props
  // Taken once per render, so that all sentences on the tab are worked out for the same moment.
  const now = useNow().getTime()
  const { id } = line
  const assistant = useStoredAssistant(id)
  const answers = useLineAnswers(id)
  const knowledge = usePracticeKnowledge()
  const crisis = useStoredCrisis(id)
  const crisisWords = useCrisisSummary()
  const calendar = useLineCalendar(id)
  const options = useTransferOptions(id, admin)
  const { data: screening } = useScreening(id)

  // Three states: null while the switch is unread or stale, otherwise true or false. Only a stored
  // `false` counts as off: a null record or one without `enabled` gives `undefined !== false`,
  // which is true.
  const enabled = assistant.data === undefined || assistant.stale ? null : assistant.data?.enabled !== false
  // An unknown switch is passed on as on, because `AiTimes` has no third state. Sentences built
  // from `times` can therefore be wrong until the switch is read, which is why `isUnknown` is
  // checked before `rightNow` is shown.
  const times = { line, hours, hoursNotSet, enabled: enabled !== false, now }
  // Unread hours matter only if the rule follows them. A line whose rule has no `hours:
  // 'practice'` can still say who answers.
  const isUnknown = enabled === null || (hoursUnread && line.forwarding_rule?.hours === 'practice')
  // Claims that the crisis setting does nothing only once both the switch and the screening are
  // known. A null screening counts as known, undefined does not.
  const isIdle = enabled !== null && screening !== undefined && !aiHears(times, screening)

  // Doubles as the panel's open state: null means closed.
  const [focus, setFocus] = useState<AiFocus | null>(null)
  // The panel may have changed what the rows summarise, so everything cached under the
  // `receptionist` key is read again on closing.
  function closePanel() {
    setFocus(null)
    void reloadQueries(['receptionist'])
  }

  // Someone who isn't an admin gets the same button, worded "View", and it opens the same place.
  // The title is part of the button's label because several rows would otherwise have buttons with
  // identical names.
  const row = (title: string, summary: ReactNode, onOpen: () => void, action = 'Change') => (
    <SettingsRow
      label={title}
      description={summary}
      control={
        <LinkButton label={`${admin ? action : 'View'}: ${title}`} onClick={onOpen}>
          {admin ? action : 'View'}
        </LinkButton>
      }
    />
  )

  return (
    <div className="kivo-ai-tab">
      <div className="kivo-ai-tab__column">
        <WhenItAnswers times={times} assistant={assistant} admin={admin} line={line} onSaved={onRuleSaved} />
        <SettingsSection title="Setup">
          {row(
            'How it sounds',
            known(assistant, (config) => soundsSummary(config ?? {})),
            () => setFocus('sounds'),
          )}
          {row(
            KNOWS_TITLE,
            known(knowledge, ({ data }) => practiceKnowledgeSummary(data)),
            () => navigateTo('/settings?tab=knowledge'),
            'Edit',
          )}
          {row('Answers just for this line', known(answers, lineAnswersSummary), () => setFocus('knows'))}
          {row(
            'What it can do',
            known(assistant, (config) => canDoSummary(config ?? {}, calendar.data, options.data, canTextFrom(line))),
            () => setFocus('cando'),
          )}
          {row(
            'Advanced',
            known(assistant, (config) => advancedSummary(config ?? {})),
            () => setFocus('advanced'),
          )}
        </SettingsSection>
      </div>
      <div className="kivo-ai-tab__column">
        <SettingsSection title="Right now">
          <div className="kivo-text-quiet kivo-ai-tab__card">
            <p className="kivo-ai-tab__now">
              {isUnknown ? 'Kivo can’t tell who answers until everything has loaded.' : rightNow(times)}
            </p>
            <p>Practice hours: {hoursUnread ? 'couldn’t load' : (hoursSummary(hours, { ampm: true }) ?? 'not set')}</p>
            {admin && <LinkButton onClick={onHours}>{hoursNotSet ? 'Set practice hours' : 'Change hours'}</LinkButton>}
          </div>
        </SettingsSection>
        <SettingsSection title="Crisis calls">
          <div className="kivo-text-quiet kivo-ai-tab__card">
            <p>{known(crisis, ({ config }) => crisisWords(config))}</p>
            {isIdle && <p>This does nothing while the AI neither answers nor screens this line’s calls.</p>}
            <LinkButton label={`${admin ? 'Change' : 'See'}: Crisis calls`} onClick={() => setFocus('crisis')}>
              {admin ? 'Change' : 'See'}
            </LinkButton>
          </div>
        </SettingsSection>
        <SettingsSection title="Always">
          <div className="kivo-text-quiet kivo-ai-tab__card kivo-ai-tab__card--always">
            <AiGlyph size={16} />
            <p>It always tells callers it’s an AI, and never gives medical advice.</p>
          </div>
        </SettingsSection>
      </div>
      <AiPanel open={focus !== null} line={line} admin={admin} focus={focus} onClose={closePanel} />
    </div>
  )
}
