import { apiErrorMessage } from '#renderer/data/reading/apiErrorMessage.ts'
import type { EmergencyCode } from '#shared/clients/phone.ts'
import { parseApiError } from '#shared/values/apiErrorText.ts'
import { thrownText } from '#ui/errText.ts'

export type PlaceCallResult =
  | { ok: true; emergency?: { code: EmergencyCode }; lineId?: string }
  | {
      ok: false
      reason: string
      /** The main process had accepted the call, so its card has shown what became of it. */
      started: boolean
      /** The person knows already, from a notice or because they cancelled: show nothing. */
      shown?: true
      lineId?: string
    }

export const notStarted = (reason: string): PlaceCallResult => ({ ok: false, started: false, reason })

export function placeCallErrorText(result: PlaceCallResult): string | null {
  if (result.ok || result.shown) return null
  return result.started ? `Couldn't connect the call: ${result.reason}` : result.reason
}

/** A refusal for a missing 911 address also opens the 911 setup. */
export function callStartErrorMessage(error: unknown): string {
  const text = parseApiError(error) ? apiErrorMessage(error) : thrownText(error)
  return text || "The call couldn't start. Please try again."
}
