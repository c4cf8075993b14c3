/*
 * Compares looking up names by phone number among 10,000 contacts with the same among 100. Both
 * practices live in memory, on a people cache filled beforehand, so neither disk nor network takes
 * part. The quotient of the two times shows how far the cost grows with the number of contacts.
 */
import { createContactLookups } from '#main/contacts/contactLookupsCore.ts'
import { newPayload } from '#main/contacts/contactPayload.ts'
import { createPeopleCache } from '#main/contacts/peopleCache.ts'

import { type Ratio, sideBySide } from './measure.ts'

const NUMBERS = 2000
const KNOWN = 100
const STRANGERS = 1_000_000

/**
 * Index 0 gives +15122000000. The highest index asked for, 1,001,999, gives +15123001999, so the
 * number keeps its length.
 */
const numberOf = (index: number) => `+1512${String(2_000_000 + index)}`

function practiceWith(contacts: number) {
  const cache = createPeopleCache()
  for (let index = 0; index < contacts; index += 1) {
    const payload = newPayload({ first_name: 'Ana', last_name: `${index}`, phones: [numberOf(index)] })
    cache.put({ ...payload, person_id: `${index}`, rev: 1, key_version: 1, updated_at: '' })
  }
  return createContactLookups({
    practiceScope: () => true,
    people: {
      list: async () => cache.all(),
      pastOwners: async () => cache.pastOwners(),
      findAllByPhone: async (phone) => cache.allByPhone(phone),
      findByVisit: async (visitId) => cache.byVisit(visitId),
      clients: async () => cache.clientAt,
      isComplete: async () => true,
    },
    cards: {
      // The cards give nothing, so the names can come from the people cache alone.
      getByPhone: async () => null,
      listAll: async () => [],
      batchLookupNames: async () => new Map(),
      phones: () => [],
    },
  })
}

/** Both practices know the same hundred of the numbers, so that both give as many names. */
async function names(): Promise<number> {
  // Index 99 stays 99, but index 100 becomes 1,000,100, beyond the 10,000 contacts of the large
  // practice. So 1,900 of the numbers are strangers to both.
  const numbers = Array.from({ length: NUMBERS }, (_, index) => numberOf(index < KNOWN ? index : index + STRANGERS))
  const [large, small] = [practiceWith(10_000), practiceWith(KNOWN)]
  const [largeMs, smallMs] = await sideBySide(
    50,
    async () => void (await large.names('p', numbers)),
    async () => void (await small.names('p', numbers)),
  )
  return largeMs / smallMs
}

export const ratios: Ratio[] = [
  { what: `names for ${NUMBERS} numbers, 10,000 contacts to 100`, atMost: 3, measure: names },
]
