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
  /** Several clients have the phone, and any of them may have been on these calls. */
  isSharedPhone: boolean
}

export type FollowUpsOf = (phone: string, at: number) => FollowUps

/** Resolves with a function that answers for many clients, as of now. */
export const createFollowUps =
  ({ laterCalls, clients }: FollowUpsDeps) =>
  async (): Promise<FollowUpsOf> => {
    const clientAt = await clients()
    return (phone, at) => {
      const { id, phones, isShared } = clientAt(phone, at)
      const isTheirs = (call: LaterCall) =>
        clientAt(call.phone, call.at).id === id && (id !== null || samePhone(call.phone, phone))
      const calls = [...new Map(phones.map((one) => [phoneKey(one), one])).values()]
        .flatMap((one) => laterCalls(one, at))
        .filter(isTheirs)
        .toSorted((one, other) => other.at - one.at)
      return { calls, isSharedPhone: isShared }
    }
  }
