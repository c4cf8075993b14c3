/*
 * Loads the settings snapshot over the window.kivo bridge, through readSettingsSnapshot, under one
 * shared key and without polling.
 */
import { useLoad } from '#renderer/data/useLoad.ts'
import { readSettingsSnapshot } from '#shared/settingsSnapshot.ts'

export const SNAPSHOT_KEY = ['account', 'snapshot'] as const

export const readSnapshot = async () => readSettingsSnapshot(await window.kivo.settings.getSnapshot())

export const useSnapshot = () =>
  useLoad({
    key: SNAPSHOT_KEY,
    load: readSnapshot,
    live: { pollMs: false },
  })
