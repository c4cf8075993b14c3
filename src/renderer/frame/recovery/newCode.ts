import { createStore } from '#renderer/data/kept/createStore.ts'

export interface NewCode {
  code: string
  backedUp: boolean
}

/**
 * A new recovery code until the person has noted it. The one before has ended, and nobody can show this one again, so it
 * outlives the page on which it was made: a lock closes every dialog.
 */
export const newCode = createStore<NewCode | null>(null)
