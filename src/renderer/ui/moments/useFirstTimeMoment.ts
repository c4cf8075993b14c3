import { useEffect, useState } from 'react'

/** The storage key that records, for each list and practice, that its illustration has been shown. */
export const firstTimeKey = (list: string, practiceId: string | null | undefined): string =>
  `kivo.moment.${list}.seen.${practiceId || 'default'}`

function readSeen(key: string): boolean {
  try {
    return localStorage.getItem(key) === '1'
  } catch {
    return false
  }
}

function storeSeen(key: string) {
  try {
    localStorage.setItem(key, '1')
  } catch {
    // The moment then shows once more next time.
  }
}

export interface FirstTimeOptions {
  /** How many items the list has. */
  items: number
  loading: boolean
  /** False while an empty list may only be one that isn't complete yet. */
  settled?: boolean
  persist?: boolean
}

/** Whether an empty list shows its moment: until it has been seen with items in it. */
export function useFirstTimeMoment(
  key: string,
  { items, loading, settled = true, persist = true }: FirstTimeOptions,
): boolean {
  const [seen, setSeen] = useState(() => ({ key, done: persist && readSeen(key) }))
  const filled = !loading && items > 0
  if (seen.key !== key) setSeen({ key, done: persist && readSeen(key) })
  else if (filled && !seen.done) setSeen({ key, done: true })

  useEffect(() => {
    if (filled && persist) storeSeen(key)
  }, [filled, persist, key])
  return !loading && settled && !seen.done && items === 0
}
