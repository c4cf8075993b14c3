/*
 * Draws the screen that fits the flow's view and step, with the carrier's corrections above it and
 * a general error below. The flow lives in `keep`: the steps change it through send and edit, and
 * the main action runs through next. A sent request replaces everything with the final screen, and
 * the fix view takes precedence over the single steps. The question about unchanged corrections
 * lies over whichever step is open.
 */
import './keepNumber.css'
import { useEffect, useRef, type ReactNode } from 'react'

import { teamNoteOf } from '#renderer/porting/guides/fixRows.ts'
import { FixScreen } from '#renderer/porting/guides/FixScreen.tsx'
import { GuideChecklist, GuideSubtitle } from '#renderer/porting/guides/GuideChecklist.tsx'
import { DetectionLine, SourcePicker } from '#renderer/porting/guides/SourcePicker.tsx'
import { detectionNote, detectSource } from '#renderer/porting/guides/sources.ts'
import { capitalize } from '#shared/values/words.ts'
import { Banner } from '#ui/Banner.tsx'
import { Dialog } from '#ui/dialogs/Dialog.tsx'
import { Fields } from '#ui/Field.tsx'
import { isEnterInField } from '#ui/isEnterInField.ts'
import { showWhenMounted } from '#ui/showWhenMounted.ts'

import { AccountStep } from './AccountStep.tsx'
import { AddressStep } from './AddressStep.tsx'
import { CorrectionNotes } from './CorrectionNotes.tsx'
import { carrierWord, fixRowsOf, guideOf, unchangedRows } from './flowView.ts'
import { mainButton } from './keepWords.ts'
import { LetterStep } from './LetterStep.tsx'
import { NoteField } from './NoteField.tsx'
import { NumberStep } from './NumberStep.tsx'
import { ProofStep } from './ProofStep.tsx'
import { ReviewStep } from './ReviewStep.tsx'
import { SentScreen } from './SentScreen.tsx'
import type { KeepNumberState } from './useKeepNumber.ts'

export interface KeepNumberProps {
  keep: KeepNumberState
  /** In a drawer, where "How to find this" opens under its field. */
  compact?: boolean
  /** Who answers the new line, and its 911 address; a fax number has neither. */
  lineChoices?: ReactNode
  /** How many people will answer besides the one at the screen. */
  others?: number
}

/** The current step of bringing a number in. */
export function KeepNumber({ keep, compact = false, lineChoices, others = 0 }: KeepNumberProps) {
  const { flow } = keep
  const fields = useRef<HTMLFieldSetElement>(null)
  const { refusals } = flow
  // Depends on a counter rather than on the errors, so a second refusal with the same errors still
  // brings the first alert into view. At 0 nothing has been refused and the effect does nothing.
  // The alert is looked up after the render that drew it, inside this fieldset, so alerts
  // elsewhere on the page don't count.
  useEffect(() => {
    if (refusals > 0) showWhenMounted(fields.current?.querySelector('[role=alert]') ?? null)
  }, [refusals])
  // Must stay below the hooks: returning before them would change their number once the view
  // becomes "sent".
  if (flow.view === 'sent') return <SentScreen keep={keep} others={others} />
  // The dialog is a sibling of the fieldset, not a child. Inside it, its buttons could be disabled
  // while the flow is busy, and an Enter pressed in it could reach the handler that calls next.
  // That handler also respects the main button's disabled state, so Enter can't get past a step
  // that a click couldn't.
  return (
    <>
      {flow.unchanged === 'asked' && <SendUnchanged keep={keep} />}
      {/* Whatever is typed while a step is being saved would be lost with it. */}
      <fieldset
        ref={fields}
        className="kivo-keep-number"
        disabled={flow.busy !== null}
        // The step frame listens itself.
        onKeyDown={(event) => compact && isEnterInField(event) && !mainButton(flow).disabled && keep.next()}
      >
        <Fields>
          {flow.view !== 'fix' && <CorrectionNotes flow={flow} />}
          <Step keep={keep} compact={compact} lineChoices={lineChoices} />
          {flow.error && (
            <div ref={showWhenMounted}>
              <Banner tone="urgent">{flow.error}</Banner>
            </div>
          )}
        </Fields>
      </fieldset>
    </>
  )
}

/**
 * Asks before corrections go back with nothing changed. Both ways out call sendUnchanged, with
 * false for going back and true for sending anyway, so closing the dialog also answers the
 * question.
 */
function SendUnchanged({ keep: { flow, sendUnchanged } }: { keep: KeepNumberState }) {
  const carrier = carrierWord(flow)
  return (
    <Dialog
      title="Send it without these changes?"
      cancelLabel="Go back"
      onClose={() => sendUnchanged(false)}
      action={{ label: 'Send anyway', onClick: () => sendUnchanged(true) }}
    >
      <p>{capitalize(carrier)} sent your transfer back because of this, and it hasn’t changed since:</p>
      <ul>
        {unchangedRows(flow).map(({ correction }, index) => (
          <li key={`${correction.code} ${index}`}>{correction.title}</li>
        ))}
      </ul>
      <p>If it is still wrong, {carrier} refuses your number again in a few days.</p>
    </Dialog>
  )
}

/**
 * Picks the screen for the current place in the flow. Only the review gets lineChoices, since who
 * answers the line is chosen there.
 */
function Step({ keep, compact, lineChoices }: Required<Pick<KeepNumberProps, 'keep' | 'compact' | 'lineChoices'>>) {
  const { flow, send, edit } = keep
  // Checked before the step, because the fix view lists rows from several steps at once whatever
  // flow.step holds. From a row, onGo leads to the step that it concerns.
  if (flow.view === 'fix') {
    // Also decides `nothing`: with no rows FixScreen is told that there is nothing to fix, while
    // the note to the transfer team stays available.
    const rows = fixRowsOf(flow)
    return (
      <>
        <FixScreen
          rows={rows}
          nothing={rows.length === 0}
          team={flow.port && teamNoteOf(flow.port)}
          values={flow.forms.fixes}
          errors={flow.errors}
          onValue={(field, text) => edit({ fixes: { ...flow.forms.fixes, [field]: text } })}
          onGo={(step) => send({ type: 'goTo', step })}
        />
        <NoteField keep={keep} />
      </>
    )
  }
  // There is no default, so a step added to the flow needs a case here to get a screen.
  switch (flow.step) {
    case 'number':
      return <NumberStep keep={keep} />
    case 'where':
      return <WhereStep keep={keep} compact={compact} />
    case 'account':
      return <AccountStep keep={keep} compact={compact} />
    case 'address':
      return <AddressStep keep={keep} compact={compact} />
    case 'loa':
      return <LetterStep keep={keep} />
    case 'bill':
      return <ProofStep keep={keep} compact={compact} />
    case 'review':
      return <ReviewStep keep={keep}>{lineChoices}</ReviewStep>
  }
}

/**
 * Has two screens within one step: the source picker and the checklist of the guide for the picked
 * source.
 */
function WhereStep({ keep: { flow, send }, compact }: { keep: KeepNumberState; compact: boolean }) {
  const guide = guideOf(flow)
  const { port, picked } = flow
  // Needs the guide as well as the view. If the view is "guide" but no guide is found, the picker
  // appears instead of an empty checklist.
  if (flow.view === 'guide' && guide) {
    return (
      <>
        <GuideSubtitle
          guide={guide}
          onChange={() => send({ type: 'back' })}
          onVariant={(variant) => send({ type: 'variant', variant })}
        />
        <GuideChecklist guide={guide} compact={compact} />
      </>
    )
  }
  // Before a port exists nothing is known about the number, so it counts as not wireless and
  // detectSource gets no carrier name.
  const wireless = port?.wireless ?? false
  // One result feeds both the line of text and the picker, which keeps the two in agreement about
  // the source. It is passed beside the picked value and doesn't replace the user's choice.
  const detection = detectSource(port?.carrier_name_detected, wireless)
  return (
    <>
      <DetectionLine note={detectionNote(detection, { wireless, fax: flow.kind === 'fax' })} />
      <SourcePicker
        value={picked.source}
        variant={picked.variant}
        detection={detection}
        onChange={(source, variant) => send({ type: 'pick', choice: { source, variant } })}
      />
    </>
  )
}
