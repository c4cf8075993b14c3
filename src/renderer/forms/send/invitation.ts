import { addDay, dayOf, formatDay, zoneIfOther } from '#shared/day.ts'
import { dueAt, minDueDate } from '#shared/formsSending.ts'
import { firstName } from '#shared/words.ts'

const DEFAULT_DUE_DAYS = 7

/** A week from now, or the day before the visit if that is sooner. Nothing can be due today. */
export function defaultDueDate(now: number, zone: string | null, visitAt?: number): string {
  const dayAt = (at: number) => dayOf(at, zone ?? undefined)
  const inAWeek = addDay(dayAt(now), DEFAULT_DUE_DAYS)
  const dayBefore = visitAt === undefined ? inAWeek : addDay(dayAt(visitAt), -1)
  const due = dayBefore < inAWeek ? dayBefore : inAWeek
  const first = minDueDate(now, zone)
  return due < first ? first : due
}

/** "Monday, March 4"; empty for an invalid day. */
export const dueLabel = (day: string): string => formatDay(day, 'longWeekdayMonthDay')

/** "Due by 5 pm on Monday, March 4.", with the practice's zone where this computer is in another. */
export function dueHint(day: string, zone: string | null, visitAt = Infinity): string {
  const time = ['5 pm', zoneIfOther(dueAt(day, zone), zone)].filter(Boolean).join(' ')
  const due = `Due by ${time}${dueLabel(day) && ` on ${dueLabel(day)}`}.`
  const mayBeLate = Number.isFinite(visitAt) && day >= dayOf(visitAt, zone ?? undefined)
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
