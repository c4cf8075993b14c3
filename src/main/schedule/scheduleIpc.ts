/*
 * Connects the IPC channels of the schedule and the waitlist to the schedule service. A schema
 * checks the shape of the arguments first, then the handler loads the service and passes them on.
 * Who cancelled a visit is the one value that is also parsed here, against the current time.
 */
import { z } from 'zod'

import { runtime } from '#main/core/runtime.ts'
import { checked, recordOfType, strings, type HandlersOf } from '#main/ipc/handlers.ts'
import type { schedule } from '#shared/ipcChannels/schedule.ts'
import { parseCancelWho, type CancelWho } from '#shared/schedule/cancelWho.ts'
import type { BookingDetails, CalendarEvent, OfferOpeningRequest } from '#shared/schedule/schedule.ts'

/**
 * Importing inside the function keeps the service and what it depends on from loading together
 * with these handlers. The first call loads it, and later calls get the same module again.
 */
const service = async () => (await import('./scheduleService.ts')).scheduleService

/**
 * Shared by the two channels that act on one waitlist entry; extend makes a new schema and leaves
 * this one unchanged.
 */
const id = strings('id')

/** The service checks the records' fields (scheduleRequests.ts). */
export const scheduleHandlers: HandlersOf<typeof schedule> = {
  SCHEDULE_OPEN_TIMES: checked(strings('lineId', 'date'), async ({ lineId, date }) =>
    (await service()).openTimes(lineId, date),
  ),
  SCHEDULE_BOOK: checked(strings('lineId').extend({ body: recordOfType<BookingDetails>() }), async ({ lineId, body }) =>
    (await service()).book(lineId, body),
  ),
  SCHEDULE_FORMS_BOOKINGS: checked(strings('from', 'to'), async ({ from, to }) =>
    (await service()).formsBookings(from, to),
  ),
  SCHEDULE_CANCEL_FORMS_BOOKING: checked(
    strings('holdId').extend({ who: recordOfType<CancelWho>().optional() }),
    async ({ holdId, who }) => (await service()).cancelFormsBooking(holdId, parseCancelWho(who, runtime().now())),
  ),
  SCHEDULE_OPEN_ICS: checked(z.object({ event: recordOfType<CalendarEvent>() }), async ({ event }) =>
    (await service()).openIcs(event),
  ),
  SCHEDULE_SET_PAGE_VIDEO_LINK: checked(
    strings('formId').extend({ videoLink: z.string().nullable() }),
    async ({ formId, videoLink }) => (await service()).setPageVideoLink(formId, videoLink),
  ),
  // Takes no arguments, so there is nothing to check.
  SCHEDULE_WAITLIST: async () => (await service()).waitlist(),
  SCHEDULE_WAITLIST_OFFER: checked(id.extend({ text: z.boolean() }), async (given) =>
    (await service()).offerWaitlist(given.id, given.text),
  ),
  SCHEDULE_WAITLIST_REMOVE: checked(id, async (given) => (await service()).removeWaitlist(given.id)),
  SCHEDULE_WAITLIST_OFFER_OPENING: checked(recordOfType<OfferOpeningRequest>(), async (request) =>
    (await service()).offerOpening(request),
  ),
}
