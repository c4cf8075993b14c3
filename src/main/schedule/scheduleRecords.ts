/*
 * Turns the service's untyped answers into the records that the screens get. Fields pass through
 * small readers, so a missing or wrongly typed one ends as null or a default. A flag counts only
 * when it is literally true. Where a person's details can come from several places, they are
 * chosen field by field with the sealed contact first. The functions make no requests and keep no
 * state.
 */
import type { ClientName } from '#shared/clients/phoneOwners.ts'
import {
  WAITLIST_SOURCES,
  type ChannelResult,
  type FormsBooking,
  type OfferOpeningResult,
  type OpenTimes,
  type WaitlistEntry,
} from '#shared/schedule/schedule.ts'
import { idOf, isRecordObject, listOf, numberOrNull, oneOf, recordOf, textOf, textOrNull } from '#shared/values/read.ts'

/**
 * A person's details from outside the service's row: from a form submission kept here or, without
 * the email, from the sealed contact.
 */
export interface Contact {
  name: ClientName
  email: string | null
  phone: string | null
}

export function openTimesFromApi(value: unknown): OpenTimes | null {
  if (!isRecordObject(value)) return null
  const slots = listOf(value.slots)
    .map(recordOf)
    .map(({ start, end, time, available }) => ({
      start: textOf(start),
      end: textOf(end),
      time: textOf(time),
      available: available === true,
    }))
  // A slot whose start can't be parsed is dropped, so code that compares starts can rely on a real
  // moment. Of two slots starting at "2026-12-26T09:00:00Z" and "soon", only the first is left.
  // The end and the time are not checked.
  return { closed: value.closed === true, slots: slots.filter(({ start }) => !Number.isNaN(Date.parse(start))) }
}

/** `caller` booked by phone; the service has them only sealed. */
export function bookingFromApi(
  row: Record<string, unknown>,
  caller: { number: string | null; name: ClientName } | null,
): FormsBooking | null {
  const hold_id = idOf(row.hold_id)
  // A booking without an id could not be cancelled later, so the row is given up and formsBookings
  // leaves it out.
  if (!hold_id) return null
  // Name and phone fall back separately: a caller with a number but no name still gets the row's
  // client_name.
  return {
    hold_id,
    slot_start: textOrNull(row.slot_start),
    slot_end: textOrNull(row.slot_end),
    status: textOf(row.status),
    client_name: caller?.name ?? textOrNull(row.client_name),
    client_phone: caller?.number ?? textOrNull(row.client_phone),
    client_email: textOrNull(row.client_email),
    form_name: textOrNull(row.form_name),
    line_id: textOrNull(row.line_id),
    held_at: textOrNull(row.held_at),
  }
}

/** The contact sealed to the line comes first, then the service's fields; the local form only fills the gaps. */
export function waitlistEntryFromApi(
  row: Record<string, unknown>,
  sealed: Omit<Contact, 'email'> | null,
  local: Contact | undefined,
): WaitlistEntry {
  const line_id = textOrNull(row.line_id)
  // An unknown source counts as a booking page, which also means that action_line_id below keeps
  // the line.
  const source = oneOf(WAITLIST_SOURCES, row.source) ?? 'booking_page'
  // The line is offered for actions unless an ai_receptionist entry has no opened phone. With line
  // l1, such an entry gets null, and l1 once the phone is there; an entry from another source gets
  // l1 either way. A status other than offered reads as waiting.
  return {
    id: idOf(row.id) ?? '',
    form_id: idOf(row.form_id) ?? '',
    form_name: textOrNull(row.form_name),
    page_form_id: textOrNull(row.page_form_id),
    line_id,
    line_name: textOrNull(row.line_name),
    date: textOrNull(row.date),
    slot_start: textOrNull(row.slot_start),
    source,
    status: row.status === 'offered' ? 'offered' : 'waiting',
    created_at: textOrNull(row.created_at),
    offered_at: textOrNull(row.offered_at),
    offer_texted: row.offer_texted === true,
    submission_id: textOrNull(row.submission_id),
    client_name: sealed?.name ?? textOrNull(row.client_name) ?? local?.name ?? null,
    client_email: textOrNull(row.client_email) ?? local?.email ?? null,
    client_phone: sealed?.phone ?? textOrNull(row.client_phone) ?? local?.phone ?? null,
    form_here: local !== undefined,
    action_line_id: sealed?.phone || source !== 'ai_receptionist' ? line_id : null,
    can_text: row.can_text === true,
  }
}

/**
 * A channel that the answer doesn't mention gives an empty record here, and so the status
 * not_requested.
 */
function channelResultFromApi(value: unknown): ChannelResult {
  const { status, reason, message, send_at } = recordOf(value)
  return {
    status: textOrNull(status) ?? 'not_requested',
    reason: textOrNull(reason),
    message: textOrNull(message),
    send_at: textOrNull(send_at),
  }
}

export function offerResultFromApi(value: unknown): OfferOpeningResult {
  const row = recordOf(value)
  const { sms_text, email_subject, email_text } = recordOf(row.preview)
  // A result without a position takes its place in the list, counted from 1: the third one gets 3.
  const results = listOf(row.results)
    .map(recordOf)
    .map(({ id, position, sms, email }, index) => ({
      id: idOf(id) ?? '',
      position: numberOrNull(position) ?? index + 1,
      sms: channelResultFromApi(sms),
      email: channelResultFromApi(email),
    }))
  // Only a missing offered count is replaced by the number of results; a 0 from the service stays
  // 0.
  return {
    offer_id: idOf(row.offer_id),
    dry_run: row.dry_run === true,
    waiting: numberOrNull(row.waiting) ?? 0,
    offered: numberOrNull(row.offered) ?? results.length,
    quiet_hours: row.quiet_hours === true,
    texts_wait_until: textOrNull(row.texts_wait_until),
    preview: { sms_text: textOf(sms_text), email_subject: textOf(email_subject), email_text: textOf(email_text) },
    results,
  }
}
