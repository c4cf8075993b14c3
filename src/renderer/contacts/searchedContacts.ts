import { kivoConfig } from '#renderer/data/kivoConfig.ts'
import { fetchDirectory } from '#renderer/data/useDirectory.ts'
import type { SearchData } from '#renderer/frame/shell/feature.ts'
import { contactPath } from '#renderer/frame/shell/navigation.ts'
import { listTextContacts } from '#renderer/messages/texting/useTextContacts.ts'
import { displayName } from '#shared/contacts.ts'

export async function searchedContacts(): Promise<Pick<SearchData, 'contacts'>> {
  if (!kivoConfig.practiceScope) {
    return { contacts: (await listTextContacts()).map(({ phone, name = '' }) => ({ phone, name })) }
  }
  const { entries } = await fetchDirectory()
  return {
    contacts: entries.map(({ contact }) => ({
      phone: contact.phones[0] ?? '',
      name: displayName(contact),
      more: [...contact.emails, ...contact.tags].join(' '),
      path: contactPath(contact.person_id),
    })),
  }
}
