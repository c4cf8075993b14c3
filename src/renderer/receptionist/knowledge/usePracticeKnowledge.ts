import { useLoad } from '#renderer/data/reading/useLoad.ts'

/** What the practice's AI receptionists and its website chat know. */
export const usePracticeKnowledge = () =>
  useLoad({ key: ['receptionist', 'knowledge'], load: () => window.kivo.aiPanel.knowledge() })
