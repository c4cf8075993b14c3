import { createListeners } from '#main/core/async/listeners.ts'
import type { UpdateRequiredState } from '#shared/ipcChannels/core.ts'
import { errorIn, recordOf } from '#shared/values/read.ts'

const changed = createListeners<[UpdateRequiredState]>()
let state: UpdateRequiredState = { required: false, minVersion: null }

/** Whether the service refuses this build as too old. Only a restart, with another build, ends it. */
export const updateRequired = {
  get: () => ({ ...state }),
  set: (minVersion?: string) => {
    if (state.required && (!minVersion || minVersion === state.minVersion)) return
    state = { required: true, minVersion: minVersion || state.minVersion }
    changed.tell({ ...state })
  },
  onChange: changed.add,
  reset: () => {
    state = { required: false, minVersion: null }
    changed.clear()
  },
}

/** The minimum version that a refusal names, empty when it names none; null for every other response. */
export function upgradeMinFrom(status: number, data: unknown): string | null {
  const error = errorIn(data)
  if (status !== 426 || error.code !== 'UPGRADE_REQUIRED') return null
  const minVersion = recordOf(error.details).min_version
  return typeof minVersion === 'string' && /^\d+\.\d+\.\d+$/.test(minVersion) ? minVersion : ''
}
