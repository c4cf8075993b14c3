/*
 * Answers the two template channels by checking the input where there is any and passing the call
 * on to the template service.
 */
import { z } from 'zod'

import { checked, type HandlersOf } from '#main/ipc/handlers.ts'
import { isTemplateId } from '#shared/forms/formTemplates.ts'
import type { formsTemplates } from '#shared/ipcChannels/formTemplates.ts'

/**
 * Imported on a call, not together with the handlers; repeated imports give the same module and so
 * the same caches.
 */
const service = async () => (await import('./formTemplatesService.ts')).formsTemplatesService

const formsTemplatesGetInput = z.object({
  templateId: z.string().refine(isTemplateId, 'Invalid template'),
  practiceName: z.string().trim().max(200).optional(),
})

export const formTemplateHandlers: HandlersOf<typeof formsTemplates> = {
  FORMS_TEMPLATES_LIST: async () => (await service()).list(),
  FORMS_TEMPLATES_GET: checked(formsTemplatesGetInput, async ({ templateId, practiceName }) =>
    (await service()).get(templateId, practiceName),
  ),
}
