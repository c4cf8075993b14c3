import { createStore, useStore } from '#renderer/data/createStore.ts'

/** Whom the composer named as left out, by group text. After a restart, only the service's counts tell of them. */
const named = createStore<Record<string, string[]>>({})
const NONE: string[] = []

export const keepLeftOut = (groupTextId: string, names: string[]): void =>
  named.set((all) => ({ ...all, [groupTextId]: names }))

export const useLeftOutOf = (groupTextId: string): string[] => useStore(named, (all) => all[groupTextId]) ?? NONE
