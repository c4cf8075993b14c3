import { tellPages } from '#renderer/data/kept/pageEvents.ts'
import { parseApiError } from '#shared/values/apiErrorText.ts'

const E911_GATE_TEXT = new Map([
  ['E911_ADDRESS_REQUIRED', 'Add your practice’s 911 address first, then try again.'],
  ['E911_ACK_REQUIRED', 'Read how 911 works in Kivo and confirm your 911 location first, then try again.'],
])

/** These replace the service's own message. */
const API_ERROR_COPY = new Map([
  ['AI_CONSENT_REQUIRED', 'Please tick the box to accept the note about the AI receptionist, then try again.'],
])

const codeOf = (errorOrCode: unknown): string =>
  (typeof errorOrCode === 'string' && !errorOrCode.includes('|')
    ? errorOrCode
    : (parseApiError(errorOrCode)?.code ?? '')
  ).toUpperCase()

/** Only admins get the panel. */
const openE911Setup = (): void => tellPages('kivo:e911-setup', null)

/** For a refusal that says the practice's 911 setup is missing: opens that setup and returns the sentence. */
export function routeE911Gate(errorOrCode: unknown): string | null {
  const text = E911_GATE_TEXT.get(codeOf(errorOrCode)) ?? null
  if (text) openE911Setup()
  return text
}

/** The sentence for a request that the service refused; null when the caller should use its own. */
export function apiErrorMessage(error: unknown): string | null {
  const refusal = parseApiError(error)
  return refusal && (routeE911Gate(error) ?? API_ERROR_COPY.get(codeOf(error)) ?? refusal.message)
}
