import { fetchDirectory } from '#renderer/data/clients/useDirectory.ts'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { fullName } from '#shared/clients/contacts.ts'

export interface TextContact {
  phone: string
  name?: string | undefined
  /** The client's other numbers. One of them may be a partner's, or the other parent's. */
  others?: readonly string[]
}

const NONE: TextContact[] = []

/** The shared directory fetches only the contacts that changed. */
export async function listTextContacts(): Promise<TextContact[]> {
  const { entries } = await fetchDirectory()
  return entries.flatMap(({ contact }) => {
    const [phone, ...others] = contact.phones
    return phone ? { phone, name: fullName(contact), others } : []
  })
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
