import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { bareNumber, isNamedSender } from '#shared/clients/phone.ts'

/** The saved contact with this number: `data` is null for a stranger. A failed lookup says nothing either way. */
export function useContactCard(phone: string) {
  const number = isNamedSender(phone) ? '' : bareNumber(phone)
  return useLoad({
    key: ['contacts', 'card', number],
    load: async () => (number ? window.kivo.contacts.getByPhone(number) : null),
    live: { signals: ['people'], pageEvents: ['kivo-contacts-changed'] },
  })
}
