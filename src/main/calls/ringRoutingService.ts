/*
 * Answers ring routing from the lines in the database; a line that isn't found counts as having no
 * rule.
 */
import { getDb } from '#main/core/database/db.ts'
import { createLinesStore } from '#main/core/database/linesStore.ts'
import { logger } from '#main/core/logger.ts'

import { createRingRouting } from './ringRoutingCore.ts'

const lines = createLinesStore(getDb)

export const { isRingMode, shouldRingOnDevice } = createRingRouting({
  storedRule: (lineId) => lines.get(lineId)?.forwarding_rule ?? null,
  warn: logger.warn,
})
