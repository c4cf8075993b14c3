// A sign-out empties the page's storage. What the next shift must not be asked or told anew is also kept by the main
// process, for the practice. That is clear text, so nothing here may say who is a client.
import { createStore } from './createStore.ts'

const PREFIX = 'kivo.'

/** Whose items the page's storage holds. Null from a sign-out on, so that its emptying isn't kept. */
const practice = createStore<string | null>(null)

/** Puts back what a sign-out took from the page's storage. What is there is newer. Never rejects. */
export async function restoreItems(practiceId: string): Promise<void> {
  practice.set(practiceId)
  try {
    const { local } = await window.kivo.settings.getLocalSettings({ practiceId })
    if (practice.get() !== practiceId) return
    for (const [key, value] of Object.entries(local))
      if (key.startsWith(PREFIX) && typeof value === 'string' && localStorage.getItem(key) === null)
        localStorage.setItem(key, value)
  } catch {
    // The page then starts without them.
  }
}

export function keepItem(key: string, value: string): void {
  if (localStorage.getItem(key) === value) return
  localStorage.setItem(key, value)
  const practiceId = practice.get()
  if (!practiceId) return
  window.kivo.settings.updateLocalSettings({ practiceId, patch: { local: { [key]: value } } }).catch(() => {
    // It then holds until the next sign-out.
  })
}
