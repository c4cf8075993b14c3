import { useEffect } from 'react'

import { createStore, useStore } from '#renderer/data/kept/createStore.ts'
import { sameSession } from '#renderer/data/kept/resets.ts'
import type { FeedsState } from '#shared/lines/lines.ts'
import { oneMoreRun } from '#shared/values/oneMoreRun.ts'

const NO_GAPS: FeedsState = { isBehind: false, isCutOff: false, readsHistory: false }
const feeds = createStore(NO_GAPS)

const read = oneMoreRun(async () => {
  const isCurrent = sameSession()
  const state = await window.kivo.lineSync.state().catch(() => null)
  if (!state || !isCurrent()) return
  const isHeld = ({ isBehind, isCutOff, readsHistory }: FeedsState) =>
    isBehind === state.isBehind && isCutOff === state.isCutOff && readsHistory === state.readsHistory
  feeds.set((held) => (isHeld(held) ? held : state))
})

let followers = 0
let unsubscribe: (() => void) | undefined

/** However many lists show calls and texts, a change is read once. */
function follow(): () => void {
  if (followers++ === 0) {
    void read()
    unsubscribe = window.kivo.signal.onEnvelope(({ type }) => {
      if (type === 'feeds' || type === 'opened') void read()
    })
  }
  return () => {
    if (--followers === 0) unsubscribe?.()
  }
}

/** What the calls and texts that are stored here may lack. `useLoad` asks for every list of them. */
export function useFeeds(wanted = true): FeedsState {
  useEffect(() => (wanted ? follow() : undefined), [wanted])
  const state = useStore(feeds)
  return wanted ? state : NO_GAPS
}

/** Reads the feeds again if the newest calls and texts are out of reach. */
export async function retryFeeds(): Promise<void> {
  if (feeds.get().isBehind) await window.kivo.lineSync.syncAll().catch(() => false)
}
