import { hashKey } from '@tanstack/react-query'

import { oneMoreRun } from '#shared/oneMoreRun.ts'
import { numberOrNull, recordOf } from '#shared/read.ts'

import { createStore } from './createStore.ts'
import { settle, type Failure, type FailureWords } from './failure.ts'

export interface SaverOptions<Value> extends FailureWords {
  /** The service's copy. `save` updates it, usually through the `set` of its `useLoad`. */
  saved: Value
  /** The version of `saved`, for a service that detects conflicts. A `version` in a save's result replaces it. */
  version?: number | undefined
  save: (value: Value, version: number | undefined) => Promise<unknown>
  delayMs?: number
}

export interface SaverState<Value> {
  status: 'idle' | 'waiting' | 'saving' | 'saved' | 'failed'
  /** The newest edit, until the service has it. */
  unsent: { value: Value } | null
  failure: Failure | null
}

const DEFAULT_DELAY_MS = 700

export type Saver<Value> = ReturnType<typeof createSaver<Value>>

/** Saves a value after a pause in editing: one request at a time, then the newest edit. */
export function createSaver<Value>(initial: SaverOptions<Value>) {
  const store = createStore<SaverState<Value>>({ status: 'idle', unsent: null, failure: null }, { keep: true })
  let options = initial
  let { version } = initial
  /** What the service holds; null after a failure, which may have reached it. */
  let known: string | null = hashKey([initial.saved])
  let timer = 0

  const send = oneMoreRun(async () => {
    const edit = store.get().unsent
    if (!edit) return true
    const hash = hashKey([edit.value])
    if (hash !== known) {
      store.set({ status: 'saving', unsent: edit, failure: null })
      const settled = await settle(() => options.save(edit.value, version), options)
      known = settled.failure ? null : hash
      if (settled.failure) {
        store.set((state) => (state.unsent === edit ? { ...state, status: 'failed', failure: settled.failure } : state))
        return false
      }
      version = numberOrNull(recordOf(settled.result).version) ?? version
    }
    store.set((state) => (state.unsent === edit ? { status: 'saved', unsent: null, failure: null } : state))
    return true
  })

  /** Sends now, and resolves whether the service has the edit. */
  function flush(): Promise<boolean> {
    window.clearTimeout(timer)
    return send()
  }

  return {
    get: store.get,
    subscribe: store.subscribe,
    flush,
    change: (value: Value) => {
      store.set({ status: 'waiting', unsent: { value }, failure: null })
      window.clearTimeout(timer)
      timer = window.setTimeout(() => void flush(), options.delayMs ?? DEFAULT_DELAY_MS)
    },
    /** An unsent edit keeps the version it began from, so that a colleague's change shows up as a conflict. */
    configure: (next: SaverOptions<Value>) => {
      const isNewCopy = next.saved !== options.saved
      options = next
      if (store.get().unsent || !isNewCopy) return
      known = hashKey([next.saved])
      version = next.version ?? version
    },
    discard: () => {
      window.clearTimeout(timer)
      store.reset()
    },
  }
}
