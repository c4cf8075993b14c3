import { setTimeout as wait } from 'node:timers/promises'

import { blockedNumbersService } from '#main/calls/blocked/blockedService.ts'
import { emergencyPolicy, emergencyReport } from '#main/calls/emergency/emergencyService.ts'
import { callIdentity } from '#main/calls/identity/callIdentityService.ts'
import { answersAgain } from '#main/core/api/apiClient.ts'
import { isOnCall, noteServiceLines } from '#main/core/lateBound.ts'
import { push } from '#main/core/push.ts'
import { onQuit } from '#main/core/quitting.ts'
import { runtime } from '#main/core/runtime.ts'
import { onSessionEnd } from '#main/core/session/sessionEnd.ts'
import { computerPrefs } from '#main/core/settings/computerPrefs.ts'
import { onSignalOpened } from '#main/lines/signal/signalClient.ts'
import { eventOfLine } from '#main/lines/signal/signalRecords.ts'
import { onSignal } from '#main/lines/signal/signalRegistry.ts'
import { lockChanged } from '#main/signIn/lockService.ts'
import { isRingingHere, isRunning } from '#shared/calls/calls.ts'
import type { ShellWindow } from '#shell/api.ts'

import { callActions, callManager, callShortcuts } from './callManagerService.ts'

const HANG_UP_MS = 700

/** The lines' connections may have died, which the page notices late. */
const checkLogins = () => push.toMain('call:check-logins')

onSignal('call_event', {
  run: async (frame) => {
    callManager.handleCallEvent(frame)
    // On a dead connection the client would ring in vain.
    if (frame.call_action === 'ring') checkLogins()
    return true
  },
  ofLine: true,
  event: eventOfLine('calls'),
})
onSignal('call_settings', { event: () => ({ type: 'my-calls' }) })
onSignal('blocked_numbers', {
  run: async () => {
    blockedNumbersService.forget()
    return true
  },
  event: () => ({ type: 'blocked-numbers' }),
})
isOnCall.bind(() => isRunning(callManager.getActiveCall()))
noteServiceLines.bind(emergencyPolicy.noteLines)
onSignalOpened('emergency reports', () => void emergencyReport.flush())
// After an outage, clients call again before the provider's SDK has noticed that it is over.
onSignalOpened('call logins', checkLogins)
answersAgain.add(checkLogins)
onSessionEnd('leaving', 'emergency reports', emergencyReport.flush)
onSessionEnd('leaving', 'the call', () => callManager.endCall())
onSessionEnd('left', 'call identities', () => {
  callIdentity.forget()
  // A computer that was removed from the practice has to log its lines out, and a repaired one to name them again.
  checkLogins()
})
lockChanged.add(callManager.updatePrivacy)
computerPrefs.onChange(callShortcuts.refresh)
onQuit(async () => {
  const running = isRunning(callManager.getActiveCall())
  callManager.endCall()
  // The page has yet to hang up at the provider, or the other person stays on a dead line.
  if (running) await wait(HANG_UP_MS)
})

/** The page can no longer hang up, so the service does, or the caller would be left on a silent line. */
function hangUpOrphanedCall(): void {
  const call = callManager.getActiveCall()
  if (isRunning(call) && !isRingingHere(call)) callActions.hangUp(call, { hasPage: false })
}

/** A call's audio lives in the main window's page. Without that page the call is dead, and would block the next one. */
export function watchCallPage(window: ShellWindow): void {
  window.onFocus(callShortcuts.focusChanged)
  runtime().shell.on('resume', checkLogins)
  window.on('crashed', () => {
    hangUpOrphanedCall()
    // An unanswered call goes on ringing on other devices.
    callManager.endCall()
  })
  // Also the only sign that the whole browser died and came back.
  window.on('loaded', () => {
    hangUpOrphanedCall()
    callShortcuts.setPaused(false)
  })
}
