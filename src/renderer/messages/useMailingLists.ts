import { sameSession } from '#renderer/data/kept/resets.ts'
import { queryClient, reloadQueries, setQuery } from '#renderer/data/reading/queryClient.ts'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import type { MailingList, MailingListsAnswer } from '#shared/email/mailingLists.ts'
import { errText } from '#ui/errText.ts'

const KEY = ['messages', 'mailingLists'] as const

interface MailingListsState {
  /** Null until a load has succeeded: an outage doesn't mean that the practice has no lists. */
  available: boolean | null
  lists: MailingList[] | null
  error: string | null
  reload: () => Promise<void>
}

const listsIn = (answer: MailingListsAnswer | undefined) => (answer?.available ? answer.lists : [])

/** One answer for every screen that shows or picks a list. */
export function useMailingLists(enabled = true): MailingListsState {
  const { data, failed, stale, error, reload } = useLoad({
    key: KEY,
    load: () => window.kivo.mailingLists.list(),
    live: { signals: ['mailing-lists'], pollMs: false },
    freshMs: Infinity,
    enabled,
  })
  if (!enabled) return { available: false, lists: [], error: null, reload }
  return {
    available: data?.available ?? null,
    lists: data ? listsIn(data) : null,
    error: failed || stale ? errText(error, 'Lists couldn’t be loaded.') : null,
    reload,
  }
}

export const newSubscriberTotal = (lists: MailingList[]): number => lists.reduce((sum, list) => sum + list.new_count, 0)

const heldLists = () => listsIn(queryClient.getQueryData<MailingListsAnswer>(KEY))
const heldList = (listId: string) => heldLists().find(({ list_id }) => list_id === listId)
const setLists = (lists: MailingList[]) => setQuery<MailingListsAnswer>(KEY, { available: true, lists })

export const reloadMailingLists = (): Promise<void> => reloadQueries(KEY)

/** Replaces the list in its place, or puts a new one first. */
export function putList(list: MailingList): void {
  // The others aren't known yet.
  if (!queryClient.getQueryData(KEY)) return void reloadMailingLists()
  const held = heldList(list.list_id)
  setLists(held ? heldLists().map((one) => (one === held ? list : one)) : [list, ...heldLists()])
}

export function dropList(listId: string): void {
  if (heldList(listId)) setLists(heldLists().filter(({ list_id }) => list_id !== listId))
}

/** The badge drops at once, and comes back if the server doesn't take the mark. */
export async function markListSeen(listId: string): Promise<void> {
  const isCurrent = sameSession()
  const before = heldList(listId)
  if (before?.new_count) putList({ ...before, new_count: 0 })
  const answer = await window.kivo.mailingLists.markSeen(listId).catch(() => null)
  if (!isCurrent()) return
  if (answer?.ok) return void reloadQueries(KEY)
  const after = heldList(listId)
  if (before?.new_count && after?.new_count === 0) putList({ ...after, new_count: before.new_count })
}
