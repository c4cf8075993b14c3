// Every outgoing call starts here. Nothing throws: show `placeCallErrorText` of the result, or use `usePlaceCall`.
import { placeEmergencyCall } from '#renderer/calls/emergency/placeEmergencyCall.ts'
import { tellPages } from '#renderer/data/kept/pageEvents.ts'
import { openDialer } from '#renderer/frame/shell/navigation.ts'
import { EMERGENCY_TEXT } from '#shared/calls/emergencyWording.ts'
import { emergencyCodeOf, readDialled, samePhone } from '#shared/clients/phone.ts'
import { phoneNowOf } from '#shared/clients/phoneOwners.ts'

import { dialerDefaultLine, loadCallFromLines } from './callFromLines.ts'
import { contactLineId } from './contactLineId.ts'
import { notStarted, type PlaceCallResult } from './placeCallResult.ts'
import { startAndDial } from './startAndDial.ts'

/** Takes the number as it was typed or stored. */
export async function placeCall(lineId: string, number: string): Promise<PlaceCallResult> {
  const dialled = readDialled(number)
  switch (dialled.kind) {
    case 'emergency':
      return placeEmergencyCall(lineId, dialled.code)
    case 'abroad':
      tellPages('kivo-call-not-allowed', { number: number.trim(), lineId })
      return { ok: false, reason: EMERGENCY_TEXT.abroadTitle, started: false, shown: true }
    case 'short':
    case 'invalid':
      return notStarted('Enter a 10-digit US number.')
    case 'us':
      return startAndDial({ lineId, number: dialled.number })
  }
}

async function callFromDefaultLine(number: string, preferred?: Promise<string | null>): Promise<PlaceCallResult> {
  // The emergency list doesn't keep a client waiting for a minute while the service is silent.
  const line = dialerDefaultLine(await loadCallFromLines({ emergency: true }), await preferred)
  if (line) return placeCall(line.id, number)
  return notStarted(emergencyCodeOf(number) ? EMERGENCY_TEXT.cannotCall : "You aren't on a line that can place calls")
}

/**
 * Whoever waits to be called at another number may not be free to talk at this one, even if they have called from it since.
 * In a possible crisis they are called where they are. Who had this number before isn't meant.
 */
export async function askedElsewhere(number: string): Promise<string | null> {
  const { calls, people } = window.kivo
  const [rows, owners] = await Promise.all([
    calls.listWith([number]).catch(() => []),
    people.pastOwners().catch(() => []),
  ])
  const theirs = rows.filter(({ created_at }) => samePhone(phoneNowOf(owners, number, created_at), number))
  if (theirs.some(({ waits }) => waits === 'crisis')) return null
  return theirs.find(({ callback }) => callback?.waits)?.callback?.phone ?? null
}

/** Whoever asked to be called elsewhere is only looked up: the dialer opens with that number. */
function lookUp(number: string, lineId: string | null): PlaceCallResult {
  openDialer(number, lineId)
  return { ok: false, reason: '', started: false, shown: true }
}

/**
 * Calls from the line that the call or text came in on. Without one, or if it is gone or somebody else's, from the line
 * last called from.
 */
export async function callBack(sourceLineId: string | null, number: string): Promise<PlaceCallResult> {
  const [lines, elsewhere] = await Promise.all([window.kivo.lines.listKnown().catch(() => []), askedElsewhere(number)])
  if (elsewhere) return lookUp(elsewhere, sourceLineId)
  const isTheirs = lines.find(({ id }) => id === sourceLineId)?.mine !== false
  return sourceLineId && isTheirs ? placeCall(sourceLineId, number) : callFromDefaultLine(number)
}

/** Prefers the line last used with that person, so that they recognise the number. */
export async function callContact(phone: string, lineIds: readonly string[]): Promise<PlaceCallResult> {
  const lineId = contactLineId(phone, lineIds)
  const elsewhere = await askedElsewhere(phone)
  return elsewhere ? lookUp(elsewhere, await lineId) : callFromDefaultLine(phone, lineId)
}
