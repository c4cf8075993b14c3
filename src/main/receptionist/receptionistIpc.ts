/*
 * Answers the window's requests about the AI panel, practice knowledge, call screening, a line's
 * assistant and its crisis settings. An argument first passes its zod schema in `checked`; then
 * the handler loads the service it needs and hands over the members one by one. Two reads take no
 * argument and go straight to their service. The schemas guard the stored records, since saving an
 * empty or partial one could overwrite good settings.
 */
import { z } from 'zod'

import { filledRecord } from '#main/ipc/filledRecord.ts'
import { checked, recordId, type HandlersOf } from '#main/ipc/handlers.ts'
import type { CrisisConfig } from '#shared/calls/crisis.ts'
import type { aiKnowledge, aiPanel, callScreening, lines } from '#shared/ipcChannels/receptionist.ts'
import type { AiAssistantConfig, PracticeKnowledge } from '#shared/practice/receptionist.ts'

/**
 * Importing inside the function puts off loading a service until its first use. Later calls get
 * the same module from the module cache, so its state is shared between them.
 */
const panel = async () => (await import('./aiPanelService.ts')).aiPanel
const knowledge = async () => (await import('./aiPanelService.ts')).aiKnowledgeService
const screening = async () => (await import('./callScreeningService.ts')).callScreening
const assistant = async () => (await import('./lineAssistantService.ts')).lineAssistant
/**
 * Comes from the same module as `assistant`, so loading one loads the other.
 */
const crisis = async () => (await import('./lineAssistantService.ts')).crisis

/**
 * Strict, and `extend` keeps it so: an argument with a member that the schema doesn't name is
 * refused, not trimmed.
 */
const ofLine = z.strictObject({ lineId: recordId })
/**
 * Trims before it measures, so ' ' becomes '' and is refused, while ' Yes ' passes as 'Yes'.
 */
const words = z.string().trim().min(1)
/**
 * All members are required, so a save can't leave part of the settings out. Unlike the strict
 * objects, `z.object` drops members it doesn't know from its result: a new setting must be added
 * here as well, or it is lost on the way to the service.
 */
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

/**
 * Serves as a yes-or-no test inside `crisisConfig`, which passes the value on as it came, extra
 * members included. { mode: 'oncall_then_988' } alone fails, because `oncall` and `ring_secs` are
 * missing; an empty `oncall` list passes.
 */
const crisisFields = z.object({
  mode: z.enum(['988_only', 'oncall_then_988']),
  oncall: z.array(z.object({ name: z.string(), number: z.string(), user_id: z.string().optional() })),
  ring_secs: z.number(),
})
/** Half a record would decide whom a caller in crisis reaches. */
const crisisConfig = z.custom<CrisisConfig>((value) => crisisFields.safeParse(value).success, 'Invalid settings')

/**
 * Uses only the types of the channel tables, which are imported as types and so add nothing at run
 * time.
 */
interface Areas {
  aiPanel: typeof aiPanel
  aiKnowledge: typeof aiKnowledge
  callScreening: typeof callScreening
  /** The website chat answers its two methods itself. */
  lines: Omit<typeof lines, 'getChatWidget' | 'updateChatWidget'>
}

/**
 * The services are loaded inside the async handlers, so a refused argument never causes an import.
 * Keep the order of the arguments when changing a call: most are strings, and the compiler
 * wouldn't notice two that were swapped.
 */
export const receptionistHandlers: HandlersOf<Areas> = {
  AIPANEL_CONFIG: checked(ofLine, async ({ lineId }) => (await panel()).config(lineId)),
  AIPANEL_SAVE: checked(ofLine.extend({ config: filledRecord<AiAssistantConfig>() }), async ({ lineId, config }) =>
    (await panel()).save(lineId, config),
  ),
  // Knowledge belongs to the practice and not to a line, so there is no argument to check.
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

  // The same kind of record as in the panel's channels, but wrapped in `data` where the panel uses
  // `patch`. The strict schemas refuse the one in place of the other.
  AI_KNOWLEDGE_GET: async () => (await knowledge()).get(),
  AI_KNOWLEDGE_UPDATE: checked(z.strictObject({ data: filledRecord<PracticeKnowledge>() }), async ({ data }) =>
    (await knowledge()).update(data),
  ),

  CALL_SCREENING_GET: checked(ofLine, async ({ lineId }) => (await screening()).get(lineId)),
  CALL_SCREENING_SAVE: checked(ofLine.extend({ config: screeningConfig }), async ({ lineId, config }) =>
    (await screening()).save(lineId, config),
  ),

  LINES_GET_AI_ASSISTANT: checked(ofLine, async ({ lineId }) => (await assistant()).getAiAssistant(lineId)),
  LINES_UPDATE_AI_ASSISTANT: checked(ofLine.extend({ config: filledRecord<unknown>() }), async ({ lineId, config }) =>
    (await assistant()).updateAiAssistant(lineId, config),
  ),
  LINES_GET_AI_LEARNING: checked(ofLine, async ({ lineId }) => (await assistant()).getAiLearning(lineId)),
  LINES_SUBMIT_AI_FEEDBACK: checked(ofLine.extend({ feedback: filledRecord<object>() }), async ({ lineId, feedback }) =>
    (await assistant()).submitAiFeedback(lineId, feedback),
  ),
  LINES_ADD_AI_FAQ: checked(
    ofLine.extend({ question: z.string(), answer: z.string(), category: z.string().optional() }),
    async ({ lineId, question, answer, category }) => (await assistant()).addAiFaq(lineId, question, answer, category),
  ),
  LINES_REMOVE_AI_FAQ: checked(ofLine.extend({ faqId: z.string() }), async ({ lineId, faqId }) =>
    (await assistant()).removeAiFaq(lineId, faqId),
  ),

  LINES_GET_CRISIS: checked(ofLine, async ({ lineId }) => (await crisis()).getCrisis(lineId)),
  LINES_UPDATE_CRISIS: checked(ofLine.extend({ config: crisisConfig }), async ({ lineId, config }) =>
    (await crisis()).updateCrisis(lineId, config),
  ),
  LINES_START_CRISIS_TEST: checked(ofLine, async ({ lineId }) => (await crisis()).startCrisisTest(lineId)),
  LINES_GET_CRISIS_TEST: checked(ofLine.extend({ testId: z.string() }), async ({ lineId, testId }) =>
    (await crisis()).getCrisisTest(lineId, testId),
  ),
}
