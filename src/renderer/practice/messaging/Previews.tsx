/*
 * Shows the reminder text and email as a client would see them, filled with a sample client and
 * the practice's name. The words come from the parent's current draft, so the previews change with
 * the typing, before anything is saved. Each channel that is switched off loses its preview, and
 * the line at the bottom adds the sending window if quiet hours are on.
 */
import { useMemo } from 'react'

import { segmentText } from '#renderer/messages/texting/segments.ts'
import { EmailCard } from '#renderer/practice/EmailCard.tsx'
import { fillReminder, fillSubject, timingLabel } from '#renderer/practice/reminders/reminderWording.ts'
import { SAMPLE_CLIENT } from '#shared/email/email.ts'
import type { MessagingSettings, ReminderSettings } from '#shared/messages/messagingSettings.ts'
import { clockLabel } from '#shared/schedule/booking.ts'
import { DAY_MS, formatDate } from '#shared/time/day.ts'

import type { Words } from './useWording.ts'

/**
 * The sample appointment is two days ahead: previewed on a Monday, it falls on Wednesday.
 */
const sampleValues = (practice: string, now = Date.now()) => ({
  practice,
  first_name: SAMPLE_CLIENT.firstName,
  clinician: SAMPLE_CLIENT.clinician,
  date: formatDate(now + 2 * DAY_MS, 'longWeekdayMonthDay'),
  time: '9:00 AM',
})

interface PreviewsProps {
  words: Words
  reminders: ReminderSettings
  practiceName: string
  quiet: MessagingSettings['quiet_hours']
}

/** What a client would get. */
export function Previews({ words, reminders, practiceName, quiet }: PreviewsProps) {
  // Worked out again only when the practice's name changes, so typing in the wording reuses the
  // same sample date.
  const values = useMemo(() => sampleValues(practiceName), [practiceName])
  // Filled once for both the bubble and the line below it, so `segmentText` measures the text with
  // its sample values in place, not the template.
  const text = fillReminder(words.sms_text, values)
  // The caption gives the timing of the first reminder in the list, or of 24 hours before if the
  // list is empty.
  return (
    <aside className="kivo-messaging__previews" aria-label="Previews">
      {reminders.channels.sms && (
        <figure>
          <figcaption>
            <strong>Text</strong> {timingLabel(reminders.hours_before[0] ?? 24)}
          </figcaption>
          <p className="kivo-messaging__bubble">{text}</p>
          <small aria-live="polite">{segmentText(text)}</small>
        </figure>
      )}
      {reminders.channels.email && (
        <figure>
          <figcaption>
            <strong>Email</strong>
          </figcaption>
          <EmailCard
            from={`${practiceName} via Kivo`}
            subject={fillSubject(words.email_subject, practiceName)}
            heading="Appointment reminder"
            text={`${fillReminder(words.email_body, values)}\n\n— ${practiceName}`}
          />
          <small>With your logo and brand colour from Settings › Brand.</small>
        </figure>
      )}
      <small>
        Sample: {SAMPLE_CLIENT.firstName}, with {SAMPLE_CLIENT.clinician}.
        {quiet.enabled && ` Texts go between ${clockLabel(quiet.start)} and ${clockLabel(quiet.end)}.`}
      </small>
    </aside>
  )
}
