import { formatDate } from '#shared/time/day.ts'

export const BULK_MAX_BODY = 1600
/** Also the most appointment ids in one audience. */
export const BULK_MAX_NUMBERS = 1000
/** The most people that one text goes to at once, without a group text. */
export const MAX_RECIPIENTS = 100

export const GROUP_MOMENTS = [
  'clinician_out',
  'office_closed',
  'running_late',
  'session_update',
  'practice_update',
  'openings',
  'other',
] as const
export type GroupMoment = (typeof GROUP_MOMENTS)[number]

/** Whether such a text tells clients that they can't be seen. Whoever was seen earlier that day isn't meant. */
export const isAbsence = (moment: GroupMoment | null | undefined): boolean =>
  moment === 'clinician_out' || moment === 'office_closed'

export interface BulkTextOptions {
  moment?: GroupMoment
  cancel_appointments?: boolean
  start_after_seconds?: number
}

/** Days are written 2026-12-31. */
export type BulkTextAudience =
  | { kind: 'list'; list_id: string }
  | { kind: 'appointments'; from: string; to: string; line_id?: string | null }
  | { kind: 'numbers'; numbers: string[] }
  | { kind: 'clinician_day'; clinician_sub: string; from: string; to: string }
  | { kind: 'appointment_ids'; ids: string[]; from?: string; to?: string }
  | { kind: 'group_visit'; session_id: string; day?: string }
  | { kind: 'active_clients'; months: number }
  | { kind: 'waitlist'; line_id?: string | null; form_id?: string | null }

export const AUDIENCE_KINDS = [
  'list',
  'appointments',
  'numbers',
  'clinician_day',
  'appointment_ids',
  'group_visit',
  'active_clients',
  'waitlist',
] as const
export type AudienceKind = (typeof AUDIENCE_KINDS)[number]

export const BULK_STATUSES = ['draft', 'scheduled', 'sending', 'paused', 'done', 'cancelled'] as const
export type BulkStatus = (typeof BULK_STATUSES)[number]

export const SKIP_REASONS = [
  'opted_out',
  'blocked',
  'no_texting_consent',
  'duplicates',
  'invalid',
  'no_number',
  'on_line_devices',
  'unavailable',
] as const
export type SkipReason = (typeof SKIP_REASONS)[number]
export type SkippedCounts = Record<SkipReason, number>

/** Despite the name, `start` and `end` (HH:MM) bound the window in which texts go out. */
export interface QuietHours {
  start: string
  end: string
  enabled: boolean
}

/** False when the window or the zone can't be read: the server has the last word. */
export function inQuietHours(window: QuietHours | null, timeZone: string | null, at: number): boolean {
  if (!window?.enabled) return false
  const { start, end } = window
  if (![start, end].every((time) => /^\d{2}:\d{2}$/.test(time))) return false
  try {
    const time = formatDate(at, 'clock24', timeZone ?? undefined)
    return start < end ? time < start || time >= end : time < start && time >= end
  } catch {
    return false
  }
}

/** Who a group text would reach, counted before it is sent. */
export interface BulkTextPreview {
  total: number
  sendable: number
  skipped: SkippedCounts
  /** The body may hold health details. */
  phi_warning: boolean
  daily_limit: number
  quiet_hours: QuietHours | null
  timezone: string | null
  quiet_now: boolean
  next_allowed_at: string | null
  /** The body as one person would get it. */
  sample: string | null
  would_cancel: number | null
  /** News about today's appointments may go out in quiet hours. */
  quiet_hours_exception: boolean
  /** False for an older server, which can't cancel appointments. */
  group_ready: boolean
  placeholders: string[] | null
  cancel_allowed: boolean | null
  /** Appointments that would be cancelled although their client can't be texted. */
  cancel_without_text: number
}

export interface BulkTextAudienceInfo {
  kind: AudienceKind
  list_name: string | null
  from: string | null
  to: string | null
  count: number
  summary: string | null
  clinician_name: string | null
  calendar_name: string | null
  starts_at: string | null
  appointment_count: number
}

export interface CancelledAppointments {
  count: number
  items: { id: string; starts_at: string | null; client_name: string | null }[]
}

/** One message that the server sends to everyone in an audience, person by person. Times are ISO-8601. */
export interface BulkText {
  id: string
  line_id: string
  moment: GroupMoment | null
  audience: BulkTextAudienceInfo | null
  body: string | null
  status: BulkStatus
  send_at: string | null
  quiet_hours_delayed: boolean
  counts: { total: number; sent: number; delivered: number; failed: number; skipped: number }
  /** People still waiting for the text. */
  remaining: number
  skipped_reasons: Record<string, number>
  failure_reasons: Record<string, number>
  failure_messages: Record<string, string>
  paused_reason: string | null
  resumes_at: string | null
  waiting_until: string | null
  waiting_reason: string | null
  phi_warning: boolean
  created_at: string | null
  finished_at: string | null
  replies: number
  reply_conversation_ids: string[]
  cancelled_appointments: CancelledAppointments
  cancel: { requested: boolean; state: 'pending' | 'done' | null; to_cancel: number; failed: number; ids: string[] }
  /** A cancel before this time stops every text. */
  undo_until: string | null
}

/** `error` is a sentence for the person. The code "UNKNOWN" says that the request may have been carried out. */
export interface BulkTextRefusal {
  ok: false
  error: string
  code?: string
  next_allowed_at?: string
  /** With "UNKNOWN" from a create: what to look for in the list. */
  lookFor?: CreateAttempt
}

export interface CreateAttempt {
  lineId: string
  kind: AudienceKind
  body: string
  /** The earliest that the server can have received it, on the server's clock. */
  since: number
}

/** Finds what a create made whose response was lost. */
export function findCreated(items: BulkText[], { lineId, kind, body, since }: CreateAttempt): BulkText | undefined {
  // The server may keep whole seconds only.
  const earliest = since - (since % 1000)
  return items.find(
    (item) =>
      item.line_id === lineId &&
      item.body === body &&
      (item.audience?.kind ?? kind) === kind &&
      item.status !== 'cancelled' &&
      Date.parse(item.created_at ?? '') >= earliest,
  )
}

export type BulkTextList = { available: false } | { available: true; items: BulkText[] }
export type BulkTextAnswer = { ok: true; bulk_text: BulkText } | BulkTextRefusal
export type BulkPreviewAnswer = ({ ok: true } & BulkTextPreview) | BulkTextRefusal
export type BulkCreateAnswer =
  | { ok: true; bulk_text: BulkText; queued_for_quiet_hours: boolean; undo_until: string | null }
  | BulkTextRefusal

/** What became of one text to many numbers. */
export interface BroadcastResult {
  ok: boolean
  sent: number
  failed: number
  skipped: { to: string; reason: string }[]
  scheduled: boolean
  textingPaused: boolean
  /** "UNKNOWN" when nobody can tell whether the texts went out. */
  error_code: string | null
  error_message: string | null
  not_sent?: string[]
  scheduled_ids?: string[]
}

/** Numbers that no text may go to. */
export interface RecipientCheck {
  opted_out: string[]
  blocked: string[]
}
