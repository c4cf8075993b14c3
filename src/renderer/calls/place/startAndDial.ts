/*
 * Places an outgoing call in two stages: the call manager must accept it first, then the bridge
 * dials the call it returned. A failure in the first stage comes back as not started and one in
 * the second as started, which decides how the failure is worded.
 */
import { telnyxBridge } from '#renderer/calls/client/telnyxBridge.ts'
import type { ActiveCall } from '#shared/calls/calls.ts'
import { DEMO_EMERGENCY_MESSAGE, isDemoEmergencyRefusal } from '#shared/calls/emergencyWording.ts'

import { rememberCallLine } from './callFromLines.ts'
import { callStartErrorMessage, notStarted, type PlaceCallResult } from './placeCallResult.ts'

interface CallRequest {
  lineId: string
  /** E.164 or an emergency code. */
  number: string
  e911Address?: string | null
  /** Words the reason of a failure. */
  explain?: (reason: string) => string
}

/** The main process starts the call and shows its card; then the call client dials. */
export async function startAndDial(request: CallRequest): Promise<PlaceCallResult> {
  const { lineId, number, e911Address = null, explain = (reason) => reason } = request
  const { callManager } = window.kivo
  const isLoggedIn = telnyxBridge.identityLines().some((line) => line.lineId === lineId && line.ready)
  let call: ActiveCall
  try {
    call = await callManager.startOutbound(lineId, number, { e911Address, isLoggedIn })
  } catch (error) {
    if (isDemoEmergencyRefusal(String(error))) return notStarted(DEMO_EMERGENCY_MESSAGE)
    return notStarted(explain(callStartErrorMessage(error)))
  }
  // Reached only once the call was accepted, so a refused call leaves its line unremembered.
  rememberCallLine(lineId)

  const dialled = await telnyxBridge.dial(call)
  if (dialled.ok) return dialled
  if (dialled.cancelled) return { ok: false, reason: dialled.reason, started: true, shown: true }
  const reason = explain(dialled.reason || "The phone service didn't respond")
  // The call already exists by now, so it is marked as failed under its id. If that update fails
  // too, it is only reported, and the caller still gets the reason.
  await callManager.updateStatus('failed', reason, call.id).catch(reportError)
  return { ok: false, reason, started: true }
}
