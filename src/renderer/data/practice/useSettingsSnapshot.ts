import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { readSettingsSnapshot } from '#shared/account/settingsSnapshot.ts'

export const SNAPSHOT_KEY = ['account', 'snapshot'] as const

export const fetchSettingsSnapshot = async () => readSettingsSnapshot(await window.kivo.settings.getSnapshot())

/** Who is signed in, and the practice's name, look and time zone. */
export const useSettingsSnapshot = () =>
  useLoad({
    key: SNAPSHOT_KEY,
    load: fetchSettingsSnapshot,
    live: { pollMs: false },
  })
