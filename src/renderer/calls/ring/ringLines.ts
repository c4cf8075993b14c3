import { createStore } from '#renderer/data/createStore.ts'

const store = createStore<{ ids: readonly string[] | null }>({ ids: null }, { keep: true })

/** The shell's line ids. Null while the shell has none to give: the ring service then finds the lines itself. */
export const ringLines = {
  get: () => store.get().ids,
  subscribe: store.subscribe,
  publish: (ids: readonly string[] | null) => store.set({ ids }),
  /** Has the ring service log the same lines in again, after the call client was torn down. */
  restart: () => store.set(({ ids }) => ({ ids })),
}
