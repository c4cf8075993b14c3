import { hashKey, keepPreviousData } from '@tanstack/react-query'
import { useMemo, useState } from 'react'

import { sameSession } from '#renderer/data/kept/resets.ts'
import { useFeeds } from '#renderer/data/practice/useFeeds.ts'

import { reloadQueries, setQuery } from './queryClient.ts'
import { shutReason } from './shut.ts'
import { useAnswer } from './useAnswer.ts'
import { useLiveRefresh, type LiveOptions } from './useLiveRefresh.ts'

export interface LoadOptions<Data> {
  /** `[feature, what, ...everything that changes the answer]`, as plain JSON values. */
  key: readonly [feature: string, ...rest: unknown[]]
  /** Must reject when the read fails: a failed read is not an empty list. Resolve null, not undefined, for "none". */
  load: () => Promise<Data>
  /** When to reload. Without it the data is read once per mount. */
  live?: LiveOptions | undefined
  enabled?: boolean
  /** False for what the service is asked for although calls or texts change it: no feed of a line brings it. */
  ofFeeds?: boolean
  /** Keeps showing the previous key's data while the new key loads. Never use it where the key names a person. */
  keepPrevious?: boolean
  /** A component that mounts within this time of the last read uses the cache without reading again. */
  freshMs?: number
  /** By default, unchanged parts of an answer keep their identity. False skips that comparison for very long lists. */
  compare?: boolean
}

export interface Load<Data> {
  /** The last good answer. */
  data: Data | undefined
  /** The first read is running. */
  loading: boolean
  /** The last read failed and there is nothing to show. */
  failed: boolean
  /** It failed because this computer lacks the key: what is awaited, and from whom. Never an empty list. */
  shut: string | null
  /** The last read failed and `data` is from an earlier one, or new calls and texts can't be fetched. */
  stale: boolean
  /** This computer is still being filled with older calls and texts, so that `data` may lack some. */
  filling: boolean
  error: Error | null
  /** Never rejects. */
  reload: () => Promise<void>
  /** Shows the result of a write at once. A function is applied only if there is data. */
  set: (next: Data | ((current: Data) => Data)) => void
}

const hashes = new WeakMap<readonly unknown[], string>()

/** A key that names thousands of phone numbers takes a while to hash, so whoever has one passes the same array again. */
function hashOf(key: readonly unknown[]): string {
  const hash = hashes.get(key) ?? hashKey(key)
  hashes.set(key, hash)
  return hash
}

/** What changes with every call or text is read from those that are stored here, which may not be all. */
const isOfFeeds = ({ signals }: LiveOptions = {}): boolean =>
  Array.isArray(signals) && (signals.includes('sms') || signals.includes('calls'))

/** Reads through the request cache: all components with the same key share one request and one answer. */
export function useLoad<Data>(options: LoadOptions<Data>): Load<Data> {
  const {
    key,
    load,
    live,
    enabled = true,
    keepPrevious = false,
    freshMs = 0,
    compare = true,
    ofFeeds = isOfFeeds(live),
  } = options
  const hash = hashOf(key)
  const { data, error, isError, errorUpdateCount } = useAnswer<Data>({
    queryKey: key,
    queryHash: hash,
    queryFn: () => load(),
    enabled,
    staleTime: freshMs,
    ...(!compare && { structuralSharing: false }),
    // The library pauses a retry while the window is hidden, which would hold up every reload behind it.
    retry: false,
    ...(keepPrevious && { placeholderData: keepPreviousData }),
  })

  const { reload, set } = useMemo(() => controlsOf<Data>(JSON.parse(hash)), [hash])
  useLiveRefresh(reload, live ?? {}, enabled && live !== undefined)

  const { isBehind, readsHistory } = useFeeds(ofFeeds)

  // The library clears the error while it retries; the failure stays on screen until there is something better.
  const failed = data === undefined && errorUpdateCount > 0
  const loading = enabled && data === undefined && !failed
  const [lastError, setLastError] = useState(error)
  if (error && error !== lastError) setLastError(error)
  const shut = failed ? shutReason(lastError) : null
  const stale = data !== undefined && (isError || isBehind)
  return { data, loading, failed, shut, stale, filling: readsHistory, error, reload, set }
}

function controlsOf<Data>(key: unknown[]): Pick<Load<Data>, 'reload' | 'set'> {
  const isCurrent = sameSession()
  return {
    reload: () => reloadQueries(key, { exact: true }),
    set: (next) => {
      if (isCurrent()) setQuery(key, next)
    },
  }
}
