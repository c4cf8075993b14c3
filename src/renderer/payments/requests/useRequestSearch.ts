/*
 * Searches requests by client name after a pause in typing. Text, tab and filters form one key,
 * and a timer copies that key into state once it has stood still for 250 ms. Loading is enabled
 * while the two match.
 */
import { useEffect, useState } from 'react'

import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { readPayments } from '#renderer/payments/paymentCalls.ts'
import type { PaymentsFilters, PaymentsTab } from '#shared/practice/payments.ts'

import { filterKey } from './requestLists.ts'

const SEARCH_DELAY_MS = 250

/** Asks the service once the typing pauses. Until it answers, there is no data. */
export function useRequestSearch(text: string, tab: PaymentsTab, filters: PaymentsFilters) {
  const key = ['payments', 'search', text, filterKey(tab, filters)] as const
  // The array is new on each render, so the effect depends on its text; otherwise every render
  // would restart the timer.
  const wanted = JSON.stringify(key)
  const [paused, setPaused] = useState('')
  useEffect(() => {
    const timer = setTimeout(() => setPaused(wanted), SEARCH_DELAY_MS)
    return () => clearTimeout(timer)
  }, [wanted])

  return useLoad({
    key,
    load: async () => {
      const { rows, capped } = await readPayments(() => window.kivo.payments.search(text, { tab, ...filters }))
      return { rows, capped }
    },
    enabled: text !== '' && paused === wanted,
  })
}
