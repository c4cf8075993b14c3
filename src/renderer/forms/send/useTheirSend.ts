import { useDirectory } from '#renderer/data/clients/useDirectory.ts'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { readDetail, SENT_KEY } from '#renderer/forms/sent/useSentList.ts'
import { fullName } from '#shared/clients/contacts.ts'
import { sameEmail } from '#shared/clients/sameEmail.ts'
import type { ClientDetails, SentRow } from '#shared/forms/formsSent.ts'

const tidy = (name: string) => name.trim().toLowerCase()

/** The first of these sends that went to the client. One with their name may have gone to somebody else who is called so. */
export function useTheirSend({ name, email }: ClientDetails, sends: readonly SentRow[] = []): SentRow | undefined {
  const entries = useDirectory().data?.entries
  const named = sends.filter(({ recipient_name }) => tidy(recipient_name) === tidy(name))
  const { data: addresses, loading } = useLoad({
    key: [...SENT_KEY, 'addresses', ...named.map(({ id }) => id)],
    load: () => Promise.all(named.map(async ({ id }) => (await readDetail(id)).recipient_email)),
    enabled: named.length > 0,
  })
  const contacts = (named.length > 0 && entries) || []
  const namesakes = contacts.filter(({ contact }) => tidy(fullName(contact)) === tidy(name))
  // Where nobody else has the name, the client only gave another address.
  const isOthers = (address: string | undefined) =>
    namesakes.length > 1 &&
    namesakes.some(
      ({ contact: { emails } }) =>
        emails.some((own) => sameEmail(own, address)) && !emails.some((own) => sameEmail(own, email)),
    )
  return loading ? undefined : named.find((_send, place) => !isOthers(addresses?.[place]))
}
