import { within } from '#main/core/async/within.ts'
import { warnOf } from '#main/core/logEvent.ts'
import { logger } from '#main/core/logger.ts'
import { readSettingsSnapshot } from '#shared/settingsSnapshot.ts'

import { settingsService } from './settingsService.ts'

const WAIT_MS = 3000

/** The practice's clock. Null until the practice has chosen a time zone, and when the service doesn't tell in time. */
export async function practiceTimeZone(): Promise<string | null> {
  const snapshot = settingsService.getSnapshot().catch(warnOf(logger.warn, 'forms_time_zone_failed'))
  return readSettingsSnapshot(await within(WAIT_MS, snapshot)).practice.timezone
}
