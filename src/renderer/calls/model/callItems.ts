import type { CallHistoryRow, CrisisReason, VoicemailRecord } from '#shared/callHistory.ts'
import { phoneKey, samePhone } from '#shared/phone.ts'
import { firstName } from '#shared/words.ts'

export type CallKind = 'outgoing' | 'crisis' | 'screened' | 'ai' | 'forwarded' | 'voicemail' | 'missed' | 'answered'

interface Mark {
  at: number
  by: string | null
}

/** One entry of a list of calls. */
export interface CallItem {
  call: CallHistoryRow
  kind: CallKind
  /** The other party's number. Without digits when it was withheld or can't be opened. */
  phone: string
  voicemail: { id: string; durationS: number | null; listened: boolean } | undefined
  /** Whether it is for this person to deal with. */
  mine: boolean
  calledBack: boolean
  /** Somebody has talked with the caller since. */
  spokenWith: boolean
  seen: boolean
  /** First names, of inbound calls only. */
  calledBackBy: string | undefined
  answeredBy: string | undefined
  callback: { id: string; bestTime: string | null; done: boolean } | undefined
  handled: (Mark & { reason: CrisisReason | null }) | undefined
  done: Mark | undefined
  allowed: Mark | undefined
}

const UNANSWERED = new Set(['voicemail', 'missed', 'no_answer'])
/** What a call can still say after the AI receptionist has taken it. */
const NOT_FINAL_FOR_AI = new Set(['missed', 'no_answer', 'ringing', 'answered'])

export const remoteNumber = (row: CallHistoryRow): string =>
  row.direction === 'outbound' ? row.to_number : row.from_number

export const isCrisisOutcome = (outcome: string): boolean => outcome === 'crisis_escalated' || outcome === 'crisis_988'

export const isScreenedCrisis = (row: CallHistoryRow): boolean => isCrisisOutcome(row.outcome) && !!row.screening

export const nobodyAnswered = ({ outcome }: CallHistoryRow): boolean => outcome === 'missed' || outcome === 'no_answer'

/** Whoever was put through to somebody who didn't answer, and left no request, still waits. */
const reachedNobody = (row: CallHistoryRow): boolean =>
  nobodyAnswered(row) && row.ai_transfer?.status === 'missed' && !row.callback

export const isAiCallRow = (row: CallHistoryRow): boolean =>
  row.direction !== 'outbound' &&
  NOT_FINAL_FOR_AI.has(row.outcome) &&
  !!(row.ai_transfer ?? row.callback) &&
  !reachedNobody(row)

export function kindOf(row: CallHistoryRow, hasVoicemail: boolean): CallKind {
  const { outcome } = row
  if (row.direction === 'outbound') return 'outgoing'
  if (isCrisisOutcome(outcome)) return 'crisis'
  if (outcome === 'screened_out' || outcome === 'screening' || row.screening?.action === 'end') return 'screened'
  if (outcome === 'ai_handled' || isAiCallRow(row)) return 'ai'
  if (outcome === 'forwarded') return 'forwarded'
  if (outcome === 'voicemail' || (hasVoicemail && UNANSWERED.has(outcome))) return 'voicemail'
  return nobodyAnswered(row) ? 'missed' : 'answered'
}

/** An outgoing call that failed never left this computer, so nothing happened with the client. */
export const neverLeft = ({ direction, outcome }: CallHistoryRow): boolean =>
  direction === 'outbound' && outcome === 'failed'

/** A forwarded call without any talk rang at a phone that nobody picked up. */
export const reachesCaller = (call: CallHistoryRow): boolean =>
  call.direction === 'outbound'
    ? !neverLeft(call)
    : call.outcome === 'answered' || (call.outcome === 'forwarded' && !!call.duration_s)

/** An unheard voicemail still waits after a call back that nobody answered. */
export const spokeWithCaller = (call: CallHistoryRow): boolean =>
  reachesCaller(call) && (call.direction === 'inbound' || call.outcome === 'answered')

/** Tells whether there was such a call with a number after a given time. */
function reachedAfter(
  calls: readonly CallHistoryRow[],
  reaches: (call: CallHistoryRow) => boolean,
): (phone: string, at: number) => boolean {
  // By phone key, then by spelling: numbers of two countries can share a key.
  const latest = new Map<string, Map<string, number>>()
  for (const row of calls) {
    if (!reaches(row)) continue
    const phone = remoteNumber(row)
    const spellings = latest.get(phoneKey(phone)) ?? new Map<string, number>()
    latest.set(phoneKey(phone), spellings.set(phone, Math.max(row.created_at, spellings.get(phone) ?? 0)))
  }
  return (phone, at) =>
    [...(latest.get(phoneKey(phone)) ?? [])].some(([other, reached]) => reached > at && samePhone(phone, other))
}

const markOf = (at: number | null, by: string | null): Mark | undefined => (at ? { at, by } : undefined)

/** Newest first. */
export function buildCallItems(
  calls: readonly CallHistoryRow[],
  voicemails: readonly VoicemailRecord[],
  linesOfOthers: ReadonlySet<string> = new Set(),
): CallItem[] {
  const wasReached = reachedAfter(calls, reachesCaller)
  const wasSpokenWith = reachedAfter(calls, spokeWithCaller)
  const voicemailOf = new Map(voicemails.map((voicemail) => [voicemail.call_id, voicemail]))

  return calls
    .toSorted((one, other) => other.created_at - one.created_at)
    .map((call) => {
      const inbound = call.direction !== 'outbound'
      const phone = remoteNumber(call)
      const left = !call.recording_deleted && UNANSWERED.has(call.outcome) ? voicemailOf.get(call.id) : undefined
      const request = call.callback ?? undefined
      const handled = markOf(call.crisis_handled_at, call.crisis_handled_by_name)
      return {
        call,
        kind: kindOf(call, !!left),
        phone,
        voicemail: left && { id: left.id, durationS: left.duration_s, listened: !!left.listened_at },
        mine: !linesOfOthers.has(call.line_id),
        calledBack: inbound && (!!call.called_back_at || wasReached(phone, call.created_at)),
        spokenWith: inbound && wasSpokenWith(phone, call.created_at),
        seen: !!call.seen_at,
        calledBackBy: inbound ? firstName(call.called_back_by_name) : undefined,
        answeredBy: inbound ? firstName(call.answered_by_name) : undefined,
        callback: request && { id: request.id, bestTime: request.best_time, done: !!request.done_at },
        handled: handled && { ...handled, reason: call.crisis_handled_reason },
        done: markOf(call.done_at, call.done_by_name),
        allowed: markOf(call.allowed_at, call.allowed_by_name),
      }
    })
}

export const isNewMissed = ({ kind, seen, calledBack, done }: CallItem): boolean =>
  kind === 'missed' && !seen && !calledBack && !done

export const isNewVoicemail = ({ kind, voicemail, seen, spokenWith, done }: CallItem): boolean =>
  kind === 'voicemail' && !voicemail?.listened && !seen && !spokenWith && !done

/** A call back that nobody answered, or only for a moment, doesn't close it. */
export const isOpenCrisis = ({ call }: Pick<CallItem, 'call'>): boolean => call.crisis_open

export const hasOpenCallback = ({ callback }: CallItem): boolean => !!callback && !callback.done

/** Screening itself hung up, rather than the caller. */
export const isEndedByScreening = ({ kind, call }: CallItem): boolean =>
  kind === 'screened' && call.outcome !== 'screening' && !call.screening?.caller_left

/** Whether there is anything to call, text or block. */
export const hasNumber = (phone: string): boolean => phoneKey(phone) !== ''
