import { hashKey } from '@tanstack/react-query'

import { createStore } from '#renderer/data/kept/createStore.ts'
import { sameSession } from '#renderer/data/kept/resets.ts'
import { settle, type Failure, type FailureWords } from '#renderer/data/reading/failure.ts'
import { oneMoreRun } from '#shared/values/oneMoreRun.ts'
import { numberOrNull, recordOf } from '#shared/values/read.ts'

export interface SaverOptions<Value> extends FailureWords {
  /** The service's copy. `save` updates it, usually through the `set` of its `useLoad`. */
  saved: Value
  /** The version of `saved`, for a service that detects conflicts. A `version` in a save's result replaces it. */
  version?: number | undefined
  /** `before` is the service's copy that the value was made from. A record that is stored whole needs it for `mergeChange`. */
  save: (value: Value, version: number | undefined, before: Value) => Promise<unknown>
  /** Why a value can't be saved yet. It stays an edit until its problem is gone. */
  problem?: ((value: Value) => string | null) | undefined
  /** The code of a refusal because of the version, and how to read what the service holds now. */
  conflict?: { code: string; read: () => Promise<{ value: Value; version: number }> } | undefined
  delayMs?: number
  /** Unsaved edits also lie on this computer, and their feature counts them there. */
  isKeptHere?: boolean | undefined
}

export interface SaverState<Value> {
  status: 'idle' | 'waiting' | 'blocked' | 'saving' | 'saved' | 'failed'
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
  let { version, saved: before } = initial
  /** What the service holds; null after a failure, which may have reached it. */
  let known: string | null = hashKey([initial.saved])
  /** What was sent without an answer, and may have been stored. */
  const unanswered = new Set<string>()
  let timer = 0

  async function put(value: Value, hash: string) {
    const settled = await settle(() => options.save(value, version, before), options)
    if (settled.failure?.kind === 'unknown') unanswered.add(hash)
    return settled
  }

  /** After a lost answer, the version moved on by our own save. Then it is taken over; a colleague's change is not. */
  async function isOwnConflict(failure: Failure): Promise<boolean> {
    const { conflict } = options
    if (!conflict || failure.code !== conflict.code || unanswered.size === 0) return false
    const stored = await conflict.read().catch(() => null)
    if (!stored || !unanswered.has(hashKey([stored.value]))) return false
    version = stored.version
    return true
  }

  const send = oneMoreRun(async () => {
    const edit = store.get().unsent
    if (!edit) return true
    // During a practice switch it could reach the next practice.
    if (!sameSession()()) return false
    if (options.problem?.(edit.value)) {
      store.set({ status: 'blocked', unsent: edit, failure: null })
      return false
    }
    const hash = hashKey([edit.value])
    if (hash !== known) {
      store.set({ status: 'saving', unsent: edit, failure: null })
      let settled = await put(edit.value, hash)
      // Storing the same value twice does no harm, and the second answer tells what the service has.
      if (settled.failure?.kind === 'unknown') settled = await put(edit.value, hash)
      if (settled.failure && (await isOwnConflict(settled.failure))) settled = await put(edit.value, hash)
      known = settled.failure ? null : hash
      if (settled.failure) {
        store.set((state) => (state.unsent === edit ? { ...state, status: 'failed', failure: settled.failure } : state))
        return false
      }
      unanswered.clear()
      before = edit.value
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
    /** Whether a sign-out would drop an edit of which nothing else tells. */
    isUnsaved: () => store.get().unsent !== null && !options.isKeptHere,
    flush,
    change: (value: Value) => {
      if (!store.get().unsent) before = options.saved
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
