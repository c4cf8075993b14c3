import { createStore, type Store } from '#renderer/data/kept/createStore.ts'
import { onReset } from '#renderer/data/kept/resets.ts'

// Unsent drafts. They live in the page's session storage and never reach a file.

const PREFIX = 'draft::'

export const draftKey = (scope: string, id: string): string => `${PREFIX}${scope}::${id}`

export function loadDraft(key: string): string {
  try {
    return sessionStorage.getItem(key) ?? ''
  } catch {
    return ''
  }
}

/** Every draft of a scope, by its id. */
export function loadDrafts(scope: string): Record<string, string> {
  const prefix = draftKey(scope, '')
  try {
    const keys = Object.keys(sessionStorage).filter((key) => key.startsWith(prefix))
    return Object.fromEntries(keys.map((key) => [key.slice(prefix.length), loadDraft(key)]))
  } catch {
    return {}
  }
}

export function saveDraft(key: string, text: string): void {
  try {
    if (text.trim()) sessionStorage.setItem(key, text)
    else sessionStorage.removeItem(key)
  } catch {
    // The composer keeps its text as long as it is open.
  }
}

const draftStores = new Set<Pick<Store<unknown>, 'reset'>>()

/** For drafts that stay in memory alone. They are cleared with all the others. */
export function createDraftStore<State>(initial: State): Store<State> {
  const store = createStore(initial)
  draftStores.add(store)
  return store
}

export function clearAllDrafts(): void {
  for (const store of draftStores) store.reset()
  try {
    for (const key of Object.keys(sessionStorage)) if (key.startsWith(PREFIX)) sessionStorage.removeItem(key)
  } catch {
    // Storage that can't be read holds nothing either.
  }
}

onReset(clearAllDrafts)
