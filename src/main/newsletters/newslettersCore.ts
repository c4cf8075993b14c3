/*
 * Turns each newsletter action into a request to the service and its answer into a typed result.
 * An answer is used only when its outcome is "done" and, where the result depends on it, its body
 * can be read by newsletterRecords; otherwise the failure is logged and newsletterFailures
 * supplies the sentence. Nothing is remembered between calls: callers hold the version they last
 * saw and send it with each change, so the service can refuse a change made to an older one.
 * Failures come back as ok: false, but list and preview throw.
 */
import { idInPath } from '#main/core/api/paths.ts'
import type { LogEvent } from '#main/core/logEvent.ts'
import type { ApiRequest, ServiceAnswer } from '#main/core/signedInRequest.ts'
import type { EmailBlockSpec } from '#shared/email/email.ts'
import { PREVIEW_OFFLINE, PREVIEW_UNAVAILABLE, type EmailPreviewRequest } from '#shared/email/emailTemplates.ts'
import {
  NOTE_SEEN_FAILED,
  WORD_SETS,
  type DesignsAnswer,
  type DraftInput,
  type NewsletterCanceled,
  type NewsletterCreated,
  type NewsletterList,
  type NewsletterOpened,
  type NewsletterPreview,
  type NewsletterRefusal,
  type NewsletterSaved,
  type NoteId,
  type NotesAnswer,
  type TemplatesAnswer,
  type TemplateSaved,
  type TemplateSource,
  type WordSet,
} from '#shared/newsletters/newsletters.ts'
import { cleanTemplateName, templateNameProblem } from '#shared/newsletters/templateName.ts'
import { errorCodeIn, oneOf, RECORD_ID, recordOf, textOf, textOr } from '#shared/values/read.ts'

import {
  cancelErrorFrom,
  draftErrorFrom,
  openErrorFrom,
  refusedWrite,
  saveErrorFrom,
  templateErrorFrom,
  UNCERTAIN,
} from './newsletterFailures.ts'
import {
  draftBody,
  toDesigns,
  toNewsletterDraft,
  toNewsletterList,
  toNewsletterNotes,
  toNewsletterPreview,
  toNewsletterSummary,
  toTemplate,
  versionIn,
} from './newsletterRecords.ts'

export interface NewslettersDeps {
  request: ApiRequest
  /** The line-only build has no newsletters. */
  practiceScope: boolean
  /** The practice's time zone. */
  timeZone: () => Promise<string>
  warn: LogEvent
}

const NOT_AVAILABLE = { ok: false, error: 'Newsletters aren’t available.' } as const

const newsletterPath = (id: string) => `/newsletters/${idInPath(id)}`
const templatePath = (id: string) => `/newsletters/templates/${idInPath(id)}`

export function createNewslettersService({ request, practiceScope, timeZone, warn }: NewslettersDeps) {
  // Of the answer's body only the error code is logged. The extras that callers add are a source
  // type or a note id, so names and words stay out of the log.
  const log = (what: string, { status, data }: ServiceAnswer, more: object = {}) =>
    warn('newsletters_failed', { what, status, code: errorCodeIn(data), ...more })

  // For writes that might take effect twice if repeated. UNKNOWN covers a lost answer and also a
  // "done" answer that can't be read; in both the write may have happened, so the sentence becomes
  // UNCERTAIN instead of a plain failure. The status is taken out here, whereas get and save call
  // refusedWrite directly and keep it.
  function refused(what: string, answer: ServiceAnswer, errorFrom: typeof cancelErrorFrom, more?: object) {
    log(what, answer, more)
    const { status: _status, ...refusal } = refusedWrite(answer, errorFrom)
    return refusal.code === 'UNKNOWN' ? { ...refusal, error: UNCERTAIN } : refusal
  }

  async function list(): Promise<NewsletterList> {
    if (!practiceScope) return { enabled: false }
    const answer = await request('/newsletters')
    // These two statuses mean the practice has no newsletters, which isn't an error. Other
    // failures go on to the throw below, so an outage isn't shown as "off".
    if (answer.status === 403 || answer.status === 404) return { enabled: false }
    if (answer.outcome === 'done') return toNewsletterList(answer.data, await timeZone())
    log('list', answer)
    throw new Error('The newsletters didn’t load.')
  }

  async function designs(wordSet?: WordSet): Promise<DesignsAnswer> {
    if (!practiceScope) return NOT_AVAILABLE
    const answer = await request(`/newsletters/designs${wordSet ? `?word_set=${wordSet}` : ''}`)
    const { designs: rows, word_set } = recordOf(answer.data)
    // A "done" answer without an array is a failure, not an empty choice. An unknown word set is
    // reported as "general", and unreadable designs are dropped one by one.
    if (answer.outcome === 'done' && Array.isArray(rows))
      return { ok: true, word_set: oneOf(WORD_SETS, word_set) ?? 'general', designs: toDesigns(rows) }
    log('designs', answer)
    return { ok: false, error: 'The designs didn’t load.' }
  }

  async function cancel(newsletterId: string, version: number): Promise<NewsletterCanceled> {
    const answer = await request(`${newsletterPath(newsletterId)}/cancel`, { method: 'POST', body: { version } })
    if (answer.outcome !== 'done') return refused('cancel', answer, cancelErrorFrom)
    // Still ok when the returned row can't be read, because the cancellation itself went through;
    // newsletter is then null.
    return { ok: true, newsletter: toNewsletterSummary(recordOf(answer.data).newsletter) }
  }

  async function templates(): Promise<TemplatesAnswer> {
    if (!practiceScope) return NOT_AVAILABLE
    const answer = await request('/newsletters/templates')
    const { templates: rows } = recordOf(answer.data)
    if (answer.outcome === 'done' && Array.isArray(rows))
      return { ok: true, templates: rows.flatMap((row) => toTemplate(row) ?? []) }
    log('templates', answer)
    return { ok: false, error: 'Your templates didn’t load.' }
  }

  // A "done" answer without a readable template goes to refused as well, and people are told to
  // look at the list before trying again.
  function templateAnswer(what: string, answer: ServiceAnswer): TemplateSaved {
    const template = answer.outcome === 'done' && toTemplate(recordOf(answer.data).template)
    return template ? { ok: true, template } : refused(`template_${what}`, answer, templateErrorFrom)
  }

  const badName = (name: string): NewsletterRefusal | null => {
    const error = templateNameProblem(name)
    return error ? { ok: false, error, code: 'VALIDATION_ERROR' } : null
  }

  async function saveTemplate({ name, from }: { name: string; from: TemplateSource }): Promise<TemplateSaved> {
    // From a newsletter only the id is sent here. replaceTemplate works differently: it reads the
    // newsletter and sends the words itself.
    const words = 'spec' in from ? from : { from_newsletter_id: from.newsletterId }
    const body = { name: cleanTemplateName(name), ...words }
    // The request sits to the right of ??, so a refused name returns before anything is sent. The
    // name is judged as typed, but sent cleaned.
    return badName(name) ?? templateAnswer('save', await request('/newsletters/templates', { method: 'POST', body }))
  }

  async function changeTemplate(what: string, templateId: string, body: object) {
    return templateAnswer(what, await request(templatePath(templateId), { method: 'PATCH', body }))
  }

  async function replaceTemplate(templateId: string, version: number, from: TemplateSource): Promise<TemplateSaved> {
    if ('spec' in from) return changeTemplate('replace', templateId, { version, spec: from.spec })
    const answer = await request(newsletterPath(from.newsletterId))
    // Only the read has failed at this point and the template is untouched, so the plain sentence
    // is right and UNCERTAIN would mislead.
    if (answer.outcome !== 'done') {
      log('template_replace_read', answer)
      const code = errorCodeIn(answer.data)
      return { ok: false, error: templateErrorFrom(answer.status, code), ...(code && { code }) }
    }
    const { type, spec } = recordOf(recordOf(recordOf(answer.data).newsletter).content)
    // Only content made of blocks has a spec to copy. Anything else, such as an imported design,
    // ends below without a PATCH.
    if (type === 'blocks') return changeTemplate('replace', templateId, { version, spec })
    const code = 'NEWSLETTER_INCOMPLETE'
    // The table has no entry for 200; the code alone picks the sentence.
    return { ok: false, error: templateErrorFrom(200, code), code }
  }

  async function renameTemplate(templateId: string, version: number, name: string): Promise<TemplateSaved> {
    return badName(name) ?? changeTemplate('rename', templateId, { version, name: cleanTemplateName(name) })
  }

  async function deleteTemplate(templateId: string, version: number): Promise<{ ok: true } | NewsletterRefusal> {
    const answer = await request(templatePath(templateId), { method: 'DELETE', body: { version } })
    return answer.outcome === 'done' ? { ok: true } : refused('template_delete', answer, templateErrorFrom)
  }

  async function createDraft(input: DraftInput): Promise<NewsletterCreated> {
    const answer = await request('/newsletters', { method: 'POST', body: draftBody(input) })
    const { id, name } = recordOf(recordOf(answer.data).newsletter)
    // Without a usable id the new newsletter can't be opened, so the answer counts as uncertain
    // even though the service said yes. A missing name falls back to the one asked for.
    if (answer.outcome === 'done' && RECORD_ID.test(textOf(id)))
      return { ok: true, newsletterId: textOf(id), name: textOr(name, input.name) }
    return refused('create', answer, draftErrorFrom, { source: input.source.type })
  }

  async function get(newsletterId: string): Promise<NewsletterOpened> {
    const answer = await request(newsletterPath(newsletterId))
    const newsletter = answer.outcome === 'done' && toNewsletterDraft(recordOf(answer.data).newsletter)
    if (newsletter) return { ok: true, newsletter }
    log('get', answer)
    return refusedWrite(answer, openErrorFrom)
  }

  async function save(newsletterId: string, version: number, spec: EmailBlockSpec): Promise<NewsletterSaved> {
    const body = { version, content: { type: 'blocks', spec } }
    const answer = await request(newsletterPath(newsletterId), { method: 'PATCH', body })
    // The caller needs this number for its next save, so an answer without it isn't a success.
    // Versions start at 1, so the truth test below can't reject a valid one.
    const next = answer.outcome === 'done' && versionIn(recordOf(recordOf(answer.data).newsletter).version)
    if (next) return { ok: true, version: next }
    log('save', answer)
    return refusedWrite(answer, saveErrorFrom)
  }

  async function preview(
    newsletterId: string,
    { spec, subject, emptyFields = [] }: EmailPreviewRequest,
  ): Promise<NewsletterPreview> {
    const answer = await request(`${newsletterPath(newsletterId)}/preview`, {
      method: 'POST',
      body: { spec, ...(subject && { subject }), ...(emptyFields.length > 0 && { empty_fields: emptyFields }) },
    })
    // Checked before the log call, so being offline isn't logged as a failure.
    if (answer.status === 0) throw new Error(PREVIEW_OFFLINE)
    const made = answer.outcome === 'done' && toNewsletterPreview(answer.data)
    if (made) return made
    log('preview', answer)
    // Only a refused spec is something the writer can put right, so only that points to the
    // blocks.
    const isRefused = errorCodeIn(answer.data) === 'block_spec_invalid'
    throw new Error(isRefused ? 'This can’t be previewed. Check the highlighted blocks.' : PREVIEW_UNAVAILABLE)
  }

  // Shared by reading the notes and marking one as seen, because both answers are read as the list
  // of notes.
  function notesIn(what: string, answer: ServiceAnswer, more?: object): NotesAnswer {
    const notes = answer.outcome === 'done' ? toNewsletterNotes(answer.data) : ({ ok: false } as const)
    if (!notes.ok) log(what, answer, more)
    return notes
  }

  return {
    list,
    designs,
    cancel,
    templates,
    saveTemplate,
    replaceTemplate,
    renameTemplate,
    deleteTemplate,
    createDraft,
    get,
    save,
    preview,
    notes: async (): Promise<NotesAnswer> =>
      practiceScope ? notesIn('notes', await request('/newsletters/notes')) : { ok: false },
    // On success the caller gets the notes from this same answer and needs no second request. A
    // failure gets its own sentence, which reading the notes doesn't have.
    markNoteSeen: async (noteId: NoteId) => {
      const answer = await request(`/newsletters/notes/${noteId}/seen`, { method: 'POST', body: {} })
      const notes = notesIn('note_seen', answer, { note: noteId })
      return notes.ok ? notes : { ok: false as const, error: NOTE_SEEN_FAILED }
    },
  }
}
