import { within } from '#main/core/async/within.ts'
import { kivoConfig } from '#main/core/kivoConfig.ts'
import { warnOf } from '#main/core/logEvent.ts'
import { logger } from '#main/core/logger.ts'
import { runtime } from '#main/core/runtime.ts'
import { sessionEpoch } from '#main/core/session/sessionEpoch.ts'
import { readSettingsSnapshot } from '#shared/account/settingsSnapshot.ts'
import { dayOf } from '#shared/time/day.ts'
import { practiceDetailsPlace } from '#shared/values/placeText.ts'

import { settingsService } from './settingsService.ts'

const WAIT_MS = 3000

/** A service that answers late must not move a time on screen, so the last answer of this session is kept. */
let last: { timeZone: string | null; isCurrent: () => boolean } | null = null

const lastKnown = () => (last?.isCurrent() ? last : null)

async function read(): Promise<void> {
  const isCurrent = sessionEpoch.guard()
  const snapshot = await settingsService.getSnapshot()
  if (isCurrent()) last = { timeZone: readSettingsSnapshot(snapshot).practice.timezone, isCurrent }
}

const tryToRead = () => read().catch(warnOf(logger.warn, 'practice_time_zone_failed'))

/** For times that are only shown. Null until the practice has chosen a time zone, and while the service hasn't told. */
export async function practiceTimeZone(): Promise<string | null> {
  await within(WAIT_MS, tryToRead())
  return lastKnown()?.timeZone ?? null
}

/** The day that it is for the practice, for the names of saved files. */
export const practiceDay = async (): Promise<string> => dayOf(runtime().now(), (await practiceTimeZone()) ?? undefined)

export type NeededTimeZone = { ok: true; zone: string } | { ok: false; error: string }

/** For days and times that reach clients. Without the practice's clock, they would follow whichever computer was used. */
export async function neededTimeZone(): Promise<NeededTimeZone> {
  const reading = tryToRead()
  await (lastKnown()?.timeZone ? within(WAIT_MS, reading) : reading)
  const known = lastKnown()
  if (!known) return { ok: false, error: 'Your practice’s time zone couldn’t be read. Try again.' }
  if (known.timeZone) return { ok: true, zone: known.timeZone }
  return {
    ok: false,
    error: `Your practice has no time zone yet. An owner or admin chooses it in ${practiceDetailsPlace(kivoConfig)}.`,
  }
}
