import { useEffect, useMemo, useState } from 'react'

import { createLatest } from '#ui/createLatest.ts'

const NO_NAMES: Record<string, string> = {}

/** Names behind phone numbers, by the text that was passed. A number without a named contact has no entry. */
export function useContactNames(phones: readonly (string | null | undefined)[]): Record<string, string> {
  const [names, setNames] = useState(NO_NAMES)
  const key = useMemo(
    () =>
      [...new Set(phones.filter((phone): phone is string => !!phone))].toSorted((a, b) => (a < b ? -1 : 1)).join(','),
    [phones],
  )

  useEffect(() => {
    if (!key) return
    const start = createLatest()
    const look = () => {
      const isLatest = start()
      window.kivo.contacts.batchLookupNames(key.split(',')).then(
        (found) => isLatest() && setNames(found),
        () => {
          // The names shown so far stay.
        },
      )
    }
    look()
    window.addEventListener('kivo-contacts-changed', look)
    return () => {
      start()
      window.removeEventListener('kivo-contacts-changed', look)
    }
  }, [key])
  return key ? names : NO_NAMES
}
