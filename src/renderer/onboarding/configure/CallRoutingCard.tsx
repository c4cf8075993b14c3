/*
 * Chooses what happens to calls during and after business hours, and the number they are forwarded
 * to. The two modes live in a card form, the typed number in a state of its own, and both are
 * joined in choice for checking and saving. A save stores the time zone first and then a rule
 * built from the newest record. The assistant's record isn't changed here; it serves to warn when
 * calls sent to it would reach voicemail instead.
 */
import { Select } from 'antd'
import { useState } from 'react'

import type { LineZone } from '#renderer/lineDialogs/useLineZone.ts'
import type { DayHours } from '#renderer/receptionist/hoursString.ts'
import { formatPhoneTyping, toUsE164 } from '#shared/clients/phone.ts'
import { sidesOf, type CallFlowMode, type ForwardingRule, type Side } from '#shared/lines/lineRouting.ts'
import { aiSilence, type AiAssistantConfig } from '#shared/practice/receptionist.ts'
import { timezoneName } from '#shared/schedule/booking.ts'
import { Banner } from '#ui/Banner.tsx'
import { Field, Labelled } from '#ui/Field.tsx'
import { Hint } from '#ui/Hint.tsx'
import { PhoneField } from '#ui/PhoneField.tsx'

import { CardSave } from './CardSave.tsx'
import { endsTooEarly, forwardNumber, modesOf, routingRule } from './practiceInfo.ts'
import type { CardProps } from './StoredForm.tsx'
import { useCardForm } from './useCardForm.ts'

const MODE_OPTIONS: { value: CallFlowMode; label: string }[] = [
  { value: 'ring', label: 'Ring on this device' },
  { value: 'voicemail', label: 'Go to voicemail' },
  { value: 'forward', label: 'Forward to another number' },
  { value: 'ai', label: 'AI Receptionist' },
]

/**
 * Each side is also the key of its mode in the form, so changeModes can set it directly.
 */
const SIDES: { side: Side; label: string }[] = [
  { side: 'open', label: 'During business hours, calls should...' },
  { side: 'closed', label: 'After hours, calls should...' },
]

export interface CallRoutingCardProps extends CardProps<ForwardingRule> {
  hours: DayHours
  zone: LineZone
  /** Undefined while it isn't known. */
  assistant: AiAssistantConfig | undefined
}

/**
 * One number field serves both sides. It appears as soon as either side forwards, and saving is
 * refused while a forwarding side has no number.
 */
export function CallRoutingCard({ lineId, from, hours, zone, assistant, onSaved }: CallRoutingCardProps) {
  const stored = from.data
  const before = sidesOf(stored)
  const { form: modes, change: changeModes, inNewest } = useCardForm(stored, modesOf)
  // Null means the field wasn't touched, which differs from a field that was emptied.
  const [typed, setTyped] = useState<string | null>(null)
  // Undefined leaves forwardNumber to work from the stored rule, so changing a mode alone doesn't
  // need the number typed again.
  const choice = { ...modes, forwardTo: typed === null ? undefined : toUsE164(typed) }
  const forwards = SIDES.filter(({ side }) => modes[side] === 'forward')
  // Checked for each forwarding side, as the stored rule may hold a number for one and none for
  // the other.
  const missing = forwards.some(({ side }) => !forwardNumber(stored, choice, side))
  // With nothing typed, the number of the open side is shown, then that of the closed side. If
  // they differ, only the first is visible.
  const shown = typed ?? formatPhoneTyping(before.open.forwardTo ?? before.closed.forwardTo ?? '')
  // Stays falsy while the assistant's record is unknown, so no warning appears before there is
  // something to base it on.
  const silence = assistant && Object.values(modes).includes('ai') && aiSilence(assistant)

  return (
    <>
      {SIDES.map(({ side, label }) => (
        <Labelled key={side} label={label}>
          <Select
            aria-label={label}
            options={MODE_OPTIONS}
            value={modes[side]}
            onChange={(mode) => changeModes({ [side]: mode })}
          />
        </Labelled>
      ))}
      {forwards.length > 0 && (
        <Field label="Forward to number" error={typed !== null && missing && 'Enter a 10-digit number'}>
          {(control) => <PhoneField {...control} placeholder="(555) 123-4567" value={shown} onChange={setTyped} />}
        </Field>
      )}
      {hours.days.length === 0 ? (
        <Hint>No business hours are set in Practice Information, so calls are treated alike at all times.</Hint>
      ) : (
        zone.zone && (
          <Hint>{`Business hours are in ${timezoneName(zone.zone)}. Change them in Practice Information.`}</Hint>
        )
      )}
      {silence && (
        <Banner>
          {silence === 'off'
            ? 'The AI Receptionist is turned off for this line, so these calls go to voicemail. Turn it on on its card below.'
            : "The AI Receptionist isn't set up for this line yet, so these calls go to voicemail. Set it up on its card below."}
        </Banner>
      )}
      <CardSave
        label="Save Routing"
        savedText="Call routing configured"
        failure="Failed to save call routing"
        refusal={
          missing
            ? 'Enter the 10-digit number to forward to.'
            : endsTooEarly(hours) && 'The business hours in Practice Information end before they start.'
        }
        write={async () => {
          // Awaited before the rule, because its hours depend on the zone; a failure here keeps
          // the rule from being sent.
          await zone.save()
          // The modes worked out against the newest record are spread last, so they win over those
          // of this render, while the typed number is kept.
          await from.save(
            (newest) => routingRule(newest, { ...choice, ...inNewest(newest) }, hours),
            (rule) => window.kivo.lines.updateForwarding(lineId, rule),
          )
        }}
        onSaved={onSaved}
      />
    </>
  )
}
