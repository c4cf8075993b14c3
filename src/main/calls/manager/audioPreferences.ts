/*
 * Keeps the chosen input and output devices in memory, backed by a file. The first read loads the
 * file, a change is merged into the copy in memory before it is written, and a purge drops that
 * copy so that the next read starts from the file again.
 */
import { jsonFile } from '#main/core/jsonFile.ts'
import { warnOf } from '#main/core/logEvent.ts'
import { logger } from '#main/core/logger.ts'
import { AUDIO_PREFS_FILE, onFilePurged } from '#main/core/wipeClasses.ts'
import type { AudioPreferences } from '#shared/calls/calls.ts'
import { recordOf, textOrNull } from '#shared/values/read.ts'

const file = jsonFile(AUDIO_PREFS_FILE)
let preferences: AudioPreferences | null = null

function preferencesFrom(value: unknown): AudioPreferences {
  const { inputDeviceId, outputDeviceId } = recordOf(value)
  // Whatever isn't text becomes null, in the file as in a patch.
  return { inputDeviceId: textOrNull(inputDeviceId), outputDeviceId: textOrNull(outputDeviceId) }
}

export const getAudioPreferences = (): AudioPreferences => (preferences ??= preferencesFrom(file.read()))

/** A field that is left out stays. When the file can't be written, the choice still holds until Kivo quits. */
export async function setAudioPreferences(patch: unknown): Promise<AudioPreferences> {
  preferences = preferencesFrom({ ...getAudioPreferences(), ...recordOf(patch) })
  await file.write(preferences).catch(warnOf(logger.warn, 'audio_prefs_store_failed'))
  return getAudioPreferences()
}

onFilePurged(AUDIO_PREFS_FILE, () => void (preferences = null))
