import { useSyncExternalStore } from 'react'

import { onReset } from './resets.ts'

export interface Store<State> {
  get: () => State
  set: (next: State | ((current: State) => State)) => void
  subscribe: (listener: () => void) => () => void
  reset: () => void
}

/**
 * Module-level state that several screens share. It returns to `initial` at sign-out and at a practice switch, unless
 * `keep` says that it belongs to the computer rather than to the person. Answers of the main process belong in `useLoad`.
 */
export function createStore<State>(initial: State, { keep = false } = {}): Store<State> {
  let state = initial
  const listeners = new Set<() => void>()

  const set: Store<State>['set'] = (next) => {
    const value = next instanceof Function ? next(state) : next
    if (Object.is(value, state)) return
    state = value
    for (const listener of listeners) listener()
  }
  const reset = () => set(initial)
  if (!keep) onReset(reset)

  return {
    get: () => state,
    set,
    subscribe: (listener) => {
      listeners.add(listener)
      return () => void listeners.delete(listener)
    },
    reset,
  }
}

type Readable<State> = Pick<Store<State>, 'get' | 'subscribe'>

/** `select` must return a primitive or a part of the state, never a new object. */
export function useStore<State>(store: Readable<State>): State
export function useStore<State, Part>(store: Readable<State>, select: (state: State) => Part): Part
export function useStore<State>(store: Readable<State>, select = (state: State): unknown => state): unknown {
  return useSyncExternalStore(store.subscribe, () => select(store.get()))
}
