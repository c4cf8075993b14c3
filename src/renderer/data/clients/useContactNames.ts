import { useMemo } from 'react'

import { showcaseName, useShowcase } from '#renderer/data/kept/showcase.ts'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { eitherName, type ClientName } from '#shared/clients/phoneOwners.ts'

const NO_NAMES: Record<string, ClientName> = {}

type Phones = readonly (string | null | undefined)[]

/** Names behind phone numbers, by the text that was passed. A number without a named contact has no entry. */
export function useClientNames(phones: Phones): Record<string, ClientName> {
  const all = useMemo(
    () =>
      [...new Set(phones.filter((phone): phone is string => !!phone))].toSorted((a, b) => (a < b ? -1 : 1)).join(','),
    [phones],
  )
  const key = useMemo(() => ['contacts', 'names', all] as const, [all])

  const sample = useShowcase()
  const sampleNames = useMemo(
    () =>
      sample &&
      Object.fromEntries(
        all.split(',').flatMap((phone) => {
          const name = showcaseName(sample, phone)
          return name ? [[phone, name]] : []
        }),
      ),
    [sample, all],
  )

  const { data } = useLoad({
    key,
    load: () => window.kivo.contacts.batchLookupNames(all.split(',')),
    live: { signals: ['people'], pageEvents: ['kivo-contacts-changed'], focus: false, pollMs: false },
    enabled: all !== '' && !sampleNames,
    keepPrevious: true,
  })
  return all ? (sampleNames ?? data ?? NO_NAMES) : NO_NAMES
}

/** The same as text: "Ana or Ben" for clients who share a phone. */
export function useContactNames(phones: Phones): Record<string, string> {
  const names = useClientNames(phones)
  return useMemo(
    () => Object.fromEntries(Object.entries(names).map(([phone, client]) => [phone, eitherName(client)])),
    [names],
  )
}
