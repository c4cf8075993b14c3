import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { permitFor, type Permit } from '#shared/clients/clientReach.ts'
import type { ChannelPref } from '#shared/clients/contactPayments.ts'
import { samePhone } from '#shared/clients/phone.ts'
import { phoneNowOf } from '#shared/clients/phoneOwners.ts'

import { usePastOwners } from './usePastOwners.ts'

/** How the client with this number or address wants to hear from the practice; undefined until that is known. */
export function useChannelPref(to: string | null | undefined): ChannelPref | undefined {
  const { data } = useLoad({
    key: ['contacts', 'channelPref', to],
    load: async () => (await window.kivo.people.channelPrefs([to ?? '']))[to ?? ''] ?? 'none',
    enabled: !!to,
    live: { signals: ['people'], focus: false, pollMs: false },
  })
  return data
}

/**
 * Whether a client who rang from one phone may be texted at another, where they asked to be called. It may be somebody
 * else's, whose conversation doesn't name the client's wish.
 */
export function usePermitElsewhere(phone: string, calledFrom: string | null | undefined, calledAt: number): Permit {
  const own = phoneNowOf(usePastOwners(), calledFrom ?? '', calledAt)
  const isElsewhere = own !== '' && !samePhone(own, phone)
  const pref = useChannelPref(isElsewhere ? own : null)
  return isElsewhere ? permitFor('text', { pref }) : { may: 'yes', reason: null }
}
