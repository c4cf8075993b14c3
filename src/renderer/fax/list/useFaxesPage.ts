/*
 * Builds the one model that the list and the detail of the Faxes page work from. It joins the
 * stores of faxes, offices, numbers, labels and people, then derives titles, client names and the
 * rows to show. The query lives here too, and a query that isn't blank also starts the reading of
 * older faxes. Those arrive in the same store, so the filter picks them up on the next render.
 */
import { useMemo, useState } from 'react'

import { clientNamesByNumber, faxContactOf } from '#renderer/fax/model/faxRules.ts'
import { faxTitle, labelWords } from '#renderer/fax/model/faxWords.ts'
import { refusalText } from '#renderer/fax/model/refusalText.ts'
import { useFaxAction, useSaveDone } from '#renderer/fax/model/useFaxAction.ts'
import { useFaxContacts } from '#renderer/fax/model/useFaxContacts.ts'
import { useFaxes, useOlderFaxes, type FaxStoreState } from '#renderer/fax/model/useFaxes.ts'
import { useFaxLabels } from '#renderer/fax/model/useFaxLabels.ts'
import { useFaxNumbers, type FaxNumbersState } from '#renderer/fax/model/useFaxNumbers.ts'
import { useFaxPeople } from '#renderer/fax/model/useFaxPeople.ts'
import { faxClientOf } from '#renderer/fax/send/openSendFax.ts'
import { startResend } from '#renderer/fax/send/startResend.ts'
import type { PageProps } from '#renderer/frame/shell/feature.ts'
import { displayName, idsOf } from '#shared/clients/contacts.ts'
import type { FaxRecord } from '#shared/practice/fax.ts'
import { searchFor } from '#shared/values/words.ts'
import { useNow } from '#ui/useNow.ts'

import type { FaxTab } from './faxPath.ts'

/**
 * Waits for the numbers even when the faxes are there, or "nonumber" could flash up too early. So
 * loaded must turn true after a failed read as well. Other fax statuses pass through as they are.
 */
function faxPageState({ status, items }: FaxStoreState, { loaded, error, numbers }: FaxNumbersState) {
  if (status === 'idle' || status === 'loading' || !loaded) return 'loading'
  if (status !== 'ok') return status
  if (items.length > 0 || numbers.length > 0) return 'list'
  // No numbers after a failed read doesn't mean that the practice has none, so this case must not
  // offer to set one up.
  return error ? 'numbers-error' : 'nonumber'
}

export type FaxesPageModel = ReturnType<typeof useFaxesPage>

/** What the list and the detail of the Faxes page share. */
export function useFaxesPage({ admin, practiceName, onNavigate }: PageProps<'FaxesPage'>, tab: FaxTab) {
  const [faxes, offices, own] = [useFaxes(), useFaxContacts(), useFaxNumbers()]
  const labels = useFaxLabels(faxes.features.labels)
  // What remains of the directory is spread into the model below; the detail reads peopleLoaded
  // from there.
  const { people, ...directory } = useFaxPeople()
  const [query, setQuery] = useState('')
  const older = useOlderFaxes(query.trim() !== '')
  const now = useNow().getTime()

  const clientsByNumber = useMemo(() => clientNamesByNumber(people), [people])
  // One person can go by several ids. Each id gets its own entry, so a fax attached under any of
  // them finds the same person.
  const peopleById = useMemo(
    () => new Map(people.flatMap((person) => idsOf(person).map((id) => [id, person] as const))),
    [people],
  )
  const titleOf = (fax: FaxRecord) => faxTitle(fax, { faxContacts: offices.items, clientsByNumber })
  // Undefined has two meanings here: no client is attached, or the attached one isn't among the
  // people, who may still be loading.
  const clientOf = ({ contactId }: FaxRecord) => (contactId ? peopleById.get(contactId) : undefined)
  function clientNameOf(fax: FaxRecord) {
    const client = clientOf(fax)
    return client ? displayName(client) : null
  }

  const matches = searchFor(query)
  const direction = tab === 'sent' ? 'outbound' : 'inbound'
  // The direction is checked first, so the contacts tab gets inbound faxes. The words cover title,
  // label and client name joined in one text, with missing ones dropped; the fax number is matched
  // separately.
  const shown = faxes.items.filter(
    (fax) =>
      fax.direction === direction &&
      (!query || matches([[titleOf(fax), labelWords(fax), clientNameOf(fax)].filter(Boolean).join(' ')], [fax.number])),
  )

  const saveDone = useSaveDone()
  const sendAgain = useFaxAction(
    (fax: FaxRecord, changeNumber: boolean) => {
      // Looked up at the time of sending, from the current people and offices. Either may be
      // undefined.
      const client = clientOf(fax)
      const officeName = faxContactOf(fax, offices.items)?.name
      return startResend(fax, { changeNumber, officeName, client: client && faxClientOf(client) })
    },
    { failure: refusalText('NETWORK') },
  )

  return {
    state: faxPageState(faxes, own),
    admin,
    practice: practiceName || 'your practice',
    onNavigate,
    now,
    faxes,
    /** Whether the search still goes on through older faxes. */
    isSearching: older.reading,
    /** The search knows only the newer faxes. */
    isSearchCut: older.failed,
    offices,
    own,
    labels,
    contactsOn: faxes.features.contacts && offices.status !== 'unsupported',
    people,
    ...directory,
    query,
    setQuery,
    shown,
    titleOf,
    clientOf,
    clientNameOf,
    /** Resolves once the mark is saved or taken back. */
    saveDone: async (fax: FaxRecord, done: boolean) => void (await saveDone.attempt(fax, done)),
    sendAgain,
  } as const
}
