/*
 * Puts a preview of a group text into words for the person about to send it: rows that say how
 * many people are left out and why, and one hint about when texts may go out. Both functions only
 * read the reported counts and times and decide nothing about who gets the text.
 */
import { at } from '#renderer/messages/group/groupTextWords.ts'
import { SKIP_REASONS, type BulkTextPreview, type SkippedCounts, type SkipReason } from '#shared/messages/bulkTexts.ts'
import { otherClock, timeLabel } from '#shared/time/day.ts'
import { peopleCount } from '#shared/values/words.ts'

const LEFT_OUT: Record<SkipReason, [one: string, many?: string]> = {
  opted_out: ['replied STOP to this line'],
  blocked: ['is blocked on this line', 'are blocked on this line'],
  no_texting_consent: ['didn’t agree to texts when they signed up'],
  duplicates: ['was listed more than once (they get one text)', 'were listed more than once (they get one text)'],
  invalid: ['isn’t a mobile number Kivo can text', 'aren’t mobile numbers Kivo can text'],
  no_number: ['has no phone number on file', 'have no phone number on file'],
  on_line_devices: ['booked by phone on a line you’re not on, or with a number that isn’t theirs any more'],
  unavailable: [
    'has an appointment that was cancelled, moved or isn’t on your calendars',
    'have appointments that were cancelled, moved or aren’t on your calendars',
  ],
}

export function skippedRows(skipped: SkippedCounts): string[] {
  // Rows follow the order of SKIP_REASONS, and a count of zero gets no row. With blocked at 1 the
  // row ends in “is blocked on this line”, at 2 in “are blocked on this line”; a reason without a
  // second form uses its first for both.
  return SKIP_REASONS.filter((reason) => skipped[reason] > 0).map((reason) => {
    const [one, many = one] = LEFT_OUT[reason]
    return `${peopleCount(skipped[reason])} ${skipped[reason] === 1 ? one : many}`
  })
}

/** "21:05" as "9:05 pm". */
const clockText = (time: string) => timeLabel(Date.parse(`1970-01-01T${time}Z`), 'UTC')

export function whenHint(preview: BulkTextPreview, sendsNow: boolean): string | null {
  const { quiet_now, quiet_hours_exception, next_allowed_at, quiet_hours: window, timezone } = preview
  if (sendsNow && quiet_now) {
    if (quiet_hours_exception) return 'It’s quiet hours, but news about today’s appointments can go out now.'
    // Either part may come out empty. If both do, the general sentence about the window is used
    // instead.
    const start = [at(next_allowed_at), otherClock(Date.parse(next_allowed_at ?? ''), timezone)].filter(Boolean)
    if (start.length > 0) return `It’s quiet hours now, so this starts ${start.join(', ')}.`
  }
  return window?.enabled
    ? `Texts go out between ${clockText(window.start)} and ${clockText(window.end)}, practice time.`
    : null
}
