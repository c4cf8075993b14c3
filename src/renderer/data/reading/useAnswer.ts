import { notifyManager, QueryObserver, type QueryObserverOptions } from '@tanstack/react-query'
import { useEffect, useState, useSyncExternalStore } from 'react'

import { queryClient } from './queryClient.ts'

/** What is drawn of an answer. */
const DRAWN = ['data', 'error', 'isError', 'errorUpdateCount'] as const

/** The first read starts while the page is still being drawn, not after. */
function readAhead<Data>(options: QueryObserverOptions<Data>) {
  const isKnown = queryClient.getQueryCache().get(options.queryHash ?? '') !== undefined
  if (!isKnown && options.enabled !== false) void queryClient.prefetchQuery(options)
}

function observe<Data>(options: QueryObserverOptions<Data>) {
  readAhead(options)
  const observer = new QueryObserver<Data>(queryClient, options)
  let drawn = observer.getCurrentResult()
  return {
    observer,
    subscribe: (changed: () => void) => {
      const stop = observer.subscribe(notifyManager.batchCalls(changed))
      // It may have changed since it was drawn.
      observer.updateResult()
      return stop
    },
    newest: () => {
      const result = observer.getCurrentResult()
      if (DRAWN.some((name) => result[name] !== drawn[name])) drawn = result
      return drawn
    },
  }
}

/**
 * A query's newest answer. The library's own hook draws a whole page again whenever a part of it starts to read something
 * that the page shows too.
 */
export function useAnswer<Data>(options: QueryObserverOptions<Data>) {
  const [begunAt] = useState(Date.now)
  const complete = queryClient.defaultQueryOptions({
    ...options,
    // A page that is drawn in pieces may have its answer before it is there to hear it.
    refetchOnMount: ({ state }) => state.dataUpdatedAt < begunAt,
  })
  const [{ observer, subscribe, newest }] = useState(() => observe(complete))
  const answer = observer.getOptimisticResult(complete)
  useEffect(() => {
    // At first, it has them already.
    if (observer.options !== complete) observer.setOptions(complete)
  }, [observer, complete])
  useSyncExternalStore(subscribe, newest)
  return answer
}
