/*
 * Turns a list of phone numbers into a lookup table of names. The numbers become one string key,
 * which decides whether a new request is needed. Names come from the showcase sample when there is
 * one, otherwise from the contacts bridge.
 */
import { useMemo } from 'react'

import { showcaseName, useShowcase } from './showcase.ts'
import { useLoad } from './useLoad.ts'

const NO_NAMES: Record<string, string> = {}

/** Names behind phone numbers, by the text that was passed. A number without a named contact has no entry. */
export function useContactNames(phones: readonly (string | null | undefined)[]): Record<string, string> {
  // Order, repeats and gaps don't change the key: `['+2', null, '+1', '+2']` gives `+1,+2`. A
  // caller may thus pass a new array on each render without causing a new request.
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

  // Even an empty `sampleNames` object counts as an answer and keeps the request off.
  const { data } = useLoad({
    key: ['contacts', 'names', key],
    load: () => window.kivo.contacts.batchLookupNames(key.split(',')),
    live: { signals: ['people'], pageEvents: ['kivo-contacts-changed'], focus: false, pollMs: false },
    enabled: key !== '' && !sampleNames,
    keepPrevious: true,
  })
  return key ? (sampleNames ?? data ?? NO_NAMES) : NO_NAMES
}
