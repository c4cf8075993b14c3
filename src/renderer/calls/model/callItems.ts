import type { CallHistoryRow, CrisisReason, VoicemailRecord } from '#shared/calls/callHistory.ts'
import {
  concerns,
  isCrisisOutcome,
  kindOf,
  mayHaveVoicemail,
  remoteNumber,
  type CallKind,
} from '#shared/calls/callKind.ts'
import { phoneKey } from '#shared/clients/phone.ts'
import { firstName } from '#shared/values/words.ts'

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
  /** There was a call with this client since. */
  calledBack: boolean
  /** First names, of inbound calls only. */
  calledBackBy: string | undefined
  answeredBy: string | undefined
  callback: { id: string; bestTime: string | null; waits: boolean } | undefined
  handled: (Mark & { reason: CrisisReason | null }) | undefined
  done: Mark | undefined
  allowed: Mark | undefined
}

export const isScreenedCrisis = (row: CallHistoryRow): boolean => isCrisisOutcome(row.outcome) && !!row.screening

/** An outgoing call that failed never left this computer, so nothing happened with the client. */
export const neverLeft = ({ direction, outcome }: CallHistoryRow): boolean =>
  direction === 'outbound' && outcome === 'failed'

const markOf = (at: number | null, by: string | null): Mark | undefined => (at ? { at, by } : undefined)

/** Newest first. */
export function buildCallItems(
  calls: readonly CallHistoryRow[],
  voicemails: readonly VoicemailRecord[],
  linesOfOthers: ReadonlySet<string> = new Set(),
  admin = false,
): CallItem[] {
  const voicemailOf = new Map(voicemails.map((voicemail) => [voicemail.call_id, voicemail]))

  return calls
    .toSorted((one, other) => other.created_at - one.created_at)
    .map((call) => {
      const inbound = call.direction !== 'outbound'
      const phone = remoteNumber(call)
      const left = !call.recording_deleted && mayHaveVoicemail(call) ? voicemailOf.get(call.id) : undefined
      const request = call.callback ?? undefined
      const handled = markOf(call.crisis_handled_at, call.crisis_handled_by_name)
      return {
        call,
        kind: kindOf(call, !!left),
        phone,
        voicemail: left && { id: left.id, durationS: left.duration_s, listened: !!left.listened_at },
        mine: concerns(call, linesOfOthers, admin),
        calledBack: inbound && call.followed_by !== null,
        calledBackBy: inbound ? firstName(call.called_back_by_name) : undefined,
        answeredBy: inbound ? firstName(call.answered_by_name) : undefined,
        callback: request && { id: request.id, bestTime: request.best_time, waits: request.waits },
        handled: handled && { ...handled, reason: call.crisis_handled_reason },
        done: markOf(call.done_at, call.done_by_name),
        allowed: markOf(call.allowed_at, call.allowed_by_name),
      }
    })
}

export const isNewMissed = ({ call }: Pick<CallItem, 'call'>): boolean => call.waits === 'missed'

export const isNewVoicemail = ({ call }: Pick<CallItem, 'call'>): boolean => call.waits === 'voicemail'

export const isOpenCrisis = ({ call }: Pick<CallItem, 'call'>): boolean => call.waits === 'crisis'

export const hasOpenCallback = ({ callback }: CallItem): boolean => callback?.waits === true

/** Screening itself hung up, rather than the caller. */
export const isEndedByScreening = ({ kind, call }: CallItem): boolean =>
  kind === 'screened' && call.outcome !== 'screening' && !call.screening?.caller_left

/** Whether there is anything to call, text or block. */
export const hasNumber = (phone: string): boolean => phoneKey(phone) !== ''
