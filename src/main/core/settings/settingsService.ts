/*
 * Creates the shared settings services by handing the real request, session, file and log to the
 * factories that hold the logic. Importers share these instances, which matters for the local
 * settings because they cache their file.
 */
import { jsonFile } from '#main/core/jsonFile.ts'
import { getActiveSession } from '#main/core/lateBound.ts'
import { logger } from '#main/core/logger.ts'
import { requireSession } from '#main/core/session/currentSession.ts'
import { practicePlace } from '#main/core/session/practicePlace.ts'
import { signedInRequest } from '#main/core/signedInRequest.ts'
import { LOCAL_SETTINGS_FILE, onFilePurged } from '#main/core/wipeClasses.ts'

import { createClientLocation } from './clientLocationCore.ts'
import { createLocalSettings } from './localSettingsCore.ts'
import { createMessagingSettings } from './messagingSettingsCore.ts'
import { createSettings } from './settingsCore.ts'

export const settingsService = createSettings({
  request: signedInRequest,
  activeSession: getActiveSession.run,
  refreshPlace: practicePlace.refresh,
  warn: logger.warn,
})

export const messagingSettingsService = createMessagingSettings({ request: signedInRequest, requireSession })

export const clientLocationService = createClientLocation({ request: signedInRequest, requireSession })

export const localSettingsService = createLocalSettings({ file: jsonFile(LOCAL_SETTINGS_FILE) })

// Without this, the cached settings would outlive the erased file, and the next update would write
// them back. The method can be passed on its own because it uses no this.
onFilePurged(LOCAL_SETTINGS_FILE, localSettingsService.forget)
