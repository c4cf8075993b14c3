import { formatLineNumber } from '#shared/clients/phone.ts'
import type { MoveDetails } from '#shared/lines/portOut.ts'

export const PIN_SHOWN_MS = 2 * 60_000

export const CURRENT_PROVIDER = 'Telnyx'
export const TYPE_OF_MOVE = 'Full port'

const RISING = '012345678901234'
const FALLING = '432109876543210'

/** Why a transfer PIN is too easy to guess; null when it is good. */
export function pinProblem(pin: string, number: string): string | null {
  if (!/^\d{6}$/.test(pin)) return 'Use exactly 6 digits.'
  if (/^(\d)\1+$/.test(pin)) return 'Don’t use the same digit six times.'
  if (RISING.includes(pin) || FALLING.includes(pin)) return 'Don’t use digits in a row, like 123456.'
  return number.replace(/\D/g, '').includes(pin) ? 'Don’t use digits from the phone number.' : null
}

/** What the new provider asks for, in one text. The PIN is in it only while it is shown. */
export function copyAllText(details: MoveDetails, shownPin: string | null): string {
  const hasPin = details.pin.enabled && details.pin.isSet
  return [
    `Name on the account: ${details.nameOnAccount ?? ''}`,
    `Service address: ${details.serviceAddress ?? ''}`,
    `Account number: ${details.accountNumber}`,
    `Billing telephone number: ${formatLineNumber(details.billingNumber)}`,
    `Transfer PIN: ${hasPin ? (shownPin ?? '(shown in Kivo after you sign in again)') : 'None'}`,
    `Type of move: ${TYPE_OF_MOVE}`,
    `Current provider: ${CURRENT_PROVIDER}`,
  ].join('\n')
}
