import { useState } from 'react'

import { sameSession } from '#renderer/data/kept/resets.ts'
import { findNumbers, type AvailableNumber, type WantedNumber } from '#renderer/lines/add/availableNumbers.ts'
import { createLatest } from '#ui/createLatest.ts'
import { useToast } from '#ui/useToast.ts'

interface Found {
  state: 'new' | 'searching' | 'done' | 'failed'
  numbers: readonly AvailableNumber[]
  selected: string | null
}

const NOTHING: Found = { state: 'new', numbers: [], selected: null }

export type NumberFinder = ReturnType<typeof useNumberFinder>

/** A search for free numbers that starts when the person says so, and the number that they chose. */
export function useNumberFinder(noneText: string) {
  const toast = useToast()
  const [startSearch] = useState(createLatest)
  const [found, setFound] = useState(NOTHING)

  async function search(wanted: WantedNumber) {
    const isLatest = startSearch()
    const isCurrent = sameSession()
    setFound({ ...NOTHING, state: 'searching' })
    const numbers = await findNumbers(wanted).catch(() => null)
    if (!isLatest() || !isCurrent()) return
    setFound({ ...NOTHING, state: numbers ? 'done' : 'failed', numbers: numbers ?? [] })
    if (!numbers) toast.error('Search failed. Please try again.')
    else if (numbers.length === 0) toast.info(noneText)
  }

  return {
    ...found,
    searching: found.state === 'searching',
    search: (wanted: WantedNumber) => void search(wanted),
    select: (selected: string) => setFound((now) => ({ ...now, selected })),
    /** For a number that someone else has taken. */
    dropSelected: () =>
      setFound((now) => ({
        ...now,
        selected: null,
        numbers: now.numbers.filter(({ number }) => number !== now.selected),
      })),
    /** Forgets everything, also the answer that is still on its way. */
    reset: () => {
      startSearch()
      setFound(NOTHING)
    },
  }
}
