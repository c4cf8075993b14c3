import type { CallScreening } from './callScreening.ts'

export const CRISIS_REASONS = ['called_back', 'reached_other_way', 'handled_by_on_call'] as const
export type CrisisReason = (typeof CRISIS_REASONS)[number]

export const CRISIS_STEP_KINDS = ['flagged', 'tried', 'lifeline', '988_given', 'caller_left', 'failed'] as const
export const CRISIS_STEP_RESULTS = ['connected', 'no_answer', 'voicemail', 'failed'] as const
export const TRANSFER_STATUSES = ['ringing', 'answered', 'missed'] as const

export interface CrisisStep {
  kind: (typeof CRISIS_STEP_KINDS)[number]
  at: number | null
  /** Only of a "tried" step. */
  name?: string | null
  result?: (typeof CRISIS_STEP_RESULTS)[number]
}

export interface AiTransfer {
  to_name: string
  status: (typeof TRANSFER_STATUSES)[number]
  answered_by_name: string | null
}

/** What can follow once a client has turned to the practice. */
export type FollowUp =
  /** Somebody marked it as done, or as handled. */
  | 'done'
  /** Somebody talked with the client for two minutes, or for five if the call was forwarded. */
  | 'talk'
  /** An answered call that was shorter, or whose length isn't known: it may have reached a mailbox or a greeting. */
  | 'shortCall'
  /** An answer that a person wrote. */
  | 'reply'
  /** It was heard or read on this computer. */
  | 'opened'
  /** A call back that rang, and that the client didn't answer. */
  | 'unanswered'
  /** A call back that still rings. */
  | 'ringing'

/** The page of calls, opened at one of them. */
export const callPath = (callId: string): string => `/calls?call=${encodeURIComponent(callId)}`

/** A call as the screens get it. Times are epoch milliseconds; an unknown number is the empty string. */
export interface CallHistoryRow {
  id: string
  line_id: string
  direction: string
  from_number: string
  to_number: string
  duration_s: number | null
  outcome: string
  created_at: number
  recording_deleted: boolean
  /** The row that this computer wrote for the call before the service's row replaced it. */
  merged_local_id: string | null
  server_call_id: string | null
  /** Marked as done on this computer only, since the service keeps no such mark for it. */
  seen_at: number | null
  answered_by_name: string | null
  called_back_at: number | null
  called_back_by_name: string | null
  done_at: number | null
  done_by_name: string | null
  /** When its voicemail or recording was heard here: 0 for not yet, null without one, or if it was deleted unheard. */
  heard_at: number | null
  allowed_at: number | null
  allowed_by_name: string | null
  /** What the caller still waits for. Lists hold these calls however many came since. */
  waits: 'crisis' | 'voicemail' | 'missed' | null
  /** Why the caller no longer waits; null while they do, and for calls that left nothing to do. */
  ended_by: FollowUp | null
  /** The last call with this client since. */
  followed_by: { at: number; was: FollowUp; outbound: boolean; seconds: number | null } | null
  /** The caller's number is sealed with a key that this computer lacks. */
  caller_shut: boolean
  crisis_status: string | null
  crisis_connected_to: string | null
  crisis_steps: CrisisStep[] | null
  crisis_handled_at: number | null
  crisis_handled_by_name: string | null
  crisis_handled_reason: CrisisReason | null
  screening: CallScreening | null
  ai_transfer: AiTransfer | null
  /** What the caller asked of the AI receptionist. `phone` is where to call back, if it isn't where they called from. */
  callback: { id: string; phone: string | null; best_time: string | null; waits: boolean } | null
}

/** A voicemail or a call recording. The audio stays in the main process until someone plays it. */
export interface VoicemailRecord {
  id: string
  call_id: string
  line_id: string
  from_number: string
  created_at: number
  duration_s: number | null
  listened_at: number | null
}

export interface VoicemailAudio {
  audio_b64: string
  duration_s: number | null
  mime: string
}

/** A number that passed to somebody else. */
export interface HandedOn {
  phone: string
  until: number
}

export interface LineCallSummary {
  total_calls: number
  avg_duration_s: number | null
  /** Those whose callers still wait, however old. */
  unlistened_voicemails: number
}

/** A caller asked the AI receptionist to be called or e-mailed back. */
export interface CallbackRequest {
  id: string
  line_id: string
  call_id: string | null
  /** Where to call back, as they gave it. */
  caller_phone: string | null
  called_from: string | null
  caller_email: string | null
  best_time: string | null
  department: string | null
  reason: string | null
  created_at: number
  done_at: number | null
}

/**
 * `error` is a sentence for the person. After the code "UNKNOWN" the call may carry the mark. With `onlyHere`, colleagues don't
 * see it.
 */
export type MarkResult = { ok: true; onlyHere?: boolean } | { ok: false; error: string; code?: string }

export type AllowResult =
  | { ok: true; allowed: { at: number; by_name: string | null } | null }
  | { ok: false; error: string; code?: string }

export const BLOCKED_CALLS_DAYS = 30

export interface BlockedCallRecord {
  id: string
  line_id: string
  created_at: number
  reason: 'block_list'
  /** Empty when this computer can't open it. */
  from_number: string
}

export const BLOCK_SOURCES = ['settings', 'call', 'message', 'contact', 'line'] as const
export type BlockSource = (typeof BLOCK_SOURCES)[number]

export interface BlockedNumberRow {
  number: string
  lines: { line_id: string; line_name: string | null }[]
  blocked_by: { name: string | null } | null
  /** ISO time. */
  blocked_at: string | null
  source: BlockSource | null
}

export interface BlockedNumberList {
  line_count: number
  can_edit: boolean
  numbers: BlockedNumberRow[]
}
