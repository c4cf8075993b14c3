/*
 * Builds the hosted-forms service by handing the draft, form and creation cores what they need
 * from the running app. Creation and the other form operations share one signed-in request, epoch
 * guard and warning log, and the form operations also get the draft store's clear and change
 * functions. When creation asks for booking details, they are gathered afresh from the practice's
 * time zone, hours and lines.
 */
import { serviceClock } from '#main/core/api/serviceClock.ts'
import { jsonFile } from '#main/core/jsonFile.ts'
import { kivoConfig } from '#main/core/kivoConfig.ts'
import { getActiveSession } from '#main/core/lateBound.ts'
import { logger } from '#main/core/logger.ts'
import { runtime } from '#main/core/runtime.ts'
import { sessionEpoch } from '#main/core/session/sessionEpoch.ts'
import { practiceTimeZone } from '#main/core/settings/practiceTimeZone.ts'
import { signedInRequest } from '#main/core/signedInRequest.ts'
import { unsettled } from '#main/core/unsettled.ts'
import { FORMS_DRAFTS_FILE } from '#main/core/wipeClasses.ts'
import { lineControls } from '#main/lines/lineControlsService.ts'
import { linesService } from '#main/lines/linesService.ts'
import { sharedFirst } from '#shared/lines/lines.ts'
import { bookingCalendarOf, type PracticeBooking } from '#shared/schedule/bookingStep.ts'

import { createFormDrafts } from './formDraftsCore.ts'
import { createForms } from './formsCore.ts'
import { createFormsCreator } from './formsCreateCore.ts'

const common = { request: signedInRequest, epochGuard: sessionEpoch.guard, warn: logger.warn }

async function practiceBooking(): Promise<PracticeBooking> {
  const [timezone, practice, listed] = await Promise.all([
    practiceTimeZone(),
    lineControls.hours(),
    lineControls.all().catch(() => []),
  ])
  const lines = sharedFirst(linesService.list(), listed)
  const hours = practice?.hours ?? null
  // Settled rather than all, so that one line's failed answer doesn't lose the others. Answers
  // keep the order of the lines, which lets the index below pair them again.
  const answers = await Promise.allSettled(lines.map(({ id }) => linesService.getScheduling(id)))
  const calendars = answers.flatMap((answer, index) => {
    const line = lines[index]
    return (line && answer.status === 'fulfilled' && bookingCalendarOf(line, answer.value, hours)) || []
  })
  // A failed line matters only if no calendar came out at all. With one calendar and one rejection
  // the rejection is dropped; with none and one rejection its reason is thrown, so a failure isn't
  // mistaken for a practice without calendars.
  const unread = answers.find((answer) => answer.status === 'rejected')
  if (unread && calendars.length === 0) throw unread.reason
  const linkSupported = answers.some(
    (answer) => answer.status === 'fulfilled' && answer.value.booking_pages_link === true,
  )
  return { timezone, hours, calendars, linkSupported }
}

const createForm = createFormsCreator({
  ...common,
  unsettled,
  // The template service is loaded only when a template is asked for.
  getTemplate: async (id, practiceName) =>
    (await import('#main/formTemplates/formTemplatesService.ts')).formsTemplatesService.get(id, practiceName),
  getBooking: practiceBooking,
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
    changeDraft: drafts.changeDraft,
    choosePdf: async () =>
      (
        await runtime().shell.chooseFiles({ title: 'Choose a PDF', filters: [{ name: 'PDF', extensions: ['pdf'] }] })
      )[0],
  }),
  createForm,
}
