import { isServerCallId } from '#shared/calls/callIds.ts'
import { isRingingHere, UNKNOWN_NUMBER, type ActiveCall, type CallStatus } from '#shared/calls/calls.ts'
import { samePhone } from '#shared/clients/phone.ts'

const VALID_TRANSITIONS: Record<CallStatus, readonly CallStatus[]> = {
  idle: ['requesting_credential', 'ringing'],
  requesting_credential: ['dialing', 'failed'],
  dialing: ['ringing', 'connecting', 'active', 'failed', 'ended'],
  ringing: ['active', 'connecting', 'ended', 'failed'],
  connecting: ['active', 'failed', 'ended'],
  active: ['held', 'ending', 'ended', 'failed'],
  held: ['active', 'ending', 'ended'],
  ending: ['ended'],
  ended: [],
  failed: [],
}

export const isValidTransition = (from: CallStatus, to: CallStatus): boolean => VALID_TRANSITIONS[from].includes(to)

export function newCall(
  fields: Pick<ActiveCall, 'lineId' | 'direction' | 'status' | 'remoteNumber' | 'lineNumber'> & Partial<ActiveCall>,
  now: number,
): ActiveCall {
  const id = `call_${now}_${Math.floor(Math.random() * 36 ** 6).toString(36)}`
  return { id, startedAt: now, answeredAt: null, endedAt: null, muted: false, held: false, duration: 0, ...fields }
}

export const durationOf = ({ answeredAt }: ActiveCall, now: number): number =>
  answeredAt === null ? 0 : Math.max(0, Math.floor((now - answeredAt) / 1000))

export function stampEnd(call: ActiveCall, now: number): void {
  call.endedAt = now
  call.duration = durationOf(call, now)
}

/** `before` is the status in which the call ended. One that is cancelled before it rings has reached nobody. */
export function outcomeOf(call: ActiveCall, sentToAi: boolean, before: CallStatus) {
  if (call.status === 'failed' || before === 'requesting_credential' || before === 'dialing') return 'failed'
  if (call.answeredAt !== null) return 'answered'
  return call.aiCall || sentToAi ? 'ai_handled' : 'missed'
}

export const isKnownNumber = (number: string): boolean => number !== '' && number !== UNKNOWN_NUMBER

/** An incoming call, as the realtime signal or the provider's invite announces it. */
export interface Ring {
  lineId: string
  fromNumber: string
  lineNumber: string
  serverCallId?: string | undefined
  screening?: unknown
}

/**
 * Whether a ring announces the call that already rings: same line, and same server id or same number. What one side
 * lacks doesn't count against it.
 */
export function isSameRing(call: ActiveCall, callIds: string[], ring: Ring, ringIds: string[]): boolean {
  if (call.lineId !== ring.lineId) return false
  if (ringIds.some((id) => callIds.includes(id))) return true
  if (isKnownNumber(call.remoteNumber) && isKnownNumber(ring.fromNumber))
    return call.remoteNumber === ring.fromNumber || samePhone(call.remoteNumber, ring.fromNumber)
  return callIds.length === 0 || ringIds.length === 0
}

/** What the service says has become of a call. */
export interface CallSignal {
  action: string
  lineId: string
  callId: string
}

/** Someone else took the call, which matters only while it still rings here. */
const RINGING_ONLY_ACTIONS = ['answered', 'ai', 'voicemail']
const ENDING_ACTIONS = ['declined', 'missed', 'ended']

/** An event that can't be tied to the call by its id may stop a ring, but never a conversation or an outbound call. */
export function callSignalEndsCall(
  { action, lineId, callId }: CallSignal,
  call: ActiveCall,
  callIds: string[],
): boolean {
  if (lineId !== call.lineId) return false
  const named = callIds.includes(callId)
  if (!named && callIds.length > 0 && isServerCallId(callId)) return false
  if (ENDING_ACTIONS.includes(action)) return named || isRingingHere(call)
  return RINGING_ONLY_ACTIONS.includes(action) && isRingingHere(call)
}
