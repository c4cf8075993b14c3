import type { CancelWho } from '#shared/cancelWho.ts'

import { asGiven, call } from './define.ts'

interface BookingDetails {
  slot_start: string
  client_number: string
  client_email?: string
  text_confirmation?: boolean
  modality?: 'virtual' | 'in_person'
  video_link?: string
}

interface CalendarEvent {
  uid: string
  start: string
  end: string
  summary?: string
  description?: string
  location?: string
}

export const schedule = {
  openTimes: call('SCHEDULE_OPEN_TIMES', (lineId: string, date: string) => ({ lineId, date })),
  book: call('SCHEDULE_BOOK', (lineId: string, body: BookingDetails) => ({ lineId, body })),
  formsBookings: call('SCHEDULE_FORMS_BOOKINGS', (from: string, to: string) => ({ from, to })),
  cancelFormsBooking: call('SCHEDULE_CANCEL_FORMS_BOOKING', (holdId: string, who?: CancelWho) => ({ holdId, who })),
  openIcs: call('SCHEDULE_OPEN_ICS', (event: CalendarEvent) => ({ event })),
  setPageVideoLink: call('SCHEDULE_SET_PAGE_VIDEO_LINK', (formId: string, videoLink: string | null) => ({
    formId,
    videoLink,
  })),
  waitlist: call('SCHEDULE_WAITLIST'),
  offerWaitlist: call('SCHEDULE_WAITLIST_OFFER', (id: string, text: boolean) => ({ id, text })),
  removeWaitlist: call('SCHEDULE_WAITLIST_REMOVE', (id: string) => ({ id })),
  offerOpening: call('SCHEDULE_WAITLIST_OFFER_OPENING', asGiven<unknown>),
}
