import type { ClientAt } from '#main/contacts/contactLookupsCore.ts'
import { phoneKey, samePhone } from '#shared/phone.ts'

import type { LaterCall, LaterCallsStore } from './laterCallsStore.ts'

export interface FollowUpsDeps {
  laterCalls: LaterCallsStore
  clients: () => Promise<ClientAt>
}

/** The calls with a client since some moment, newest first, on any line and at any of the client's numbers. */
export interface FollowUps {
  calls: readonly LaterCall[]
  /** The number is a saved contact's. */
  isContact: boolean
  /** Several clients have the phone, and any of them may have been on these calls. */
  isSharedPhone: boolean
  /** Whether the client still had the number then. */
  hadNumberAt: (time: number) => boolean
}

export type FollowUpsOf = (phone: string, at: number) => FollowUps

/** Resolves with a function that answers for many clients, as of now. */
export const createFollowUps =
  ({ laterCalls, clients }: FollowUpsDeps) =>
  async (): Promise<FollowUpsOf> => {
    const clientAt = await clients()
    /** By client, newest first. They are read once, however many calls of the same client are asked about. */
    const read = new Map<string, { since: number; calls: LaterCall[] }>()

    return (phone, at) => {
      const { id, phones, isShared } = clientAt(phone, at)
      const isTheirs = (call: LaterCall) =>
        clientAt(call.phone, call.at).id === id && (id !== null || samePhone(call.phone, phone))
      const client = [id, ...phones].join()
      const held = read.get(client) ?? { since: Infinity, calls: [] }
      if (at < held.since) {
        const earlier = [...new Map(phones.map((one) => [phoneKey(one), one])).values()]
          .flatMap((one) => laterCalls(one, at, held.since))
          .filter(isTheirs)
          .toSorted((one, other) => other.at - one.at)
        held.calls = [...held.calls, ...earlier]
        held.since = at
        read.set(client, held)
      }
      const end = held.calls.findLastIndex((call) => call.at > at) + 1
      return {
        calls: end < held.calls.length ? held.calls.slice(0, end) : held.calls,
        isContact: id !== null,
        isSharedPhone: isShared,
        hadNumberAt: (time) => clientAt(phone, time).id === id,
      }
    }
  }
