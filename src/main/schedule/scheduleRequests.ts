// Checks what the screens ask for. A number or link that is too long is refused: cut short, it would be someone else's.
import { cleanClientEmail } from '#main/core/cleanClientEmail.ts'
import { OFFER_WHO, type BookingDetails, type OfferOpeningRequest } from '#shared/schedule/schedule.ts'
import { VIDEO_LINK_MAX } from '#shared/schedule/videoLink.ts'
import { isDay } from '#shared/time/day.ts'
import { oneOf, recordOf, textOf, textOrNull } from '#shared/values/read.ts'

/**
 * Counted in characters: a number of 20 passes and one of 21 is refused.
 */
const NUMBER_MAX = 20

/** Empty for anything that isn't an id. */
export const identifier = (value: unknown, maxLength = 100): string =>
  typeof value === 'string' && value.length <= maxLength && /^[\w-]+$/.test(value) ? value : ''

/**
 * An accepted id has only letters, digits, underscores and hyphens, so callers can put it into a
 * path without escaping it. The code lets a caller name its own error.
 */
export function requiredId(value: unknown, code = 'invalid_id'): string {
  const id = identifier(value)
  if (!id) throw new Error(code)
  return id
}

export function requiredDay(value: unknown): string {
  if (typeof value !== 'string' || !isDay(value)) throw new Error('invalid_date')
  return value
}

/**
 * Date.parse also takes looser forms such as "26 Dec 2026 09:00". The first ten characters must
 * therefore be a day as well, and here "26 Dec 202" is not, so the result is null.
 */
export function momentOf(value: unknown): number | null {
  const text = textOf(value)
  const at = Date.parse(text)
  return Number.isNaN(at) || !isDay(text.slice(0, 10)) ? null : at
}

export function cleanVideoLink(value: unknown): string | null {
  if (textOf(value).length > VIDEO_LINK_MAX) throw new Error('invalid_video_link')
  return textOrNull(value)
}

export function cleanBooking(body: unknown): BookingDetails {
  const given = recordOf(body)
  const client_number = textOf(given.client_number)
  if (momentOf(given.slot_start) === null) throw new Error('invalid_slot')
  if (!client_number || client_number.length > NUMBER_MAX) throw new Error('invalid_number')
  const client_email = cleanClientEmail(given.client_email)
  const modality = oneOf(['virtual', 'in_person'], given.modality)
  // The link is looked at only for a virtual visit, so one that is too long doesn't stop a visit
  // in person. A false or null result adds no field below.
  const video_link = modality === 'virtual' && cleanVideoLink(given.video_link)
  return {
    slot_start: textOf(given.slot_start),
    client_number,
    text_confirmation: given.text_confirmation === true,
    ...(client_email && { client_email }),
    ...(modality && { modality }),
    ...(video_link && { video_link }),
  }
}

export function cleanOfferOpening(request: unknown): OfferOpeningRequest {
  const given = recordOf(request)
  const who = oneOf(OFFER_WHO, given.who)
  if (!who) throw new Error('invalid_who')
  // These ids may have 200 characters, twice the usual limit. An id that is malformed counts as
  // missing, and the request fails only when both are.
  const [line_id, form_id] = [identifier(given.line_id, 200), identifier(given.form_id, 200)]
  if (!line_id && !form_id) throw new Error('invalid_calendar')
  const mode = given.mode === 'week' ? 'week' : 'slot'
  // Anything but week means slot, and that mode needs a readable start.
  const slot = mode === 'slot' ? momentOf(given.slot_start) : null
  if (mode === 'slot' && slot === null) throw new Error('invalid_slot')
  const { sms, email } = recordOf(given.channels)
  // A line wins when both ids are given, so just one of them is sent. The start goes out in UTC:
  // "2026-12-26T09:00:00+01:00" becomes "2026-12-26T08:00:00.000Z".
  return {
    ...(line_id ? { line_id } : { form_id }),
    mode,
    ...(slot !== null && { slot_start: new Date(slot).toISOString() }),
    who,
    channels: { sms: sms === true, email: email === true },
    ...(given.dry_run === true && { dry_run: true }),
  }
}
