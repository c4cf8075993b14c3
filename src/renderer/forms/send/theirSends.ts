import type { Entry } from '#renderer/data/clients/directory.ts'
import { readDetail } from '#renderer/forms/sent/useSentList.ts'
import { fullName } from '#shared/clients/contacts.ts'
import { sameEmail } from '#shared/clients/sameEmail.ts'
import type { SentRow } from '#shared/forms/formsSent.ts'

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
