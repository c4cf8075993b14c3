/*
 * Connects the settings factories to the signed-in request, the session and the log, and keeps the
 * local settings in a file in the user data folder. That file's path, reading and writing are
 * supplied here, so the factory needs no knowledge of the disk.
 */
import { randomUUID } from 'node:crypto'
import { readFileSync } from 'node:fs'
import { join } from 'node:path'

import { createClientLocation } from './clientLocationCore.ts'
import { getActiveSession } from './lateBound.ts'
import { createLocalSettings } from './localSettingsCore.ts'
import { logger } from './logger.ts'
import { createMessagingSettings } from './messagingSettingsCore.ts'
import { practicePlace } from './practicePlace.ts'
import { requireSession } from './requireSession.ts'
import { runtime } from './runtime.ts'
import { createSettings } from './settingsCore.ts'
import { signedInRequest } from './signedInRequest.ts'
import { LOCAL_SETTINGS_FILE, onFilePurged } from './wipeClasses.ts'
import { writePrivateFile } from './writePrivateFile.ts'

export const settingsService = createSettings({
  request: signedInRequest,
  activeSession: getActiveSession.run,
  refreshPlace: practicePlace.refresh,
  newId: randomUUID,
  warn: logger.warn,
})

export const messagingSettingsService = createMessagingSettings({ request: signedInRequest, requireSession })

export const clientLocationService = createClientLocation({ request: signedInRequest, requireSession })

/**
 * A function, so the runtime is asked for the folder on each use and not while this module loads.
 */
const localSettingsFile = () => join(runtime().userData, LOCAL_SETTINGS_FILE)

export const localSettingsService = createLocalSettings({
  // Hands over the raw text, and throws if the file doesn't exist.
  read: () => readFileSync(localSettingsFile(), 'utf8'),
  write: (text) => writePrivateFile(localSettingsFile(), text),
})

// Clears the copy in memory together with the file, so that erased settings aren't served from it.
onFilePurged(LOCAL_SETTINGS_FILE, localSettingsService.forget)
