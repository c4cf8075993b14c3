import { useSearchParams } from 'react-router'

import { CALLS_TABS } from '#renderer/calls/model/callList.ts'
import { oneOf } from '#shared/values/read.ts'

/** The tab, the open call and the open blocked caller live in the page's address, so that other screens can link to them. */
export function useCallsAddress() {
  const [query, setQuery] = useSearchParams()

  function show(changes: Partial<Record<'tab' | 'call' | 'blocked' | 'play', string | null>>) {
    const next = new URLSearchParams(query)
    for (const [key, value] of Object.entries(changes)) {
      if (value) next.set(key, value)
      else next.delete(key)
    }
    setQuery(next, { replace: true })
  }

  return {
    tab: oneOf(CALLS_TABS, query.get('tab')) ?? 'all',
    callId: query.get('call'),
    /** The call was opened to be heard. */
    play: query.get('play') !== null,
    blockedKey: query.get('blocked'),
    show,
  }
}
