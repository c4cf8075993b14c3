/*
 * Declares the calls for open times, bookings, calendar files, video links and the waitlist. The
 * functions only pack arguments and check nothing, so dates and ids go out just as the caller
 * wrote them.
 */
import type { CancelWho } from '#shared/schedule/cancelWho.ts'
import type {
  BookingDetails,
  CalendarEvent,
  FormsBooking,
  OfferOpeningRequest,
  OfferOpeningResult,
  OpenTimes,
  WaitlistEntry,
} from '#shared/schedule/schedule.ts'

import { asGiven, call } from './define.ts'

/**
 * In `setPageVideoLink`, null is a value of its own and has to be passed outright, whereas `who`
 * in `cancelFormsBooking` may be left out.
 */
export const schedule = {
  /** Null when the line has no booking calendar. */
  openTimes: call('SCHEDULE_OPEN_TIMES', (lineId: string, date: string) => ({
    lineId,
    date,
  })).gives<OpenTimes | null>(),
  book: call('SCHEDULE_BOOK', (lineId: string, body: BookingDetails) => ({ lineId, body })).gives<{
    appointment_id: string
    texted: boolean
  }>(),
  formsBookings: call('SCHEDULE_FORMS_BOOKINGS', (from: string, to: string) => ({ from, to })).gives<FormsBooking[]>(),
  cancelFormsBooking: call('SCHEDULE_CANCEL_FORMS_BOOKING', (holdId: string, who?: CancelWho) => ({
    holdId,
    who,
  })).gives<void>(),
  openIcs: call('SCHEDULE_OPEN_ICS', (event: CalendarEvent) => ({ event })).gives<void>(),
  setPageVideoLink: call('SCHEDULE_SET_PAGE_VIDEO_LINK', (formId: string, videoLink: string | null) => ({
    formId,
    videoLink,
  })).gives<{ video_link: string | null }>(),
  waitlist: call('SCHEDULE_WAITLIST').gives<WaitlistEntry[]>(),
  offerWaitlist: call('SCHEDULE_WAITLIST_OFFER', (id: string, text: boolean) => ({ id, text })).gives<{
    /**
     * Reported apart from the `text` that was asked for, so read this instead of assuming that a
     * text went out.
     */
    texted: boolean
    reason: string | null
  }>(),
  removeWaitlist: call('SCHEDULE_WAITLIST_REMOVE', (id: string) => ({ id })).gives<void>(),
  /** Null when the service is too old to offer a time to several people at once. */
  offerOpening: call(
    'SCHEDULE_WAITLIST_OFFER_OPENING',
    asGiven<OfferOpeningRequest>,
  ).gives<OfferOpeningResult | null>(),
}
