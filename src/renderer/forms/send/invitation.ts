import { dueAt, dueForVisit, minDueDate } from '#shared/forms/formsSending.ts'
import { addDay, DAY_MS, dayOf, formatDay, isDay, timeInZone } from '#shared/time/day.ts'
import { firstName } from '#shared/values/words.ts'

const DEFAULT_DUE_DAYS = 7
const MOST_DAYS_TO_VISIT = 60

/** The day of the visit, unless that is far off; else a week from now. Nothing can be due today. */
export function defaultDueDate(now: number, zone: string | null, visitAt?: number): string {
  const dayAt = (at: number) => dayOf(at, zone ?? undefined)
  const today = dayAt(now)
  if (visitAt === undefined || dayAt(visitAt) > addDay(today, MOST_DAYS_TO_VISIT))
    return addDay(today, DEFAULT_DUE_DAYS)
  const due = dayAt(dueForVisit(visitAt, zone))
  const first = minDueDate(now, zone)
  return due < first ? first : due
}

/** Whether the service's last reminder, a day before the due time, is still ahead. */
const isReminded = (due: number, now: number): boolean => due - now > DAY_MS

/** Why the service emails no reminder before that due time; null when it does. */
export const noReminder = (due: number, now: number): string | null =>
  isReminded(due, now) ? null : 'It’s due too soon for an email reminder.'

/** The service emails them 3 days and 1 day before the due time, as long as that is still ahead. */
export function remindersAhead(due: number, now: number): string {
  const none = noReminder(due, now)
  if (none) return none
  return due - now <= 3 * DAY_MS
    ? 'An email reminder goes out 1 day before it’s due, unless it’s done.'
    : 'Email reminders go out 3 days and 1 day before it’s due, until it’s done.'
}

/** While Kivo has paused the practice's email, a link reaches the client in no other way. */
export const SEND_LINK_YOURSELF = 'Email is paused, so copy the link and send it yourself.'

/** What is true once the service has taken the forms. */
export function sentNotice(clientName: string, due: number, now: number, emailPaused: boolean): string {
  if (emailPaused) return SEND_LINK_YOURSELF
  const first = firstName(clientName)
  return `Sent${first ? ` to ${first}` : ''}.${isReminded(due, now) ? ' Reminders go out by themselves.' : ''}`
}

/** "Monday, March 4"; empty for an invalid day. */
export const dueLabel = (day: string): string => formatDay(day, 'longWeekdayMonthDay')

/** "5 pm", with the practice's zone where this computer is in another. */
function dueTime(day: string, zone: string | null, visitAt?: number): string {
  return isDay(day) ? timeInZone(dueAt(day, zone, visitAt), zone).replace(':00', '') : '5 pm'
}

/** For the sheet, whose preview of the email names the day. */
export const dueTimeHint = (day: string, zone: string | null, visitAt?: number): string =>
  `Due by ${dueTime(day, zone, visitAt)}.`

/** "Due by 5 pm on Monday, March 4." */
export const dueHint = (day: string, zone: string | null): string =>
  `Due by ${dueTime(day, zone)}${dueLabel(day) && ` on ${dueLabel(day)}`}.`

/** A summary of the email that the service writes. */
export function invitationPreview(
  practiceName: string,
  clientName: string,
  whatName: string | undefined,
  dueDay: string,
  reminders: string,
) {
  const practice = practiceName.trim() || 'Your practice'
  const what = whatName ? `“${whatName}”` : 'a few forms'
  const by = dueLabel(dueDay) && ` by ${dueLabel(dueDay)}`
  return {
    subject: `${practice} — A few forms before your visit`,
    lines: [
      `Hi ${firstName(clientName) ?? 'there'}, ${practice} asked you to fill out ${what}${by}.`,
      'A private link opens the forms. To keep them private, the client confirms this email with a 6-digit code first.',
      reminders,
    ],
  }
}
