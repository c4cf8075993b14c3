import { formatLineNumber, formatPhoneInput, readDialled } from '#shared/clients/phone.ts'
import type { CallFromLine } from '#shared/lines/lines.ts'

/**
 * The text of the dialer's field. Only what can still become a US number is formatted. Anything else stays as it came
 * and is refused when it is dialled, since ten digits cut from a longer number are someone else's.
 */
export function dialerText(typed: string): string {
  const dialled = readDialled(typed)
  if (dialled.kind === 'emergency') return dialled.code
  const startsAnotherWay = /^\s*(\+|\+?1)$/.test(typed) || /^\D*0/.test(typed)
  if (startsAnotherWay || dialled.kind === 'abroad' || dialled.kind === 'invalid') return typed
  const national = typed.replace(/\D/g, '').replace(/^1/, '')
  return national && formatPhoneInput(`1${national}`)
}

function distinctNumber({ name, number }: CallFromLine): string[] {
  const shown = formatLineNumber(number)
  return shown && shown !== name ? [shown] : []
}

export const callFromLabel = (line: CallFromLine): string => [line.name, ...distinctNumber(line)].join(' · ')

export const callFromAccessibilityLabel = (line: CallFromLine): string =>
  [`Call from ${line.name}`, ...distinctNumber(line)].join(', ')
