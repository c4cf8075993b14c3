/*
 * Runs the panel while it is open: reads one line's data, shows one page at a time in a drawer and
 * sees saving through before it closes. The record, crisis data, calendar and transfer options are
 * held here and handed down, so they outlast a change of page. Edits to the record go through
 * change, and the footer reports the outcome from the record's status, the crisis state and the
 * answers flag. Closing normally flushes the record and finishes the crisis changes before onClose
 * runs.
 */
import './aiPanel.css'
import { Button } from 'antd'
import { useRef, useState } from 'react'

import { Loaded } from '#renderer/data/reading/Loaded.tsx'
import { navigateTo } from '#renderer/frame/shell/navigation.ts'
import { nameOfLine } from '#renderer/lines/lineWords.ts'
import { LineAnswers } from '#renderer/receptionist/answers/LineAnswers.tsx'
import { CrisisPage } from '#renderer/receptionist/crisis/CrisisPage.tsx'
import { useCrisis } from '#renderer/receptionist/crisis/useCrisis.ts'
import { useCrisisTest } from '#renderer/receptionist/crisis/useCrisisTest.ts'
import { activeClosure, aiWhenOf } from '#shared/lines/lineRouting.ts'
import { canTextFrom, type ServerLine } from '#shared/lines/lines.ts'
import { AiMark } from '#ui/ai/AiMark.tsx'
import { ErrorLine } from '#ui/ErrorLine.tsx'
import { Fields } from '#ui/Field.tsx'
import { CheckIcon, ChevronLeftIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { DrawerPanel } from '#ui/page/DrawerPanel.tsx'
import { useFocusBack } from '#ui/useFocusBack.ts'
import { useMounted } from '#ui/useMounted.ts'
import { useNow } from '#ui/useNow.ts'

import { CanDoPage } from './CanDo.tsx'
import { MainPage } from './MainPage.tsx'
import { SUB_PAGES, type PanelPage, type PanelSection } from './pages.ts'
import { answersWhen } from './summaries.ts'
import { TransferPage } from './TransferPage.tsx'
import { useAiRecord } from './useAiRecord.ts'
import { useLineCalendar } from './useLineCalendar.ts'
import { useTransferOptions } from './useTransferOptions.ts'

export interface OpenAiPanelProps {
  line: ServerLine
  admin: boolean
  startPage: PanelPage
  expanded: readonly PanelSection[]
  onToggle: (section: PanelSection) => void
  onClose: () => void
}

export function OpenAiPanel({ line, admin, startPage, expanded, onToggle, onClose }: OpenAiPanelProps) {
  useFocusBack()
  const mounted = useMounted()
  const now = useNow().getTime()
  // startPage sets only the first page. A new focus takes effect because the parent then gives
  // this component another key, which mounts it afresh.
  const [page, setPage] = useState(startPage)
  const [closing, setClosing] = useState(false)
  const { load, record, change, flush, status, error } = useAiRecord(line.id)
  const crisis = useCrisis(line.id)
  const test = useCrisisTest(line.id)
  const calendar = useLineCalendar(line.id)
  const options = useTransferOptions(line.id, admin)
  // Line answers are saved outside useAiRecord, so status says nothing about them. This flag lets
  // the footer show Saved for them until the next change of page.
  const [answersSaved, setAnswersSaved] = useState(false)

  const head = useRef<HTMLDivElement>(null)
  function goTo(next: PanelPage) {
    setAnswersSaved(false)
    // page still holds the page being left, as setPage takes effect with the next render.
    if (page === 'crisis') crisis.leave()
    setPage(next)
    // What led to the next page is gone, and the focus would go with it.
    head.current?.focus()
  }

  const shownError = error ?? crisis.error

  /** Waits for what is still being saved. Closing again doesn't: a failure is then told by a toast. */
  async function close() {
    const isWaiting = status === 'waiting' || status === 'saving' || crisis.saving
    // Closes at once on a second press during the wait, or when an error is already shown and
    // nothing is in progress. An old error with status 'saving' still waits, since that save may
    // succeed.
    if (closing || (shownError && !isWaiting)) return onClose()
    setClosing(true)
    // Both run side by side and both must report success: a result of [true, false] leaves the
    // panel open.
    const stored = await Promise.all([flush(), crisis.finish()])
    // A second press may have closed the panel during the wait; without this check onClose would
    // be called again.
    if (!mounted()) return
    setClosing(false)
    if (stored.every(Boolean)) onClose()
  }

  // Calls onClose directly, not close, so the move to the settings doesn't wait for a save.
  function openKnowledge() {
    onClose()
    navigateTo('/settings?tab=knowledge')
  }

  const closure = activeClosure(line.closure, now)
  const lineName = nameOfLine(line, 'this line')
  // A missing flag counts as on. So does a record that hasn't loaded, but the heading below has no
  // sub line until it has.
  const isOn = record?.enabled !== false
  // The closure's mode is passed on only while the AI is on; with enabled false, answersWhen gets
  // null even during a closure.
  const { title, sub } =
    page === 'main'
      ? {
          title: <AiMark>AI receptionist</AiMark>,
          sub:
            record &&
            answersWhen(lineName, aiWhenOf(line.forwarding_rule, isOn), isOn && closure ? closure.mode : null),
        }
      : SUB_PAGES[page]

  // Crisis and answers saves count only while the record is idle, so a record still being saved
  // isn't covered up by their note. A crisis save in progress hides the note in either case.
  const isSaved = (status === 'saved' || (status === 'idle' && (crisis.saved || answersSaved))) && !crisis.saving
  const note = shownError ? (
    <ErrorLine>{shownError}</ErrorLine>
  ) : (
    isSaved && (
      <span className="kivo-text-quiet kivo-ai-panel__saved" role="status">
        <CheckIcon size={14} />
        Saved
      </span>
    )
  )

  return (
    <DrawerPanel
      open
      title={
        <div ref={head} tabIndex={-1} className="kivo-ai-panel__head">
          {page !== 'main' && (
            <LinkButton icon={<ChevronLeftIcon size={14} />} onClick={() => goTo('main')}>
              AI receptionist
            </LinkButton>
          )}
          <div>{title}</div>
          <p>{sub}</p>
        </div>
      }
      onClose={() => void close()}
      footerNote={note}
      footerActions={
        <Button type="primary" loading={closing && !shownError} onClick={() => void close()}>
          Done
        </Button>
      }
    >
      <Fields>
        {page === 'crisis' ? (
          <CrisisPage
            crisis={crisis}
            admin={admin}
            test={test}
            options={options.data ?? null}
            lineNumber={line.telnyx_number}
          />
        ) : page === 'knows' ? (
          <LineAnswers lineId={line.id} admin={admin} onKnows={openKnowledge} onSaved={() => setAnswersSaved(true)} />
        ) : (
          <Loaded from={{ ...load, data: record }} what="the AI receptionist’s settings">
            {(loaded) => {
              const shared = { record: loaded, admin, change }
              const canDo = {
                ...shared,
                canText: canTextFrom(line),
                calendar,
                options,
                // Serves both the link for choosing people and the switch when it is turned on
                // with no targets.
                onTransfer: () => goTo('transfer'),
              }
              // The pages from here on need the record. Crisis and knows are chosen outside
              // Loaded, so they open even if the record fails to load.
              if (page === 'cando') return <CanDoPage {...canDo} />
              // Options that are still loading become null here, so the page treats them like
              // options that aren't known and offers no adding.
              if (page === 'transfer') return <TransferPage {...shared} line={line} options={options.data ?? null} />
              return (
                <MainPage
                  {...canDo}
                  lineId={line.id}
                  crisis={crisis}
                  expanded={expanded}
                  onToggle={onToggle}
                  onPage={goTo}
                  onKnowledge={openKnowledge}
                />
              )
            }}
          </Loaded>
        )}
      </Fields>
    </DrawerPanel>
  )
}
