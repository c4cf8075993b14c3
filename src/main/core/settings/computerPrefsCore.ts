/*
 * Keeps one complete set of preferences in memory, read from the file on first use and laid over
 * the defaults. An update merges into that set, then goes to the file, the listeners and the
 * screens in that order. Callers get the new values at once, since writing isn't awaited and a
 * failed write is only logged.
 */
import { createListeners } from '#main/core/async/listeners.ts'
import type { JsonFile } from '#main/core/jsonFile.ts'
import { warnOf, type LogEvent } from '#main/core/logEvent.ts'
import {
  type ComputerPrefs,
  type ComputerPrefsPatch,
  DEFAULT_PREFS,
  mergePrefs,
  normalizeLockMinutes,
} from '#shared/account/computerPrefs.ts'

export interface ComputerPrefsDeps {
  file: Pick<JsonFile, 'read' | 'write'>
  /** Tells the screens. */
  push: (prefs: ComputerPrefs) => void
  info: LogEvent
  warn: LogEvent
}

export function createComputerPrefs({ file, push, info, warn }: ComputerPrefsDeps) {
  const changed = createListeners<[ComputerPrefs]>()
  let held: ComputerPrefs | null = null

  function save(prefs: ComputerPrefs) {
    file.write(prefs).catch(warnOf(warn, 'computer_prefs_write_failed'))
  }

  function get(): ComputerPrefs {
    if (held) return held
    const found = mergePrefs(DEFAULT_PREFS, file.read())
    held = { ...found, lock_minutes: normalizeLockMinutes(found.lock_minutes) }
    // Minutes that normalizing changed, such as 45 to 30, are stored at once, so the next start
    // finds nothing to migrate.
    if (held.lock_minutes !== found.lock_minutes) {
      info('computer_prefs_lock_minutes_migrated', { from: found.lock_minutes, to: held.lock_minutes })
      save(held)
    }
    return held
  }

  function update(patch: ComputerPrefsPatch): ComputerPrefs {
    const merged = mergePrefs(get(), patch)
    const prefs = { ...merged, lock_minutes: normalizeLockMinutes(merged.lock_minutes) }
    // Set before anyone is told, so a listener that calls get sees the new values.
    held = prefs
    save(prefs)
    changed.tell(prefs)
    push(prefs)
    return prefs
  }

  return {
    get,
    update,
    onChange: changed.add,
    /** For when the file has been erased. */
    forget: () => {
      // Must come first: get would otherwise return the old preferences instead of reading the
      // file again.
      held = null
      changed.tell(get())
      push(get())
    },
  }
}
