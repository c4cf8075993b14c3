import { isRunning, type ActiveCall } from '#shared/calls/calls.ts'

import type { CallClient } from './callClient.ts'
import { readActiveCall } from './callLegs.ts'

const HOLD_REFUSED = {
  hold: 'Couldn’t put the call on hold. The other person can still hear you.',
  resume: 'Couldn’t resume the call. It’s still on hold.',
}

const NO_MICROPHONE = 'The other person can’t hear you: this computer has no working microphone.'

/** Carries out what the call card and the call shortcuts ask for, and follows the call's state. */
export function listenToCard(client: CallClient, warn: (text: string) => void): () => void {
  const { callManager } = window.kivo

  async function answer(callId: string) {
    const { ok, reason } = await client.answer(callId)
    const call = await readActiveCall()
    if (call?.id === callId && call.status === 'connecting')
      await callManager.updateStatus(ok ? 'active' : 'failed', reason, callId)
  }

  async function hold(callId: string) {
    const { held, refused } = await client.toggleHold(callId)
    if (refused) warn(held ? HOLD_REFUSED.resume : HOLD_REFUSED.hold)
  }

  let warned = false
  async function followDevices() {
    await client.followDevices()
    if (!client.hasMicrophone() && !warned) warn(NO_MICROPHONE)
    warned = !client.hasMicrophone()
  }

  const onDevices = () => void followDevices()

  /** Comes every second of a call. */
  function onCallState(call: ActiveCall | null) {
    client.onCallState(call)
    // Only during a call, because the browser starts a process of its own to watch the computer's devices.
    if (isRunning(call)) navigator.mediaDevices.addEventListener('devicechange', onDevices)
    else navigator.mediaDevices.removeEventListener('devicechange', onDevices)
    if (!client.hasMicrophone()) void followDevices()
  }

  const actions = { answer, hold, mute: client.toggleMute }
  const removers = [
    callManager.onStateChange((_delivery, call) => onCallState(call)),
    callManager.onNotificationAction((_delivery, action, callId) => void actions[action](callId).catch(reportError)),
    callManager.onHangupWebrtc((callId) => client.hangup(callId)),
    callManager.onCheckLogins(client.checkLogins),
    callManager.onDtmf((key, callId) => void client.sendDtmf(key, callId)),
  ]
  const listening = new AbortController()
  window.addEventListener('online', client.checkLogins, listening)
  // Not "beforeunload", which also fires when the window is only hidden.
  window.addEventListener('pagehide', client.destroy, listening)

  return () => {
    listening.abort()
    navigator.mediaDevices.removeEventListener('devicechange', onDevices)
    for (const remove of removers) remove()
  }
}
