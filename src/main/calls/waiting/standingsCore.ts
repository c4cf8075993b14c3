import type { IsBlocked } from '#main/calls/blocked/blockedNumbersCore.ts'
import type { CallbackRow, CallbacksStore } from '#main/calls/feed/callbacksStore.ts'
import { readCall, type ReadCall, type StoredCall } from '#main/calls/feed/storedCall.ts'
import { shortError, type LogEvent } from '#main/core/logEvent.ts'
import { readUpTo } from '#main/lines/textIds.ts'
import type { CallHistoryRow, FollowUp } from '#shared/calls/callHistory.ts'
import { gaveUp } from '#shared/calls/callKind.ts'
import { samePhone, toE164Number } from '#shared/clients/phone.ts'
import { endOf, waitsSince, wasDoneBefore, wishOf, type Wish } from '#shared/messages/waiting.ts'
import { HOUR_MS } from '#shared/time/day.ts'

import type { FollowUpCall, FollowUpsOf } from './followUpsCore.ts'
import type { RepliesStore } from './repliesStore.ts'

export interface StandingsDeps {
  followUps: () => Promise<FollowUpsOf>
  replies: Pick<RepliesStore, 'repliesTo'>
  callbacks: Pick<CallbacksStore, 'callbacksForCalls'>
  knownBlocked: () => IsBlocked
  /** When this computer first read the line; 0 if it hasn't. */
  knownSince: (lineId: string) => number
  now: () => number
  warn: LogEvent
}

type Standing = Pick<CallHistoryRow, 'waits' | 'ended_by' | 'followed_by'>

type WantsCallback = Pick<CallbackRow, 'lineId' | 'callerPhone' | 'createdAt' | 'doneAt'> &
  Partial<Pick<CallbackRow, 'calledFrom'>>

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

/** Resolves with functions that tell, as of now, who still waits. They answer for many calls at once. */
export const createStandings =
  ({ callbacks, knownBlocked, knownSince, now, warn, ...deps }: StandingsDeps) =>
  async () => {
    const since = await deps.followUps()
    const isBlocked = knownBlocked()
    const isRecent = (wish: Parameters<typeof waitsSince>[0], at: number, lineId: string) =>
      at >= waitsSince(wish, now(), knownSince(lineId))

    /** Also with the number at which the client asked to be called. Newest first. */
    function callsWith(at: number, phone: string, asked: string | null | undefined): readonly FollowUpCall[] {
      const { calls } = since(phone, at)
      if (!asked || samePhone(asked, phone)) return calls
      return [...calls, ...since(asked, at).calls].toSorted((one, other) => other.at - one.at)
    }

    /** Whoever writes on another computer has heard the voicemail there, or still finds it there. */
    function hasReply({ line_id, from_number, created_at, heard_at }: ReadCall, wish: Wish): boolean {
      if (wish === 'crisis' || (wish === 'voicemail' && !heard_at)) return false
      const replies = deps.replies.repliesTo(line_id, from_number, created_at)
      return replies.some((text) => text.sender_id !== null || readUpTo(text) > (heard_at ?? 0))
    }

    /** What was done about the call itself. */
    function marksOf(call: ReadCall, wish: Wish, last: FollowUpCall | undefined): FollowUp[] {
      const done = wish === 'crisis' ? call.crisis_handled_at : (call.done_at ?? call.seen_at)
      // Whoever has heard the voicemail, and is done with it, may press "Done" as early.
      const isUnheard = wish === 'voicemail' && !call.heard_at
      const isDone = done !== null && !(isUnheard && wasDoneBefore(call, done))
      return [
        ...(isDone ? (['done'] as const) : []),
        ...(hasReply(call, wish) ? (['reply'] as const) : []),
        ...(call.heard_at ? (['opened'] as const) : []),
        ...(call.called_back_at !== null && last?.was !== 'ringing' ? (['unanswered'] as const) : []),
      ]
    }

    function ofCall(call: ReadCall): Standing {
      if (call.direction === 'outbound') return { waits: null, ended_by: null, followed_by: null }
      const calls = callsWith(call.created_at, call.from_number, call.callback?.phone)
      const [last] = calls
      const wish = wishOf(call, call.heard_at !== null)
      // The service doesn't say how a call went that this computer knows nothing of.
      const calledBack = call.called_back_at && {
        at: call.called_back_at,
        was: 'shortCall' as const,
        outbound: true,
        seconds: null,
      }
      const followed_by = last
        ? { at: last.at, was: last.was, outbound: last.outbound, seconds: last.seconds }
        : calledBack || null
      // Whoever is blocked waits for nobody, but a crisis is looked at all the same.
      if (!wish || (wish !== 'crisis' && isBlocked(call.line_id, call.from_number)))
        return { waits: null, ended_by: null, followed_by }
      const ended_by = endOf(wish, call.line_id, calls, marksOf(call, wish, last))
      const waits = isRecent(wish, call.created_at, call.line_id) && !ended_by ? wish : null
      return { waits, ended_by, followed_by }
    }

    function ofCallback({ lineId, callerPhone, calledFrom = null, createdAt, doneAt }: WantsCallback) {
      const phone = callerPhone ?? calledFrom ?? ''
      const talk = callsWith(createdAt, phone, calledFrom).find((call) => endOf('callback', lineId, [call]))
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
