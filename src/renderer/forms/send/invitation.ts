import { addDay, dayOf, formatDay } from '#shared/day.ts'
import { minDueDate } from '#shared/formsSending.ts'
import { firstName } from '#shared/words.ts'

const DEFAULT_DUE_DAYS = 7

/** A week from now, or the day before the visit if that is sooner. Nothing can be due today. */
export function defaultDueDate(now: number, visitAt?: number): string {
  const inAWeek = addDay(dayOf(now), DEFAULT_DUE_DAYS)
  const dayBefore = visitAt === undefined ? inAWeek : addDay(dayOf(visitAt), -1)
  const due = dayBefore < inAWeek ? dayBefore : inAWeek
  return due < minDueDate(now) ? minDueDate(now) : due
}

/** "Monday, March 4"; empty for an invalid day. */
export const dueLabel = (day: string): string => formatDay(day, 'longWeekdayMonthDay')

export function dueHint(day: string, visitAt = Infinity): string {
  const due = `Due by 5 pm${dueLabel(day) && ` on ${dueLabel(day)}`}.`
  const mayBeLate = Number.isFinite(visitAt) && day >= dayOf(visitAt)
  return mayBeLate ? `${due} The visit may be before that: ask the client to fill them out sooner.` : due
}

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
