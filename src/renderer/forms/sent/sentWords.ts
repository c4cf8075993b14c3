/*
 * Decides which state a send is in and puts it into words for the list, the detail pane and the
 * reminders. Almost everything rests on tabOf: the tabs, the status, the risk and the next
 * reminder all ask it, so a change there moves them together. The functions keep no state and take
 * now from the caller, who must pass the same moment throughout a render for the texts to agree.
 * Due times are worded in the practice's zone where one is given, while past times and reminders
 * are formatted without one.
 */
import type { SentItem, SentRow } from '#shared/forms/formsSent.ts'
import type { PacketFormOption } from '#shared/forms/packets.ts'
import { DAY_MS, dayOffset, formatDate, HOUR_MS, timeInZone, timeLabel, type DateStyle } from '#shared/time/day.ts'
import { andList, dots } from '#shared/values/words.ts'
import type { StatusTone } from '#ui/StatusTag.tsx'

/**
 * tabOf puts each send in exactly one of these.
 */
export type SentTab = 'waiting' | 'complete' | 'expired'

/** The service emails a reminder this many days before the due time. */
const REMINDER_DAYS = [3, 1]

/** Still open on the service, even if overdue. */
export const isLive = ({ status }: SentRow): boolean => status === 'sent' || status === 'in_progress'
/**
 * Ended on the service, which is more than being overdue. Only these sends can be reactivated.
 */
export const isEnded = ({ status }: SentRow): boolean => status === 'expired' || status === 'revoked'

/**
 * Completion is tested first, so a finished packet stays complete however long ago it was due. A
 * deadline equal to now still counts as waiting, and so does one that can't be parsed, because
 * comparing NaN is false.
 */
export function tabOf(row: SentRow, now: number): SentTab {
  if (row.status === 'completed') return 'complete'
  return isEnded(row) || Date.parse(row.deadline_at) < now ? 'expired' : 'waiting'
}

/**
 * The limit is included: with forms left, exactly 24 hours is at risk and 24.5 hours is not.
 */
export const atRisk = (row: SentRow, now: number): boolean =>
  tabOf(row, now) === 'waiting' && Date.parse(row.deadline_at) - now <= DAY_MS && row.items_completed < row.items_total

/**
 * A null packet lets all packets through. The rows keep the order they came in.
 */
export const filterSent = (rows: SentRow[], tab: SentTab, packet: string | null, now: number): SentRow[] =>
  rows.filter((row) => tabOf(row, now) === tab && (packet === null || row.packet_name === packet))

export const packetNames = (rows: SentRow[]): string[] =>
  [...new Set(rows.map((row) => row.packet_name))].filter(Boolean).sort((one, other) => one.localeCompare(other))

/**
 * A send that was turned off has no tab of its own: it stands among the expired ones but keeps its
 * own label.
 */
export function statusLabel(row: SentRow, now: number): { text: string; tone: StatusTone } {
  const tab = tabOf(row, now)
  if (tab === 'complete') return { text: 'Complete', tone: 'tint' }
  if (tab === 'expired') return { text: row.status === 'revoked' ? 'Turned off' : 'Expired', tone: 'muted' }
  return atRisk(row, now) ? { text: 'At risk', tone: 'urgent' } : { text: 'Waiting', tone: 'neutral' }
}

/**
 * Turns 6:00 pm into 6 pm and leaves 6:30 pm as it is.
 */
const withoutMinutes = (time: string) => time.replace(':00', '')
/**
 * An offset of 0 or 1 picks a word. Any other, negative ones included, gives undefined, and the
 * callers then use a weekday or a date.
 */
const nearDay = (at: number, now: number, zone: string | null = null) => ['today', 'tomorrow'][dayOffset(at, now, zone)]
const weekdayTime = (at: number) => `${formatDate(at, 'shortWeekday')} ${timeLabel(at)}`.trim()

/** "Tue 9:41 am" within a week, and "Dec 3" before that, when the weekday no longer identifies the day. */
function pastTime(time: string | null, now: number): string {
  // Past days have negative offsets. Six days ago still gets its weekday, but seven days ago would
  // share today's, so it gets the date.
  const at = Date.parse(time ?? '')
  return dayOffset(at, now) < -6 ? formatDate(at, 'monthDay') : weekdayTime(at)
}

/** On the practice's clock, as the client reads it. */
function dueText(time: string, now: number, zone: string | null): string {
  const at = Date.parse(time)
  if (Number.isNaN(at)) return ''
  const day = nearDay(at, now, zone)
  if (day) return `due ${day} ${withoutMinutes(timeInZone(at, zone))}`
  const dateAs = (style: DateStyle) => formatDate(at, style, zone ?? undefined)
  // Times earlier today never get here, as nearDay has caught them: at 6 pm a deadline of 5 pm
  // reads as due today 5 pm. This is for yesterday and before.
  if (at < now) return `was due ${dateAs('monthDay')}`
  // Below 6 days the weekday can mean only one coming day; from there on the date is used.
  return `due ${dateAs(at - now < 6 * DAY_MS ? 'shortWeekday' : 'monthDay')}`
}

function rowState(row: SentRow, now: number, zone: string | null): string {
  if (row.status === 'completed') return `done ${formatDate(Date.parse(row.completed_at ?? ''), 'monthDay')}`.trim()
  if (row.status === 'revoked') return 'link turned off'
  // Being unopened replaces the due time only while the send is waiting. Once it's overdue, the
  // due text matters more and comes back.
  const unopened = row.status === 'sent' && row.items_completed === 0 && tabOf(row, now) === 'waiting'
  return unopened ? 'not opened yet' : dueText(row.deadline_at, now, zone)
}

export const rowSubtitle = (row: SentRow, now: number, zone: string | null): string =>
  dots(`${row.items_completed} of ${row.items_total}`, rowState(row, now, zone))

/**
 * Unlike the row's subtitle, this shows the due time for a send that was turned off or not opened
 * yet as well.
 */
export const detailSubtitle = (row: SentRow, now: number, zone: string | null): string =>
  dots(
    row.packet_name,
    `sent by email ${pastTime(row.sent_at, now)}`.trim(),
    row.status === 'completed' ? `done ${pastTime(row.completed_at, now)}`.trim() : dueText(row.deadline_at, now, zone),
  )

export const itemState = ({ status, required, submitted_at }: SentItem, now: number): string =>
  status === 'submitted' ? `Done ${pastTime(submitted_at, now)}` : dots('Not started', !required && 'optional')

export function riskNote(row: SentRow, now: number): string {
  // Rounded to whole hours before the wording is chosen: 5.4 hours left becomes 5, in a few hours,
  // and 5.6 becomes 6, within a day. The last wording fits only if atRisk holds, so check that
  // before calling.
  const hours = Math.round((Date.parse(row.deadline_at) - now) / HOUR_MS)
  const when = hours <= 1 ? 'within the hour' : hours < 6 ? 'in a few hours' : 'within a day'
  const left = row.items_total - row.items_completed
  return `This is due ${when} and ${left} ${left === 1 ? 'form is' : 'forms are'} left. A call usually works better than another email.`
}

/** Names of forms that still have to be filled out, and that clients can't open any more. */
export const lostForms = (
  items: readonly SentItem[] | undefined,
  forms: readonly PacketFormOption[] | undefined,
): string[] =>
  (forms && items ? items : [])
    .filter(
      ({ form_id, status }) =>
        status === 'pending' && !forms?.some((one) => one.form_id === form_id && one.publishable),
    )
    .map(({ form_name }) => form_name)

export const lostNote = (names: readonly string[]): string =>
  `${andList(names)} ${names.length === 1 ? 'was' : 'were'} deleted or unpublished, so the client can’t finish. Send other forms, or publish ${names.length === 1 ? 'it' : 'them'} again.`

export function reminderLines(row: SentRow, now: number): { title: string; time: string; upcoming: boolean }[] {
  const past = (title: string, time: string) => ({ title, time: withoutMinutes(pastTime(time, now)), upcoming: false })
  // toSorted works on a copy, so the loaded row isn't reordered. The number counts all reminders
  // before it, by hand or not: an automatic one that follows one sent by hand is Reminder 2.
  const lines = [
    past('Packet emailed', row.sent_at),
    ...row.reminders
      .toSorted((one, other) => Date.parse(one.sent_at) - Date.parse(other.sent_at))
      .map(({ type, sent_at }, index) =>
        past(type === 'manual' ? 'Reminder sent by hand' : `Reminder ${index + 1} sent`, sent_at),
      ),
  ]
  // Skips the reminders already sent and takes the first whose time is still ahead. That is the
  // soonest one only because REMINDER_DAYS runs from more days to fewer. Due in 48 hours, the
  // 3-day time lies 24 hours back, so the 1-day time, 24 hours ahead, is chosen.
  const next = REMINDER_DAYS.filter((days) => row.reminders.every((sent) => sent.days_before_deadline !== days))
    .map((days) => Date.parse(row.deadline_at) - days * DAY_MS)
    .find((at) => at > now)
  // A completed or turned-off send may still have its deadline ahead, so the time alone isn't
  // enough to promise another reminder.
  if (!next || tabOf(row, now) !== 'waiting') return lines
  const title = `Next reminder ${nearDay(next, now) ?? formatDate(next, 'weekday')}`
  return [...lines, { title, time: withoutMinutes(weekdayTime(next)), upcoming: true }]
}
