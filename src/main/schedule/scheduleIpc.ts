import { runtime } from '#main/core/runtime.ts'
import type { HandlersOf } from '#main/ipc/handlers.ts'
import { parseCancelWho } from '#shared/cancelWho.ts'
import type { schedule } from '#shared/ipcChannels/schedule.ts'

const service = async () => (await import('./scheduleService.ts')).scheduleService

/** The service checks the arguments itself (scheduleRequests.ts). */
export const scheduleHandlers: HandlersOf<typeof schedule> = {
  SCHEDULE_OPEN_TIMES: async ({ lineId, date }) => (await service()).openTimes(lineId, date),
  SCHEDULE_BOOK: async ({ lineId, body }) => (await service()).book(lineId, body),
  SCHEDULE_FORMS_BOOKINGS: async ({ from, to }) => (await service()).formsBookings(from, to),
  SCHEDULE_CANCEL_FORMS_BOOKING: async ({ holdId, who }) =>
    (await service()).cancelFormsBooking(holdId, parseCancelWho(who, runtime().now())),
  SCHEDULE_OPEN_ICS: async ({ event }) => (await service()).openIcs(event),
  SCHEDULE_SET_PAGE_VIDEO_LINK: async ({ formId, videoLink }) => (await service()).setPageVideoLink(formId, videoLink),
  SCHEDULE_WAITLIST: async () => (await service()).waitlist(),
  SCHEDULE_WAITLIST_OFFER: async ({ id, text }) => (await service()).offerWaitlist(id, text),
  SCHEDULE_WAITLIST_REMOVE: async ({ id }) => (await service()).removeWaitlist(id),
  SCHEDULE_WAITLIST_OFFER_OPENING: async (request) => (await service()).offerOpening(request),
}
