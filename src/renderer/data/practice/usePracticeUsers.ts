import { useLoad } from '#renderer/data/reading/useLoad.ts'

/** The practice's staff. */
export const usePracticeUsers = (enabled = true) =>
  useLoad({ key: ['practice', 'users'], load: () => window.kivo.users.list(), live: { pollMs: false }, enabled })
