import type { CallCard } from '#main/calls/card/callWindowCore.ts'
import type { LineLoginOptions } from '#main/calls/identity/sipCredentialsCore.ts'
import { within } from '#main/core/async/within.ts'
import type { LogEvent } from '#main/core/logEvent.ts'
import {
  CALL_ALREADY_ACTIVE,
  isRingingHere,
  isRunning,
  type ActiveCall,
  type SipCredentials,
} from '#shared/calls/calls.ts'
import {
  demoEmergencyRefusal,
  e911NoticeFor,
  emergencyBuildRefusal,
  type EmergencyCalls,
} from '#shared/calls/emergencyWording.ts'
import { emergencyCodeOf, isTollFreeE164, type EmergencyCode } from '#shared/clients/phone.ts'
import { apiErrorText } from '#shared/values/apiErrorText.ts'

import { newCall } from './callRules.ts'
import type { CurrentCall } from './currentCall.ts'

/** The longest that an emergency call waits for a number to call from. */
const EMERGENCY_PRECHECK_MS = 2000
const LOCKED_OUTBOUND_REFUSAL = 'Unlock Kivo to place a call. 911, 988 and 711 work without unlocking.'
const SERVICE_UNREACHABLE = "Couldn't reach Kivo to start the call. Check your connection and try again."

export interface OutboundCallsDeps {
  card: CallCard
  production: boolean
  locked: () => boolean
  placeOf: (lineId: string) => { practice: string; line: string }
  showsAs: (lineId: string, lineNumber: string) => string | null
  cachedLineNumber: (lineId: string) => string
  emergencyCalls: (lineId: string) => EmergencyCalls
  fetchSipCredentials: (lineId: string, options: LineLoginOptions) => Promise<SipCredentials | null>
  credentialsFor: (lineId: string, purpose?: 'emergency') => Promise<SipCredentials | null>
  reportEmergencyDial: (dial: { code: EmergencyCode; lineId: string }) => void
  now: () => number
  info: LogEvent
}

/** Takes an outbound call as far as "dialing". From there the page dials and reports what happens. */
export function createOutboundCalls(
  current: CurrentCall,
  showContactName: (call: ActiveCall) => void,
  deps: OutboundCallsDeps,
) {
  const { card, locked, info } = deps

  /** False when the call was cancelled, or replaced by a ring, during a wait. */
  const stillWaits = (call: ActiveCall) => current.tracked()?.call === call && call.status === 'requesting_credential'

  function refuseIfForbidden(lineId: string, toNumber: string, emergency: EmergencyCode | null): void {
    const buildRefusal = emergency && emergencyBuildRefusal(emergency, deps.production)
    if (buildRefusal) throw new Error(buildRefusal)
    const demoRefusal = demoEmergencyRefusal(toNumber, deps.emergencyCalls(lineId))
    if (demoRefusal) {
      info('call_emergency_refused_demo', { line_id: lineId })
      throw new Error(demoRefusal)
    }
    if (!emergency && locked()) {
      info('call_outbound_refused_locked', { line_id: lineId })
      throw new Error(LOCKED_OUTBOUND_REFUSAL)
    }
  }

  function startDialing(call: ActiveCall, lineNumber: string): void {
    call.lineNumber = lineNumber
    call.status = 'dialing'
    current.broadcastCallState()
    const emergency = call.emergency ? { emergency: true, ...(call.emergencyViaLocal && { via_local: true }) } : {}
    info('call_outbound_started', { call_id: call.id, line_id: call.lineId, ...emergency })
  }

  async function startOrdinaryOutbound(call: ActiveCall, isLoggedIn: boolean): Promise<void> {
    const { lineId, remoteNumber: number } = call
    card.showOutbound({ number, ...deps.placeOf(lineId), showsAs: deps.showsAs(lineId, deps.cachedLineNumber(lineId)) })
    showContactName(call)

    let failure = SERVICE_UNREACHABLE
    const onRefused = (status: number, body: unknown) => (failure = apiErrorText('call_start_failed', status, body))
    let outageNumber = ''
    // The login with which the line rings here also calls out, and the phone network works without the service.
    const onOutage = () => void (isLoggedIn && (outageNumber = deps.cachedLineNumber(lineId)))
    const credentials = await deps.fetchSipCredentials(lineId, { onRefused, onOutage })
    if (!stillWaits(call)) return
    if (credentials || outageNumber) return startDialing(call, credentials?.telnyxNumber ?? outageNumber)
    // Nobody was called, so there is no history row.
    call.status = 'failed'
    card.dismiss()
    current.broadcastCallState()
    throw new Error(failure)
  }

  /** Never fails: without a better number the call goes out with the stored one, or with none. */
  async function emergencyLineNumber(call: ActiveCall): Promise<string> {
    const numberFrom = async (credentials: Promise<SipCredentials | null>) =>
      (await within(EMERGENCY_PRECHECK_MS, credentials).catch(() => null))?.telnyxNumber ?? ''
    const stored = deps.cachedLineNumber(call.lineId)
    if (!stored) return numberFrom(deps.fetchSipCredentials(call.lineId, { purpose: 'emergency' }))
    if (!isTollFreeE164(stored)) return stored
    call.emergencyViaLocal = true
    const local = await numberFrom(deps.credentialsFor(call.lineId, 'emergency'))
    return local && !isTollFreeE164(local) ? local : stored
  }

  async function startEmergencyOutbound(
    call: ActiveCall,
    code: EmergencyCode,
    e911Address: string | null,
  ): Promise<void> {
    const { lineId } = call
    card.showOutbound({
      number: code,
      ...deps.placeOf(lineId),
      note: e911NoticeFor(code, e911Address),
      locked: locked(),
    })
    const lineNumber = await emergencyLineNumber(call)
    if (!stillWaits(call)) return
    startDialing(call, lineNumber)
    deps.reportEmergencyDial({ code, lineId })
  }

  /** Rejects with the sentence to show. A result whose status isn't "dialing" must not be dialled. */
  async function startOutboundCall(
    lineId: string,
    toNumber: string,
    e911Address: string | null = null,
    isLoggedIn = false,
  ): Promise<ActiveCall> {
    const emergency = emergencyCodeOf(toNumber)
    refuseIfForbidden(lineId, toNumber, emergency)
    // The caller goes on ringing on the practice's other devices.
    if (emergency && isRingingHere(current.operations.getActiveCall())) current.operations.updateCallStatus('ended')
    if (isRunning(current.operations.getActiveCall())) throw new Error(CALL_ALREADY_ACTIVE)

    const call = newCall(
      {
        lineId,
        direction: 'outbound',
        status: 'requesting_credential',
        remoteNumber: toNumber,
        lineNumber: '',
        emergency,
      },
      deps.now(),
    )
    current.begin(call)
    current.broadcastCallState()
    await (emergency ? startEmergencyOutbound(call, emergency, e911Address) : startOrdinaryOutbound(call, isLoggedIn))
    return { ...call }
  }

  /** During an emergency call the line's shared login also serves a computer that isn't linked to the line. */
  function purposeFor(lineId: string): 'emergency' | undefined {
    const call = current.operations.getActiveCall()
    return isRunning(call) && call.emergency && call.lineId === lineId ? 'emergency' : undefined
  }

  const getSipCredentials = (lineId: string) => deps.credentialsFor(lineId, purposeFor(lineId))

  return { startOutboundCall, getSipCredentials }
}
