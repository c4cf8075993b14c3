import { useDirectory } from '#renderer/data/clients/useDirectory.ts'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { SENT_KEY } from '#renderer/forms/sent/useSentList.ts'
import type { ClientDetails, SentRow } from '#shared/forms/formsSent.ts'

import { readAddresses, sendsNamed, theirSends } from './theirSends.ts'

/** The first of these sends that went to the client. */
export function useTheirSend(client: ClientDetails, sends: readonly SentRow[] = []): SentRow | undefined {
  const entries = useDirectory().data?.entries
  const named = sendsNamed(client.name, sends)
  const { data: addresses, loading } = useLoad({
    key: [...SENT_KEY, 'addresses', ...named.map(({ id }) => id)],
    load: () => readAddresses(named),
    enabled: named.length > 0,
  })
  return loading ? undefined : theirSends(client, named, addresses, entries)[0]
}
