import { fetchDirectory } from '#renderer/data/clients/useDirectory.ts'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { fullName } from '#shared/clients/contacts.ts'

export interface TextContact {
  phone: string
  name?: string | undefined
}

const NONE: TextContact[] = []

/**
 * Each number of each contact: the second one may be a partner's, or the other parent's. The shared directory fetches only the
 * contacts that changed.
 */
export async function listTextContacts(): Promise<TextContact[]> {
  const { entries } = await fetchDirectory()
  return entries.flatMap(({ contact }) => contact.phones.map((phone) => ({ phone, name: fullName(contact) })))
}

/** The contacts that have a phone number, for choosing recipients. */
export function useTextContacts(): TextContact[] {
  const { data } = useLoad({
    key: ['messages', 'textContacts'],
    load: listTextContacts,
    live: { signals: ['people'], pageEvents: ['kivo-contacts-changed'], pollMs: false },
    compare: false,
  })
  return data ?? NONE
}
