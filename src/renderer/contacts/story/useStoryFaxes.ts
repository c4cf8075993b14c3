/*
 * Turns the faxes linked to one contact into story rows and gathers what the view needs around
 * them: the referring office, the state of the reads and whether a fax can be sent. Several fax
 * hooks supply the data, and the rows are derived from it, so they follow each new read.
 */
import { useMemo } from 'react'

import { faxStoryWords, faxTitle } from '#renderer/fax/model/faxWords.ts'
import { useFaxContacts } from '#renderer/fax/model/useFaxContacts.ts'
import { useFaxes, useOlderFaxes } from '#renderer/fax/model/useFaxes.ts'
import { useFaxNumbers } from '#renderer/fax/model/useFaxNumbers.ts'
import { idsOf, type ClinicianOption, type PersonRecord } from '#shared/clients/contacts.ts'
import { faxRoute } from '#shared/practice/fax.ts'
import { firstName } from '#shared/values/words.ts'

import type { StoryRow } from './buildStory.ts'

export type StoryFaxes = ReturnType<typeof useStoryFaxes>

/** A contact's faxes, the office that referred them, and whether one can be sent. */
export function useStoryFaxes(contact: PersonRecord, members: readonly ClinicianOption[]) {
  const { status, items, features, stale, reload } = useFaxes()
  const older = useOlderFaxes(true)
  const { items: faxContacts } = useFaxContacts()
  const { loaded, error, numbers } = useFaxNumbers()
  // Memoized because the rows below are rebuilt whenever this array's identity changes.
  const ids = useMemo(() => idsOf(contact), [contact])

  const rows = useMemo(
    () =>
      items
        .filter(({ contactId }) => contactId && ids.includes(contactId))
        .map((fax): StoryRow => {
          const sender = firstName(members.find(({ id }) => id === fax.createdBy)?.name)
          // `action` is split off since it belongs in the row's `fax` field. The remaining words
          // are spread into the row itself.
          const { action, ...words } = faxStoryWords(fax, faxTitle(fax, { faxContacts }), sender, features.confirmation)
          return {
            key: `fax:${fax.id}`,
            at: fax.createdAt,
            ...words,
            icon: 'fax',
            link: faxRoute(fax),
            fax: { id: fax.id, action },
          }
        }),
    [items, ids, members, faxContacts, features.confirmation],
  )

  // `needsNumber` waits for a finished read that found no number, so a list still loading doesn't
  // count as empty.
  return {
    rows,
    office: faxContacts.find(({ id }) => id === contact.referred_by_fax_contact_id),
    loading: older.reading,
    incomplete: status === 'error' || stale || older.failed,
    // Older faxes are read again only after a failure. Otherwise the entry is `false`, which
    // Promise.all passes through.
    reload: () => Promise.all([reload(), older.failed && older.reload()]),
    on: status === 'ok',
    // When the numbers couldn't be read, the dialog says so and offers another try.
    canSend: numbers.length > 0 || error !== null,
    needsNumber: loaded && !error && numbers.length === 0,
  }
}
