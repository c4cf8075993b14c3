import { useLoad } from '#renderer/data/reading/useLoad.ts'

/** The practice's forms, for naming and choosing what starts an automation. Members may not read them. */
export function useFormNames() {
  const { data: forms } = useLoad({
    key: ['automations', 'forms'],
    load: () => window.kivo.formsAutomations.forms(),
  })
  return {
    /** Undefined until they are known. */
    forms,
    isDeleted: (formId: string | null) => !!formId && !!forms && forms.every(({ form_id }) => form_id !== formId),
    triggerFormLabel: (formId: string | null): string => {
      if (!formId) return 'No form chosen'
      return forms?.find(({ form_id }) => form_id === formId)?.name ?? (forms ? 'A deleted form' : 'A form')
    },
  }
}
