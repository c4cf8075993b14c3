import { createListeners } from '#main/core/async/listeners.ts'
import type { LogEvent } from '#main/core/logEvent.ts'
import {
  type ComputerPrefs,
  type ComputerPrefsPatch,
  DEFAULT_PREFS,
  mergePrefs,
  normalizeLockMinutes,
} from '#shared/computerPrefs.ts'

export interface ComputerPrefsDeps {
  /** The file's content; throws when there is none. */
  read: () => string
  write: (text: string) => Promise<void>
  /** Tells the screens. */
  push: (prefs: ComputerPrefs) => void
  info: LogEvent
  warn: LogEvent
}

export function createComputerPrefs({ read, write, push, info, warn }: ComputerPrefsDeps) {
  const changed = createListeners<[ComputerPrefs]>()
  let held: ComputerPrefs | null = null

  function save(prefs: ComputerPrefs) {
    write(JSON.stringify(prefs, null, 2)).catch((error: unknown) =>
      warn('computer_prefs_write_failed', { error: String(error) }),
    )
  }

  function stored(): unknown {
    try {
      return JSON.parse(read())
    } catch {
      return {}
    }
  }

  function get(): ComputerPrefs {
    if (held) return held
    const found = mergePrefs(DEFAULT_PREFS, stored())
    held = { ...found, lock_minutes: normalizeLockMinutes(found.lock_minutes) }
    if (held.lock_minutes !== found.lock_minutes) {
      info('computer_prefs_lock_minutes_migrated', { from: found.lock_minutes, to: held.lock_minutes })
      save(held)
    }
    return held
  }

  function update(patch: ComputerPrefsPatch): ComputerPrefs {
    const merged = mergePrefs(get(), patch)
    const prefs = { ...merged, lock_minutes: normalizeLockMinutes(merged.lock_minutes) }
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
      held = null
      changed.tell(get())
      push(get())
    },
  }
}
