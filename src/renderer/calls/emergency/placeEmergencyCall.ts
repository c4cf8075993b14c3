/*
 * Picks a line for an emergency call, checks that this build may dial the code, and starts the
 * call with the address stored for that line. `callEmergencyFrom` settles the line and then goes
 * through `placeEmergencyCall`, which holds the checks.
 */
import { dialerDefaultLine, loadCallFromLines } from '#renderer/calls/place/callFromLines.ts'
import { notStarted, type PlaceCallResult } from '#renderer/calls/place/placeCallResult.ts'
import { startAndDial } from '#renderer/calls/place/startAndDial.ts'
import { kivoConfig } from '#renderer/data/practice/kivoConfig.ts'
import { EMERGENCY_TEXT, emergencyBuildRefusal, emergencyFailureText } from '#shared/calls/emergencyWording.ts'
import { emergencyCodeOf } from '#shared/clients/phone.ts'

import { e911Addresses } from './e911Addresses.ts'

const production = kivoConfig.environment === 'production'

export const lockEmergencyCode = () => (production ? '911' : '933')

/** Works while Kivo is locked, and waits for no address: that comes from this computer's own copy. */
export async function placeEmergencyCall(lineId: string | null, number: string): Promise<PlaceCallResult> {
  const code = emergencyCodeOf(number)
  const refusal = code && emergencyBuildRefusal(code, production)
  // A refusal by the build is told first; a number that is no emergency code and a missing line
  // share one text.
  if (refusal || !code || !lineId) return notStarted(refusal ?? EMERGENCY_TEXT.cannotCall)
  const result = await startAndDial({
    lineId,
    number: code,
    e911Address: e911Addresses.forLine(lineId),
    explain: (reason) => emergencyFailureText(code, reason),
  })
  return result.ok ? { ok: true, emergency: { code } } : result
}

export const emergencyCallLine = async (preferred?: string | null) =>
  dialerDefaultLine(await loadCallFromLines({ emergency: true }), preferred)

/** Without a line, or if that one can't call, it takes the one last called from. */
export async function callEmergencyFrom(lineId: string | null, code: string): Promise<PlaceCallResult> {
  // The lookup may answer with another line than the one asked for. If it finds none, the given id
  // is still tried.
  const from = (await emergencyCallLine(lineId))?.id ?? lineId
  const result = await placeEmergencyCall(from, code)
  // Failures carry the line too, so the screen can show the address of the one that was tried.
  return from ? { ...result, lineId: from } : result
}
