import type { CallCard } from '#main/calls/card/callWindowCore.ts'
import { shortError, type LogEvent } from '#main/core/logEvent.ts'
import { isFinished, isRingingHere, isRunning, type ActiveCall, type CallStatus } from '#shared/calls/calls.ts'

import { durationOf, isValidTransition, outcomeOf, stampEnd } from './callRules.ts'

const RINGING_TIMEOUT_MS = 120_000
/** The page gives up on an answer after 21 seconds, and says so. */
const CONNECTING_TIMEOUT_MS = 30_000
const END_CLEAR_MS = 3000
const COULD_NOT_CONNECT = "Couldn't connect the call"

export interface CurrentCallDeps {
  card: CallCard
  broadcastCallState: (call: ActiveCall | null) => void
  persistCallToHistory: (call: ActiveCall, outcome: ReturnType<typeof outcomeOf>) => void
  epochGuard: () => () => boolean
  now: () => number
  info: LogEvent
  warn: LogEvent
}

/** The live record, with what only the main process knows about it. */
export interface Tracked {
  call: ActiveCall
  /** Every server id that the call goes by. */
  serverIds: string[]
  sentToAi: boolean
  showsScreening: boolean
  /** The service says that someone has answered, here or elsewhere. */
  wasAnswered: boolean
  inSameSession: () => boolean
}

/** The one call's state machine. It keeps the card, the screens and the history in step with the call's status. */
export function createCurrentCall({ card, now, info, warn, ...deps }: CurrentCallDeps) {
  let current: Tracked | null = null
  /** The limit of a ring or of an answer, the tick of a call, or the removal of an ended one: never two at once. */
  let timer: NodeJS.Timeout | undefined

  const getActiveCall = (): ActiveCall | null => current && { ...current.call }
  const broadcastCallState = () => deps.broadcastCallState(getActiveCall())
  const named = (callId?: string) => (callId === undefined || callId === current?.call.id ? current : null)

  function setTimer(next?: NodeJS.Timeout): void {
    clearTimeout(timer)
    timer = next?.unref()
  }

  /** Replaces whatever call there was. The caller broadcasts. */
  function begin(call: ActiveCall): Tracked {
    current = {
      call,
      serverIds: [],
      sentToAi: false,
      showsScreening: false,
      wasAnswered: false,
      inSameSession: deps.epochGuard(),
    }
    setTimer(isRingingHere(call) ? setTimeout(() => ringTimedOut(call), RINGING_TIMEOUT_MS) : undefined)
    return current
  }

  function ringTimedOut({ id }: ActiveCall): void {
    warn('call_ringing_timeout', { call_id: id, after_ms: RINGING_TIMEOUT_MS })
    updateCallStatus('ended', undefined, id)
  }

  /** The page was still loading when Answer was pressed, say. Left alone, the call would refuse every later one. */
  function answerTimedOut({ id }: ActiveCall): void {
    warn('call_connecting_timeout', { call_id: id, after_ms: CONNECTING_TIMEOUT_MS })
    updateCallStatus('failed', undefined, id)
  }

  function tick(call: ActiveCall): void {
    call.duration = durationOf(call, now())
    broadcastCallState()
  }

  function finish({ call, sentToAi, wasAnswered, inSameSession }: Tracked, before: CallStatus): void {
    setTimer()
    stampEnd(call, now())
    // The database now belongs to another practice or person.
    if (!inSameSession()) return
    const outcome = outcomeOf(call, sentToAi, before)
    // Somebody else is talking to the caller, who must not look like a missed one meanwhile.
    if (wasAnswered && call.answeredAt === null && outcome !== 'ai_handled') return
    try {
      deps.persistCallToHistory(call, outcome)
      info('call_persisted', { call_id: call.id, outcome, duration: call.duration, linked: Boolean(call.serverCallId) })
    } catch (error) {
      warn('call_persist_failed', { call_id: call.id, error: shortError(error) })
    }
  }

  function showOnCard({ status, direction, held }: ActiveCall, before: CallStatus, reason?: string): void {
    const view = card.currentView()
    const showsAttempt = direction === 'outbound' ? view === 'outbound' : before === 'connecting' && view === 'inbound'
    if (status === 'failed' && showsAttempt)
      card.showFailure(reason ? `${COULD_NOT_CONNECT}. ${reason}` : COULD_NOT_CONNECT)
    else if (isFinished(status)) card.dismiss()
    else if (status === 'connecting') card.updateControls({ status })
    else if (status === 'held') card.updateControls({ held, status })
    else if (status === 'active') card.showActive()
  }

  function updateCallStatus(status: CallStatus, reason?: string, callId?: string): void {
    const tracked = named(callId)
    if (!tracked) return
    const { call } = tracked
    const before = call.status
    if (status === before || (isFinished(status) && isFinished(before))) return
    if (!isValidTransition(before, status))
      return warn('call_invalid_transition', { call_id: call.id, from: before, to: status })

    call.status = status
    // The page reports what the caller really hears, so the next toggle starts from there.
    if (status === 'active' || status === 'held') call.held = status === 'held'
    showOnCard(call, before, reason)
    if (isFinished(status)) finish(tracked, before)
    else if (status === 'active' && call.answeredAt === null) {
      call.answeredAt = now()
      setTimer(setInterval(() => tick(call), 1000))
    } else if (status === 'connecting') setTimer(setTimeout(() => answerTimedOut(call), CONNECTING_TIMEOUT_MS))
    else if (before === 'ringing') setTimer()
    broadcastCallState()
    info('call_status_changed', { call_id: call.id, status })
  }

  /** Ends the call from any status. */
  function endCall(callId?: string): void {
    const tracked = named(callId)
    if (!tracked) return
    const { call } = tracked
    card.dismiss()
    // Also drops the record of a call that ended by itself: nobody who signs in next may find its number.
    if (isFinished(call.status)) return setTimer(setTimeout(clear, END_CLEAR_MS))
    const before = call.status
    call.status = 'ended'
    finish(tracked, before)
    setTimer(setTimeout(clear, END_CLEAR_MS))
    broadcastCallState()
    info('call_ended', { call_id: call.id, duration: call.duration, direction: call.direction })
  }

  function clear(): void {
    current = null
    broadcastCallState()
  }

  function toggleMute(callId?: string): boolean {
    const call = named(callId)?.call ?? null
    if (!isRunning(call)) return false
    call.muted = !call.muted
    card.updateControls({ muted: call.muted })
    broadcastCallState()
    return call.muted
  }

  function toggleHold(callId?: string): boolean {
    const call = named(callId)?.call
    if (call?.status !== 'active' && call?.status !== 'held') return false
    call.held = !call.held
    call.status = call.held ? 'held' : 'active'
    card.updateControls({ held: call.held, status: call.status })
    broadcastCallState()
    return call.held
  }

  function markSentToAi(on: boolean, callId: string): void {
    const tracked = named(callId)
    if (tracked) tracked.sentToAi = on
  }

  return {
    tracked: () => current,
    begin,
    broadcastCallState,
    operations: { getActiveCall, updateCallStatus, endCall, toggleMute, toggleHold, markSentToAi },
  }
}

export type CurrentCall = ReturnType<typeof createCurrentCall>
