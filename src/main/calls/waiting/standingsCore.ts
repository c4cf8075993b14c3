import type { IsBlocked } from '#main/calls/blocked/blockedNumbersCore.ts'
import type { CallbackRow, CallbacksStore } from '#main/calls/feed/callbacksStore.ts'
import { readCall, type ReadCall, type StoredCall } from '#main/calls/feed/storedCall.ts'
import { shortError, type LogEvent } from '#main/core/logEvent.ts'
import type { CallHistoryRow, FollowUp } from '#shared/calls/callHistory.ts'
import { gaveUp } from '#shared/calls/callKind.ts'
import { samePhone, toE164Number } from '#shared/clients/phone.ts'
import { endOf, waitsSince, wasDoneBefore, wishOf, type Wish } from '#shared/messages/waiting.ts'
import { HOUR_MS } from '#shared/time/day.ts'

import { callsAt, type FollowUpsOf } from './followUpsCore.ts'

export interface StandingsDeps {
  followUps: () => Promise<FollowUpsOf>
  callbacks: Pick<CallbacksStore, 'callbacksForCalls' | 'askedFrom' | 'askedBefore'>
  knownBlocked: () => IsBlocked
  /** When this computer first read the line; 0 if it hasn't. */
  knownSince: (lineId: string) => number
  now: () => number
  warn: LogEvent
}

type Standing = Pick<CallHistoryRow, 'waits' | 'ended_by' | 'followed_by'>

type WantsCallback = Pick<CallbackRow, 'lineId' | 'callerPhone' | 'createdAt' | 'doneAt'> &
  Partial<Pick<CallbackRow, 'calledFrom'>> & {
    /** Somebody else has the phone too, and may have been the one on it. */
    isOthersPhone?: boolean
  }

/** By then, nobody is being rung any more for whoever was put through. */
const LONGEST_RING_MS = HOUR_MS
/** The service may list a call as ringing until somebody hangs up. */
const LONGEST_CALL_MS = 3 * HOUR_MS

/** What the service never finished, such as after an outage, had reached nobody as far as anyone can tell. */
function endRinging(call: ReadCall, age: number): void {
  if (age > LONGEST_RING_MS) {
    if (call.ai_transfer?.status === 'ringing') call.ai_transfer.status = 'missed'
    if (call.crisis_status === 'dialing' || call.crisis_status === 'awaiting_press') call.crisis_status = null
  }
  const isUnfinished =
    call.outcome === 'ringing' ||
    call.outcome === 'screening' ||
    (call.outcome === 'forwarded' && call.duration_s === 0)
  if (age > LONGEST_CALL_MS && isUnfinished) call.outcome = 'missed'
}

/** What was done about the call itself. */
function marksOf(call: ReadCall, wish: Wish, wasCalledBack: boolean): FollowUp[] {
  const done = wish === 'crisis' ? call.crisis_handled_at : (call.done_at ?? call.seen_at)
  const isDone = done !== null && !(wish === 'voicemail' && wasDoneBefore(call, done))
  return [
    ...(isDone ? (['done'] as const) : []),
    ...(call.heard_at ? (['opened'] as const) : []),
    ...(wasCalledBack ? (['unanswered'] as const) : []),
  ]
}

/** Resolves with functions that tell, as of now, who still waits. They answer for many calls at once. */
export const createStandings =
  ({ followUps, callbacks, knownBlocked, knownSince, now, warn }: StandingsDeps) =>
  async () => {
    const since = await followUps()
    const isBlocked = knownBlocked()
    const isRecent = (wish: Parameters<typeof waitsSince>[0], at: number, lineId: string) =>
      at >= waitsSince(wish, now(), knownSince(lineId))

    /**
     * At the number where a caller asked to be called. If it is another client's, or another client asked for it too, as from
     * a shelter, that client may have been on the phone.
     */
    function callsWhereAsked(phone: string, calledFrom: string | null, at: number, lineId?: string) {
      const { calls, isOthers } = since(phone, at, lineId)
      if (!calledFrom || samePhone(phone, calledFrom) || calls.length === 0) return calls
      const isShared =
        isOthers(calledFrom) || callbacks.askedFrom(phone).some((other) => since(other, at).isOthers(calledFrom))
      return isShared ? calls.map((call) => ({ ...call, onSharedPhone: true })) : calls
    }

    /**
     * Whoever had asked to be called elsewhere is called there, also if they rang in vain since, unless it may have been
     * somebody else on their phone, or the phone has passed on since.
     */
    function talkElsewhere({ from_number, created_at }: ReadCall): FollowUp | null {
      const { isShared, hadNumberAt } = since(from_number, created_at)
      if (isShared) return null
      const asked = callbacks.askedBefore(from_number, created_at).filter(({ at }) => hadNumberAt(at))
      return endOf(
        'callback',
        asked.flatMap(({ phone }) => callsAt(callsWhereAsked(phone, from_number, created_at), phone)),
      )
    }

    function ofCall(call: ReadCall): Standing {
      if (call.direction === 'outbound') return { waits: null, ended_by: null, followed_by: null }
      const { calls: own, hadNumberAt } = since(call.from_number, call.created_at, call.line_id)
      const asked = call.callback?.phone
      const elsewhere = asked ? callsWhereAsked(asked, call.from_number, call.created_at, call.line_id) : []
      const wish = wishOf(call, call.heard_at !== null)
      const all = elsewhere.length > 0 ? [...own, ...elsewhere].toSorted((one, other) => other.at - one.at) : own
      const calls = callsAt(all, call.from_number, asked)
      // The service goes by the number, which may have passed to somebody else. It doesn't say how the call went.
      const calledBackAt = call.called_back_at !== null && hadNumberAt(call.called_back_at) ? call.called_back_at : null
      const calledBack = calledBackAt && { at: calledBackAt, was: 'shortCall' as const, outbound: true, seconds: null }
      const [last] = calls
      const followed_by = last
        ? { at: last.at, was: last.was, outbound: last.outbound, seconds: last.seconds }
        : calledBack || null
      // Whoever is blocked waits for nobody, but a crisis is looked at all the same.
      if (!wish || (wish !== 'crisis' && isBlocked(call.line_id, call.from_number)))
        return { waits: null, ended_by: null, followed_by }
      const wasCalledBack = calledBackAt !== null && last?.was !== 'ringing'
      const isDue = isRecent(wish, call.created_at, call.line_id)
      const ended_by =
        endOf(wish, calls, marksOf(call, wish, wasCalledBack)) ??
        (isDue && wish === 'missed' ? talkElsewhere(call) : null)
      return { waits: isDue && !ended_by ? wish : null, ended_by, followed_by }
    }

    function ofCallback({ lineId, callerPhone, calledFrom = null, createdAt, doneAt, isOthersPhone }: WantsCallback) {
      const phone = callerPhone ?? calledFrom ?? ''
      const calls = callsAt(callsWhereAsked(phone, calledFrom, createdAt, lineId), phone, calledFrom)
      const talk = isOthersPhone ? undefined : calls.find((call) => endOf('callback', [call]))
      const done_at = doneAt ?? talk?.at ?? null
      const waits = done_at === null && isRecent('callback', createdAt, lineId) && !isBlocked(lineId, phone)
      return { done_at, waits }
    }

    function askedOf(request: CallbackRow, calledFrom: string): CallHistoryRow['callback'] {
      // Null also for what the AI receptionist misheard.
      const phone = toE164Number(request.callerPhone ?? '')
      return {
        id: request.id,
        phone: samePhone(phone, calledFrom) ? null : phone,
        best_time: request.bestTime,
        waits: ofCallback(request).waits,
      }
    }

    function callbacksOf(rows: StoredCall[]) {
      try {
        return callbacks.callbacksForCalls(rows.map(({ id }) => id))
      } catch (error) {
        warn('call_callbacks_unreadable', { error: shortError(error) })
        return null
      }
    }

    function present(rows: StoredCall[]): CallHistoryRow[] {
      const requests = callbacksOf(rows)
      return rows.map((row) => {
        const request = requests?.get(row.id)
        const call = readCall(row, request ? askedOf(request, row.from_number) : null)
        endRinging(call, now() - call.created_at)
        if (gaveUp(call) && since(call.from_number, call.created_at).isContact) call.outcome = 'missed'
        return Object.assign(call, ofCall(call))
      })
    }

    return { present, ofCallback }
  }

export type Standings = Awaited<ReturnType<ReturnType<typeof createStandings>>>
