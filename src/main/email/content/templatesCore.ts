/*
 * Reads, saves, archives, tests and previews e-mail templates. Each operation first awaits the
 * practice id, which rejects when nobody is signed in, so that nothing is sent then. A good list
 * is kept per practice, and list and get fall back to it. Saving, archiving and testing report
 * refusals as result objects with a sentence, while preview and fields throw. When the answer to a
 * save or an archive is lost, the service is read again to see whether the change arrived.
 */
import { holds } from '#main/core/api/holds.ts'
import { idInPath } from '#main/core/api/paths.ts'
import type { createPracticeCache } from '#main/core/practiceCache.ts'
import { dataOf, type ApiRequest, type ServiceAnswer } from '#main/core/signedInRequest.ts'
import type { createUnsettled } from '#main/core/unsettledCore.ts'
import {
  PREVIEW_OFFLINE,
  PREVIEW_UNAVAILABLE,
  type EmailPreview,
  type EmailPreviewRequest,
  type EmailTemplate,
  type EmailTestResult,
  type SecurePreviewRequest,
  type TemplateFields,
  type TemplateInput,
  type TemplateList,
  type TemplateWriteResult,
} from '#shared/email/emailTemplates.ts'
import { errorIn, errorMessageIn, listOf, recordOf, textOf, textsIn } from '#shared/values/read.ts'

import { fieldsOf, templateOf, templatesOf } from './templateRecords.ts'
import { safeServerText, WRITE_TEXT, writeProblemOf } from './writeProblems.ts'

/**
 * Holds only what has passed templatesOf and fieldsOf, so a kept list needs no second check.
 */
export interface KeptTemplates {
  templates: EmailTemplate[]
  fields: TemplateFields
}

export interface TemplatesDeps {
  request: ApiRequest
  /** Rejects when nobody is signed in. */
  practiceId: () => Promise<string>
  cache: ReturnType<typeof createPracticeCache<KeptTemplates>>
  unsettled: Pick<ReturnType<typeof createUnsettled>, 'send'>
  /** The earliest time that the service can have given to what was sent at this local time. */
  earliestAt: (localTime: number) => number
}

const TEMPLATES = '/email/templates'
const pathOf = (id: string) => `${TEMPLATES}/${idInPath(id)}`

type Body = Omit<TemplateInput, 'id'>

/**
 * Only the content that fits the way of sending goes along. Missing parts become null, because
 * JSON would leave out undefined and the service couldn't tell that a part is empty.
 */
function bodyOf({ version, name, sends_as, subject = null, spec = null, secure = null }: TemplateInput): Body {
  const content = sends_as === 'regular' ? { subject, spec } : { secure }
  return { name, sends_as, ...content, ...(version !== undefined && { version }) }
}

export function createTemplates({ request, practiceId, cache, unsettled, earliestAt }: TemplatesDeps) {
  async function list(): Promise<TemplateList> {
    const practice = await practiceId()
    const keep = cache.keeper(practice)
    const { status, data } = await request(TEMPLATES)
    // No answer arrived, so the kept list is shown with the time it was fetched. Nulls mean that
    // nothing is kept for this practice.
    if (status === 0) {
      const kept = cache.get(practice)
      return {
        state: 'offline',
        templates: kept?.value.templates ?? null,
        fields: kept?.value.fields ?? null,
        fetchedAt: kept?.fetchedAt ?? null,
      }
    }
    if (status === 404) return { state: 'not_set_up' }
    const body = recordOf(data)
    // A success without a templates array is an error too; otherwise a malformed answer would
    // replace the kept list with an empty one.
    if (status >= 400 || !Array.isArray(body.templates)) throw new Error('email_templates_unavailable')
    const found = { templates: templatesOf(body.templates), fields: fieldsOf(body.fields) }
    keep(found)
    return { state: 'ok', ...found }
  }

  async function get(id: string): Promise<EmailTemplate | null> {
    const practice = await practiceId()
    // The whole list is read to find one template. An empty array is still an answer: the id then
    // gives null, even if the kept list has it. Only without an array is the kept list searched.
    const rows = recordOf(dataOf(await request(TEMPLATES))).templates
    const templates = Array.isArray(rows) ? templatesOf(rows) : (cache.get(practice)?.value.templates ?? [])
    return templates.find((template) => template.id === id) ?? null
  }

  function written({ status, outcome, data }: ServiceAnswer): TemplateWriteResult {
    const { code, message, details } = errorIn(data)
    if (outcome === 'done') {
      // A finished write without a sound template falls through, and with a status below 400 it
      // ends as failed.
      const template = templateOf(recordOf(data).template)
      if (template) return { ok: true, template }
    }
    const known = status < 400 ? 'failed' : writeProblemOf(status, code)
    // The outcome goes before the status: a request that never left and one whose answer was lost
    // are no refusals, and need different advice.
    const problem = outcome === 'notSent' ? 'offline' : outcome === 'unknown' ? 'unknown' : known
    const used = recordOf(details).used_in
    return {
      ok: false,
      problem,
      message: (problem === 'template_invalid' && safeServerText(message)) || WRITE_TEXT[problem],
      ...(Array.isArray(used) && { usedIn: used.length }),
    }
  }

  /** After a lost answer the list is read, so that a template isn't made twice and our own change is no conflict. */
  async function save(input: TemplateInput): Promise<TemplateWriteResult> {
    await practiceId()
    const { id } = input
    const body = bodyOf(input)
    // The version is kept out of the comparison with the service's rows, since a save that arrived
    // is expected to have changed it.
    const { version: _version, ...content } = body
    const answer = await unsettled.send(
      { operation: 'save template', target: id ?? 'new', content: body },
      () => body,
      () =>
        request(id === undefined ? TEMPLATES : pathOf(id), {
          method: id === undefined ? 'POST' : 'PATCH',
          body,
          // The same check that written makes, so an answer that passes here also gives a template
          // there.
          usable: (data) => templateOf(recordOf(data).template) !== null,
        }),
      async ({ at }) => {
        const found = await request(TEMPLATES)
        // Throwing keeps "couldn't look" apart from null, which says that the list was read and
        // holds no match.
        if (found.outcome !== 'done') throw new Error('email_templates_unavailable')
        // A new template has no id yet, so it is known by its time and content. With an earliest
        // time of 10:00:05, a row from 10:00:04.2 still matches, thanks to the second of slack; an
        // unreadable date gives NaN and never matches. An edit is known by its id and a changed
        // version: after a save from version 3, a row at version 4 with the same content is ours.
        const isOurs = (row: Record<string, unknown>) =>
          id === undefined
            ? !row.archived && Date.parse(textOf(row.updated_at)) >= earliestAt(at) - 1000
            : row.id === id && row.version !== input.version
        const template = listOf(recordOf(found.data).templates)
          .map(recordOf)
          .find((row) => isOurs(row) && holds(row, content))
        // Shaped like the answer to a write, so that written reads both in the same way.
        return template ? { ...found, data: { template } } : null
      },
    )
    return written(answer)
  }

  async function archive(id: string, version: number): Promise<TemplateWriteResult> {
    await practiceId()
    const answer = await request(pathOf(id), { method: 'PATCH', body: { version, archived: true } })
    if (answer.outcome === 'unknown') {
      // A failed read counts as no proof, and the lost answer is then reported as unknown.
      const template = await get(id).catch(() => null)
      if (template?.archived) return { ok: true, template }
    }
    return written(answer)
  }

  async function sendTest(id: string): Promise<EmailTestResult> {
    await practiceId()
    const { status, outcome, data } = await request(`${pathOf(id)}/test`, { method: 'POST', body: {} })
    // A 202 counts whatever its body says; any other success must state ok: true.
    if (status === 202 || (status >= 200 && status < 300 && recordOf(data).ok === true)) return { ok: true }
    if (outcome === 'notSent') return { ok: false, message: 'You’re offline. Send the test when you’re back online.' }
    // The request may have arrived, and a second try could send the test twice.
    if (status === 0) {
      return {
        ok: false,
        message: 'Kivo can’t tell whether the test was sent. Look in your inbox before you try again.',
      }
    }
    const message = safeServerText(errorMessageIn(data)) ?? 'The test didn’t send. Try again in a minute.'
    return { ok: false, message }
  }

  // Serves both kinds of template; the caller brings sends_as and the matching content.
  async function preview(body: object, emptyFields: readonly string[] = []): Promise<EmailPreview> {
    await practiceId()
    const answer = await request(`${TEMPLATES}/preview`, {
      method: 'POST',
      body: { ...body, ...(emptyFields.length > 0 && { empty_fields: emptyFields }) },
    })
    if (answer.status === 0) throw new Error(PREVIEW_OFFLINE)
    const { html, text, missing_fields } = recordOf(answer.data)
    if (answer.status < 400 && typeof html === 'string') {
      return { html, text: textOf(text), missingFields: textsIn(missing_fields) }
    }
    // Only a 422 may bring its own sentence. Without a fit one, the general text is used.
    const reason = answer.status === 422 && safeServerText(errorMessageIn(answer.data))
    throw new Error(reason || PREVIEW_UNAVAILABLE)
  }

  /** The names of the fields that a regular e-mail may hold. */
  async function fields(): Promise<string[]> {
    await practiceId()
    // Unlike list, this neither reads nor fills the kept copy, so it throws without a connection.
    const answer = await request(TEMPLATES)
    if (answer.status === 0) throw new Error(PREVIEW_OFFLINE)
    if (answer.outcome !== 'done') throw new Error(PREVIEW_UNAVAILABLE)
    return fieldsOf(recordOf(answer.data).fields).regular
  }

  return {
    list,
    get,
    save,
    archive,
    test: sendTest,
    fields,
    // An empty subject is left out of the body instead of being sent as empty text.
    preview: ({ spec, subject, emptyFields }: EmailPreviewRequest) =>
      preview({ sends_as: 'regular', spec, ...(subject && { subject }) }, emptyFields),
    previewSecure: ({ secure, emptyFields }: SecurePreviewRequest) =>
      preview({ sends_as: 'secure', secure }, emptyFields),
  }
}
