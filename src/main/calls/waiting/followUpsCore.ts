import type { ClientAt } from '#main/contacts/contactLookupsCore.ts'
import type { PhoneClient } from '#main/contacts/peopleCache.ts'
import type { FollowUp } from '#shared/calls/callHistory.ts'
import { phoneKey, samePhone } from '#shared/clients/phone.ts'
import { endOf, type CallSince } from '#shared/messages/waiting.ts'

import type { LaterCall, LaterCallsStore } from './laterCallsStore.ts'

export interface FollowUpsDeps {
  laterCalls: LaterCallsStore
  clients: () => Promise<ClientAt>
  /** The person's colleagues on a line; null if they aren't known, or if nobody can call from it any more. */
  colleagues: () => Promise<(lineId: string) => readonly string[] | null>
}

type FollowUpCall = LaterCall & CallSince

/** The calls with a client since some moment, newest first, on any line and at any of the client's numbers. */
export interface FollowUps {
  calls: readonly FollowUpCall[]
  /** The number is a saved contact's. */
  isContact: boolean
  /** Several clients had it then. */
  isShared: boolean
  /** Whether the client still had the number then. */
  hadNumberAt: (time: number) => boolean
  /** The number is another client's than the one who called from `calledFrom`. */
  isOthers: (calledFrom: string) => boolean
}

/**
 * With the line that the client had turned to, a talk counts as a short call if it may have been with a colleague who isn't
 * on that line, and so knows nothing of what waits there.
 */
export type FollowUpsOf = (phone: string, at: number, lineId?: string) => FollowUps

/**
 * The calls at these numbers. A child's contact may have the phones of both parents and the child's own, and whoever talked at
 * one hasn't served the others.
 */
export const callsAt = <Call extends Pick<LaterCall, 'phone'>>(
  calls: readonly Call[],
  ...phones: (string | null | undefined)[]
): Call[] => calls.filter((call) => phones.some((phone) => samePhone(call.phone, phone)))

/** The talk that answered what a client wrote from this number. */
export const talkAfterWords = (since: FollowUpsOf, phone: string, at: number, lineId: string): FollowUp | null =>
  endOf('text', callsAt(since(phone, at, lineId).calls, phone))

/** Whether a promised call has taken place. Whoever calls a family's phone as promised asks for the right person. */
export const hasCalledBack = (since: FollowUpsOf, phone: string, at: number, lineId: string): boolean =>
  callsAt(since(phone, at, lineId).calls, phone).some(
    ({ was, outbound, onSharedPhone }) => was === 'talk' && (outbound || !onSharedPhone),
  )

/** Resolves with a function that answers for many clients, as of now. */
export const createFollowUps =
  ({ laterCalls, clients, colleagues }: FollowUpsDeps) =>
  async (): Promise<FollowUpsOf> => {
    const clientAt = await clients()
    const isOf = (id: string | null, whose: PhoneClient) => whose.id === id || (id !== null && whose.orId === id)
    /** By client, newest first. They are read once, however many calls of the same client are asked about. */
    const read = new Map<string, { since: number; calls: FollowUpCall[] }>()

    const colleaguesOn = await colleagues()
    function asKnownOn(lineId: string | undefined, call: FollowUpCall): FollowUpCall {
      if (call.was !== 'talk' || !lineId || call.lineId === lineId || call.fromHere) return call
      const informed = colleaguesOn(lineId)
      const mayNotKnow = informed && colleaguesOn(call.lineId)?.some((one) => !informed.includes(one))
      return mayNotKnow ? { ...call, was: 'shortCall' } : call
    }

    return (phone, at, lineId) => {
      const { id, phones, isShared } = clientAt(phone, at)
      const ofClient = (call: LaterCall): FollowUpCall[] => {
        const whose = clientAt(call.phone, call.at)
        const isTheirs = isOf(id, whose) && (id !== null || samePhone(call.phone, phone))
        return isTheirs ? [{ ...call, onSharedPhone: whose.isShared }] : []
      }
      const client = [id, ...phones].join()
      const held = read.get(client) ?? { since: Infinity, calls: [] }
      if (at < held.since) {
        const earlier = [...new Map(phones.map((one) => [phoneKey(one), one])).values()]
          .flatMap((one) => laterCalls(one, at, held.since))
          .flatMap(ofClient)
          .toSorted((one, other) => other.at - one.at)
        held.calls = [...held.calls, ...earlier]
        held.since = at
        read.set(client, held)
      }
      const end = held.calls.findLastIndex((call) => call.at > at) + 1
      const calls = held.calls.slice(0, end).map((call) => asKnownOn(lineId, call))
      return {
        // Whoever turned to the practice may have the phone no longer.
        calls: isShared ? calls.map((call) => ({ ...call, onSharedPhone: true })) : calls,
        isContact: id !== null,
        isShared,
        hadNumberAt: (time) => isOf(id, clientAt(phone, time)),
        isOthers: (calledFrom) =>
          id !== null && clientAt(calledFrom, at).id !== null && !phones.some((one) => samePhone(one, calledFrom)),
      }
    }
  }
