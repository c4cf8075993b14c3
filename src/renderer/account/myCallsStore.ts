import { createStore } from '#renderer/data/kept/createStore.ts'
import { onReset } from '#renderer/data/kept/resets.ts'
import type { MyCalls } from '#shared/lines/lines.ts'

import { pausedUntil } from './profileCopy.ts'

export interface MyCallsApi {
  /** Null from a service that knows no pauses. */
  myCalls: () => Promise<MyCalls | null>
  pause: (hours?: number) => Promise<MyCalls>
  resume: () => Promise<MyCalls>
  setPauseHours: (hours: number) => Promise<MyCalls>
}

const isPaused = (calls: MyCalls) => pausedUntil(calls, Date.now()) !== null

/** One record of the person's own call settings for all screens. */
export function createMyCallsStore(api: () => MyCallsApi) {
  const store = createStore<MyCalls | null>(null)
  // The result of a read that began before a change or a sign-out is stale.
  let changes = 0

  function publish(next: MyCalls | null) {
    store.set(next)
    return next
  }

  async function refresh() {
    const before = changes
    const answer = await api().myCalls().catch(store.get)
    return before === changes ? publish(answer) : store.get()
  }

  async function change(run: (api: MyCallsApi) => Promise<MyCalls>, isDone: (calls: MyCalls) => boolean) {
    const own = ++changes
    const answer = await run(api()).catch(async (error: unknown) => {
      // Only the response may be lost, and someone whose calls don't ring must know it.
      const calls = await refresh()
      if (calls && isDone(calls)) return calls
      throw error
    })
    if (own !== changes) return store.get()
    changes += 1
    return publish(answer)
  }

  return {
    get: store.get,
    subscribe: store.subscribe,
    refresh,
    /** Without a length the pause lasts as long as this person's pauses do. */
    pause: () => change((calls) => calls.pause(), isPaused),
    resume: () =>
      change(
        (calls) => calls.resume(),
        (calls) => !isPaused(calls),
      ),
    setPauseHours: (hours: number) =>
      change(
        (calls) => calls.setPauseHours(hours),
        (calls) => calls.pause_hours === hours,
      ),
    /** For the next person. */
    clear: () => {
      changes += 1
      publish(null)
    },
  }
}

export const myCallsStore = createMyCallsStore(() => window.kivo.lineControls)
onReset(myCallsStore.clear)
