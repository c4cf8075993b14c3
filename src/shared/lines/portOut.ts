// Another phone company asks to take over one of the practice's numbers.
import { oneOf, recordOf, textOrNull } from '#shared/values/read.ts'

export const STAGES = ['needs_answer', 'confirmed', 'moving', 'stopping', 'needs_ops', 'moved', 'stopped'] as const
export type PortOutStage = (typeof STAGES)[number]

export interface PortOutNumber {
  number: string
  kind: 'voice' | 'fax'
  lineId: string | null
  faxNumberId: string | null
  displayName: string | null
}

export interface PortOutRequest {
  id: string
  /** The service's own word; only `stage` decides anything. */
  status: string
  stage: PortOutStage
  numbers: PortOutNumber[]
  requestedThrough: string | null
  nameOnRequest: string | null
  requestedMoveDate: string | null
  moveDate: string | null
  requestedAt: string | null
  answerBy: string | null
  answer: { value: 'mine' | 'not_mine'; bySub: string; byName: string | null; at: string } | null
  /** `by` is "auto" when nobody answered in time. */
  decision: { action: 'authorized' | 'rejected'; by: unknown; at: string } | null
  needsOps: boolean
  completedAt: string | null
}

/** An open request, as a line or a fax number names it. */
export interface LinePortOut {
  id: string
  stage: PortOutStage
  answerBy: string | null
  moveDate: string | null
  requestedThrough: string | null
  confirmedAt: string | null
}

export interface LinePortOutStopped {
  id: string
  at: string
  by: 'practice' | 'new_provider' | 'network'
}

export interface MovedAwayNumber {
  id: string
  kind: 'voice' | 'fax'
  displayName: string | null
  number: string | null
  movedAwayAt: string
  movedTo: string | null
  portOutId: string | null
}

/** What a new provider needs to take over one number. The transfer PIN is shown only on request. */
export interface MoveDetails {
  kind: 'voice' | 'fax'
  id: string
  number: string
  displayName: string | null
  nameOnAccount: string | null
  alsoKnownAs: string | null
  serviceAddress: string | null
  accountNumber: string
  billingNumber: string
  otherNumbers: number
  sharedBillingNumber: string | null
  pin: {
    enabled: boolean
    isSet: boolean
    chosenAt: string | null
    lastShownAt: string | null
    lastShownByName: string | null
  }
  portOut: LinePortOut | null
  helpUrl: string
}

/** A line or a fax number, never both. */
export type PortOutTarget = { lineId: string } | { faxNumberId: string }

export type PortOutResult<Value> =
  | { ok: true; value: Value }
  /** Status 0 means no connection; `message` can be shown as it is. */
  | { ok: false; status: number; code: string | null; message: string }

/** The ids of requests, lines and fax numbers. */
export const PORT_OUT_ID = /^[A-Za-z0-9_-]{1,80}$/

/** An unknown stage counts as unanswered, so that nobody misses a deadline. */
export const stageOf = (value: unknown): PortOutStage => oneOf(STAGES, value) ?? 'needs_answer'

/** `port_out` of a line or a fax number. */
export function toLinePortOut(value: unknown): LinePortOut | null {
  const { id, stage, answer_by, move_date, requested_through, confirmed_at } = recordOf(value)
  if (typeof id !== 'string') return null
  return {
    id,
    stage: stageOf(stage),
    answerBy: textOrNull(answer_by),
    moveDate: textOrNull(move_date),
    requestedThrough: textOrNull(requested_through),
    confirmedAt: textOrNull(confirmed_at),
  }
}

/** `port_out_stopped` of a line or a fax number. */
export function toLinePortOutStopped(value: unknown): LinePortOutStopped | null {
  const { id, at, by } = recordOf(value)
  if (typeof id !== 'string' || typeof at !== 'string') return null
  return { id, at, by: oneOf(['practice', 'new_provider'], by) ?? 'network' }
}
