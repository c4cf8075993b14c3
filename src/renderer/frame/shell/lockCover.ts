import { createStore, useStore } from '#renderer/data/kept/createStore.ts'

const covers = createStore(false, { keep: true })

/** Set by whoever shows the lock screen above the shell. */
export const setLockCovers = covers.set

/** Whether the lock screen covers the window; what lies beneath it, but outside the shell, then closes. */
export const useLockCovers = (): boolean => useStore(covers)
