/*
 * Carries the client page's requests to its host as JSON answers. The booking callbacks only build
 * paths and bodies and leave sending, the time limit and refusals to askHost.
 */
import type { BookingCallbacks } from '#renderer/formspec/booking/bookingValue.ts'
import { errorCodeIn } from '#shared/values/read.ts'

const TIMEOUT_MS = 60_000

/** A refusal rejects with its status and code, which is how the booking step tells failures apart. */
export async function askHost<Result>(method: string, path: string, body?: BodyInit): Promise<Result> {
  const response = await fetch(path, { method, body: body ?? null, signal: AbortSignal.timeout(TIMEOUT_MS) })
  // Read before the status is checked, because a refusal's code is in the body too.
  const answer: unknown = await response.json()
  if (!response.ok) throw new Error(`HTTP ${response.status} ${errorCodeIn(answer)}`)
  return answer as Result
}

export function bookingCallbacks(formId: string): BookingCallbacks {
  // Encoding keeps an element id within one path segment: "a/b" becomes "a%2Fb".
  const step = (elementId: string) => `/client/${formId}/steps/${encodeURIComponent(elementId)}`
  // The browser's own time zone, sent along with each request for slots.
  const zone = new Intl.DateTimeFormat().resolvedOptions().timeZone
  return {
    fetchSlots: (elementId, range) =>
      askHost('GET', `${step(elementId)}/slots?${new URLSearchParams({ ...range, zone }).toString()}`),
    fetchClinicians: (elementId) => askHost('GET', `${step(elementId)}/clinicians`),
    holdSlot: (elementId, { start }) => askHost('POST', `${step(elementId)}/holds`, JSON.stringify({ start })),
    releaseSlot: (holdId) => askHost('DELETE', `/client/${formId}/holds/${holdId}`),
  }
}
