/*
 * Lets someone close a line for a while, with or without an end time, and choose what happens to
 * its calls meanwhile. The form starts from what the line does outside opening hours, and its
 * choices are kept in local state until the action sends them. That action checks the end time,
 * closes the line and reloads the lines, in that order. The sheet also warns when a temporary
 * forward overrides the closure, when the AI receptionist is off, or when the people on the line
 * call for a hint about a longer closure.
 */
import { Input } from 'antd'
import { useState } from 'react'

import { usePracticeUsers } from '#renderer/data/practice/usePracticeUsers.ts'
import { usePracticeZone } from '#renderer/data/practice/usePracticeZone.ts'
import { useAction } from '#renderer/data/saving/useAction.ts'
import { nameOfLine, onlyReaderWords } from '#renderer/lines/lineWords.ts'
import { changeWords } from '#renderer/lines/routing/lineStatus.ts'
import { reloadServerLines } from '#renderer/lines/useServerLines.ts'
import { formatPhone, formatPhoneTyping, toUsE164 } from '#shared/clients/phone.ts'
import { sidesOf, temporaryForward } from '#shared/lines/lineRouting.ts'
import type { RingingPerson, ServerLine } from '#shared/lines/lines.ts'
import { addDay, dayOf } from '#shared/time/day.ts'
import { instantOf, labelInZone } from '#shared/time/wallClock.ts'
import { Dialog } from '#ui/dialogs/Dialog.tsx'
import { Field, FieldPair, Fields, Labelled } from '#ui/Field.tsx'
import { Hint } from '#ui/Hint.tsx'
import { RadioCardGroup } from '#ui/RadioCardGroup.tsx'
import { SegmentedControl } from '#ui/SegmentedControl.tsx'
import { useNow } from '#ui/useNow.ts'

import { ForwardField, NOT_A_NUMBER } from './ForwardField.tsx'

const REASON_MAX = 80
/**
 * Used to hold back the number error until as many characters are typed as a formatted number has,
 * so nobody is corrected halfway through.
 */
const FULL_NUMBER_LENGTH = '(512) 555-0100'.length
const MODE_WORD = { ai: 'AI receptionist', forward: 'forward', voicemail: 'voicemail' }
const ENDS = [
  { value: 'none', label: 'No end time' },
  { value: 'set', label: 'Until a set time' },
] as const

export interface CloseLineSheetProps {
  line: ServerLine
  /** Those on the line. */
  people: readonly RingingPerson[]
  /** Null if it isn't known. */
  aiOff: boolean | null
  /**
   * Called for a cancelled dialog and also after the line has been closed.
   */
  onClose: () => void
}

export function CloseLineSheet({ line, people, aiOff, onClose }: CloseLineSheetProps) {
  const zone = usePracticeZone()
  const now = useNow().getTime()
  const away = temporaryForward(line.forwarding_rule, now)
  const { closed } = sidesOf(line.forwarding_rule)
  // A closed line can't ring, so a line that rings outside hours too falls back to voicemail as
  // its usual mode.
  const usual = closed.mode === 'ring' ? 'voicemail' : closed.mode
  const [ends, setEnds] = useState<'none' | 'set'>('none')
  const [date, setDate] = useState('')
  const [time, setTime] = useState('')
  // "same" is kept as a choice of its own and resolved to a mode below, so the card can stay
  // selected while it names the usual mode.
  const [choice, setChoice] = useState<'same' | typeof usual>('same')
  // Starts with the number that the closed side already forwards to, if there is one. It is kept
  // while another mode is chosen.
  const [typed, setTyped] = useState(formatPhoneTyping(closed.forwardTo ?? ''))
  const [reason, setReason] = useState('')
  const mode = choice === 'same' ? usual : choice
  // Null in the other modes, so a number left in the field is never sent with them. In forward
  // mode a null number keeps the "Close line" button disabled.
  const number = mode === 'forward' ? toUsE164(typed) : null
  const colleagues = usePracticeUsers().data ?? []
  // Decides whether the closure is long enough for the hint about readers: it has no end, or it
  // ends later than tomorrow. With today at 2026-03-06, an end on 03-07 doesn't count and one on
  // 03-08 does. ISO dates sort as text, so comparing strings is enough.
  const isForDays = ends === 'none' || (date !== '' && date > addDay(dayOf(now, zone ?? undefined)))
  const onlyReader = isForDays && onlyReaderWords(people, colleagues)

  const close = useAction(
    async () => {
      // The date and time fields hold a wall clock reading in the practice's zone, not this
      // computer's, so they must be turned into an instant through that zone.
      const until = ends === 'set' ? new Date(instantOf({ date, time }, zone)) : null
      // Compares with the clock at the moment of the click, as the sheet may have been open for a
      // while. The negated form also refuses an invalid date, whose NaN fails any comparison and
      // on which toISOString below would throw. "PAST" is the code that the action's options turn
      // into words.
      if (until && !(until.getTime() > Date.now())) throw new Error('PAST')
      // The mode is sent already resolved, never as "same". The number and the reason are left out
      // altogether when empty, and a reason of spaces counts as empty.
      await window.kivo.lineControls.close(line.id, {
        until: until?.toISOString() ?? null,
        mode,
        ...(number && { forward_to: number }),
        ...(reason.trim() && { reason: reason.trim() }),
      })
      // Runs only after the close has succeeded, and as part of the action, so the lists show the
      // closure.
      await reloadServerLines()
    },
    {
      failure: 'Couldn’t close the line',
      codes: { PAST: 'Pick a time in the future' },
      check: ['lines'],
      inline: true,
      onDone: onClose,
    },
  )

  return (
    <Dialog
      title={`Close ${nameOfLine(line, 'this line')} for a while`}
      centered
      closeButton={false}
      onClose={onClose}
      busy={close.busy}
      error={close.error}
      action={{
        label: 'Close line',
        busyLabel: 'Closing…',
        disabled: (ends === 'set' && !(date && time)) || (mode === 'forward' && !number),
        onClick: close.run,
      }}
    >
      <Fields>
        <p>Calls follow what you choose below while it’s closed.</p>
        {away && (
          <Hint>
            Until {changeWords(away.until, now, zone)}, all calls go to {formatPhone(away.to)} instead, also while the
            line is closed.
          </Hint>
        )}
        <Labelled label="Until">
          <SegmentedControl aria-label="Until" block options={ENDS} value={ends} onChange={setEnds} />
        </Labelled>
        {ends === 'set' && (
          <FieldPair>
            <Field label="Date">
              {(control) => (
                <Input {...control} type="date" value={date} onChange={({ target }) => setDate(target.value)} />
              )}
            </Field>
            <Field label={labelInZone('Time', zone)}>
              {(control) => (
                <Input {...control} type="time" value={time} onChange={({ target }) => setTime(target.value)} />
              )}
            </Field>
          </FieldPair>
        )}
        {onlyReader && <Hint>{onlyReader}</Hint>}
        <Labelled label="While closed">
          <RadioCardGroup
            aria-label="While closed"
            compact
            value={choice}
            onChange={setChoice}
            options={[
              { value: 'same', label: `Same as when you’re closed: ${MODE_WORD[usual]}` },
              { value: 'ai', label: 'AI receptionist' },
              { value: 'voicemail', label: 'Take a voicemail' },
              { value: 'forward', label: 'Forward to a number' },
            ]}
          />
        </Labelled>
        {mode === 'ai' && aiOff && (
          <Hint>
            The AI receptionist is turned off, so callers{' '}
            {line.voicemail_enabled === false ? 'can’t leave a message' : 'get voicemail'}.
          </Hint>
        )}
        {mode === 'forward' && (
          <ForwardField
            value={typed}
            onChange={setTyped}
            error={!number && typed.length >= FULL_NUMBER_LENGTH && NOT_A_NUMBER}
          />
        )}
        <Field label="Reason (optional, shown on Lines)">
          {(control) => (
            <Input
              {...control}
              placeholder="e.g. Lunch"
              maxLength={REASON_MAX}
              value={reason}
              onChange={({ target }) => setReason(target.value)}
            />
          )}
        </Field>
      </Fields>
    </Dialog>
  )
}
