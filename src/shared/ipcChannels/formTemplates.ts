import { call } from './define.ts'

export const formsTemplates = {
  list: call('FORMS_TEMPLATES_LIST'),
  get: call('FORMS_TEMPLATES_GET', (templateId: string, practiceName?: string) => ({ templateId, practiceName })),
}
