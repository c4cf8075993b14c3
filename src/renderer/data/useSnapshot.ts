import { readSettingsSnapshot } from '#shared/settingsSnapshot.ts'

import { useLoad } from './useLoad.ts'

export const SNAPSHOT_KEY = ['account', 'snapshot'] as const

export const readSnapshot = async () => readSettingsSnapshot(await window.kivo.settings.getSnapshot())

export const useSnapshot = () =>
  useLoad({
    key: SNAPSHOT_KEY,
    load: readSnapshot,
    live: { pollMs: false },
  })

/** The practice's clock, which may differ from this computer's. Null until the practice has chosen a time zone. */
export const readPracticeZone = async (): Promise<string | null> => (await readSnapshot()).practice.timezone
