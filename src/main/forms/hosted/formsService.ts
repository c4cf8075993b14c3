import { serviceClock } from '#main/core/api/serviceClock.ts'
import { jsonFile } from '#main/core/jsonFile.ts'
import { kivoConfig } from '#main/core/kivoConfig.ts'
import { getActiveSession } from '#main/core/lateBound.ts'
import { warnOf } from '#main/core/logEvent.ts'
import { logger } from '#main/core/logger.ts'
import { runtime } from '#main/core/runtime.ts'
import { sessionEpoch } from '#main/core/session/sessionEpoch.ts'
import { practiceTimeZone } from '#main/core/settings/practiceTimeZone.ts'
import { signedInRequest } from '#main/core/signedInRequest.ts'
import { unsettled } from '#main/core/unsettled.ts'
import { FORMS_DRAFTS_FILE } from '#main/core/wipeClasses.ts'
import { linesService } from '#main/lines/linesService.ts'
import { bookingDefaultsFrom } from '#shared/bookingStep.ts'

import { createFormDrafts } from './formDraftsCore.ts'
import { createForms } from './formsCore.ts'
import { createFormsCreator } from './formsCreateCore.ts'

const common = { request: signedInRequest, epochGuard: sessionEpoch.guard, warn: logger.warn }

/** The settings of the first line that takes bookings, else of the first that has any. */
async function practiceCalendar(): Promise<Record<string, unknown> | null> {
  let fallback: Record<string, unknown> | null = null
  for (const { id } of linesService.list()) {
    const booking = await linesService.getScheduling(id).catch(warnOf(logger.warn, 'forms_booking_defaults_failed'))
    if (!booking?.form_id || !booking.data) continue
    if (booking.enabled) return booking.data
    fallback ??= booking.data
  }
  return fallback
}

const createForm = createFormsCreator({
  ...common,
  unsettled,
  getTemplate: async (id, practiceName) =>
    (await import('#main/formTemplates/formTemplatesService.ts')).formsTemplatesService.get(id, practiceName),
  getBookingDefaults: async () => bookingDefaultsFrom(await practiceTimeZone(), await practiceCalendar()),
  earliestAt: serviceClock.earliestAt,
})

const drafts = createFormDrafts({
  file: jsonFile(FORMS_DRAFTS_FILE),
  practiceId: async () => (await getActiveSession.run())?.practiceId,
  epochGuard: sessionEpoch.guard,
  now: () => runtime().now(),
})

export const formsService = {
  ...drafts,
  ...createForms({
    ...common,
    formsUrl: kivoConfig.formsUrl,
    createForm,
    clearDraft: drafts.clearDraft,
    choosePdf: async () =>
      (
        await runtime().shell.chooseFiles({ title: 'Choose a PDF', filters: [{ name: 'PDF', extensions: ['pdf'] }] })
      )[0],
  }),
  createForm,
}
