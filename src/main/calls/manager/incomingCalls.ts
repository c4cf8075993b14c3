import type { CallCard } from '#main/calls/card/callWindowCore.ts'
import { quietly } from '#main/core/async/quietly.ts'
import type { LogEvent } from '#main/core/logEvent.ts'
import { isServerCallId } from '#shared/calls/callIds.ts'
import { CALL_ALREADY_ACTIVE, isRingingHere, isRunning, UNKNOWN_NUMBER, type ActiveCall } from '#shared/calls/calls.ts'
import { ringingScreening, type CallScreening } from '#shared/calls/callScreening.ts'
import { HOUR_MS, MINUTE_MS } from '#shared/time/day.ts'
import { textOf } from '#shared/values/read.ts'

import { callSignalEndsCall, isKnownNumber, isSameRing, newCall, type CallSignal, type Ring } from './callRules.ts'
import type { CurrentCall, Tracked } from './currentCall.ts'
import { createRingHints } from './ringHints.ts'

/** The line feed stores a call's screening a moment after its ring. */
const SECOND_SCREENING_LOOK_MS = 2500
/** The event that ends a ring or a talk may be lost. */
const LONGEST_MS = { ring: 2 * MINUTE_MS, answered: 3 * HOUR_MS }

export interface IncomingCallsDeps {
  card: CallCard
  locked: () => boolean
  placeOf: (lineId: string) => { practice: string; line: string }
  /** Takes back the row of a call that rang here in vain. */
  answeredElsewhere: (lineId: string, serverCallId: string) => void
  /** Somebody rings while the person is on the phone, for whom no card appears. */
  tellOfSecondCaller: (ring: Pick<Ring, 'lineId' | 'fromNumber' | 'serverCallId'>) => void
  storedScreening: (serverCallId: string) => CallScreening | null
  /** The ids of the line's calls since then that the service lists as answered or placed, and not yet as over. */
  storedTalks: (lineId: string, since: number) => string[]
  aiCanTake: (lineId: string) => Promise<boolean>
  ringsByIdentity: (lineId: string) => boolean
  shouldRing: (lineId: string, ringTargets: unknown) => boolean
  now: () => number
  info: LogEvent
}

/**
 * A call is announced twice, by the realtime signal and by the provider's invite in the page. Whichever comes first makes
 * the call; the other only adds what it knows.
 */
export function createIncomingCalls(
  current: CurrentCall,
  showContactName: (call: ActiveCall) => void,
  deps: IncomingCallsDeps,
) {
  const { card, locked, info } = deps
  const hints = createRingHints(deps.now)
  /** The calls that ring or that somebody has answered, here or on another device, by the service's ids. */
  const underWay = new Map<string, { lineId: string; rings: boolean; until: number }>()

  /** The unconnected call that this ring announces too, if there is one. */
  function callOf(ring: Ring): Tracked | null {
    const tracked = current.tracked()
    if (tracked?.call.direction !== 'inbound' || !['ringing', 'connecting'].includes(tracked.call.status)) return null
    const { ids } = hints.idsOf(ring.serverCallId, ring.lineId)
    return isSameRing(tracked.call, tracked.serverIds, ring, ids) ? tracked : null
  }

  function noteServerCallId(tracked: Tracked, ring: Ring): void {
    const { call, serverIds } = tracked
    const { ids, aiCall } = hints.idsOf(ring.serverCallId, ring.lineId)
    const [id] = ids
    const becomesAiCall = aiCall && !call.aiCall && serverIds.every((known) => ids.includes(known))
    tracked.serverIds = [...new Set([...serverIds, ...ids])]
    if (!id || (call.serverCallId && !becomesAiCall)) return
    if (call.serverCallId) info('call_part_of_ai_call', { call_id: call.id })
    else info('call_server_id_linked', { call_id: call.id, ...(aiCall && { part_of_ai_call: true }) })
    call.serverCallId = id
    if (aiCall) call.aiCall = true
  }

  /** The first screening that reaches the card stays. */
  function noteScreening(tracked: Tracked, raw: unknown): void {
    const screening = ringingScreening(raw)
    if (!screening || tracked.showsScreening || !isRingingHere(tracked.call) || locked()) return
    tracked.showsScreening = true
    card.updateParty({ screening })
    info('call_screened_ringing', { call_id: tracked.call.id })
  }

  function screeningFromCallLog(tracked: Tracked): void {
    const { serverCallId } = tracked.call
    if (tracked !== current.tracked() || !serverCallId) return
    const stored = quietly(() => deps.storedScreening(serverCallId))
    if (stored?.label || stored?.action === 'ring') noteScreening(tracked, stored)
  }

  function updateCallerNumber({ call }: Tracked, fromNumber: string): void {
    if (!isKnownNumber(fromNumber) || fromNumber === call.remoteNumber) return
    call.remoteNumber = fromNumber
    card.updateParty({ number: fromNumber, name: null })
    showContactName(call)
  }

  function addToCall(tracked: Tracked, ring: Ring): void {
    noteServerCallId(tracked, ring)
    noteScreening(tracked, ring.screening ?? hints.takeRingScreening(tracked.serverIds))
    updateCallerNumber(tracked, ring.fromNumber)
    tracked.call.lineNumber ||= ring.lineNumber
    current.broadcastCallState()
  }

  function startRinging(ring: Ring, isInvited: boolean): ActiveCall {
    const { lineId, fromNumber, lineNumber } = ring
    const call = newCall(
      { lineId, direction: 'inbound', status: 'ringing', remoteNumber: fromNumber, lineNumber, serverCallId: null },
      deps.now(),
    )
    const tracked = current.begin(call)
    noteServerCallId(tracked, ring)
    current.broadcastCallState()

    const isPrivate = locked()
    const screening = isPrivate ? null : ringingScreening(ring.screening ?? hints.takeRingScreening(tracked.serverIds))
    tracked.showsScreening = screening !== null
    card.show({ number: fromNumber, ...deps.placeOf(lineId), screening, locked: isPrivate }, isInvited)
    card.offerSendToAi(deps.aiCanTake(lineId))
    showContactName(call)
    if (isPrivate) info('call_ringing_locked', { call_id: call.id, line_id: lineId })
    else if (!screening) {
      screeningFromCallLog(tracked)
      setTimeout(() => screeningFromCallLog(tracked), SECOND_SCREENING_LOOK_MS).unref()
    }
    info('call_inbound_ringing', { call_id: call.id, line_id: lineId })
    return { ...call }
  }

  /** The page's invite. Gives the call that it belongs to, and throws while there is another one. */
  function handleIncomingCall(ring: Ring): ActiveCall {
    const same = callOf(ring)
    if (same) {
      card.allowAnswer()
      // The service knows the caller's number better than the provider does.
      addToCall(same, isKnownNumber(same.call.remoteNumber) ? { ...ring, fromNumber: '' } : ring)
      return { ...same.call }
    }
    const call = current.tracked()?.call ?? null
    const givesWay = call?.status === 'requesting_credential' && !call.emergency
    if (isRunning(call) && !givesWay) throw new Error(CALL_ALREADY_ACTIVE)
    return startRinging(ring, true)
  }

  function handleRingSignal(lineId: string, frame: Readonly<Record<string, unknown>>): void {
    const byIdentity = deps.ringsByIdentity(lineId)
    if (!byIdentity && !deps.shouldRing(lineId, frame.ring_targets)) return
    hints.notePartOfCall(frame.part_of_call, textOf(frame.envelope_id), lineId)
    const ring: Ring = {
      lineId,
      fromNumber: textOf(frame.from_number) || UNKNOWN_NUMBER,
      lineNumber: textOf(frame.to_number),
      serverCallId: isServerCallId(frame.part_of_call) ? frame.part_of_call : textOf(frame.envelope_id),
      screening: frame.screening,
    }
    const same = callOf(ring)
    if (same) addToCall(same, ring)
    // Its invite brings the call: at once on a line with an identity, or when the present call is over.
    else if (byIdentity || isRunning(current.tracked()?.call ?? null)) {
      hints.rememberRingScreening(ring.serverCallId, ring.screening)
      if (isRunning(current.tracked()?.call ?? null)) deps.tellOfSecondCaller(ring)
    } else startRinging(ring, false)
  }

  function handleCallSignal(signal: CallSignal): void {
    const tracked = current.tracked()
    if (!tracked || !isRunning(tracked.call)) return
    const { id, status } = tracked.call
    const ends = callSignalEndsCall(signal, tracked.call, tracked.serverIds)
    const answered = signal.action === 'answered'
    if (answered && (ends || tracked.serverIds.includes(signal.callId))) tracked.wasAnswered = true
    if (ends) current.operations.updateCallStatus('ended')
    else if (answered) info('call_answered_signal_kept', { call_id: id, status })
  }

  /** A "call_event" frame of the realtime signal. */
  function handleCallEvent(frame: Readonly<Record<string, unknown>>): void {
    const [action, lineId, callId] = [textOf(frame.call_action), textOf(frame.line_id), textOf(frame.envelope_id)]
    if (!lineId) return
    if (action === 'ring') handleRingSignal(lineId, frame)
    else handleCallSignal({ action, lineId, callId })
    if (action === 'answered' || (action === 'ring' && isServerCallId(callId)))
      underWay.set(callId, { lineId, rings: action === 'ring', until: deps.now() + LONGEST_MS[action] })
    else underWay.delete(callId)
    // The provider may have ended the ring before.
    if (action === 'answered') deps.answeredElsewhere(lineId, callId)
  }

  /**
   * Besides this computer's own. No event tells of a call that somebody placed on another device, nor of what began while this
   * computer was off.
   */
  function hasOtherCallOn(lineId: string, { onlyRinging = false } = {}): boolean {
    const now = deps.now()
    const heardOf = [...underWay].flatMap(([id, call]) =>
      call.lineId === lineId && call.until > now && (call.rings || !onlyRinging) ? id : [],
    )
    const stored = onlyRinging ? [] : deps.storedTalks(lineId, now - LONGEST_MS.answered)
    return [...heardOf, ...stored].some((id) => !current.tracked()?.serverIds.includes(id))
  }

  return { handleIncomingCall, handleCallEvent, hasOtherCallOn }
}
