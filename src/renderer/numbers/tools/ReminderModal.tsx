/*
 * Writes an appointment reminder from a template and sends it to one client. The typed values and
 * the template's words are combined anew on each render into the message, which is both previewed
 * and sent. The same render works out whether a placeholder is unfilled, whether the appointment
 * has passed and whether the number may be texted, and each of these blocks the action.
 */
import { Input, Select } from 'antd'
import { useState } from 'react'

import { useReach } from '#renderer/data/clients/useReach.ts'
import { usePracticeZone } from '#renderer/data/practice/usePracticeZone.ts'
import { useAction } from '#renderer/data/saving/useAction.ts'

import './reminder.css'
import { textOutcome } from '#renderer/messages/texting/sendTexts.ts'
import { useSenderLine } from '#renderer/messages/texting/useSenderLine.ts'
import { UsPhone } from '#renderer/numbers/UsPhone.tsx'
import { formatPhone, toUsE164 } from '#shared/clients/phone.ts'
import type { LineRecord } from '#shared/lines/lines.ts'
import { dayOf } from '#shared/time/day.ts'
import { instantOf, labelInZone } from '#shared/time/wallClock.ts'
import { Dialog } from '#ui/dialogs/Dialog.tsx'
import { ErrorLine } from '#ui/ErrorLine.tsx'
import { Fields, Labelled } from '#ui/Field.tsx'
import { Hint } from '#ui/Hint.tsx'
import { BellIcon, PersonIcon, SendIcon } from '#ui/icons/icons.ts'
import { useNow } from '#ui/useNow.ts'
import { useToast } from '#ui/useToast.ts'

import { lineOptions, NOT_ENCRYPTED } from './lineOptions.ts'
import {
  fillReminder,
  isUnfinished,
  NO_VALUES,
  REMINDER_FIELDS,
  reminderDate,
  reminderTime,
  templateFor,
  TEMPLATES,
} from './reminderText.ts'

/**
 * The custom template is recognised by being last in TEMPLATES, so a template added after it would
 * take over its role.
 */
const CUSTOM = TEMPLATES.length - 1

interface ReminderModalProps {
  open: boolean
  lines: readonly LineRecord[]
  onClose: () => void
}

/** Stays mounted while it is closed, so that the template and the line are chosen once. */
export function ReminderModal({ open, lines, onClose }: ReminderModalProps) {
  const toast = useToast()
  const { textLines, line, setLineId } = useSenderLine(lines)
  const lineId = line?.id ?? null
  const [phone, setPhone] = useState('')
  const [template, setTemplate] = useState(0)
  const [text, setText] = useState(TEMPLATES[0]?.text ?? '')
  const [typed, setTyped] = useState(NO_VALUES)
  // The message gets the formatted date and time. The raw ones stay in typed, since the inputs,
  // templateFor and instantOf work with those.
  const values = { ...typed, date: reminderDate(typed.date), time: reminderTime(typed.time) }
  const now = useNow().getTime()
  const zone = usePracticeZone()
  // Today is taken in the practice's zone, which may differ from the date on this computer. Until
  // a zone is known, dayOf is called without one.
  const today = dayOf(now, zone ?? undefined)
  const isCustom = template === CUSTOM
  // Custom words are used as written. The others pass through templateFor, which is given the
  // appointment's date and today.
  const words = isCustom ? text : templateFor(text, typed.date, today)
  const message = fillReminder(words, values)
  const unfinished = isUnfinished(words, values)
  // Missing parts get the latest sensible value: no date means today, and no time means 23:59. A
  // reminder for today without a time is therefore not treated as over in the middle of the day.
  const at = instantOf({ date: typed.date || today, time: typed.time || '23:59' }, zone)
  // A custom text is exempt, as it need not concern the date and time fields.
  const isOver = !isCustom && at < now
  const number = toUsE164(phone)
  // The hook runs on every render, also while the phone number can't be read yet; the preview
  // shows its reason only once there is a number.
  const { text: permit } = useReach(number, { lineId: lineId ?? undefined })

  // A reminder answers nothing that the client has written meanwhile.
  const send = useAction((from: string, to: string) => textOutcome(from, to, message), {
    failure: 'Failed to send reminder',
    check: ['messages'],
    inline: true,
    // Clears what belongs to this client and keeps the line, the template and its text for the
    // next reminder. The toast uses the number that was sent to, not the field.
    onDone(_sent, _from, to) {
      toast.success(`Reminder sent to ${formatPhone(to)}`)
      setPhone('')
      setTyped(NO_VALUES)
      onClose()
    },
  })

  // Called as a plain function and not used as a component. A component defined inside this one
  // would be a new type on each render, and its input would be remounted and lose focus at every
  // keystroke.
  const field = (name: keyof typeof NO_VALUES, label: string, props: object) => (
    <Labelled label={label}>
      <Input
        aria-label={label}
        value={typed[name]}
        onChange={({ target }) => setTyped({ ...typed, [name]: target.value })}
        {...props}
      />
    </Labelled>
  )

  // The preview splits the message with a capturing group, so placeholders land at the odd indexes
  // and get marked: "Hi {{name}}!" becomes "Hi ", "{{name}}" and "!". A message that starts with a
  // placeholder yields an empty first part, which keeps that order.
  return (
    <Dialog
      open={open}
      title={
        <>
          <BellIcon size={18} /> Send Appointment Reminder
        </>
      }
      width={600}
      onClose={onClose}
      busy={send.busy}
      error={send.error}
      action={{
        label: (
          <>
            <SendIcon size={14} /> Send Reminder
          </>
        ),
        disabled: !lineId || !number || !message.trim() || unfinished || isOver || !permit.enabled,
        // The disabled state already requires both values; testing them again narrows their types
        // from null for the call.
        onClick: () => lineId && number && send.run(lineId, number),
      }}
    >
      <Fields>
        <div className="kivo-reminder__pair">
          <Labelled label="Send from">
            <Select aria-label="Send from" options={lineOptions(textLines)} value={lineId} onChange={setLineId} />
          </Labelled>
          <UsPhone label="Client phone" value={phone} onChange={setPhone} />
        </div>
        <Labelled label="Message template">
          <Select
            aria-label="Message template"
            options={TEMPLATES.map(({ label }, value) => ({ value, label }))}
            value={template}
            onChange={(chosen: number) => {
              // The index and the text must change together. Picking a template overwrites the
              // text, so edits to a custom message are lost when another template is chosen.
              setTemplate(chosen)
              setText(TEMPLATES[chosen]?.text ?? '')
            }}
          />
        </Labelled>
        <div className="kivo-reminder__pair">
          {field('name', 'Client name', { prefix: <PersonIcon size={14} />, placeholder: 'Maya' })}
          {field('therapist', 'Therapist', { placeholder: 'Dr. Rivera' })}
          {field('date', 'Date', { type: 'date' })}
          {field('time', labelInZone('Time', zone, at), { type: 'time', step: 15 * 60 })}
        </div>
        {isCustom && (
          <Labelled
            label={`Custom message (use ${REMINDER_FIELDS.map((name) => `{{${name}}}`).join(', ')} as placeholders)`}
          >
            <Input.TextArea
              aria-label="Custom message"
              rows={3}
              placeholder="Type your custom reminder message..."
              value={text}
              onChange={({ target }) => setText(target.value)}
            />
          </Labelled>
        )}
        <Labelled label="Message preview">
          <p className="kivo-reminder__preview">
            {message
              .split(/(\{\{.*?\}\})/)
              .map((part, index) => (index % 2 === 1 ? <mark key={index}>{part}</mark> : part))}
          </p>
          <ErrorLine>{unfinished && 'Fill in all highlighted fields above before sending.'}</ErrorLine>
          <ErrorLine>{number && permit.reason}</ErrorLine>
          <ErrorLine>{isOver && 'This appointment is over. Check its date and time.'}</ErrorLine>
          <p className="kivo-text-quiet kivo-reminder__count">{message.length} / 1,600 characters</p>
        </Labelled>
        <Hint>{NOT_ENCRYPTED}</Hint>
      </Fields>
    </Dialog>
  )
}
