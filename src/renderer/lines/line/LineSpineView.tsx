/*
 * Runs the page of one line: header, notices and tab bar stay while the chosen tab changes below
 * them. A single sheet state decides which dialog is open, so opening one replaces another; moving
 * opens the sheet for an old number separately. The facts are read once here and handed down, so
 * the parts agree with each other. After a change the shown line is updated where the new fields
 * are known, and the shell is told through onLinesChanged.
 */
import { useEffect, useEffectEvent, useState } from 'react'

import { myCallsStore } from '#renderer/account/myCallsStore.ts'
import { useAction } from '#renderer/data/saving/useAction.ts'
import type { PageProps } from '#renderer/frame/shell/feature.ts'
import { Part } from '#renderer/frame/shell/Part.tsx'
import { AddLineSheet } from '#renderer/lines/add/AddLineSheet.tsx'
import { LineDetails } from '#renderer/lines/details/LineDetails.tsx'
import { NameModal } from '#renderer/lines/details/NameModal.tsx'
import { RemoveLineDialog } from '#renderer/lines/details/RemoveLineDialog.tsx'
import { E911Banner } from '#renderer/lines/emergency/E911Banner.tsx'
import { E911DetailRows } from '#renderer/lines/emergency/E911DetailRows.tsx'
import { e911State } from '#renderer/lines/emergency/e911State.ts'
import { LineE911Modal } from '#renderer/lines/emergency/LineE911Modal.tsx'
import { useSaveE911Address } from '#renderer/lines/emergency/useSaveE911Address.ts'
import type { FlowSheet } from '#renderer/lines/routing/flowRows.ts'
import { CloseLineSheet } from '#renderer/lines/sheets/CloseLineSheet.tsx'
import { HoursSheet } from '#renderer/lines/sheets/HoursSheet.tsx'
import { StepSheet } from '#renderer/lines/sheets/StepSheet.tsx'
import { VoicemailSheet } from '#renderer/lines/sheets/VoicemailSheet.tsx'
import { WhoAnswersSheet } from '#renderer/lines/sheets/WhoAnswersSheet.tsx'
import { LineTexts } from '#renderer/lines/texts/LineTexts.tsx'
import { reloadAiOff } from '#renderer/lines/useAiOff.ts'
import { useReopen } from '#renderer/lines/useReopen.ts'
import { reloadServerLines, showLineChange } from '#renderer/lines/useServerLines.ts'
import { PortOutNotice } from '#renderer/porting/out/PortOutNotice.tsx'
import { reloadTransfers } from '#renderer/porting/useTransfers.ts'
import { samePhone } from '#shared/clients/phone.ts'
import type { ServerLine } from '#shared/lines/lines.ts'
import { toLinePortOut, toLinePortOutStopped } from '#shared/lines/portOut.ts'
import { Banner } from '#ui/Banner.tsx'
import { TabBar } from '#ui/TabBar.tsx'

import { CallFlow } from './CallFlow.tsx'
import { LineBanners } from './LineBanners.tsx'
import { LineHeader } from './LineHeader.tsx'
import { MyDevices } from './MyDevices.tsx'
import { useLineFacts } from './useLineFacts.ts'

const TABS = [
  { value: 'calls', label: 'Calls' },
  { value: 'texts', label: 'Texts' },
  { value: 'ai', label: 'AI receptionist' },
  { value: 'details', label: 'Details' },
] as const

export interface LineSpineViewProps extends Pick<
  PageProps<'LinePage'>,
  | 'session'
  | 'knownLines'
  | 'admin'
  | 'tab'
  | 'onTab'
  | 'onBack'
  | 'onLinesChanged'
  | 'onNavigate'
  | 'openScreening'
  | 'onOpenScreeningConsumed'
> {
  line: ServerLine
  /**
   * The full list, needed to tell which former numbers are in use again, for the count given to
   * AddLineSheet, and for the remove dialog.
   */
  allLines: readonly ServerLine[]
}

export function LineSpineView({ line, allLines, admin, onTab, onBack, onLinesChanged, ...props }: LineSpineViewProps) {
  // A tab that isn't in TABS falls back to the calls. 'move' isn't listed because LinePage shows a
  // page of its own in place of this view.
  const tab = TABS.find(({ value }) => value === props.tab)?.value ?? 'calls'
  const facts = useLineFacts(line)
  const [sheet, setSheet] = useState<FlowSheet | 'close' | 'e911' | 'name' | 'remove' | null>(null)
  /** The old number that is brought in. */
  const [moving, setMoving] = useState<string | null>(null)
  const onClose = () => setSheet(null)
  // Steps of the call flow open through here, because two of them can't simply be stored. 'ai' is
  // a tab and has no sheet below. The screening sheet is drawn only with its data, so without it a
  // click loads the data again; storing 'screening' at that point would show nothing.
  function openSheet(next: FlowSheet) {
    if (next === 'ai') return onTab('ai')
    if (next === 'screening' && !facts.screening) return void facts.reloadScreening()
    setSheet(next)
  }

  // A link to call screening waits until it is known whether the line has any.
  const isAskedFor = props.openScreening && (facts.screening !== undefined || facts.screeningUnread)
  // Holds the value of the last render, so the block below acts only when isAskedFor changes.
  // Setting state during a render makes React render again before it draws the children, and the
  // comparison keeps that from looping.
  const [wasAskedFor, setAskedFor] = useState(false)
  if (isAskedFor !== wasAskedFor) {
    setAskedFor(isAskedFor)
    // A failed load ends the waiting too. If there is no screening data then, no sheet opens, but
    // the effect below still consumes the request.
    if (isAskedFor && facts.screening) setSheet('screening')
  }
  // The effect event calls the newest callback without making it a dependency; otherwise a parent
  // that passes a new function on each render would run the effect again. Once the parent clears
  // openScreening, isAskedFor turns false and a later link is noticed again.
  const consume = useEffectEvent(props.onOpenScreeningConsumed)
  useEffect(() => {
    if (isAskedFor) consume()
  }, [isAskedFor])

  // Numbers of known lines that are gone, unless a present line has the number again. samePhone
  // compares them as phone numbers, so a number that came back isn't offered as a former one.
  const formerNumbers = props.knownLines.flatMap(({ gone, telnyx_number: number }) =>
    gone && !allLines.some((one) => samePhone(one.telnyx_number, number)) ? [number] : [],
  )
  const tellShell = () => void onLinesChanged()

  // Takes just the fields that changed. They are shown on this line first, and the shell is told
  // afterwards without waiting for it.
  function onChanged(fields: Partial<ServerLine>) {
    showLineChange(line.id, fields)
    tellShell()
  }

  const reopen = useReopen()
  const pause = useAction(myCallsStore.pause, { failure: 'Couldn’t pause your calls. Try again.' })
  const resume = useAction(myCallsStore.resume, { failure: 'Couldn’t resume your calls. Try again.' })
  const remove = useAction(() => window.kivo.lines.deactivate(line.id), {
    failure: 'Couldn’t remove the line. Try again.',
    // Covers both places that hold lines, the list used here and the shell's, with one promise
    // that rejects if either reload does.
    check: () => Promise.all([reloadServerLines(), onLinesChanged()]),
    inline: true,
    // Goes back without waiting for the reloads. Once the list no longer has this line, LinePage
    // would show “Line not found” to somebody still on the page.
    onDone() {
      void reloadServerLines()
      tellShell()
      onBack()
    },
  })
  // A failed reopening counts only while the line still has a closure; after that its message
  // would be out of date. It goes before an error from removing the line, as there is one banner
  // for both.
  const error = (line.closure && reopen.error) || remove.error

  const e911Address = useSaveE911Address(line, onChanged)
  const state = e911State(line, facts.now)
  // Falsy when e911State has nothing to report, and then neither the banner nor the detail rows
  // appear. Both get this same object, so a retry started in one shows as busy in the other.
  const e911 = state && {
    state,
    admin,
    busy: e911Address.busy,
    onRetry: e911Address.retry,
    // The modal is drawn on any tab. Switching to the details as well leaves the 911 rows in view
    // when it closes.
    onChoose: () => {
      onTab('details')
      setSheet('e911')
    },
  }

  return (
    <>
      <LineHeader
        line={line}
        facts={facts}
        admin={admin}
        reopen={reopen}
        onOpen={setSheet}
        onMove={() => onTab('move')}
      />
      {error && <Banner tone="urgent">{error}</Banner>}
      {e911 && <E911Banner {...e911} error={e911Address.error} />}
      <LineBanners line={line} facts={facts} admin={admin} onResume={resume.run} onSetHours={() => setSheet('hours')} />
      <PortOutNotice
        number={line.telnyx_number}
        portOut={toLinePortOut(line.port_out)}
        stopped={toLinePortOutStopped(line.port_out_stopped)}
        admin={admin}
        onAnswer={(id) => props.onNavigate(`/lines/port-out/${encodeURIComponent(id)}`)}
        onDetails={() => onTab('move')}
      />
      <TabBar aria-label="Line" items={TABS} value={tab} onChange={onTab} />
      {tab === 'calls' && (
        <>
          <CallFlow line={line} facts={facts} admin={admin} formerNumbers={formerNumbers} onOpen={openSheet} />
          <MyDevices lineId={line.id} facts={facts} onPause={pause.run} onResume={resume.run} />
        </>
      )}
      {tab === 'texts' && <LineTexts line={line} admin={admin} hoursNotSet={!facts.hours && !facts.hoursUnread} />}
      {tab === 'ai' && (
        <Part
          name="AiTab"
          props={{
            line,
            hours: facts.hours,
            hoursNotSet: facts.hoursNotSet,
            hoursUnread: facts.hoursUnread,
            admin,
            // Whether the AI is off is held apart from the line, so it has to be read again after
            // a new rule; facts.aiOff could otherwise still describe the old one.
            onRuleSaved(forwarding_rule) {
              onChanged({ forwarding_rule })
              void reloadAiOff()
            },
            onHours: () => setSheet('hours'),
          }}
        />
      )}
      {tab === 'details' && (
        <LineDetails
          line={line}
          admin={admin}
          e911={e911 && <E911DetailRows {...e911} line={line} />}
          onChanged={onChanged}
          onMoveToKivo={setMoving}
        />
      )}
      {moving && (
        <AddLineSheet
          prefillKeep={moving}
          session={props.session}
          activeLines={allLines.length}
          onClose={() => setMoving(null)}
          onAdded={() => {
            // The sheet was opened to bring in an old number, so the transfers are read again
            // along with the shell's lines.
            void reloadTransfers()
            tellShell()
          }}
        />
      )}

      {sheet === 'who' && <WhoAnswersSheet line={line} admin={admin} onChanged={tellShell} onClose={onClose} />}
      {sheet === 'voicemail' && <VoicemailSheet line={line} onClose={onClose} />}
      {(sheet === 'open' || sheet === 'closed') && (
        <StepSheet
          which={sheet}
          line={line}
          aiOff={facts.aiOff}
          onClose={onClose}
          onSaved={() => {
            // Unlike the AI tab, StepSheet hands no new rule to this callback, so there are no
            // fields for onChanged and only the shell is told.
            void reloadAiOff()
            tellShell()
          }}
        />
      )}
      {sheet === 'hours' && <HoursSheet admin={admin} onClose={onClose} />}
      {sheet === 'screening' && facts.screening && (
        <Part name="CallScreeningSheet" props={{ line, admin, state: facts.screening, onClose }} />
      )}
      {sheet === 'close' && (
        <CloseLineSheet line={line} people={facts.ringing?.people ?? []} aiOff={facts.aiOff} onClose={onClose} />
      )}
      {sheet === 'name' && <NameModal line={line} onSaved={onChanged} onClose={onClose} />}
      {sheet === 'e911' && (
        <LineE911Modal line={line} onCancel={onClose} onSave={(id) => e911Address.save(id).then(onClose)} />
      )}
      {sheet === 'remove' && (
        <RemoveLineDialog
          line={line}
          lines={allLines}
          onMoveNumber={() => onTab('move')}
          onCancel={onClose}
          onConfirm={() => remove.attempt().then(onClose)}
        />
      )}
    </>
  )
}
