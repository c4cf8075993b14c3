import { createStore } from '#renderer/data/kept/createStore.ts'

/** Null until the main process has said whether Kivo is locked. */
const locked = createStore<boolean | null>(null, { keep: true })

/** Follows the lock from the start of the page, so that the shell needn't wait for an answer when it is drawn. */
export function watchLock(): () => void {
  const { session } = window.kivo
  const removers = [session.onLocked(() => locked.set(true)), session.onUnlocked(() => locked.set(false))]
  // A push that came meanwhile is newer than this answer.
  const learn = (answer: boolean) => locked.set((known) => known ?? answer)
  session.isLocked().then(
    (lock) => learn(lock.locked),
    () => {},
  )
  return () => {
    for (const remove of removers) remove()
  }
}

export const isKnownOpen = (): boolean => locked.get() === false
