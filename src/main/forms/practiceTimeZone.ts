import { within } from '#main/core/async/within.ts'
import { warnOf } from '#main/core/logEvent.ts'
import { logger } from '#main/core/logger.ts'
import { settingsService } from '#main/core/settings/settingsService.ts'
import { readSettingsSnapshot } from '#shared/settingsSnapshot.ts'

const WAIT_MS = 3000

/** Null when the service doesn't tell in time; callers then use this computer's zone. */
export async function practiceTimeZone(): Promise<string | null> {
  const snapshot = settingsService.getSnapshot().catch(warnOf(logger.warn, 'forms_time_zone_failed'))
  return readSettingsSnapshot(await within(WAIT_MS, snapshot)).practice.timezone
}
