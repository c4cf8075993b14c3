import { useEffect, useMemo, useState } from 'react'

import { createLatest } from '#ui/createLatest.ts'

import { onPageEvent } from './pageEvents.ts'
import { showcaseName, useShowcase } from './showcase.ts'

const NO_NAMES: Record<string, string> = {}

/** Names behind phone numbers, by the text that was passed. A number without a named contact has no entry. */
export function useContactNames(phones: readonly (string | null | undefined)[]): Record<string, string> {
  const [names, setNames] = useState(NO_NAMES)
  const key = useMemo(
    () =>
      [...new Set(phones.filter((phone): phone is string => !!phone))].toSorted((a, b) => (a < b ? -1 : 1)).join(','),
    [phones],
  )

  const sample = useShowcase()
  const sampleNames = useMemo(
    () =>
      sample &&
      Object.fromEntries(
        key.split(',').flatMap((phone) => {
          const name = showcaseName(sample, phone)
          return name ? [[phone, name]] : []
        }),
      ),
    [sample, key],
  )

  useEffect(() => {
    if (!key || sampleNames) return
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
    const stop = onPageEvent('kivo-contacts-changed', look)
    return () => {
      start()
      stop()
    }
  }, [key, sampleNames])
  return key ? (sampleNames ?? names) : NO_NAMES
}
