/*
 * Reads the practice's fax contacts into the query cache and edits them there. The hook, the two
 * edit functions and the fetch for callers outside a component share one cache key, so they all
 * work on the same list.
 */
import { queryClient, setQuery } from '#renderer/data/reading/queryClient.ts'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { byName, type FaxContact } from '#shared/practice/fax.ts'

import { CONTACTS_KEY, FOCUS_REREAD_MS } from './useFaxes.ts'

const NONE: never[] = []

export interface FaxContactsState {
  status: 'idle' | 'loading' | 'ok' | 'unsupported' | 'error'
  items: FaxContact[]
  reload: () => Promise<void>
}

async function readContacts() {
  const answer = await window.kivo.fax.contacts()
  // Thrown so that an error answer counts as a failed read; unsupported is returned as data
  // instead.
  if (answer.status === 'error') throw new Error(answer.message)
  return answer
}

export function useFaxContacts(enabled = true): FaxContactsState {
  const { data, failed, reload } = useLoad({
    key: CONTACTS_KEY,
    load: readContacts,
    enabled,
    freshMs: FOCUS_REREAD_MS,
    live: { pollMs: false },
  })
  // A failure is reported only while there is no data; contacts that are already loaded stay on
  // show.
  if (!enabled || !data) return { status: !enabled ? 'idle' : failed ? 'error' : 'loading', items: NONE, reload }
  return { ...data, reload }
}

const changeContacts = (edit: (items: FaxContact[]) => FaxContact[]) =>
  setQuery<Pick<FaxContactsState, 'status' | 'items'>>(CONTACTS_KEY, ({ items }) => ({
    status: 'ok',
    items: edit(items),
  }))

/**
 * Taking out the id first lets this both add and replace without leaving a duplicate.
 */
export const upsertFaxContact = (contact: FaxContact): void =>
  changeContacts((items) => byName([...items.filter(({ id }) => id !== contact.id), contact]))

export const dropFaxContact = (contactId: string): void =>
  changeContacts((items) => items.filter(({ id }) => id !== contactId))

/** For callers outside a component. Rejects when the read fails. */
export const currentFaxContacts = () =>
  queryClient.fetchQuery({ queryKey: CONTACTS_KEY, queryFn: readContacts, staleTime: FOCUS_REREAD_MS, retry: false })
