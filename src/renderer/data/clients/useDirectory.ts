import { kivoConfig } from '#renderer/data/practice/kivoConfig.ts'
import { queryClient } from '#renderer/data/reading/queryClient.ts'
import { useLiveRefresh, type LiveOptions } from '#renderer/data/reading/useLiveRefresh.ts'
import { useLoad, type Load } from '#renderer/data/reading/useLoad.ts'

import { contactOfCard, withChanges, type Entry } from './directory.ts'

export interface Directory {
  state: 'ready' | 'locked' | 'waiting' | 'unavailable'
  cursor: string | null
  /** A to Z. */
  entries: readonly Entry[]
}

const KEY = ['contacts', 'directory'] as const
const LIVE: LiveOptions = { signals: ['people'], pageEvents: ['kivo-contacts-changed'] }
/** No event announces the practice key's arrival. */
const KEY_POLL_MS = 3000
const SHORT_PAGE = 20

/** For callbacks that run after a wait, when the rendered copy may be out of date. */
export const currentDirectory = () => queryClient.getQueryData<Directory>(KEY)

/** Asks only for what changed since the last read, a page at a time, so a long list never blocks either process. */
async function readDirectory(): Promise<Directory> {
  const { people, contacts } = window.kivo
  if (!kivoConfig.practiceScope)
    return { state: 'ready', cursor: null, entries: withChanges([], (await contacts.listAll()).map(contactOfCard)) }
  const state = await people.state()
  if (state !== 'ready') return { state, cursor: null, entries: [] }
  let { cursor, entries } = currentDirectory() ?? { cursor: null, entries: [] }
  for (let more = true; more;) {
    const page = await people.changes(cursor)
    entries = withChanges(page.fromStart ? [] : entries, page.contacts, page.removed)
    ;({ cursor, more } = page)
    // Taking in a long page and drawing the whole list would together hold up a click.
    if (page.contacts.length > SHORT_PAGE) await new Promise((later) => setTimeout(later))
  }
  return { state, cursor, entries }
}

/** Brings the shared list up to date without a component that shows it. */
export const fetchDirectory = (): Promise<Directory> =>
  queryClient.fetchQuery({ queryKey: KEY, queryFn: readDirectory, structuralSharing: false, retry: false })

/** Every contact of the practice, kept current. */
export function useDirectory(): Load<Directory> {
  const directory = useLoad({ key: KEY, load: readDirectory, live: LIVE, compare: false })
  useLiveRefresh(directory.reload, { focus: false, pollMs: KEY_POLL_MS }, directory.data?.state === 'waiting')
  return directory
}
