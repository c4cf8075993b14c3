/**
 * Defines what a text to a group can carry: the moment it is sent for, its options and its
 * audience. The audience's `kind` decides which other fields go with it.
 */
export const GROUP_MOMENTS = [
  'clinician_out',
  'office_closed',
  'running_late',
  'session_update',
  'practice_update',
  'openings',
  'other',
] as const

/**
 * Each option may be left out. A moment added to GROUP_MOMENTS is allowed here at once.
 */
export interface BulkTextOptions {
  moment?: (typeof GROUP_MOMENTS)[number]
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
