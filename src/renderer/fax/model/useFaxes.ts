// The one list of faxes that every screen shares. It lives in the request cache, so a lock or a sign-out empties it.
import { useEffect, useMemo } from 'react'

import { createStore, useStore } from '#renderer/data/kept/createStore.ts'
import { sameSession } from '#renderer/data/kept/resets.ts'
import { queryClient, reloadQueries, setQuery } from '#renderer/data/reading/queryClient.ts'
import { useLiveRefresh } from '#renderer/data/reading/useLiveRefresh.ts'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { newestFirst, type FaxAnswer, type FaxFeatures, type FaxRecord } from '#shared/practice/fax.ts'

export const FOCUS_REREAD_MS = 30_000
const KEY = ['fax', 'list'] as const
export const CONTACTS_KEY = ['fax', 'contacts'] as const

interface FaxList {
  status: 'ok' | 'off'
  items: FaxRecord[]
  features: FaxFeatures
  nextCursor: string | null
}

export interface FaxStoreState extends Omit<FaxList, 'status'> {
  /** A failed read keeps the faxes that are held; "error" means that there are none. */
  status: 'idle' | 'loading' | 'ok' | 'off' | 'error'
  stale: boolean
  message: string | null
  reload: () => Promise<void>
}

const EMPTY = { items: [], features: { contacts: true, labels: true, confirmation: true }, nextCursor: null }

/** Done marks that the service has not confirmed yet, by fax id. */
const hiddenDone = createStore<Readonly<Record<string, boolean>>>({})
/** The newest single read of each fax; an older one that answers later is dropped. */
const refreshes = new Map<string, Promise<unknown>>()

const held = () => queryClient.getQueryData<FaxList>(KEY)
const change = (edit: (list: FaxList) => Partial<FaxList>) =>
  setQuery<FaxList>(KEY, (list) => ({ ...list, ...edit(list) }))

async function readFaxes(): Promise<FaxList> {
  const answer = await window.kivo.fax.list()
  if (answer.status === 'error') throw new Error(answer.message)
  if (answer.status === 'off') return { ...EMPTY, status: 'off' }
  // Older pages that were loaded on request survive a reload of the newest ones.
  const before = held()
  const oldest = answer.items.at(-1)?.createdAt ?? 0
  const ids = new Set(answer.items.map(({ id }) => id))
  const older = before?.items.filter(({ id, createdAt }) => createdAt < oldest && !ids.has(id)) ?? []
  if (!before || !answer.nextCursor || older.length === 0) return answer
  return { ...answer, items: [...answer.items, ...older], nextCursor: before.nextCursor }
}

export const reloadFaxes = (): Promise<void> => reloadQueries(KEY)

/** For callers outside a component. Rejects when there is no recent list and it can't be read. */
export const currentFaxes = (): Promise<FaxList> =>
  queryClient.fetchQuery({ queryKey: KEY, queryFn: readFaxes, staleTime: FOCUS_REREAD_MS, retry: false })

export function upsertFax(fax: FaxRecord): void {
  change(({ items }) => ({ items: newestFirst([...items.filter(({ id }) => id !== fax.id), fax]) }))
}

export const dropFax = (faxId: string): void =>
  change(({ items }) => ({ items: items.filter(({ id }) => id !== faxId) }))

/** Rejects when the read fails. */
export async function loadOlderFaxes(): Promise<void> {
  const [cursor, isCurrent] = [held()?.nextCursor, sameSession()]
  if (!cursor) return
  const answer = await window.kivo.fax.listOlder(cursor)
  if (answer.status !== 'ok') throw new Error('OLDER_FAXES_NOT_READ')
  if (!isCurrent()) return
  change(({ items }) => {
    const ids = new Set(items.map(({ id }) => id))
    const added = answer.items.filter(({ id }) => !ids.has(id))
    return { items: newestFirst([...items, ...added]), nextCursor: answer.nextCursor }
  })
}

/** For what is picked out of all faxes: the service can't be asked for one client's, so the older ones are read too. */
export function useOlderFaxes(wanted: boolean) {
  const { nextCursor } = useFaxes()
  const isWanted = wanted && nextCursor !== null
  // Each answer brings the next cursor, and with it the next read.
  const { failed, reload } = useLoad({
    key: ['fax', 'older', nextCursor],
    load: () => loadOlderFaxes().then(() => null),
    enabled: isWanted,
  })
  return { reading: isWanted && !failed, failed: isWanted && failed, reload }
}

async function refreshFax(faxId: string | null): Promise<void> {
  if (!faxId || held()?.status !== 'ok') return reloadFaxes()
  const isCurrent = sameSession()
  const reading = window.kivo.fax.get(faxId).catch(() => null)
  refreshes.set(faxId, reading)
  const answer = await reading
  if (refreshes.get(faxId) !== reading) return
  refreshes.delete(faxId)
  if (!isCurrent()) return
  if (!answer?.ok) return reloadFaxes()
  if (answer.fax) upsertFax(answer.fax)
  else dropFax(faxId)
}

/** Shows the mark at once, and takes it back if the service doesn't confirm it. */
export async function saveDone({ id }: Pick<FaxRecord, 'id'>, done: boolean): Promise<FaxAnswer> {
  const isCurrent = sameSession()
  hiddenDone.set((marks) => ({ ...marks, [id]: done }))
  try {
    const answer = await window.kivo.fax.setDone(id, done)
    if (answer.ok && isCurrent()) upsertFax(answer.fax)
    return answer
  } finally {
    hiddenDone.set((marks) => Object.fromEntries(Object.entries(marks).filter(([other]) => other !== id)))
  }
}

let followers = 0
let unsubscribe: (() => void) | undefined

/** However many screens show faxes or offices, a change is read once. The sidebar's count keeps this subscribed. */
function followChanges(): () => void {
  if (followers++ === 0) {
    unsubscribe = window.kivo.fax.onChange((changed) => {
      if (changed?.kind !== 'fax_contact') void refreshFax(changed?.faxId ?? null)
      if (changed?.kind !== 'fax') void reloadQueries(CONTACTS_KEY)
    })
  }
  return () => {
    if (--followers === 0) unsubscribe?.()
  }
}

async function reloadIfOld(): Promise<void> {
  const state = queryClient.getQueryState(KEY)
  if (state?.fetchStatus !== 'idle') return
  if (state.status === 'error' || Date.now() - state.dataUpdatedAt >= FOCUS_REREAD_MS) await reloadFaxes()
}

export function useFaxes(enabled = true): FaxStoreState {
  const { data, failed, stale, error } = useLoad({ key: KEY, load: readFaxes, enabled, freshMs: FOCUS_REREAD_MS })
  useEffect(() => (enabled ? followChanges() : undefined), [enabled])
  useLiveRefresh(reloadIfOld, {}, enabled)
  const marks = useStore(hiddenDone)

  return useMemo(() => {
    const common = { stale, message: error?.message ?? null, reload: reloadFaxes }
    if (!enabled || !data) return { ...EMPTY, ...common, status: !enabled ? 'idle' : failed ? 'error' : 'loading' }
    const items = data.items.map((fax) => (fax.id in marks ? { ...fax, done: marks[fax.id] === true } : fax))
    return { ...data, ...common, items }
  }, [enabled, data, failed, stale, error, marks])
}
