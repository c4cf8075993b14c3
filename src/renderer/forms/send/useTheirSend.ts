import type { Entry } from '#renderer/data/clients/directory.ts'
import { useDirectory } from '#renderer/data/clients/useDirectory.ts'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { readDetail, SENT_KEY } from '#renderer/forms/sent/useSentList.ts'
import { fullName } from '#shared/clients/contacts.ts'
import { sameEmail } from '#shared/clients/sameEmail.ts'
import type { ClientDetails, SentRow } from '#shared/forms/formsSent.ts'

const tidy = (name: string) => name.trim().toLowerCase()

/** Some of them may have gone to somebody else who is called so. */
export const sendsNamed = (name: string, sends: readonly SentRow[]): SentRow[] =>
  sends.filter(({ recipient_name }) => tidy(recipient_name) === tidy(name))

/** The list of sends comes without them. */
export const readAddresses = (sends: readonly SentRow[]): Promise<string[]> =>
  Promise.all(sends.map(async ({ id }) => (await readDetail(id)).recipient_email))

/** Those of the sends under a client's name that went to this client. */
export function theirSends(
  { name, email }: { name: string; email: string | null },
  named: readonly SentRow[],
  addresses: readonly string[] = [],
  entries: readonly Entry[] = [],
): SentRow[] {
  const contacts = named.length > 0 ? entries : []
  const namesakes = contacts.filter(({ contact }) => tidy(fullName(contact)) === tidy(name))
  // Where nobody else has the name, the client only gave another address.
  const isOthers = (address: string | undefined) =>
    namesakes.length > 1 &&
    namesakes.some(
      ({ contact: { emails } }) =>
        emails.some((own) => sameEmail(own, address)) && !emails.some((own) => sameEmail(own, email)),
    )
  return named.filter((_send, place) => !isOthers(addresses[place]))
}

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
