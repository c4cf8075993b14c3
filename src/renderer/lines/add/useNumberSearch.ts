/*
 * Looks up orderable phone numbers for an area code or for toll-free, and keeps the picked one.
 * Each filter change stores a new search object; the effect waits 350 ms, asks for numbers and
 * saves the answer together with that object. An answer counts only while its search is the very
 * object in state, so a change empties list and pick at once.
 */
import { useEffect, useState } from 'react'

import { findNumbers, type AvailableNumber } from './availableNumbers.ts'

const SEARCH_DELAY_MS = 350
const FIRST_SHOWN = 4
const MORE_SHOWN = 6

interface Search {
  area_code?: string
  type: 'local' | 'toll_free'
}

interface Result {
  search: Search
  /** Null when the search failed. */
  numbers: AvailableNumber[] | null
  pick: AvailableNumber | null
  shown: number
}

export type NumberSearch = ReturnType<typeof useNumberSearch>

/** A pick belongs to its search: once the filter changes, nothing can be ordered until the new numbers are there. */
export function useNumberSearch(offersTollFree: boolean) {
  const [areaCode, setAreaCode] = useState('')
  const [search, setSearch] = useState<Search>({ type: 'local' })
  const [last, setLast] = useState<Result | null>(null)
  const result = last?.search === search ? last : null
  const tollFree = search.type === 'toll_free'

  const searchLocal = (code: string) => setSearch({ type: 'local', ...(code.length === 3 && { area_code: code }) })
  // Setting state while rendering makes React render again at once, now with a local search, so
  // this doesn't loop.
  if (tollFree && !offersTollFree) searchLocal(areaCode)

  useEffect(() => {
    let isLatest = true
    // Clearing the timer can't call back a request that is already out, so this flag drops its
    // late answer.
    const show = (numbers: AvailableNumber[] | null) =>
      isLatest && setLast({ search, numbers, pick: numbers?.[0] ?? null, shown: FIRST_SHOWN })
    const timer = window.setTimeout(() => void findNumbers(search).then(show, () => show(null)), SEARCH_DELAY_MS)
    return () => {
      isLatest = false
      window.clearTimeout(timer)
    }
  }, [search])

  const numbers = result?.numbers ?? []
  return {
    areaCode,
    tollFree,
    offersTollFree,
    searching: !result,
    failed: result?.numbers === null,
    numbers: numbers.slice(0, result?.shown),
    hasMore: numbers.length > (result?.shown ?? 0),
    pick: result?.pick ?? null,
    setAreaCode: (typed: string) => {
      const code = typed.replace(/\D/g, '').slice(0, 3)
      setAreaCode(code)
      // One or two digits leave the search alone: going from 503 to 50 keeps the 503 numbers, and
      // an emptied field searches without an area code.
      if (code !== areaCode && (code.length === 0 || code.length === 3)) searchLocal(code)
    },
    setTollFree: (on: boolean) => (on ? setSearch({ type: 'toll_free' }) : searchLocal(areaCode)),
    // Same filter, new object: that alone makes the effect run again.
    retry: () => setSearch({ ...search }),
    showMore: () => result && setLast({ ...result, shown: result.shown + MORE_SHOWN }),
    choose: (chosen: string) =>
      result && setLast({ ...result, pick: numbers.find(({ number }) => number === chosen) ?? null }),
    /** For a picked number that someone else has taken. */
    dropPick: () => result && setLast({ ...result, pick: null, numbers: numbers.filter((one) => one !== result.pick) }),
  }
}
