import { attachRemoteStream, silenceRemoteAudio } from '#renderer/calls/sound/remoteAudio.ts'
import { isRunning, UNKNOWN_NUMBER, type ActiveCall, type CallStatus } from '#shared/calls/calls.ts'
import { emergencyFailureText } from '#shared/calls/emergencyWording.ts'
import type { EmergencyCode } from '#shared/clients/phone.ts'

import { hasEnded, type ProviderCall } from './callProvider.ts'
import type { CallListener, Connection } from './connection.ts'
import { screeningFromInvite, serverCallIdFromInvite } from './invite.ts'
import { createQueue, type Watch } from './timing.ts'
import { trace } from './trace.ts'

/** The main process gives up on a ring after the same time. */
const INVITE_LIFETIME_MS = 120_000

/** One call as the provider sees it. */
export interface Leg {
  call: ProviderCall
  connection: Connection
  startedAt: number
  /** The `ActiveCall` that the leg is or was bound to. Null while an invite waits for its turn. */
  callId: string | null
  /** Placed or answered here, so its microphone may be open. */
  engaged: boolean
  connected: boolean
  emergency: EmergencyCode | null
  /** The provider's last error about this call. */
  failure: string | null
}

/** Undefined when the main process didn't answer. */
export const readActiveCall = () => window.kivo.callManager.getState().catch(() => undefined)

/** Until it is connected, an incoming call takes the provider's invite, also after Answer was pressed. */
export const takesInvite = (call: ActiveCall | null | undefined): call is ActiveCall =>
  call?.direction === 'inbound' && (call.status === 'ringing' || call.status === 'connecting')

function report({ callId }: Leg, status: CallStatus, reason?: string) {
  if (callId) window.kivo.callManager.updateStatus(status, reason, callId).catch(reportError)
}

/**
 * Every call of every client. At most one, the current leg, is bound to the main process's `ActiveCall`. Other invites
 * wait unbound and block nothing; the main process decides which call an invite belongs to.
 */
export function createCallLegs(watch: Watch, onReleased: () => void) {
  const legs = new Map<string, Leg>()
  const serially = createQueue()
  let current: Leg | null = null

  const isWaiting = (leg: Leg) =>
    legs.has(leg.call.id) &&
    leg.callId === null &&
    !leg.connection.dropped &&
    Date.now() - leg.startedAt < INVITE_LIFETIME_MS

  function add(call: ProviderCall, connection: Connection, more: Partial<Leg> = {}): Leg {
    const fresh = { callId: null, engaged: false, connected: false, emergency: null, failure: null }
    const leg = { call, connection, startedAt: Date.now(), ...fresh, ...more }
    legs.set(call.id, leg)
    return leg
  }

  function bind(leg: Leg, callId: string) {
    leg.callId = callId
    current = leg
    watch.changed()
    // The push that ended the call may have overtaken the answer that named it.
    void releaseIfOver(leg)
  }

  function release(leg: Leg) {
    if (current !== leg) return
    current = null
    silenceRemoteAudio()
    watch.changed()
    onReleased()
  }

  function hangUp(leg: Leg) {
    release(leg)
    if (!legs.delete(leg.call.id)) return
    leg.call.hangup()
    traceEnd(leg)
  }

  /** No audio without a card. An unanswered ring is only let go, since other devices may still take it. */
  function finish(leg: Leg) {
    if (leg.engaged) hangUp(leg)
    else release(leg)
  }

  async function releaseIfOver(leg: Leg) {
    const call = await readActiveCall()
    if (call === undefined || current !== leg || (isRunning(call) && call.id === leg.callId)) return
    finish(leg)
    offerWaiting()
  }

  async function offer(leg: Leg) {
    const { invite } = leg.call
    const { lineId, viaIdentity } = leg.connection
    const { shouldRing, handleIncoming } = window.kivo.callManager
    const isDue = () => !current && isWaiting(leg)
    if (!invite || !isDue()) return
    if (!viaIdentity && !takesInvite(await readActiveCall()) && !(await shouldRing(lineId).catch(() => true))) return
    if (!isDue()) return

    const [serverCallId, screening] = [serverCallIdFromInvite(invite), screeningFromInvite(invite)]
    const from = invite.from || UNKNOWN_NUMBER
    const call = await handleIncoming(lineId, from, invite.to, serverCallId, screening).catch(() => null)
    if (!call || current) return
    if (legs.has(leg.call.id)) return bind(leg, call.id)
    leg.callId = call.id
    await reportEnd(leg)
  }

  function offerWaiting() {
    for (const leg of [...legs.values()].filter(isWaiting).reverse()) void serially(() => offer(leg))
  }

  /** Rings here no more. Closing the client would turn the caller away, whom others can still answer. */
  function drop(connection: Connection) {
    connection.dropped = true
    if (current?.connection !== connection || current.engaged) return
    report(current, 'ended')
    release(current)
  }

  const traceEnd = ({ call }: Leg) => trace('call_ended', { call_id: call.id, state: call.state, ...call.endCause })

  async function reportEnd(leg: Leg) {
    if (leg.connected) return report(leg, 'ended')
    if (leg.emergency) return report(leg, 'failed', emergencyFailureText(leg.emergency, leg.failure ?? ''))
    if (leg.engaged && leg.failure) return report(leg, 'failed', leg.failure)
    if (leg.engaged) return report(leg, 'ended')
    const call = await readActiveCall()
    // On the shared login the leg also ends when the provider moves the call on; the signal says when the ring is over.
    const keepsRinging = !leg.connection.viaIdentity && call?.status === 'ringing'
    if (call && call.status !== 'active' && !keepsRinging) report(leg, 'ended')
  }

  function onEnded(leg: Leg) {
    legs.delete(leg.call.id)
    if (current !== leg) return
    traceEnd(leg)
    // Before the same client's next ring is offered, which would otherwise be taken for this call.
    void serially(() => reportEnd(leg))
    release(leg)
  }

  const listener: CallListener = {
    handleCallStateChange(call, connection) {
      const leg = legs.get(call.id)
      if (!leg) {
        if (!call.invite || call.state !== 'ringing') return
        trace(current ? 'invite_ignored_busy' : 'invite', { call_id: call.id, state: call.state })
        const invited = add(call, connection)
        return void serially(() => offer(invited))
      }
      if (hasEnded(call)) return onEnded(leg)
      if (leg !== current) return
      if (call.state === 'active' || call.state === 'held') {
        leg.connected = true
        attachRemoteStream(call)
        report(leg, call.state)
        watch.changed()
      } else if (!call.invite && (call.state === 'early' || call.state === 'ringing')) report(leg, 'ringing')
    },
    onCallError(id, reason) {
      const leg = legs.get(id)
      if (leg) leg.failure = reason
    },
    onRetired(connection) {
      for (const leg of legs.values()) if (leg.connection === connection) onEnded(leg)
    },
  }

  return {
    listener,
    hangUp,
    current: () => current,
    /** The current leg, if it carries this call. */
    of: (callId: string) => (current?.callId === callId ? current : null),
    /** Replacing a client now would cut off a call, or turn away a caller who is waiting. */
    callInProgress: () => current !== null || [...legs.values()].some((leg) => isWaiting(leg) && leg.connection.ready),

    hasCall: (connection: Connection | null) => [...legs.values()].some((leg) => leg.connection === connection),
    drop,

    addPlaced(call: ProviderCall, connection: Connection, callId: string, emergency: EmergencyCode | null) {
      bind(add(call, connection, { engaged: true, emergency }), callId)
    },
    /** Also reaches a ring that was let go a moment ago. */
    hangUpCall(callId: string) {
      for (const leg of legs.values()) if (leg.callId === callId) hangUp(leg)
    },
    /** Lets go of a leg whose call is over; the main process has just said which call is not. */
    keepOnly(callId: string) {
      if (current && current.callId !== callId) finish(current)
    },
    onCallState(call: ActiveCall | null) {
      if (current && current.callId !== call?.id) return void releaseIfOver(current)
      if (current && !isRunning(call)) finish(current)
      if (!isRunning(call) || takesInvite(call)) offerWaiting()
    },
  }
}

export type CallLegs = ReturnType<typeof createCallLegs>
