import { z } from 'zod'

import { filledRecord } from '#main/ipc/filledRecord.ts'
import { checked, recordId, type HandlersOf } from '#main/ipc/handlers.ts'
import type { aiKnowledge, aiPanel, callScreening } from '#shared/ipcChannels/receptionist.ts'
import type { AiAssistantConfig, PracticeKnowledge } from '#shared/receptionist.ts'

const panel = async () => (await import('./aiPanelService.ts')).aiPanel
const knowledge = async () => (await import('./aiPanelService.ts')).aiKnowledgeService
const screening = async () => (await import('./callScreeningService.ts')).callScreening

const ofLine = z.strictObject({ lineId: recordId })
const words = z.string().trim().min(1)
const screeningConfig = z.object({
  enabled: z.boolean(),
  mode: z.enum(['ai', 'basic']),
  basic: z.object({ method: z.enum(['press_1', 'say_name']) }),
  unclear_action: z.enum(['ring', 'voicemail']),
  whisper: z.boolean(),
  categories: z.array(
    z.object({
      id: z.string(),
      name: z.string(),
      description: z.string(),
      action: z.enum(['ring', 'voicemail', 'end']),
      builtin: z.boolean(),
    }),
  ),
})

type Areas = { aiPanel: typeof aiPanel; aiKnowledge: typeof aiKnowledge; callScreening: typeof callScreening }

export const receptionistHandlers: HandlersOf<Areas> = {
  AIPANEL_CONFIG: checked(ofLine, async ({ lineId }) => (await panel()).config(lineId)),
  AIPANEL_SAVE: checked(ofLine.extend({ config: filledRecord<AiAssistantConfig>() }), async ({ lineId, config }) =>
    (await panel()).save(lineId, config),
  ),
  AIPANEL_KNOWLEDGE: async () => (await panel()).knowledge(),
  AIPANEL_SAVE_KNOWLEDGE: checked(z.strictObject({ patch: filledRecord<PracticeKnowledge>() }), async ({ patch }) =>
    (await panel()).saveKnowledge(patch),
  ),
  AIPANEL_FAQS: checked(ofLine, async ({ lineId }) => (await panel()).faqs(lineId)),
  AIPANEL_ADD_FAQ: checked(ofLine.extend({ question: words, answer: words }), async ({ lineId, question, answer }) =>
    (await panel()).addFaq(lineId, question, answer),
  ),
  AIPANEL_UPDATE_FAQ: checked(
    ofLine.extend({ faqId: recordId, question: words, answer: words }),
    async ({ lineId, faqId, question, answer }) => (await panel()).updateFaq(lineId, faqId, question, answer),
  ),
  AIPANEL_REMOVE_FAQ: checked(ofLine.extend({ faqId: recordId }), async ({ lineId, faqId }) =>
    (await panel()).removeFaq(lineId, faqId),
  ),
  AIPANEL_TRANSFER_OPTIONS: checked(ofLine, async ({ lineId }) => (await panel()).transferOptions(lineId)),

  AI_KNOWLEDGE_GET: async () => (await knowledge()).get(),
  AI_KNOWLEDGE_UPDATE: checked(z.strictObject({ data: filledRecord<PracticeKnowledge>() }), async ({ data }) =>
    (await knowledge()).update(data),
  ),

  CALL_SCREENING_GET: checked(ofLine, async ({ lineId }) => (await screening()).get(lineId)),
  CALL_SCREENING_SAVE: checked(ofLine.extend({ config: screeningConfig }), async ({ lineId, config }) =>
    (await screening()).save(lineId, config),
  ),
}
