import type { CallManager } from '#main/calls/manager/callManagerCore.ts'
import { isKnownNumber } from '#main/calls/manager/callRules.ts'
import { idInPath } from '#main/core/api/paths.ts'
import { within } from '#main/core/async/within.ts'
import { warnOf, type LogEvent } from '#main/core/logEvent.ts'
import type { push } from '#main/core/push.ts'
import { dataOf, type ApiRequest } from '#main/core/signedInRequest.ts'
import { isRingingHere, isRunning, type ActiveCall } from '#shared/calls/calls.ts'
import { isDtmfDigit } from '#shared/calls/keypad.ts'
import { errorIn, recordOf } from '#shared/values/read.ts'

import type { CallCard } from './callWindowCore.ts'
import { isContactable } from './partyDisplay.ts'

/** On a dead network the ringing still stops soon after the press. */
const VOICEMAIL_WAIT_MS = 2000

export interface CallActionsDeps {
  manager: Pick<CallManager, 'getActiveCall' | 'updateCallStatus' | 'endCall' | 'markSentToAi' | 'hasOtherCallOn'>
  card: CallCard
  push: Pick<typeof push, 'toMain'>
  request: ApiRequest
  openMainWindow: (path: string) => void
  locked: () => boolean
  info: LogEvent
  warn: LogEvent
}

/** Carries out what the person asks for on the card or by a shortcut. Whatever touches audio is relayed to the page. */
export function createCallActions({ manager, card, push, request, info, warn, ...deps }: CallActionsDeps) {
  const post = (lineId: string, what: string, body?: object) =>
    request(`/lines/${idInPath(lineId)}/calls/${what}`, { method: 'POST', body })

  const aiCanTake = (lineId: string): Promise<boolean> =>
    post(lineId, 'send-to-ai', { check: true }).then(
      (response) => recordOf(dataOf(response)).available === true,
      () => false,
    )

  function answer(call: ActiveCall): void {
    if (!isRingingHere(call)) return
    manager.updateCallStatus('connecting')
    push.toMain('call:notification-action', { action: 'answer', callId: call.id })
  }

  // To hang up or to send a caller to voicemail, the service is told only the line, and could take another client there for
  // the one who is meant. While there is one, only the page hangs up. Whoever still rings then rings on elsewhere, and reaches
  // voicemail. Without a page, the client would stay on a silent line: the service then ends this person's talk, not a
  // colleague's.
  function hangUp(call: ActiveCall, { hasPage = true } = {}): void {
    const { id, direction, lineId } = call
    push.toMain('call:hangup-webrtc', id)
    if (direction === 'inbound' && !manager.hasOtherCallOn(lineId, { onlyRinging: !hasPage }))
      post(lineId, 'hangup').catch(warnOf(warn, 'call_hangup_failed'))
    manager.endCall(id)
  }

  /** Unless the person has answered meanwhile. */
  function stopRinging({ id }: ActiveCall): void {
    if (isRingingHere(manager.getActiveCall())) manager.updateCallStatus('ended', undefined, id)
  }

  async function sendToVoicemail(call: ActiveCall): Promise<void> {
    if (!isRingingHere(call)) return
    if (!manager.hasOtherCallOn(call.lineId, { onlyRinging: true }))
      await within(VOICEMAIL_WAIT_MS, post(call.lineId, 'voicemail')).catch(warnOf(warn, 'call_voicemail_failed'))
    stopRinging(call)
  }

  async function sendToAi(call: ActiveCall): Promise<void> {
    if (!isRingingHere(call)) return
    // Marked first: once the service takes the call, its event may end the ring before the response is here.
    manager.markSentToAi(true, call.id)
    const caller = isKnownNumber(call.remoteNumber) ? { caller_number: call.remoteNumber } : {}
    const response = await post(call.lineId, 'send-to-ai', caller).catch(warnOf(warn, 'send_to_ai_failed'))
    if (response && recordOf(dataOf(response)).ok === true) return stopRinging(call)
    if (response) {
      const { code = null, reason = null } = errorIn(response.data)
      warn('send_to_ai_refused', { status: response.status, code, reason })
    }
    manager.markSentToAi(false, call.id)
    if (manager.getActiveCall()?.id === call.id) card.withdrawAiOffer()
  }

  /** The caller's side chooses the number, so only a plain one becomes part of a path. */
  function openInMainWindow({ remoteNumber }: ActiveCall, path: string): void {
    if (isContactable(remoteNumber) && !deps.locked()) deps.openMainWindow(path)
  }

  /** The digit is never logged: it may be part of a PIN. */
  function pressKey(call: ActiveCall | null, digit: unknown): void {
    if (call?.status === 'active' && isDtmfDigit(digit)) push.toMain('call:dtmf', { digit, callId: call.id })
    else info('call_window_dtmf_dropped', { status: call?.status ?? null, valid: isDtmfDigit(digit) })
  }

  async function runCallAction(action: string, argument?: unknown): Promise<void> {
    const call = manager.getActiveCall()
    if (action === 'dtmf') return pressKey(call, argument)

    info('call_window_action', { action })
    if (!call) return
    if (action === 'message') {
      const path = `/conversations/${call.remoteNumber}?line=${encodeURIComponent(call.lineId)}`
      return openInMainWindow(call, path)
    }
    if (action === 'contact') return openInMainWindow(call, `/contact/${idInPath(call.remoteNumber)}`)
    if (!isRunning(call)) return
    if (action === 'answer') return answer(call)
    if (action === 'decline') return hangUp(call)
    if (action === 'voicemail') return sendToVoicemail(call)
    if (action === 'send-to-ai') return sendToAi(call)
    if (action === 'mute' || action === 'hold') push.toMain('call:notification-action', { action, callId: call.id })
  }

  return { runCallAction, aiCanTake, hangUp }
}
