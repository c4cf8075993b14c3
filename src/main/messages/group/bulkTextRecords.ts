/*
 * Reads the server's answers about group texts into records with every field filled in, so that
 * the screens needn't check them again. Each field is read by itself: a wrong or absent value
 * becomes null, zero, false or an empty list and doesn't spoil the rest. Only a group text without
 * an id, or an audience of an unknown kind, is given up as a whole.
 */
import {
  AUDIENCE_KINDS,
  BULK_STATUSES,
  GROUP_MOMENTS,
  SKIP_REASONS,
  type BulkText,
  type BulkTextAudienceInfo,
  type BulkTextPreview,
  type CancelledAppointments,
  type QuietHours,
  type SkippedCounts,
} from '#shared/messages/bulkTexts.ts'
import {
  booleanOrNull,
  countOf,
  listOf,
  numberOrNull,
  oneOf,
  recordOf,
  textOf,
  textOrNull,
  textsIn,
} from '#shared/values/read.ts'

/**
 * Stands in when the server names no limit, and also when it names 0.
 */
const DEFAULT_DAILY_LIMIT = 2000

/**
 * Drops single entries that don't fit and keeps the others: with a guard for text, { a: 'x', b: 3
 * } becomes { a: 'x' }.
 */
function entriesWhere<T>(value: unknown, keeps: (entry: unknown) => entry is T): Record<string, T> {
  return Object.fromEntries(Object.entries(recordOf(value)).filter((entry): entry is [string, T] => keeps(entry[1])))
}
/**
 * The guard promises a number on the strength of countOf, so it holds only while countOf gives 0
 * for anything that isn't one.
 */
const countsAboveZero = (value: unknown) => entriesWhere(value, (entry): entry is number => countOf(entry) > 0)

/**
 * Goes by the known reasons, not by the server's keys, so each reason has a count and an
 * unfamiliar one is left out. The cast is needed because fromEntries forgets the keys.
 */
function toSkipped(value: unknown): SkippedCounts {
  return Object.fromEntries(SKIP_REASONS.map((reason) => [reason, countOf(recordOf(value)[reason])])) as SkippedCounts
}

function toQuietHours(value: unknown): QuietHours | null {
  const { start, end, enabled } = recordOf(value)
  // Hours need both ends to mean anything. They count as enabled unless the server says false
  // outright.
  return typeof start === 'string' && typeof end === 'string' ? { start, end, enabled: enabled !== false } : null
}

export function toPreview(value: unknown): BulkTextPreview {
  const row = recordOf(value)
  // The exception comes either as true or as an object whose applies is true. For group_ready the
  // mere presence of one of the three keys is enough, even if its value is null. Placeholders stay
  // null when the server sends no list, which differs from an empty list.
  return {
    total: countOf(row.total),
    sendable: countOf(row.sendable),
    skipped: toSkipped(row.skipped),
    phi_warning: row.phi_warning === true,
    daily_limit: countOf(row.daily_limit) || DEFAULT_DAILY_LIMIT,
    quiet_hours: toQuietHours(row.quiet_hours),
    timezone: textOrNull(row.timezone),
    quiet_now: row.quiet_now === true,
    next_allowed_at: textOrNull(row.next_allowed_at),
    sample: textOrNull(row.sample),
    would_cancel: numberOrNull(row.would_cancel),
    quiet_hours_exception: row.quiet_hours_exception === true || recordOf(row.quiet_hours_exception).applies === true,
    group_ready: ['sample', 'would_cancel', 'quiet_hours_exception'].some((key) => key in row),
    placeholders: Array.isArray(row.placeholders) ? textsIn(row.placeholders) : null,
    cancel_allowed: booleanOrNull(row.cancel_allowed),
    cancel_without_text: countOf(row.cancel_without_text),
  }
}

function toAudience(value: unknown, summary: unknown): BulkTextAudienceInfo | null {
  const row = recordOf(value)
  const kind = oneOf(AUDIENCE_KINDS, row.kind)
  // The other fields can't be read without knowing the kind, so the group text is kept with no
  // audience.
  if (!kind) return null
  // The audience's own summary wins over the one that stands beside it in the group text.
  return {
    kind,
    list_name: textOrNull(row.list_name),
    from: textOrNull(row.from),
    to: textOrNull(row.to),
    count: countOf(row.count),
    summary: textOrNull(row.summary) ?? textOrNull(summary),
    clinician_name: textOrNull(row.clinician_name),
    calendar_name: textOrNull(row.calendar_name),
    starts_at: textOrNull(row.starts_at),
    appointment_count: countOf(row.appointment_count),
  }
}

/** The server sends either a count or the appointments. */
function toCancelled(value: unknown): CancelledAppointments {
  if (!Array.isArray(value)) return { count: countOf(value), items: [] }
  const items = value
    .map(recordOf)
    .flatMap(({ id, starts_at, client_name }) =>
      typeof id === 'string' ? { id, starts_at: textOrNull(starts_at), client_name: textOrNull(client_name) } : [],
    )
  // Counts what is left after dropping appointments without a text id: three sent, one of them
  // without an id, give 2.
  return { count: items.length, items }
}

export function toBulkText(value: unknown): BulkText | null {
  const row = recordOf(value)
  const id = textOrNull(row.id)
  // Without an id nothing could be opened, resumed or cancelled, so the row is dropped.
  if (!id) return null
  const counts = recordOf(row.counts)
  // A status that isn't known is shown as scheduled. Replies come as a list or as a count, and
  // both end up as a number.
  return {
    id,
    line_id: textOf(row.line_id),
    moment: oneOf(GROUP_MOMENTS, row.moment),
    audience: toAudience(row.audience, row.audience_summary),
    body: textOrNull(row.body),
    status: oneOf(BULK_STATUSES, row.status) ?? 'scheduled',
    send_at: textOrNull(row.send_at),
    quiet_hours_delayed: row.quiet_hours_delayed === true,
    counts: {
      total: countOf(counts.total),
      sent: countOf(counts.sent),
      delivered: countOf(counts.delivered),
      failed: countOf(counts.failed),
      skipped: countOf(counts.skipped),
    },
    remaining: countOf(row.remaining),
    skipped_reasons: countsAboveZero(row.skipped_reasons),
    failure_reasons: countsAboveZero(row.failure_reasons),
    failure_messages: entriesWhere(row.failure_messages, (entry) => typeof entry === 'string'),
    paused_reason: textOrNull(row.paused_reason),
    resumes_at: textOrNull(row.resumes_at),
    waiting_until: textOrNull(row.waiting_until),
    waiting_reason: textOrNull(row.waiting_reason),
    phi_warning: row.phi_warning === true,
    created_at: textOrNull(row.created_at),
    finished_at: textOrNull(row.finished_at),
    replies: Array.isArray(row.replies) ? row.replies.length : countOf(row.replies),
    reply_conversation_ids: textsIn(row.reply_conversation_ids).filter(Boolean),
    cancelled_appointments: toCancelled(row.cancelled_appointments),
    cancel: {
      requested: row.cancel_appointments === true,
      state: oneOf(['pending', 'done'], row.cancel_state),
      to_cancel: countOf(row.appointments_to_cancel),
      failed: countOf(row.cancel_failed),
      ids: textsIn(row.cancelled_appointment_ids),
    },
    undo_until: textOrNull(row.undo_until),
  }
}

/**
 * A row that can't be read disappears from the list without failing the others.
 */
export const toBulkTexts = (value: unknown): BulkText[] => listOf(value).flatMap((row) => toBulkText(row) ?? [])
