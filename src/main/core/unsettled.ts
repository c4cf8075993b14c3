/*
 * Builds the app's one shared register of requests with an unknown outcome, joining the in-memory
 * part to attempts kept in the database's meta store. Both are emptied when a session ends as
 * "left".
 */
import { randomUUID } from 'node:crypto'

import { meta } from './database/db.ts'
import { createKeptAttempts } from './keptAttempts.ts'
import { logger } from './logger.ts'
import { runtime } from './runtime.ts'
import { decryptFieldFor, encryptFieldFor } from './secrets/fieldEncryption.ts'
import { currentPracticeId } from './session/currentSession.ts'
import { onSessionEnd } from './session/sessionEnd.ts'
import { sessionEpoch } from './session/sessionEpoch.ts'
import { createUnsettled } from './unsettledCore.ts'

const kept = createKeptAttempts({
  meta,
  fields: { encryptFieldFor, decryptFieldFor },
  practiceId: currentPracticeId,
  epochGuard: sessionEpoch.guard,
  warn: logger.warn,
})

/**
 * The runtime is looked up at each call, so this module can load before one is installed.
 */
export const unsettled = createUnsettled({ now: () => runtime().now(), newId: randomUUID, kept })

onSessionEnd('left', 'unsettled requests', () => {
  unsettled.clear()
  kept.clear()
})
