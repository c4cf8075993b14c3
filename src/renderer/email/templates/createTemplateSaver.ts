import type { TemplateInput, TemplateWriteResult } from '#shared/email/emailTemplates.ts'
import { stableStringify } from '#shared/values/stableStringify.ts'

const wordsOf = ({ id: _id, version: _version, ...words }: TemplateInput) => stableStringify(words)

/**
 * Saves an editor's template. While nobody knows whether a save arrived, it is settled before newer words are sent: they
 * would otherwise make the template a second time, or meet the person's own change as a colleague's.
 */
export function createTemplateSaver(send: (input: TemplateInput) => Promise<TemplateWriteResult>) {
  let unsettled: TemplateInput | null = null

  async function settle(earlier: TemplateInput, input: TemplateInput): Promise<TemplateInput | TemplateWriteResult> {
    if (wordsOf(earlier) === wordsOf(input)) return earlier
    const result = await send(earlier)
    if (result.ok) return { ...input, id: result.template.id, version: result.template.version }
    return result.problem === 'unknown' || result.problem === 'offline' ? result : input
  }

  return async (input: TemplateInput): Promise<TemplateWriteResult> => {
    const next = unsettled ? await settle(unsettled, input) : input
    if ('ok' in next) return next
    unsettled = next
    const result = await send(next)
    if (result.ok || result.problem !== 'unknown') unsettled = null
    return result
  }
}
