import type { FormTemplate, TemplateSummary } from '#shared/forms/formTemplates.ts'

import { call } from './define.ts'

export const formsTemplates = {
  list: call('FORMS_TEMPLATES_LIST').gives<TemplateSummary[]>(),
  get: call('FORMS_TEMPLATES_GET', (templateId: string, practiceName?: string) => ({
    templateId,
    practiceName,
  })).gives<FormTemplate | null>(),
}
