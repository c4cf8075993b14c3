import { useLoad } from '#renderer/data/reading/useLoad.ts'

/** The practice's request to be closed, or null if it made none. */
export const useCloseStatus = () =>
  useLoad({ key: ['account', 'closeStatus'], load: () => window.kivo.account.closeStatus() })
