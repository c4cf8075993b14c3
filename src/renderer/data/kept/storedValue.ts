import { createStore, type Store } from './createStore.ts'
import { keepItem } from './keptItems.ts'
import { onReset } from './resets.ts'

/**
 * A store that is kept in local storage as JSON. `read` makes a valid value of whatever is there, or of null. Where the
 * storage fails, the value still holds until the page closes. One that `outlivesSignOut` must say nothing of a client.
 */
export function storedValue<Value>(
  key: string,
  read: (stored: unknown) => Value,
  { outlivesSignOut = false } = {},
): Omit<Store<Value>, 'reset'> {
  // What was set in this session. A sign-out resets it and empties the storage.
  const memory = createStore<Value | undefined>(undefined)
  let loaded: { json: string | null; value: Value } | undefined
  // Another practice has its own.
  if (outlivesSignOut) onReset((samePractice) => samePractice || localStorage.removeItem(key))

  function load(): Value {
    let json: string | null = null
    try {
      json = localStorage.getItem(key)
      if (loaded?.json !== json) loaded = { json, value: read(JSON.parse(json ?? 'null')) }
    } catch {
      if (loaded?.json !== json) loaded = { json, value: read(null) }
    }
    return loaded.value
  }

  const get = () => memory.get() ?? load()

  function set(next: Value | ((current: Value) => Value)) {
    const value = next instanceof Function ? next(get()) : next
    memory.set(value)
    try {
      if (outlivesSignOut) keepItem(key, JSON.stringify(value))
      else localStorage.setItem(key, JSON.stringify(value))
    } catch {
      // The value in memory applies.
    }
  }

  return { get, set, subscribe: memory.subscribe }
}
