/*
 * Gathers what the app's search needs to know about faxes: the faxes themselves, the offices, the
 * practice's number and a way to send. The three reads run side by side, but only the faxes are
 * essential; without them the answer is null.
 */
import { kivoConfig } from '#renderer/data/practice/kivoConfig.ts'
import type { SearchData } from '#renderer/frame/shell/feature.ts'
import { faxRoute } from '#shared/practice/fax.ts'

import { newFaxCount } from './model/faxRules.ts'
import { faxTitle, faxWhen, labelWords } from './model/faxWords.ts'
import { currentFaxContacts } from './model/useFaxContacts.ts'
import { currentFaxes } from './model/useFaxes.ts'
import { currentFaxNumbers } from './model/useFaxNumbers.ts'
import { openSendFax } from './send/openSendFax.ts'

/**
 * Limits the searchable entries only; the count of new faxes still covers all that were read.
 */
const SEARCHED_FAXES = 300

export async function searchedFaxes(): Promise<Pick<SearchData, 'fax'>> {
  if (!kivoConfig.practiceScope) return { fax: null }
  // Faxes can be found without the offices and the practice's numbers.
  const [{ status, items }, offices, own] = await Promise.all([
    currentFaxes(),
    currentFaxContacts().catch(() => null),
    currentFaxNumbers().catch(() => null),
  ])
  // A status other than ok gives null, whereas a rejected read of the faxes rejects the whole
  // call.
  if (status !== 'ok') return { fax: null }
  // Null says that the offices couldn't be read, which differs from an empty list. Titles are then
  // made without any contacts.
  const contacts = offices?.status === 'ok' ? offices.items : null
  // The first number stands for the practice. With none, or after a failed read, `number` is null
  // and `canSend` is false.
  const number = own?.numbers[0]
  return {
    fax: {
      newCount: newFaxCount(items),
      contacts,
      number: number ? { name: number.displayName, phone: number.phoneNumber } : null,
      canSend: number !== undefined,
      // Wrapped so that arguments from the caller, such as a click event, don't reach it as
      // prefilled values.
      openSendFax: () => openSendFax(),
      faxes: items.slice(0, SEARCHED_FAXES).map((fax) => ({
        id: fax.id,
        title: faxTitle(fax, { faxContacts: contacts ?? [] }),
        label: labelWords(fax) ?? '',
        when: `${fax.direction === 'outbound' ? 'sent' : 'received'} ${faxWhen(fax.createdAt, Date.now())}`.trim(),
        path: faxRoute(fax),
      })),
    },
  }
}
