/*
 * Puts a group text's record into the words and figures that stand for it: title, status, reason
 * for a stop, progress and audience. Nothing is loaded or kept here; the caller hands in the
 * record and, where days matter, the current time and the practice's zone. Moments of sending are
 * worded by one helper that turns an unreadable time into an empty string, so callers can leave
 * out the phrase around it. Days of visits go by the practice's zone instead.
 */
import { scheduledWhen } from '#renderer/messages/texting/sendLaterTimes.ts'
import type { BulkStatus, BulkText, BulkTextAudienceInfo, GroupMoment } from '#shared/messages/bulkTexts.ts'
import { ABOUT_VISITS, momentInfo } from '#shared/messages/moments.ts'
import { removePlaceholders } from '#shared/practice/placeholders.ts'
import { dayOf, formatDate, formatDay, isDay } from '#shared/time/day.ts'
import { dots, formatCount, plural } from '#shared/values/words.ts'

const TITLE_WORDS = 6

export const GROUP_STATUS_LABEL: Record<BulkStatus, string> = {
  draft: 'Draft',
  scheduled: 'Scheduled',
  sending: 'Sending',
  paused: 'Paused',
  done: 'Sent',
  cancelled: 'Cancelled',
}

const SKIPPED_REASON_TEXT = new Map([
  ['opted_out', 'Replied STOP'],
  ['blocked', 'Blocked'],
  ['no_texting_consent', 'No texting consent'],
  ['duplicates', 'Listed twice'],
  ['invalid', 'Not a mobile number'],
  ['no_number', 'No number on file'],
  ['on_line_devices', 'Number on another line, or given up'],
  ['unavailable', 'Appointment cancelled or moved'],
  ['cancelled', 'Cancelled before sending'],
])
/**
 * A reason that the table doesn't know still gets a neutral label.
 */
export const skippedReasonText = (reason: string): string => SKIPPED_REASON_TEXT.get(reason) ?? 'Left out'

/** Empty without a readable time. */
export function at(iso: string | null): string {
  // Date.parse gives NaN for an empty string, so null and unreadable text end up the same.
  const time = Date.parse(iso ?? '')
  return Number.isNaN(time) ? '' : scheduledWhen(time)
}

/** The practice's day. A bare one is never shifted by the time zone. */
const groupDay = (value: string, zone: string | null): string =>
  isDay(value)
    ? formatDay(value, 'weekdayMonthDay')
    : formatDate(Date.parse(value), 'weekdayMonthDay', zone ?? undefined)

export function groupTitle(moment: GroupMoment | null, body: string | null): string {
  if (moment && moment !== 'other') return momentInfo(moment).label
  // Placeholders go first, so that "Hi {first_name}, " shrinks to a bare greeting, which is then
  // removed and leaves the fallback title. The word boundary keeps "Hiring" whole.
  const words = removePlaceholders(body ?? '')
    .trim()
    .replace(/^(hi|hello)\b[\s,]*/i, '')
    .split(/\s+/)
  // "Hiring: one two three four five, six" has seven words. Six are kept, the comma at the cut
  // goes, and the ellipsis tells that more follows.
  const title = words
    .slice(0, TITLE_WORDS)
    .join(' ')
    .replace(/[\s,.;:!?]+$/, '')
  return title ? title + (words.length > TITLE_WORDS ? '…' : '') : 'Group text'
}

function waitingText({ waiting_reason, waiting_until }: BulkText): string | null {
  // Without a readable time this is an empty string, and the sentence about carrying on is simply
  // missing.
  const carriesOn = at(waiting_until) && ` Carries on ${at(waiting_until)}.`
  if (waiting_reason === 'quiet_hours') return `Waiting for quiet hours to end.${carriesOn}`
  if (waiting_reason === 'daily_limit') return `Today’s limit is reached.${carriesOn}`
  return waiting_reason === 'rate_limited' ? 'Pausing briefly to stay under the texting limit.' : null
}

/**
 * Failed texts and cancelled appointments count as well, so a text can have started though nothing
 * was sent.
 */
export const hasStarted = ({ counts, cancelled_appointments }: BulkText): boolean =>
  counts.sent + counts.failed + cancelled_appointments.count > 0

export function groupStatusLine(item: BulkText): string {
  const { sent } = item.counts
  switch (item.status) {
    case 'scheduled':
      return `Starts ${at(item.send_at)}${item.quiet_hours_delayed ? ', after quiet hours' : ''}`
    case 'done':
      return `Finished ${at(item.finished_at)}`
    case 'cancelled':
      return sent === 0 ? 'Cancelled before anything was sent' : `Cancelled after ${formatCount(sent)} sent`
    case 'paused':
      return `Stopped after ${formatCount(sent)} sent`
    // A reason for waiting takes the place of "Sending now".
    case 'draft':
    case 'sending':
      return waitingText(item) ?? 'Sending now'
  }
}

/** Whether it is about visits that have passed. The composer sends no such text either. */
export function isOver({ audience, moment }: BulkText, now: number, zone: string | null): boolean {
  const to = audience?.to ?? ''
  const last = isDay(to) ? to : dayOf(Date.parse(to), zone ?? undefined)
  // Days are compared as text, which puts YYYY-MM-DD in order of time. The last day itself doesn't
  // count as over. An empty day has to be ruled out, as it sorts before any date and would make
  // the text look over.
  return !!moment && ABOUT_VISITS.includes(moment) && last !== '' && last < dayOf(now, zone ?? undefined)
}

export function pausedText(item: BulkText, now: number, zone: string | null): string {
  const { paused_reason, resumes_at } = item
  // This comes before the reasons, because several of those invite the user to resume, and a text
  // about past visits shouldn't be.
  if (isOver(item, now, zone)) return 'The visits that it was about are over.'
  if (paused_reason === 'texting_paused')
    return `Outgoing texts hit today’s spend limit. You can resume after ${at(resumes_at) || 'it resets'}.`
  if (paused_reason === 'sms_not_enabled') return 'Texting isn’t approved on this line any more.'
  if (paused_reason === 'line_unavailable') return 'The line is no longer available.'
  if (paused_reason === 'queue_unavailable') return 'Sending couldn’t be queued. Resume to try again.'
  return 'Sending stopped. Resume to carry on.'
}

/** The people who aren't left out. */
export const reachedCount = ({ counts }: BulkText): number => Math.max(0, counts.total - counts.skipped)

export function progressText(item: BulkText): string {
  // Counts of zero become false instead of words. With 50 in total, 2 skipped, 30 sent and 1
  // failed, the line starts with "30 of 48 sent", and the failed and skipped follow.
  const others = (['delivered', 'failed', 'skipped'] as const).map(
    (name) => item.counts[name] > 0 && `${formatCount(item.counts[name])} ${name}`,
  )
  return dots(`${formatCount(item.counts.sent)} of ${formatCount(reachedCount(item))} sent`, ...others)
}

/** How far the sending has come, not how many texts arrived: failed ones count too. */
export function progressFraction(item: BulkText): number {
  const reached = reachedCount(item)
  // Nobody to reach would mean dividing by zero, so the status decides between full and empty.
  if (reached === 0) return item.status === 'done' ? 1 : 0
  // 30 sent and 6 failed of 48 give 0.75. The cap holds the bar at full if the counts add up to
  // more than were to be reached.
  return Math.min(1, (item.counts.sent + item.counts.failed) / reached)
}

export function audienceText(audience: BulkTextAudienceInfo | null, zone: string | null): string {
  if (!audience) return 'Group text'
  const { summary, from, to, list_name, clinician_name, calendar_name, starts_at, appointment_count } = audience
  // A summary on the record wins over anything pieced together below.
  if (summary) return summary
  // Repeats are removed after formatting, so two instants on the same practice day show as one
  // day, not as a span. Either end missing means no span at all.
  const span = from && to ? [...new Set([from, to].map((day) => groupDay(day, zone)))].join(' – ') : null
  // Drops the parts that are null or empty, so that no stray comma is left.
  const listed = (...parts: (string | null)[]) => parts.filter(Boolean).join(', ')
  switch (audience.kind) {
    case 'list':
      return `${list_name ?? 'List'} subscribers`
    case 'appointments':
      return span ? `Everyone booked ${span}` : 'Clients with appointments'
    case 'clinician_day':
      return listed(`${clinician_name ?? 'A clinician'}’s clients`, span)
    case 'appointment_ids':
      return appointment_count > 0 ? plural(appointment_count, 'selected appointment') : 'Selected appointments'
    case 'group_visit':
      return listed('Group visit', calendar_name, starts_at && groupDay(starts_at, zone))
    case 'active_clients':
      return 'Clients seen in the last 12 months'
    case 'waitlist':
      return calendar_name ? `${calendar_name} waitlist` : 'Everyone on your waitlist'
    case 'numbers':
      return 'Picked people'
  }
}
