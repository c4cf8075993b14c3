/*
 * Creates the shared practice place from the active session, the API client and the epoch guard,
 * and has it cleared when a session ends as 'left', so its names don't linger.
 */
import { apiClient } from '#main/core/api/apiClient.ts'
import { getActiveSession } from '#main/core/lateBound.ts'
import { logger } from '#main/core/logger.ts'

import { createPracticePlace } from './practicePlaceCore.ts'
import { onSessionEnd } from './sessionEnd.ts'
import { sessionEpoch } from './sessionEpoch.ts'

export const practicePlace = createPracticePlace({
  activeSession: getActiveSession.run,
  client: apiClient,
  epochGuard: sessionEpoch.guard,
  warn: logger.warn,
})

onSessionEnd('left', 'practice place', practicePlace.clear)
