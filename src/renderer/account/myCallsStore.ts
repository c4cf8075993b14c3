import { createStore } from '#renderer/data/createStore.ts'
import { onReset } from '#renderer/data/resets.ts'
import type { MyCalls } from '#shared/lines.ts'

export interface MyCallsApi {
  /** Null from a service that knows no pauses. */
  myCalls: () => Promise<MyCalls | null>
  pause: (hours?: number) => Promise<MyCalls>
  resume: () => Promise<MyCalls>
  setPauseHours: (hours: number) => Promise<MyCalls>
}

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

  async function change(run: (api: MyCallsApi) => Promise<MyCalls>) {
    const own = ++changes
    const answer = await run(api())
    if (own !== changes) return store.get()
    changes += 1
    return publish(answer)
  }

  return {
    get: store.get,
    subscribe: store.subscribe,
    refresh,
    /** Without a length the pause lasts as long as this person's pauses do. */
    pause: () => change((calls) => calls.pause()),
    resume: () => change((calls) => calls.resume()),
    setPauseHours: (hours: number) => change((calls) => calls.setPauseHours(hours)),
    /** For the next person. */
    clear: () => {
      changes += 1
      publish(null)
    },
  }
}

export const myCallsStore = createMyCallsStore(() => window.kivo.lineControls)
onReset(myCallsStore.clear)
