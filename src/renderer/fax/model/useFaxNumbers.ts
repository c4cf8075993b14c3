import { queryClient, setQuery } from '#renderer/data/reading/queryClient.ts'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import type { FaxNumber } from '#shared/practice/fax.ts'

import { FOCUS_REREAD_MS } from './useFaxes.ts'

const NUMBERS_KEY = ['fax', 'numbers'] as const
const NONE: never[] = []

interface OwnNumbers {
  numbers: FaxNumber[]
  /** They keep lending their names to the faxes that came in on them. */
  released: FaxNumber[]
  /** Fax is not turned on for the practice. */
  off: boolean
}

export interface FaxNumbersState extends OwnNumbers {
  /** An answer has come, good or bad. */
  loaded: boolean
  /** Set when the numbers are unknown because their read failed. */
  error: string | null
  reload: () => Promise<void>
}

const NUMBERS_IDLE: OwnNumbers = { numbers: NONE, released: NONE, off: false }

async function readNumbers(): Promise<OwnNumbers> {
  const answer = await window.kivo.fax.numbers()
  if (answer.status === 'error') throw new Error(answer.message)
  if (answer.status === 'off') return { ...NUMBERS_IDLE, off: true }
  return { numbers: answer.numbers, released: answer.released, off: false }
}

export function useFaxNumbers(enabled = true): FaxNumbersState {
  const { data, failed, reload } = useLoad({ key: NUMBERS_KEY, load: readNumbers, enabled })
  if (!enabled) return { ...NUMBERS_IDLE, loaded: false, error: null, reload }
  return {
    ...(data ?? NUMBERS_IDLE),
    loaded: !!data || failed,
    error: failed ? 'Fax numbers couldn’t load.' : null,
    reload,
  }
}

/** Shows an ordered or renamed number at once. */
export function upsertFaxNumber(number: FaxNumber): void {
  setQuery<OwnNumbers>(NUMBERS_KEY, ({ numbers, ...rest }) => ({
    ...rest,
    numbers: numbers.some(({ id }) => id === number.id)
      ? numbers.map((other) => (other.id === number.id ? number : other))
      : [...numbers, number],
  }))
}

export function releaseFaxNumber(number: FaxNumber): void {
  setQuery<OwnNumbers>(NUMBERS_KEY, ({ numbers, released, off }) => ({
    off,
    numbers: numbers.filter(({ id }) => id !== number.id),
    released: [...released, { ...number, status: 'released' }],
  }))
}

/** For callers outside a component. Rejects when the read fails. */
export const currentFaxNumbers = () =>
  queryClient.fetchQuery({ queryKey: NUMBERS_KEY, queryFn: readNumbers, staleTime: FOCUS_REREAD_MS, retry: false })
