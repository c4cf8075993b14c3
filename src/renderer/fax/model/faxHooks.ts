// The practice's offices, numbers and saved names, each read once for all screens.
import { useMemo } from 'react'

import { queryClient, setQuery } from '#renderer/data/queryClient.ts'
import { useDirectory } from '#renderer/data/useDirectory.ts'
import { useLoad } from '#renderer/data/useLoad.ts'
import { clinicianOptions } from '#shared/contacts.ts'
import { byName, type FaxContact, type FaxNumber, type SavedFaxLabel } from '#shared/fax.ts'

import { CONTACTS_KEY, FOCUS_REREAD_MS } from './useFaxes.ts'

const NUMBERS_KEY = ['fax', 'numbers'] as const
const NONE: never[] = []

export interface FaxContactsState {
  status: 'idle' | 'loading' | 'ok' | 'unsupported' | 'error'
  items: FaxContact[]
  reload: () => Promise<void>
}

async function readContacts() {
  const answer = await window.kivo.fax.contacts()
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
  if (!enabled || !data) return { status: !enabled ? 'idle' : failed ? 'error' : 'loading', items: NONE, reload }
  return { ...data, reload }
}

const changeContacts = (edit: (items: FaxContact[]) => FaxContact[]) =>
  setQuery<Pick<FaxContactsState, 'status' | 'items'>>(CONTACTS_KEY, ({ items }) => ({
    status: 'ok',
    items: edit(items),
  }))

export const upsertFaxContact = (contact: FaxContact): void =>
  changeContacts((items) => byName([...items.filter(({ id }) => id !== contact.id), contact]))

export const dropFaxContact = (contactId: string): void =>
  changeContacts((items) => items.filter(({ id }) => id !== contactId))

interface OwnNumbers {
  numbers: FaxNumber[]
  /** They keep lending their names to the faxes that came in on them. */
  released: FaxNumber[]
  /** Fax is not turned on for the practice. */
  off: boolean
}

export interface FaxNumbersState extends OwnNumbers {
  /** An answer has come, good or bad. */
  loaded: boolean
  /** Set when the numbers are unknown because their read failed. */
  error: string | null
  reload: () => Promise<void>
}

const NUMBERS_IDLE: OwnNumbers = { numbers: NONE, released: NONE, off: false }

async function readNumbers(): Promise<OwnNumbers> {
  const answer = await window.kivo.fax.numbers()
  if (answer.status === 'error') throw new Error(answer.message)
  if (answer.status === 'off') return { ...NUMBERS_IDLE, off: true }
  return { numbers: answer.numbers, released: answer.released, off: false }
}

export function useFaxNumbers(enabled = true): FaxNumbersState {
  const { data, failed, reload } = useLoad({ key: NUMBERS_KEY, load: readNumbers, enabled })
  if (!enabled) return { ...NUMBERS_IDLE, loaded: false, error: null, reload }
  return {
    ...(data ?? NUMBERS_IDLE),
    loaded: !!data || failed,
    error: failed ? 'Fax numbers couldn’t load.' : null,
    reload,
  }
}

/** Shows an ordered or renamed number at once. */
export function upsertFaxNumber(number: FaxNumber): void {
  setQuery<OwnNumbers>(NUMBERS_KEY, ({ numbers, ...rest }) => ({
    ...rest,
    numbers: numbers.some(({ id }) => id === number.id)
      ? numbers.map((other) => (other.id === number.id ? number : other))
      : [...numbers, number],
  }))
}

export function releaseFaxNumber(number: FaxNumber): void {
  setQuery<OwnNumbers>(NUMBERS_KEY, ({ numbers, released, off }) => ({
    off,
    numbers: numbers.filter(({ id }) => id !== number.id),
    released: [...released, { ...number, status: 'released' }],
  }))
}

// For callers outside a component; they reject when the read fails.
const RECENT = { staleTime: FOCUS_REREAD_MS, retry: false }
export const currentFaxContacts = () =>
  queryClient.fetchQuery({ queryKey: CONTACTS_KEY, queryFn: readContacts, ...RECENT })
export const currentFaxNumbers = () =>
  queryClient.fetchQuery({ queryKey: NUMBERS_KEY, queryFn: readNumbers, ...RECENT })

export function useFaxLabels(enabled = true): SavedFaxLabel[] {
  const { data } = useLoad({
    key: ['fax', 'labels'],
    load: () => window.kivo.fax.labels(),
    enabled,
    live: { subscribe: (changed) => window.kivo.fax.onChange(changed), focus: false, pollMs: false },
  })
  return (enabled && data) || NONE
}

/** The practice's clients and members, whom faxes name by id. */
export function useFaxPageData() {
  const { data: directory, reload: reloadPeople } = useDirectory()
  const { data: users = NONE } = useLoad({
    key: ['contacts', 'members'],
    load: async () => clinicianOptions(await window.kivo.users.list()),
  })
  const entries = directory?.entries
  const people = useMemo(() => entries?.map(({ contact }) => contact) ?? NONE, [entries])
  // While the contacts are locked or still waiting for their key, a client who is missing has not been deleted.
  return { people, peopleLoaded: directory?.state === 'ready', users, reloadPeople }
}
