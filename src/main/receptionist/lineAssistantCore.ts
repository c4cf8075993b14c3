/*
 * Reads and saves a phone line's receptionist settings, and reads and corrects what it has learnt.
 * Settings go through the helpers of `createSettingRequests`; everything under `/ai-learning` goes
 * through `ask`, with an error name per call. Both helpers are built from the same request and
 * session check, and nothing is stored here.
 */
import { byStatus, inWords } from '#main/core/api/bodyOrThrow.ts'
import { createAsk, recordIn, type AskDeps } from '#main/core/api/createAsk.ts'
import { idInPath, linePath } from '#main/core/api/paths.ts'
import { createSettingRequests } from '#main/lines/settingRequests.ts'

/** A line's AI receptionist as the line-only build and the calls set it: its settings, and what it has learnt. */
export function createLineAssistant({ request, requireSession }: AskDeps) {
  const ask = createAsk({ request, requireSession })
  const { setting, readIfThere } = createSettingRequests({ request, requireSession })
  const aiAssistant = setting('/ai-assistant', 'ai_assistant_config', 'ai_assistant', inWords)
  // `rest` must bring its own slash: '/faq' on line 'a' gives the line's path for
  // '/ai-learning/faq'.
  const learning = (lineId: string, rest = '') => linePath(lineId, `/ai-learning${rest}`)

  const getAiLearning = async (lineId: string) =>
    recordIn(await ask(learning(lineId), 'ai_learning_get_failed', byStatus))

  async function submitAiFeedback(lineId: string, feedback: unknown): Promise<void> {
    const call = { method: 'POST', body: feedback }
    await ask(learning(lineId, '/feedback'), 'ai_feedback_failed', byStatus, call)
  }

  async function addAiFaq(lineId: string, question: string, answer: string, category?: string): Promise<void> {
    // JSON leaves out undefined members, so a question without a category is sent without that
    // member.
    const call = { method: 'POST', body: { question, answer, category } }
    await ask(learning(lineId, '/faq'), 'ai_faq_add_failed', byStatus, call)
  }

  async function removeAiFaq(lineId: string, faqId: string): Promise<void> {
    // The IPC handler takes any string as `faqId`, so `idInPath` has to stand between it and the
    // path.
    await ask(learning(lineId, `/faq/${idInPath(faqId)}`), 'ai_faq_remove_failed', byStatus, { method: 'DELETE' })
  }

  return {
    getAiAssistant: (lineId: string) =>
      readIfThere(linePath(lineId, '/ai-assistant'), 'ai_assistant_get_failed', [403, 404]),
    updateAiAssistant: aiAssistant.save,
    getAiLearning,
    submitAiFeedback,
    addAiFaq,
    removeAiFaq,
  }
}
