import { createStore } from '#renderer/data/kept/createStore.ts'

const store = createStore<{ ids: readonly string[] | null }>({ ids: null }, { keep: true })

/**
 * The lines that the person is on, as the shell knows them. Null while it can't tell: the ring service then finds them
 * itself.
 */
export const ringLines = {
  get: () => store.get().ids,
  subscribe: store.subscribe,
  publish: (ids: readonly string[] | null) => store.set({ ids }),
  /** Has the ring service log the same lines in again, after the call client was torn down. */
  restart: () => store.set(({ ids }) => ({ ids })),
}
