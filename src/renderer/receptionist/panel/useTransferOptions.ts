import { useLoad } from '#renderer/data/reading/useLoad.ts'

/** Whom the line's AI could transfer callers to. Only owners and admins may know. */
export const useTransferOptions = (lineId: string, admin: boolean) =>
  useLoad({
    key: ['receptionist', 'transferOptions', lineId],
    load: () => window.kivo.aiPanel.transferOptions(lineId),
    enabled: admin,
  })
