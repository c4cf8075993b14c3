/*
 * Lists the contacts that search can find, in one of two ways. Outside practice scope they are the
 * text contacts, each with a phone and a name. Otherwise they come from the directory, with
 * further search words and a path to open.
 */
import { searchWords } from '#renderer/data/clients/directory.ts'
import { fetchDirectory } from '#renderer/data/clients/useDirectory.ts'
import { kivoConfig } from '#renderer/data/practice/kivoConfig.ts'
import type { SearchData } from '#renderer/frame/shell/feature.ts'
import { contactPath } from '#renderer/frame/shell/navigation.ts'
import { listTextContacts } from '#renderer/messages/texting/useTextContacts.ts'
import { displayName } from '#shared/clients/contacts.ts'

export async function searchedContacts(): Promise<Pick<SearchData, 'contacts'>> {
  if (!kivoConfig.practiceScope) {
    return { contacts: (await listTextContacts()).map(({ phone, name = '' }) => ({ phone, name })) }
  }
  const { entries } = await fetchDirectory()
  return {
    contacts: entries.flatMap(({ contact }) => {
      const found = {
        name: displayName(contact),
        more: searchWords(contact).join(' '),
        path: contactPath(contact.person_id),
      }
      // Two phones give two entries that differ only in `phone`. Without a phone there is still
      // one entry, with an empty phone, since an empty list would drop the contact from search.
      return (contact.phones.length > 0 ? contact.phones : ['']).map((phone) => ({ ...found, phone }))
    }),
  }
}
