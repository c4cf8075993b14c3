import type { LocalSettings } from '#shared/ipcChannels/core.ts'
import { recordOf } from '#shared/read.ts'

const DEFAULTS: LocalSettings = {
  ui: { theme_mode: 'system' },
  local: { auto_lock_minutes: 30, debug_logs_enabled: false },
  tours: { welcome_prompt_dismissed: false },
}

export interface LocalSettingsDeps {
  /** The file's content; throws when there is none. */
  read: () => string
  write: (text: string) => Promise<void>
}

const keyOf = (practiceId?: string | null, userId?: string | null) =>
  `${practiceId || 'unknown'}::${userId || 'unknown'}`

/** Small preferences of a person in a practice that stay on this computer. */
export function createLocalSettings({ read, write }: LocalSettingsDeps) {
  function stored(): Record<string, unknown> {
    try {
      return recordOf(JSON.parse(read()))
    } catch {
      return {}
    }
  }

  // Cached from the first read: a second update must build on the first while that is still being written.
  let all: Record<string, unknown> | null = null

  function get(practiceId?: string | null, userId?: string | null): LocalSettings {
    all ??= stored()
    return merged(DEFAULTS, all[keyOf(practiceId, userId)])
  }

  async function update(
    practiceId: string | undefined,
    userId: string | undefined,
    patch: unknown,
  ): Promise<LocalSettings> {
    const settings = merged(get(practiceId, userId), patch)
    const before = all
    all = { ...all, [keyOf(practiceId, userId)]: settings }
    const mine = all
    try {
      await write(JSON.stringify(all, null, 2))
    } catch (error) {
      if (all === mine) all = before
      throw error
    }
    return settings
  }

  return {
    get,
    update,
    /** For when the file has been erased. */
    forget: () => {
      all = null
    },
  }
}

function merged(base: LocalSettings, patch: unknown): LocalSettings {
  const { ui, local, tours } = recordOf(patch)
  return {
    ui: { ...base.ui, ...recordOf(ui) },
    local: { ...base.local, ...recordOf(local) },
    tours: { ...base.tours, ...recordOf(tours) },
  }
}
