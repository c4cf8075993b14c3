import type { JsonFile } from '#main/core/jsonFile.ts'
import type { LocalSettings } from '#shared/ipcChannels/core.ts'
import { recordOf } from '#shared/values/read.ts'

const DEFAULTS: LocalSettings = {
  ui: { theme_mode: 'system' },
  local: { auto_lock_minutes: 30, debug_logs_enabled: false },
  tours: { welcome_prompt_dismissed: false },
}

export interface LocalSettingsDeps {
  file: Pick<JsonFile, 'read' | 'write'>
}

const keyOf = (practiceId?: string | null, userId?: string | null) =>
  `${practiceId || 'unknown'}::${userId || 'unknown'}`

/** Small preferences of a person in a practice that stay on this computer. */
export function createLocalSettings({ file }: LocalSettingsDeps) {
  // Cached from the first read: a second update must build on the first while that is still being written.
  let all: Record<string, unknown> | null = null

  function get(practiceId?: string | null, userId?: string | null): LocalSettings {
    all ??= recordOf(file.read())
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
      await file.write(all)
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
