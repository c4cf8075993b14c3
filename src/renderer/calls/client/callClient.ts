import { getAudioConstraints } from '#renderer/calls/sound/audioDevices.ts'
import { isFinished, isRunning, type ActiveCall } from '#shared/calls/calls.ts'
import { emergencyCodeOf } from '#shared/clients/phone.ts'

import { createCallActions } from './callActions.ts'
import { createCallLegs, readActiveCall, takesInvite } from './callLegs.ts'
import type { CallProvider } from './callProvider.ts'
import { createConnector, DIAL_CONNECT_TIMEOUT_MS, type Connection } from './connection.ts'
import { createMainClient } from './mainClient.ts'
import { DIAL_FAILURES, sdkReason } from './providerErrors.ts'
import { createRingClients } from './ringClients.ts'
import { createWatch } from './timing.ts'
import { trace } from './trace.ts'

/** "ok" means handed to the provider, not connected. */
export type DialResult = { ok: true } | { ok: false; reason: string; cancelled?: true }

const CANCELLED: DialResult = { ok: false, reason: 'The call was cancelled', cancelled: true }

/** Carries the audio of the main process's one call, and keeps the lines logged in with the telephony provider. */
export function createCallClient(provider: CallProvider) {
  /** The id of the call that is waiting for a client. */
  let dialling: string | null = null
  /** The same for a call that rings on a line without a client here. */
  let awaited: string | null = null

  const watch = createWatch()
  // Not at once: the SDK is still in the middle of ending the call.
  const afterCall = () =>
    void setTimeout(() => {
      void main.restoreRingLine()
      ring.afterCall()
    })
  const legs = createCallLegs(watch, afterCall)
  const open = createConnector(provider, legs.listener, watch)
  const { hasCall, drop } = legs
  const callInProgress = () => awaited !== null || legs.callInProgress()
  const main = createMainClient({ open, watch, isBusy: () => dialling !== null || callInProgress(), hasCall })
  const ring = createRingClients({ open, main, callInProgress, hasCall, drop })

  /** A ready client on the call's line, or the reason why there is none. */
  async function clientFor(call: ActiveCall, isWanted: () => boolean): Promise<Connection | string> {
    const { lineId, emergencyViaLocal = false } = call
    if (!emergencyViaLocal) {
      const own = () => ring.clientOf(lineId)
      await own()?.check()
      // An emergency doesn't wait for a ring client that may be asleep: a fresh login is quicker.
      const waits = !emergencyCodeOf(call.remoteNumber)
      if (waits) await watch.until(() => !isWanted() || own()?.ready !== false, DIAL_CONNECT_TIMEOUT_MS)
      const client = own()
      if (client?.ready) return client
      if (!isWanted()) return DIAL_FAILURES.notConnected
      if (client && waits) {
        trace('dial_not_connected', { name: 'ring client not ready' })
        return DIAL_FAILURES.timedOut
      }
    }
    const client = await main.ensureClientFor(lineId, emergencyViaLocal, isWanted)
    if (typeof client === 'string' && isWanted()) trace('dial_not_connected', { name: client })
    return client
  }

  async function dialNow(call: ActiveCall, isWanted: () => boolean): Promise<DialResult> {
    const [client, microphone] = await Promise.all([clientFor(call, isWanted), getAudioConstraints()])
    const latest = await readActiveCall()
    // Nothing may be awaited between this check and the call.
    if (!isWanted() || (latest !== undefined && !(isRunning(latest) && latest.id === call.id))) return CANCELLED
    if (typeof client === 'string') return { ok: false, reason: client }
    if (!client.ready) return { ok: false, reason: client.failure ?? DIAL_FAILURES.notConnected }
    try {
      const placed = client.placeCall({ to: call.remoteNumber, from: call.lineNumber, microphone })
      legs.addPlaced(placed, client, call.id, emergencyCodeOf(call.remoteNumber))
      trace('dial', { call_id: placed.id, client: client.number })
      return { ok: true }
    } catch (error) {
      return { ok: false, reason: sdkReason(error) }
    }
  }

  /** Takes the call as the main process's `startOutbound` returned it. */
  async function dial(call: ActiveCall): Promise<DialResult> {
    if (call.status !== 'dialing') return CANCELLED
    if (!call.lineId) return { ok: false, reason: DIAL_FAILURES.noLine }
    legs.keepOnly(call.id)
    if (legs.current() || dialling === call.id) return { ok: false, reason: DIAL_FAILURES.busy }
    dialling = call.id
    try {
      return await dialNow(call, () => dialling === call.id)
    } finally {
      stopDialling(call.id)
      afterCall()
    }
  }

  /**
   * The service announces a call also on a line without a client here: one that the person has just been added to, or
   * one beyond those that have their own. The provider then invites whoever logs in.
   */
  function logInForRing(call: ActiveCall | null) {
    const waiting = takesInvite(call) && !legs.of(call.id) && !ring.clientOf(call.lineId) ? call : null
    if (awaited === (waiting?.id ?? null)) return
    awaited = waiting?.id ?? null
    if (waiting) void main.ensureClientFor(waiting.lineId, false, () => awaited === waiting.id)
    else if (!isRunning(call)) afterCall()
  }

  function stopDialling(callId: string) {
    if (dialling !== callId) return
    dialling = null
    watch.changed()
  }

  function hangup(callId: string): void {
    stopDialling(callId)
    legs.hangUpCall(callId)
    window.kivo.callManager.end(callId).catch(reportError)
  }

  return {
    ...createCallActions(legs, watch),
    dial,
    hangup,
    startForLines: ring.startForLines,
    identityLines: ring.identityLines,
    readyLineId: main.readyLineId,
    checkLogins: ring.checkLogins,
    onCallState(call: ActiveCall | null): void {
      if (call && isFinished(call.status)) stopDialling(call.id)
      legs.onCallState(call)
      logInForRing(call)
    },
    /** Ends the call and logs every line out, until the next `startForLines` or dial. */
    destroy: (): void => {
      const callId = dialling ?? legs.current()?.callId
      if (callId) hangup(callId)
      main.destroy()
      ring.destroy()
    },
  }
}

export type CallClient = ReturnType<typeof createCallClient>
