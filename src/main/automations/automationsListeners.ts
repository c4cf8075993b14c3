/*
 * Binds tellClientJourneys to the journey service, which is imported at the call.
 */
import { tellClientJourneys } from '#main/core/lateBound.ts'

tellClientJourneys.bind(async (submissionIds, status) =>
  (await import('./clientJourneyService.ts')).clientJourneyService.submissionStatus(submissionIds, status),
)
