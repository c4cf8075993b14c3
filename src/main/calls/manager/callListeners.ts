import { setTimeout as wait } from 'node:timers/promises'

import { emergencyPolicy, emergencyReport } from '#main/calls/emergency/emergencyService.ts'
import { callIdentity } from '#main/calls/identity/callIdentityService.ts'
import { activeCallStatus, noteServiceLines } from '#main/core/lateBound.ts'
import { onQuit } from '#main/core/quitting.ts'
import { onSessionEnd } from '#main/core/session/sessionEnd.ts'
import { computerPrefs } from '#main/core/settings/computerPrefs.ts'
import { signalOpened } from '#main/lines/signal/signalClient.ts'
import { onSignal } from '#main/lines/signal/signalWork.ts'
import { isRingingHere, isRunning } from '#shared/calls.ts'
import type { ShellWindow } from '#shell/api.ts'

import { callManager, callShortcuts } from './callManagerService.ts'

const HANG_UP_MS = 700

onSignal('call_event', callManager.handleCallEvent)
activeCallStatus.bind(() => callManager.getActiveCall()?.status ?? null)
noteServiceLines.bind(emergencyPolicy.noteLines)
signalOpened.add(() => void emergencyReport.flush())
onSessionEnd('leaving', 'emergency reports', emergencyReport.flush)
onSessionEnd('left', 'call identities', callIdentity.forget)
computerPrefs.onChange(callShortcuts.refresh)
onQuit(async () => {
  const running = isRunning(callManager.getActiveCall())
  callManager.endCall()
  // The page has yet to hang up at the provider, or the other person stays on a dead line.
  if (running) await wait(HANG_UP_MS)
})

/** A call's audio lives in the main window's page. Without that page the call is dead, and would block the next one. */
export function watchCallPage(window: ShellWindow): void {
  window.onFocus(callShortcuts.focusChanged)
  window.on('crashed', () => callManager.endCall())
  // Also the only sign that the whole browser died and came back. A ring can still be answered from the new page.
  window.on('loaded', () => {
    if (!isRingingHere(callManager.getActiveCall())) callManager.endCall()
    callShortcuts.setPaused(false)
  })
}
