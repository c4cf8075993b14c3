import { addDay, dayOf, formatDay } from '#shared/day.ts'
import { firstName } from '#shared/words.ts'

const DEFAULT_DUE_DAYS = 7

export const defaultDueDate = (now: number): string => addDay(dayOf(now), DEFAULT_DUE_DAYS)

/** "Monday, March 4"; empty for an invalid day. */
export const dueLabel = (day: string): string => formatDay(day, 'longWeekdayMonthDay')

export const dueHint = (day: string): string => `Due by 5 pm${dueLabel(day) && ` on ${dueLabel(day)}`}.`

/** A summary of the email that the service writes. */
export function invitationPreview(
  practiceName: string,
  clientName: string,
  whatName: string | undefined,
  dueDay: string,
) {
  const practice = practiceName.trim() || 'Your practice'
  const what = whatName ? `“${whatName}”` : 'a few forms'
  const by = dueLabel(dueDay) && ` by ${dueLabel(dueDay)}`
  return {
    subject: `${practice} — A few forms before your visit`,
    lines: [
      `Hi ${firstName(clientName) ?? 'there'}, ${practice} asked you to fill out ${what}${by}.`,
      'A private link opens the forms. To keep them private, the client confirms this email with a 6-digit code first.',
      'Email reminders go out 3 days and 1 day before it’s due, until it’s done.',
    ],
  }
}
