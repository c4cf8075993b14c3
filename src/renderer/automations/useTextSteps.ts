import { useLoad } from '#renderer/data/reading/useLoad.ts'

/** Whether the service runs steps that text. Null or undefined while nobody can tell. */
export const useTextSteps = (): boolean | null | undefined =>
  useLoad({
    key: ['automations', 'capabilities'],
    load: () => window.kivo.formsAutomations.capabilities(),
  }).data?.sms
