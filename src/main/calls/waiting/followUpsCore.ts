import type { ClientAt } from '#main/contacts/contactLookupsCore.ts'
import { samePhone } from '#shared/clients/phone.ts'
import type { CallSince } from '#shared/messages/waiting.ts'

import type { LaterCall, LaterCallsStore } from './laterCallsStore.ts'

export interface FollowUpsDeps {
  laterCalls: LaterCallsStore
  clients: () => Promise<ClientAt>
}

export type FollowUpCall = LaterCall & CallSince

export interface FollowUps {
  /** The calls with the number since some moment, newest first, on any line. */
  calls: readonly FollowUpCall[]
  /** Somebody in Contacts had the number then. */
  isContact: boolean
}

export type FollowUpsOf = (phone: string, at: number) => FollowUps

/** Resolves with a function that answers for many numbers, as of now. */
export const createFollowUps =
  ({ laterCalls, clients }: FollowUpsDeps) =>
  async (): Promise<FollowUpsOf> => {
    const clientAt = await clients()
    /** By number. They are read once, however many calls from the same one are asked about. */
    const read = new Map<string, { since: number; calls: FollowUpCall[] }>()
    return (phone, at) => {
      const held = read.get(phone) ?? { since: Infinity, calls: [] }
      if (at < held.since) {
        const earlier = laterCalls(phone, at, held.since)
          .filter((call) => samePhone(call.phone, phone))
          .map((call) => ({ ...call, onSharedPhone: clientAt(phone, call.at).isShared }))
        held.calls = [...held.calls, ...earlier]
        held.since = at
        read.set(phone, held)
      }
      return {
        calls: held.calls.slice(0, held.calls.findLastIndex((call) => call.at > at) + 1),
        isContact: clientAt(phone, at).id !== null,
      }
    }
  }
