/*
 * Reads and changes the practice's hosted forms through the service. Requests pass through small
 * helpers that turn a failed answer into an Error, and the bodies that matter are then read by the
 * functions of formRecords. Changes to a form's questions first fetch its configuration and then
 * send a whole one back, so the record of its template survives. Local drafts are reached only
 * through the injected functions, and a failure there is logged instead of undoing what the
 * service has done. No form data is held between calls.
 */
import { open } from 'node:fs/promises'
import { basename } from 'node:path'

import { idInPath } from '#main/core/api/paths.ts'
import { warnOf, type LogEvent } from '#main/core/logEvent.ts'
import { refusalOf, type ApiRequest, type ServiceAnswer } from '#main/core/signedInRequest.ts'
import type {
  EmbedCode,
  FormConfig,
  FormDraft,
  FormPatch,
  FormRow,
  FormToPreview,
  FormToPublish,
  NewForm,
  UploadedPdf,
} from '#shared/forms/forms.ts'
import { specForService } from '#shared/formspec/olderShapes.ts'
import { bookingSettingsIn, hasWaitlist, withDaysOff, withWaitlist } from '#shared/schedule/bookingStep.ts'
import { recordOf, textOf, textOrNull, textsIn } from '#shared/values/read.ts'

import { formConfigFromApi, formListFromApi, peopleFromApi, unwrapped, websitesFromApi } from './formRecords.ts'
import { formsError } from './formsError.ts'

/**
 * 20,971,520 bytes. A file of exactly this size still passes.
 */
const MAX_PDF_BYTES = 20 * 1024 * 1024
/**
 * The same limit as the name has in the schemas of formsIpc.
 */
const MAX_NAME = 200
const COPY = ' (copy)'
const NOT_CHANGED = 'The booking page couldn’t be changed. Try again.'

/**
 * Calling epochGuard marks a start. The function it returns tells later whether the session is
 * still the same, so it must be taken before the first await.
 */
export interface FormsCoreDeps {
  request: ApiRequest
  formsUrl: string
  createForm: (input: NewForm) => Promise<{ form_id: string }>
  clearDraft: (formId: string) => Promise<void>
  changeDraft: (formId: string, change: (draft: FormDraft) => FormDraft) => Promise<void>
  choosePdf: () => Promise<string | undefined>
  epochGuard: () => () => boolean
  warn: LogEvent
}

/**
 * The id is prepared for use in a path, but `rest` is appended as it stands and must bring its own
 * slash.
 */
export const formPath = (formId: string, rest = '') => `/forms/${idInPath(formId)}${rest}`

/**
 * The size is checked on the open file before reading, so that a huge file isn't loaded into
 * memory first.
 */
async function readPdf(path: string): Promise<Buffer> {
  const file = await open(path)
  try {
    if ((await file.stat()).size > MAX_PDF_BYTES) throw new Error('PDFs can be up to 20 MB.')
    const bytes = await file.readFile()
    // In latin1 each byte is one character, so this compares the first five bytes exactly. A
    // shorter or empty file fails too.
    if (bytes.toString('latin1', 0, 5) !== '%PDF-') throw new Error('That file isn’t a PDF.')
    return bytes
  } finally {
    await file.close()
  }
}

/** The practice's hosted forms. A failure throws the sentence to show. */
export function createForms({ request, formsUrl, warn, ...deps }: FormsCoreDeps) {
  // An answer that is done but has no data is a failure as well, for changes as much as for reads.
  function bodyOf(answer: ServiceAnswer, ownText: string): unknown {
    if (answer.outcome !== 'done' || !answer.data) throw formsError(answer, ownText)
    return answer.data
  }

  const read = async (path: string, ownText: string) => bodyOf(await request(path), ownText)

  // Only a change that can be sent twice without harm may set `repeatable`. Status 0 is handled
  // before bodyOf, which would replace the code with the caller's sentence.
  async function write(method: string, path: string, body: unknown, ownText: string, repeatable = false) {
    const answer = await request(path, { method, body, repeatable })
    // "NOT_SENT" or "UNKNOWN", for which the screens have their own words.
    if (answer.status === 0) throw new Error(refusalOf(answer).code)
    return bodyOf(answer, ownText)
  }

  // Drops the body for callers that need only success, while a failure still throws.
  const change = async (...call: Parameters<typeof write>) => void (await write(...call))

  const list = async () => formListFromApi(await read('/forms', 'Forms couldn’t load. Try again.'), formsUrl)

  // A 404 becomes null, so callers can tell a missing configuration from a failed read, which
  // throws.
  async function configOf(formId: string, ownText: string) {
    const answer = await request(formPath(formId, '/config'))
    return answer.status === 404 ? null : formConfigFromApi(bodyOf(answer, ownText))
  }

  const getConfig = (formId: string) => configOf(formId, 'This form couldn’t load. Try again.')

  const setEnabled = (formId: string, enabled: boolean) =>
    change(
      'POST',
      formPath(formId, '/enable'),
      { enabled },
      enabled ? 'The form couldn’t go live. Try again.' : 'The form couldn’t be unpublished. Try again.',
    )

  /** Steps that succeeded stay done when a later one fails. */
  async function publish(formId: string, { form_spec, theme_spec, config_version: begun, ...names }: FormToPublish) {
    const failed = 'The form couldn’t be published. Try again.'
    // The current version is taken out so that it isn't sent back with the configuration. The rest
    // keeps the template's kind, id and version.
    const { config_version: current, ...source } = (await configOf(formId, failed)) ?? formConfigFromApi({})
    // A form without a version counts as 0. Work begun at 3 is refused when the service is at 4,
    // before anything has been written. Without a begun version nothing is compared.
    if (begun !== undefined && begun !== (current ?? 0)) throw new Error('NEWER_VERSION')
    // Going live comes last, so that a form isn't opened before its questions are stored. If the
    // questions fail, the new names stay and the form is as live as before.
    await change('PATCH', formPath(formId), names, failed)
    const config = { ...source, form_spec: specForService(form_spec), theme_spec }
    await change('PUT', formPath(formId, '/config'), config, 'The questions couldn’t be published. Try again.')
    await setEnabled(formId, true)
    // The form is already published here, so a failed read is only logged and the version is
    // returned as null.
    const published = await getConfig(formId).catch(warnOf(warn, 'forms_version_not_read'))
    return { config_version: published?.config_version ?? null }
  }

  /** Changes the published form, and the draft of it on this computer. */
  async function changePublished(
    formId: string,
    { config_version: begun, ...source }: FormConfig,
    withChange: (formSpec: Record<string, unknown>) => object,
  ): Promise<void> {
    // withChange runs on the published questions here and on the draft's own below, so it has to
    // work from its argument alone. Otherwise unpublished edits would be overwritten.
    const body = { ...source, form_spec: specForService(withChange(recordOf(source.form_spec))) }
    // Repeatable, because the body is the whole configuration and sending it twice ends in the
    // same state.
    await change('PUT', formPath(formId, '/config'), body, NOT_CHANGED, true)
    // Publishing a draft that lacks the change would undo it.
    const published = await getConfig(formId).catch(warnOf(warn, 'forms_version_not_read'))
    // If the change began at version 5 and gave 6, a draft based on 5 moves to 6 and can still be
    // published. A draft based on 4 keeps 4 and is refused later as outdated. The published change
    // stands even when the draft can't be changed.
    await deps
      .changeDraft(formId, (draft) => ({
        ...draft,
        form_spec: withChange(recordOf(draft.form_spec)),
        ...(draft.config_version === (begun ?? 0) && published && { config_version: published.config_version ?? 0 }),
      }))
      .catch(warnOf(warn, 'forms_draft_change_failed'))
  }

  // Returns only the days whose state really changed, and an empty list when nothing was written.
  async function setDaysOff(formId: string, days: readonly string[], off: boolean): Promise<string[]> {
    const config = await configOf(formId, NOT_CHANGED)
    const before = textsIn(bookingSettingsIn(config?.form_spec)?.blocked_dates)
    // With Monday already off and Monday and Tuesday given, turning off changes only Tuesday, and
    // turning on changes only Monday.
    const changed = days.filter((day) => before.includes(day) !== off)
    if (!config || changed.length === 0) return []
    // The changed days are removed before they are added, so a draft that already has one of them
    // doesn't get it twice. Its other days off stay.
    await changePublished(formId, config, (formSpec) =>
      withDaysOff(formSpec, (daysOff) => [...daysOff.filter((day) => !changed.includes(day)), ...(off ? changed : [])]),
    )
    return changed
  }

  async function setWaitlist(formId: string, on: boolean): Promise<void> {
    const config = await configOf(formId, NOT_CHANGED)
    // Without a configuration, or with the waitlist already as wanted, nothing is sent and the
    // version stays the same.
    if (!config || hasWaitlist(bookingSettingsIn(config.form_spec)) === on) return
    await changePublished(formId, config, (formSpec) => withWaitlist(formSpec, on))
  }

  const update = (formId: string, patch: FormPatch) =>
    change('PATCH', formPath(formId), patch, 'The form couldn’t be saved. Try again.')

  // When everyone gets the form, the ids are ignored and an empty list is sent.
  const setRecipients = (formId: string, mode: 'all' | 'selected', ids: string[]) =>
    change(
      'PUT',
      formPath(formId, '/recipients'),
      { recipient_mode: mode, recipient_key_ids: mode === 'all' ? [] : ids },
      'Who it goes to couldn’t be saved. Try again.',
    )

  const setNotifyEmails = (formId: string, emails: string[]) =>
    change(
      'PUT',
      formPath(formId, '/notifications'),
      { notify_emails: emails },
      'Email alerts couldn’t be saved. Try again.',
    )

  /** Who gets what clients send, and what else lies outside the form's content. The link and the websites aren't copied. */
  async function copySettings(formId: string, from: FormRow): Promise<void> {
    const { recipient_mode, recipients, notify_emails, public_title, public_description, new_client_inquiry } = from
    // Inactive recipients aren't carried over to the copy.
    const active = recipients.filter((one) => one.active).map(({ id }) => id)
    await setRecipients(formId, recipient_mode, active)
    await setNotifyEmails(formId, notify_emails)
    // Empty titles are left out of the patch, and an unknown new_client_inquiry becomes false.
    await update(formId, {
      ...(public_title && { public_title }),
      ...(public_description && { public_description }),
      new_client_inquiry: new_client_inquiry === true,
    })
  }

  async function duplicate(formId: string): Promise<{ form_id: string }> {
    const isCurrent = deps.epochGuard()
    // The row holds the settings and the configuration holds the questions, so both are needed.
    const [{ forms }, config] = await Promise.all([list(), getConfig(formId)])
    const row = forms.find(({ form_id }) => form_id === formId)
    // The session may have ended during the two reads, and the copy must not be made in another
    // one.
    if (!row || !config || !isCurrent()) throw new Error('This form couldn’t be copied. Try again.')
    // A name of 200 characters keeps its first 193, and the 7 of the suffix bring it back to 200.
    // As form_spec is given, createForm copies these questions and doesn't fetch the template.
    const { form_id } = await deps.createForm({
      name: row.name.slice(0, MAX_NAME - COPY.length) + COPY,
      mode: 'secure_intake',
      form_spec: recordOf(config.form_spec),
      theme_spec: recordOf(config.theme_spec),
      template: {
        kind: config.source_template_kind,
        id: config.source_template_id,
        version: config.source_template_version,
      },
    })
    try {
      await copySettings(form_id, row)
    } catch (error) {
      // Published as it is, the copy would go to everyone.
      await request(formPath(form_id), { method: 'DELETE' })
      // The answer to the deletion isn't looked at. The cause goes to the log, and the user is
      // told only that copying failed.
      warn('forms_copy_failed', { error: String(error) })
      throw new Error('This form couldn’t be copied. Try again.')
    }
    return { form_id }
  }

  async function preview({ title, description, ...specs }: FormToPreview): Promise<{ preview_url: string }> {
    const failed = 'The preview couldn’t open. Try again.'
    // The list is fetched just for the practice's slug, so a failed list stops the preview with
    // the list's own sentence.
    const practice_slug = (await list()).practice_slug ?? ''
    const body = { title: title || 'Untitled form', description: description || null, practice_slug, ...specs }
    const preview_url = textOrNull(unwrapped(await write('POST', '/forms/preview', body, failed)).preview_url)
    if (!preview_url) throw new Error(failed)
    return { preview_url }
  }

  // `rotate` is sent only when it is true. An answer without the script counts as a failure, and
  // its other fields are passed on as they came.
  async function embedSnippet(formId: string, origin: string, rotate = false): Promise<EmbedCode> {
    const failed = 'The code couldn’t be made. Try again.'
    const code = unwrapped(
      await write('POST', formPath(formId, '/embed-snippet'), { origin, ...(rotate && { rotate }) }, failed),
    )
    const script_snippet = textOrNull(code.script_snippet)
    if (!script_snippet) throw new Error(failed)
    return { ...code, script_snippet }
  }

  async function pickPdf(): Promise<UploadedPdf | null> {
    const failed = 'The PDF didn’t upload. Try again.'
    const isCurrent = deps.epochGuard()
    const path = await deps.choosePdf()
    // The session can end while the dialog is open. Then, as when no file is chosen, nothing is
    // read or uploaded.
    if (!path || !isCurrent()) return null
    const bytes = await readPdf(path)
    const file = { file_name: basename(path), size_bytes: bytes.length }
    // Base64 makes the content a third longer, so the largest PDF becomes about 28 million
    // characters.
    const body = { ...file, content_base64: bytes.toString('base64'), content_type: 'application/pdf' }
    const uploaded = unwrapped(await write('POST', '/pdf-documents/upload-json', body, failed))
    const blob_id = textOrNull(uploaded.blob_id)
    if (blob_id) return { ...file, blob_id, url: textOf(uploaded.url) }
    // Only the size is logged, not the file's name or path.
    warn('forms_pdf_upload_failed', { size: bytes.length })
    throw new Error(failed)
  }

  return {
    list,
    getConfig,
    publish,
    setDaysOff,
    setWaitlist,
    setEnabled,
    duplicate,
    preview,
    embedSnippet,
    pickPdf,
    update,
    setRecipients,
    setNotifyEmails,
    setOrigins: (formId: string, origins: string[]) =>
      change('PUT', formPath(formId, '/origins'), { origins }, 'The website couldn’t be saved. Try again.'),
    remove: async (formId: string) => {
      await change('DELETE', formPath(formId), undefined, 'The form couldn’t be deleted. Try again.')
      // Cleared only after the service has deleted the form, so a refused deletion keeps the
      // draft. If clearing fails, the form is gone all the same.
      await deps.clearDraft(formId).catch(warnOf(warn, 'forms_draft_clear_failed'))
    },
    people: async () => peopleFromApi(await read('/inbox-keys/practice', 'The team couldn’t load. Try again.')),
    domains: async () => ({
      domains: websitesFromApi(await read('/settings/domains', 'Your websites couldn’t load. Try again.')),
    }),
    addDomain: (domain: string) =>
      change('POST', '/settings/domains', { domain }, 'The website couldn’t be added. Try again.'),
  }
}
