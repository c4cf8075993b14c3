import { useLoad } from '#renderer/data/reading/useLoad.ts'
import type { ChannelPref } from '#shared/clients/contactPayments.ts'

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
