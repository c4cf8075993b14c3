import { within } from '#main/core/async/within.ts'
import { warnOf } from '#main/core/logEvent.ts'
import { logger } from '#main/core/logger.ts'
import { sessionEpoch } from '#main/core/session/sessionEpoch.ts'
import { readSettingsSnapshot } from '#shared/settingsSnapshot.ts'

import { settingsService } from './settingsService.ts'

const WAIT_MS = 3000

/** A service that answers late must not move a due time, so the last answer of this session is kept. */
let last: { timeZone: string | null; isCurrent: () => boolean } | null = null

/** The practice's clock. Null until the practice has chosen a time zone, and while the service hasn't told. */
export async function practiceTimeZone(): Promise<string | null> {
  const isCurrent = sessionEpoch.guard()
  const reading = settingsService.getSnapshot().catch(warnOf(logger.warn, 'practice_time_zone_failed'))
  const snapshot = await within(WAIT_MS, reading)
  if (snapshot && isCurrent()) last = { timeZone: readSettingsSnapshot(snapshot).practice.timezone, isCurrent }
  return last?.isCurrent() ? last.timeZone : null
}
