/*
 * Reads and changes what a line's AI receptionist says, its stored answers and its transfer
 * choices, as well as the knowledge shared by the practice. Both factories work over an injected
 * request and keep nothing between calls. They share the knowledge path but word failures
 * differently: the panel throws the coded texts of failureText, the knowledge service mostly the
 * service's own message. The PATCH calls are marked repeatable, while adding and removing an
 * answer are not.
 */
import { idInPath, linePath } from '#main/core/api/paths.ts'
import { succeeded } from '#main/core/api/succeeded.ts'
import type { ApiRequest, ServiceAnswer, ServiceCall } from '#main/core/signedInRequest.ts'
import {
  lineFaqsOf,
  type AiAssistantConfig,
  type AiTransferOptions,
  type KnowledgeAnswer,
  type KnowledgeFromSettings,
  type LineFaq,
  type PracticeKnowledge,
} from '#shared/practice/receptionist.ts'
import {
  errorCodeIn,
  errorIn,
  errorMessageIn,
  idOf,
  isRecordObject,
  listOf,
  recordOf,
  textOf,
  textsIn,
} from '#shared/values/read.ts'

const KNOWLEDGE = '/practice/ai-knowledge'

/** "CODE: message", or "INVALID_FIELDS: " and the fields at fault, which the screens point at. */
function failureText({ status, outcome, data }: ServiceAnswer, call?: ServiceCall): string {
  // The order of the checks decides the text: an unknown outcome of a change wins over the error
  // code. A PATCH with an unknown outcome, status 504 and no message gives "UNKNOWN: HTTP 504".
  const code = errorCodeIn(data)
  if (code === 'NO_SESSION') return 'Not signed in'
  // A success status with an outcome other than done has no error to quote, so the text stays
  // general.
  if (succeeded({ status })) return 'Something went wrong. Try again.'
  const message = errorMessageIn(data) ?? (status ? `HTTP ${status}` : '')
  // Whoever changed something must hear that it may have been stored.
  if (outcome === 'unknown' && call?.method) return `UNKNOWN: ${message}`
  if (code) return `${code}: ${message}`
  // Reached only without a code. A detail with path ["name"] and message "Required" gives
  // INVALID_FIELDS: [{"path":["name"],"message":"Required"}].
  const fields = listOf(errorIn(data).details)
    .map(recordOf)
    .map((detail) => ({ path: listOf(detail.path), message: textOf(detail.message) }))
  return fields.length > 0 ? `INVALID_FIELDS: ${JSON.stringify(fields)}` : message
}

/**
 * People and lines without an id are left out, because the empty array vanishes in flatMap.
 */
function toTransferOptions(value: unknown): AiTransferOptions {
  const { people, lines } = recordOf(value)
  return {
    people: listOf(people).flatMap((one) => {
      const { user_id, name, role, has_mobile } = recordOf(one)
      const id = idOf(user_id)
      // Only a literal true counts for has_mobile; a missing value, 1 or "true" gives false.
      return id ? { user_id: id, name: textOf(name), role: textOf(role), has_mobile: has_mobile === true } : []
    }),
    lines: listOf(lines).flatMap((one) => {
      const { line_id, name, members } = recordOf(one)
      const id = idOf(line_id)
      return id ? { line_id: id, name: textOf(name), members: textsIn(members) } : []
    }),
  }
}

/**
 * The type guard relies on textOf giving '' for whatever isn't a text, so numbers and nested
 * records drop out along with empty texts.
 */
const textFieldsOf = (value: unknown): Record<string, string> =>
  Object.fromEntries(
    Object.entries(recordOf(value)).filter((field): field is [string, string] => textOf(field[1]) !== ''),
  )

/**
 * The address parts are a nested record, which the first spread drops. They are filtered on their
 * own and put back.
 */
const factsOf = (value: Record<string, unknown>): KnowledgeFromSettings => ({
  ...textFieldsOf(value),
  business_address_parts: textFieldsOf(value.business_address_parts),
})

/** Whether a response carries a record, or says that there is none. Anything else must not look like an empty one. */
const holdsRecord = (body: unknown) =>
  isRecordObject(body) && (isRecordObject(body.data) || (body.data ?? null) === null)

/** What the AI receptionist of a line says and may do, and what it knows. All of it lives at the service. */
export function createAiPanel({ request }: { request: ApiRequest }) {
  // The call goes to failureText as well, since its method tells a change from a read.
  async function ask(path: string, call?: ServiceCall): Promise<Record<string, unknown>> {
    const answer = await request(path, call)
    if (answer.outcome !== 'done') throw new Error(failureText(answer, call))
    return recordOf(answer.data)
  }

  // By holdsRecord, { data: null } and {} mean that there is no record, while { data: 'x' } isn't
  // usable.
  const read = (path: string) => ask(path, { usable: holdsRecord })
  const assistant = (lineId: string) => linePath(lineId, '/ai-assistant')
  const answers = (lineId: string, rest = '') => linePath(lineId, `/ai-learning${rest}`)
  const answerPath = (lineId: string, faqId: string) => answers(lineId, `/faq/${idInPath(faqId)}`)

  async function config(lineId: string): Promise<AiAssistantConfig | null> {
    const { data } = await read(assistant(lineId))
    return isRecordObject(data) ? data : null
  }

  // Without stored knowledge, data becomes a record all the same, whereas from_settings stays null
  // if the service sends none.
  async function knowledge(): Promise<KnowledgeAnswer> {
    const { data, from_settings } = await read(KNOWLEDGE)
    return { data: recordOf(data), from_settings: isRecordObject(from_settings) ? factsOf(from_settings) : null }
  }

  // Goes past ask, because a 403 has to become null here and not an exception. Callers can so tell
  // answers that may not be seen from a failed read.
  async function faqs(lineId: string): Promise<LineFaq[] | null> {
    const answer = await request(answers(lineId), { usable: isRecordObject })
    if (answer.status === 403) return null
    if (answer.outcome !== 'done') throw new Error(failureText(answer))
    return lineFaqsOf(recordOf(answer.data).data)
  }

  return {
    config,
    save: async (lineId: string, ai_assistant_config: AiAssistantConfig): Promise<AiAssistantConfig> => {
      const { data } = await ask(assistant(lineId), {
        method: 'PATCH',
        body: { ai_assistant_config },
        repeatable: true,
      })
      // The service's version wins; without one, what was sent is taken as stored.
      return isRecordObject(data) ? data : ai_assistant_config
    },
    knowledge,
    saveKnowledge: async (patch: PracticeKnowledge): Promise<PracticeKnowledge> => {
      const { data } = await ask(KNOWLEDGE, { method: 'PATCH', body: patch, repeatable: true })
      // Unlike a line's config, a patch may be just part of the record and can't stand in for the
      // whole, so the knowledge is read again.
      return isRecordObject(data) ? data : (await knowledge()).data
    },
    faqs,
    addFaq: async (lineId: string, question: string, answer: string) => {
      // Not marked repeatable: a second POST could store the same question twice.
      await ask(answers(lineId, '/faq'), { method: 'POST', body: { question, answer } })
    },
    updateFaq: async (lineId: string, faqId: string, question: string, answer: string) => {
      await ask(answerPath(lineId, faqId), { method: 'PATCH', body: { question, answer }, repeatable: true })
    },
    removeFaq: async (lineId: string, faqId: string) => {
      await ask(answerPath(lineId, faqId), { method: 'DELETE' })
    },
    transferOptions: async (lineId: string): Promise<AiTransferOptions | null> => {
      const answer = await request(linePath(lineId, '/ai-transfer-options'), { usable: isRecordObject })
      // A 404 means that there are no transfer options to show, which differs from an empty list
      // of people and lines.
      if (answer.status === 404) return null
      if (answer.outcome !== 'done') throw new Error(failureText(answer))
      return toTransferOptions(recordOf(answer.data).data)
    },
  }
}

/** The practice's knowledge alone, for screens that show the service's own words. */
export function createAiKnowledge({ request }: { request: ApiRequest }) {
  async function ask(fallback: string, call?: ServiceCall): Promise<unknown> {
    const answer = await request(KNOWLEDGE, call)
    if (answer.outcome === 'done') return recordOf(answer.data).data
    if (errorCodeIn(answer.data) === 'NO_SESSION') throw new Error('not_authenticated')
    // Status 0 carries no HTTP answer to quote, so failureText words it. For a save it can begin
    // with "UNKNOWN: ".
    if (answer.status === 0) throw new Error(failureText(answer, call))
    // Without a message from the service, a failed load with status 500 reads "Couldn’t load AI
    // knowledge (HTTP 500)".
    throw new Error(errorMessageIn(answer.data) ?? `${fallback} (HTTP ${answer.status})`)
  }

  return {
    get: async (): Promise<PracticeKnowledge> =>
      recordOf(await ask('Couldn’t load AI knowledge', { usable: holdsRecord })),
    update: async (data: PracticeKnowledge): Promise<PracticeKnowledge> => {
      const saved = await ask('Couldn’t save AI knowledge', { method: 'PATCH', body: data, repeatable: true })
      return isRecordObject(saved) ? saved : data
    },
  }
}
