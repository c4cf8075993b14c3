import { callMicrophoneId, openMicrophone } from '#renderer/calls/sound/audioDevices.ts'
import { applySpeaker } from '#renderer/calls/sound/remoteAudio.ts'
import { isRunning } from '#shared/calls/calls.ts'
import { isDtmfDigit } from '#shared/calls/keypad.ts'
import { oneMoreRun } from '#shared/values/oneMoreRun.ts'

import { readActiveCall, type CallLegs, type Leg } from './callLegs.ts'
import { createQueue, type Watch } from './timing.ts'
import { trace } from './trace.ts'

const INVITE_WAIT_MS = 6000
const ANSWER_TIMEOUT_MS = 15_000
/** Without a socket the SDK keeps a request for ever. */
const HOLD_TIMEOUT_MS = 10_000
const MUSIC_TRIES = 30
const MUSIC_RETRY_MS = 2000
const NO_MICROPHONE = 'This computer has no working microphone.'
/** The browser's name for the microphone that the system has chosen. */
const DEFAULT_DEVICE = 'default'

/** What the card's buttons do to the call they name. Each does nothing to any other call. */
export function createCallActions(legs: CallLegs, watch: Watch) {
  const serially = createQueue()

  /** Resolves once there is audio, or with the reason why there is none, if it is known. */
  async function answer(callId: string): Promise<{ ok: boolean; reason?: string }> {
    await watch.until(() => legs.of(callId), INVITE_WAIT_MS)
    const leg = legs.of(callId)
    if (!leg) {
      trace('answer_no_invite')
      return { ok: false }
    }
    if (leg.connected) return { ok: true }

    const traceStep = (event: string) => trace(event, { call_id: leg.call.id, state: leg.call.state })
    const [microphone, call] = [await openMicrophone(), await readActiveCall()]
    const isDue = legs.of(callId) && leg.call.invite && (call === undefined || (isRunning(call) && call.id === callId))
    // Without a microphone the provider would turn the caller away, whom other devices can still answer.
    if (!microphone || !isDue) {
      microphone?.getTracks().forEach((track) => track.stop())
      traceStep('answer_not_answerable')
      return { ok: false, ...(!microphone && { reason: NO_MICROPHONE }) }
    }
    traceStep('answer')
    leg.engaged = true
    leg.call.answer(microphone).catch(() => legs.hangUp(leg))
    await watch.until(() => leg.connected || !legs.of(callId), ANSWER_TIMEOUT_MS)
    traceStep(leg.connected ? 'answer_connected' : 'answer_failed')
    // It could still connect later, with an open microphone and no card.
    if (!leg.connected) legs.hangUp(leg)
    return leg.connected ? { ok: true } : { ok: false, ...(leg.failure && { reason: leg.failure }) }
  }

  /** The provider takes a moment to hold a call, while the card says "On hold" at once. */
  async function applyMute({ call: providerCall, callId }: Leg): Promise<void> {
    const call = await readActiveCall()
    if (call?.id === callId) providerCall.setMuted(call.muted || call.held)
  }

  async function toggleMute(callId: string): Promise<boolean> {
    const leg = legs.of(callId)
    if (!leg) return false
    const muted = await window.kivo.callManager.toggleMute(callId)
    if (muted) leg.call.setMuted(true)
    else await applyMute(leg)
    return muted
  }

  async function setHeld({ call }: Leg, held: boolean): Promise<boolean> {
    let done: boolean | null = null
    const finish = (result: boolean) => {
      done = result
      watch.changed()
    }
    call.setHeld(held).then(finish, () => finish(false))
    await watch.until(() => done !== null, HOLD_TIMEOUT_MS)
    return done === true
  }

  /** What the last press on "Hold" or "Resume" asked for. */
  let wantsMusic = false

  /** The service plays music to the caller until it is told to stop, so that press has to be the last that it hears of. */
  async function followHold(callId: string, lineId: string): Promise<void> {
    const { holdWithMusic, unholdWithMusic } = window.kivo.calls
    for (let tries = 0; tries < MUSIC_TRIES && legs.of(callId); tries += 1) {
      const asked = wantsMusic
      const isHeard = await (asked ? holdWithMusic : unholdWithMusic)(lineId).then(
        () => true,
        () => false,
      )
      if (isHeard && asked === wantsMusic) return
      if (isHeard) continue
      trace('hold_music_failed')
      await watch.until(() => !legs.of(callId), MUSIC_RETRY_MS)
    }
  }

  /** `refused`: the provider didn't do it, and the card is back where it was. */
  async function toggleHoldNow(callId: string): Promise<{ held: boolean; refused: boolean }> {
    const { callManager } = window.kivo
    const leg = legs.of(callId)
    if (!leg?.connected) return { held: false, refused: false }
    const held = await callManager.toggleHold(callId)
    if (held) leg.call.setMuted(true)
    const done = await setHeld(leg, held)
    if (!legs.of(callId)) return { held: false, refused: false }

    if (!done) await callManager.updateStatus(held ? 'active' : 'held', undefined, callId)
    else {
      wantsMusic = held
      void followHold(callId, leg.connection.lineId)
    }
    await applyMute(leg)
    return { held: done ? held : !held, refused: !done }
  }

  function sendDtmf(key: string, callId: string): boolean {
    const leg = legs.of(callId)
    if (!leg || !isDtmfDigit(key)) return false
    try {
      leg.call.sendDtmf(key)
      return true
    } catch {
      // The error may quote the key, which can be part of a PIN.
      trace('dtmf_failed', { call_id: leg.call.id })
      return false
    }
  }

  function talkingCall() {
    const call = legs.current()?.call
    return call?.state === 'active' || call?.state === 'held' ? call : null
  }

  /** Keeps the running call on the chosen microphone and speaker, and on the default ones while those are unplugged. */
  const followDevices = oneMoreRun(async () => {
    await applySpeaker()
    const wanted = (await callMicrophoneId()) ?? DEFAULT_DEVICE
    const call = talkingCall()
    if (!call || call.microphoneId === wanted) return
    const microphone = await openMicrophone()
    if (microphone && talkingCall() === call) await call.changeMicrophone(microphone)
    else microphone?.getTracks().forEach((track) => track.stop())
  })

  return {
    answer,
    toggleMute,
    toggleHold: (callId: string) => serially(() => toggleHoldNow(callId)),
    sendDtmf,
    followDevices,
    /** False while the other person hears nothing because the call has lost its microphone. */
    hasMicrophone: () => talkingCall()?.microphoneId !== null,
  }
}
