// A visit as every screen sees it, whether it was booked into a line's calendar or on a booking page.
import type { ClientName } from '#shared/clients/phoneOwners.ts'
import type { LineAppointment, LineRecord } from '#shared/lines/lines.ts'
import type { FormsBooking } from '#shared/schedule/schedule.ts'
import { safeVideoLink } from '#shared/schedule/videoLink.ts'
import { lineLabel } from '#shared/values/placeText.ts'
import { idOf, recordOf, textOf, textOrNull } from '#shared/values/read.ts'

/** The calendar id of the booking pages. No line id contains a colon. */
export const FORMS_CALENDAR = ':booking-pages'

export interface ScheduleItem {
  key: string
  kind: 'appointment' | 'booking'
  id: string
  calendarId: string
  /** Epoch milliseconds: the two sources write the same moment in different ways. */
  start: number
  end: number
  status: string
  source: string | null
  clientName: ClientName
  clientPhone: string | null
  clientEmail: string | null
  /** The client's number is there, but this computer has no key for it. */
  phoneShut?: true
  actionLineId: string | null
  formName: string | null
  holdId: string | null
  createdAt: string | null
  cancelledAt?: string | null
  /** Of a booking whose page books into a line's calendar. */
  lineId?: string | null
  /** Also without a link, or the client would wait for somebody who is in the office. */
  isVideo?: true
  videoLink?: string | null
  clinicianSub?: string | null
  reminderFailed?: true
  suggestedClientAskedAt?: string
  /** The calendar's capacity, when it has several places and this visit is alone at its time. */
  places?: number
  /** A group time has its first member's fields, so it must never be cancelled itself. */
  group?: { members: ScheduleItem[]; capacity: number }
}

export const isLive = (status: string): boolean => status !== 'cancelled' && status !== 'released'

/** The client chose the time on a page that shows it on their own clock. */
export const isBookedOnline = ({ kind, source }: Pick<ScheduleItem, 'kind' | 'source'>): boolean =>
  kind === 'booking' || source === 'form_submission'

/** The name of the visit's calendar or booking page. */
export function whereBooked({ calendarId, formName }: ScheduleItem, lines: readonly LineRecord[]): string {
  const line = lines.find(({ id }) => id === calendarId)
  return line ? lineLabel(line) : (formName ?? 'Booking pages')
}

/** On a page with hours of its own, so that no line's calendar has the visit. */
export const isBookedOn =
  (page: string) =>
  ({ kind, lineId, formName }: ScheduleItem): boolean =>
    kind === 'booking' && !lineId && formName === page

/** When the client gave the practice the visit's phone number. Somebody else may have it by now. */
export const bookedAt = ({ createdAt, start }: Pick<ScheduleItem, 'createdAt' | 'start'>): number =>
  Date.parse(createdAt ?? '') || start

export function fromAppointment(row: LineAppointment, calendarId: string): ScheduleItem | null {
  const [id, start, end] = [idOf(row.id), Date.parse(textOf(row.starts_at)), Date.parse(textOf(row.ends_at))]
  if (!id || Number.isNaN(start + end)) return null
  const suggestedClientAskedAt = textOrNull(row.suggested_client_asked_at)
  return {
    key: `a:${id}`,
    kind: 'appointment',
    id,
    calendarId,
    start,
    end,
    status: textOf(row.status),
    source: textOrNull(row.source),
    clientName: row.caller_name ?? textOrNull(row.client_name),
    clientPhone: row.caller_number ?? textOrNull(row.client_phone),
    clientEmail: textOrNull(row.client_email),
    ...(row.caller_shut && !row.client_phone && { phoneShut: true }),
    actionLineId: row.action_line_id,
    formName: textOrNull(row.booking_page_name),
    holdId: idOf(row.hold_id),
    createdAt: textOrNull(row.created_at),
    cancelledAt: textOrNull(row.cancelled_at),
    ...(row.modality === 'virtual' && { isVideo: true }),
    videoLink: row.modality === 'virtual' ? safeVideoLink(row.video_link) : null,
    clinicianSub: textOrNull(row.clinician_sub),
    ...(recordOf(row.reminder_summary).state === 'failed' && { reminderFailed: true }),
    ...(suggestedClientAskedAt && { suggestedClientAskedAt }),
  }
}

export function fromBooking(booking: FormsBooking): ScheduleItem | null {
  const [start, end] = [Date.parse(booking.slot_start ?? ''), Date.parse(booking.slot_end ?? '')]
  if (booking.status !== 'confirmed' || Number.isNaN(start + end)) return null
  return {
    key: `b:${booking.hold_id}`,
    kind: 'booking',
    id: booking.hold_id,
    calendarId: FORMS_CALENDAR,
    start,
    end,
    status: 'scheduled',
    source: 'booking_page',
    clientName: booking.client_name,
    clientPhone: booking.client_phone,
    clientEmail: booking.client_email,
    actionLineId: null,
    formName: booking.form_name,
    holdId: booking.hold_id,
    lineId: booking.line_id,
    createdAt: booking.held_at,
  }
}

/**
 * A booking that an appointment also shows is dropped, and hands its page's name to that appointment. One on a line that
 * isn't among the calendars stays: the line was removed, and the client comes all the same.
 */
export function mergeItems(items: readonly ScheduleItem[], calendarIds: readonly string[]): ScheduleItem[] {
  const formNames = new Map<string | null, string | null>()
  const appointmentHolds = new Set<string | null>()
  for (const { kind, holdId, formName } of items) {
    if (holdId && kind === 'booking') formNames.set(holdId, formName)
    else if (holdId) appointmentHolds.add(holdId)
  }
  const merged = new Map<string, ScheduleItem>()
  for (const item of items) {
    if (merged.has(item.key)) continue
    const isOnCalendar = !!item.lineId && calendarIds.includes(item.lineId)
    if (item.kind === 'booking' && (isOnCalendar || appointmentHolds.has(item.holdId))) continue
    const formName = item.formName ?? formNames.get(item.holdId) ?? null
    merged.set(item.key, formName === item.formName ? item : { ...item, formName })
  }
  return [...merged.values()]
}
