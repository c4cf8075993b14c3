/*
 * Builds the two practice services around the same signed-in request function, so both act for
 * whoever is signed in when a call is made.
 */
import { putToStorage } from '#main/core/api/fileStorage.ts'
import { logger } from '#main/core/logger.ts'
import { requireSession } from '#main/core/session/currentSession.ts'
import { practicePlace } from '#main/core/session/practicePlace.ts'
import { sessionEpoch } from '#main/core/session/sessionEpoch.ts'
import { signedInRequest } from '#main/core/signedInRequest.ts'

import { createBusinessInfo } from './businessInfoCore.ts'
import { createPracticeSettings } from './practiceSettingsCore.ts'

export const practiceSettings = createPracticeSettings({
  request: signedInRequest,
  putToStorage,
  epochGuard: sessionEpoch.guard,
  warn: logger.warn,
})

/**
 * The shared practicePlace is passed in, so a saved display name reaches the other code that uses
 * that object.
 */
export const businessInfo = createBusinessInfo({ request: signedInRequest, requireSession, place: practicePlace })
