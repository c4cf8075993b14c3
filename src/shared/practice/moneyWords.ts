import { formatCount } from '#shared/values/words.ts'

/** An amount in whole cents, as "$1,234.56". What isn't a whole number has no words but "—". */
export function moneyWords(cents: number | null | undefined): string {
  if (!Number.isSafeInteger(cents)) return '—'
  const digits = String(Math.abs(cents as number)).padStart(3, '0')
  const sign = (cents as number) < 0 ? '−' : ''
  return `${sign}$${formatCount(Number(digits.slice(0, -2)))}.${digits.slice(-2)}`
}
