import type { OptOutHint } from '#shared/messages/messages.ts'
import { numberOrNull, recordOf, textOrNull } from '#shared/values/read.ts'

/** The appointment's fields count only where the word may have been about one. */
export function optOutHint(value: unknown): OptOutHint | null {
  const given = recordOf(value)
  const keyword = textOrNull(given.keyword)?.toLowerCase()
  if (!keyword) return null
  const appointment_hint = given.appointment_hint === true
  const appointment_id = appointment_hint ? textOrNull(given.appointment_id) : null
  const startsAt = typeof given.starts_at === 'string' ? Date.parse(given.starts_at) : given.starts_at
  return {
    keyword,
    appointment_hint,
    appointment_id,
    starts_at: appointment_id ? numberOrNull(startsAt) : null,
    appointment_status:
      appointment_id && typeof given.appointment_status === 'string' ? given.appointment_status : null,
  }
}

export function readOptOut(json: string | null): OptOutHint | null {
  try {
    return json ? optOutHint(JSON.parse(json)) : null
  } catch {
    return null
  }
}

/** "Cancel" may have meant the appointment rather than the texts: someone should look. */
export const needsLook = (hint: OptOutHint | null): hint is OptOutHint =>
  hint?.keyword === 'cancel' && hint.appointment_hint
