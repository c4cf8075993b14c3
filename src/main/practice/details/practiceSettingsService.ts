import { putToStorage } from '#main/core/api/fileStorage.ts'
import { logger } from '#main/core/logger.ts'
import { sessionEpoch } from '#main/core/session/sessionEpoch.ts'
import { signedInRequest } from '#main/core/signedInRequest.ts'

import { createPracticeSettings } from './practiceSettingsCore.ts'

export const practiceSettings = createPracticeSettings({
  request: signedInRequest,
  putToStorage,
  epochGuard: sessionEpoch.guard,
  warn: logger.warn,
})
