/*
 * Checks, saves, opens and edits newsletter designs made from HTML files, by asking the service
 * and turning its answers into plain results instead of throwing for a refusal. pickFile yields
 * the text that check and save take, and both of these run the local preCheck before anything is
 * sent. Except in check, which passes the data on to toImportCheck, a finished request counts as
 * success only if the expected record can be read from it. Nothing is kept between calls, so
 * callers hold the ids and versions.
 */
import { idInPath } from '#main/core/api/paths.ts'
import type { LogEvent } from '#main/core/logEvent.ts'
import type { ApiRequest, ServiceAnswer } from '#main/core/signedInRequest.ts'
import { BLOCK_IMAGE_ID_PATTERN } from '#shared/email/email.ts'
import {
  altTextError,
  cleanAltText,
  COULDNT_CHECK,
  IMPORT_MAX_BYTES,
  importErrorView,
  importNameFor,
  preCheck,
  type ImageReplaced,
  type ImportCheck,
  type ImportOpened,
  type ImportSaved,
  type PickedFile,
} from '#shared/newsletters/designImports.ts'
import type { NewsletterSaved } from '#shared/newsletters/newsletters.ts'
import { errorCodeIn, recordOf } from '#shared/values/read.ts'

import { importRefusalFrom, toImportCheck, toImportDesign, toSavedImport } from './designImportRecords.ts'
import { importedSaveErrorFrom, refusedWrite, replaceImageErrorFrom } from './newsletterFailures.ts'
import { importedValues, versionIn } from './newsletterRecords.ts'

export interface DesignImportsDeps {
  request: ApiRequest
  /** Asks the person for a file; null when they choose none. */
  choose: () => Promise<string | null>
  /** In bytes; NaN for what isn't a regular file. */
  size: (path: string) => Promise<number>
  /**
   * May reject; pickFile turns that into its general failure.
   */
  readText: (path: string) => Promise<string>
  warn: LogEvent
}

/** The service's own decisions, also when they come with a status that otherwise means an outage. */
const REFUSALS = ['CLEANING_FAILED', 'RATE_LIMITED', 'IMAGE_REFUSED', 'TOO_LARGE']
/**
 * Also given for an image id that fails the pattern, so the message is worded by the same function
 * as for an answer from the service.
 */
const IMAGE_GONE = 'IMAGE_NOT_AVAILABLE'
/**
 * Shared by a path that isn't a regular file and by a failed size check or read.
 */
const FILE_FAILED: PickedFile = {
  ok: false,
  check: { state: 'couldnt_check', message: 'That file couldn’t be opened. Try again.' },
}

const designPath = (id: string) => `/email/imports/${idInPath(id)}`
/**
 * Takes the general sentence when there is no view for this check.
 */
const saveText = (check: ImportCheck) => importErrorView(check)?.text ?? COULDNT_CHECK

/** Designs made elsewhere. The service cleans them; what it cleaned is still shown as a stranger's. */
export function createDesignImportsService({ request, choose, size, readText, warn }: DesignImportsDeps) {
  // Logs the step, status and code only, leaving out the HTML and the design's name.
  const log = (what: string, { status, data }: ServiceAnswer) =>
    warn('design_import_failed', { what, status, code: errorCodeIn(data) })

  async function check(html: string): Promise<ImportCheck> {
    // A verdict reached here saves the request.
    const known = preCheck(html)
    if (known) return known
    const body = { html, target: 'newsletter' }
    const answer = await request('/email/imports/check', { method: 'POST', body, refusals: REFUSALS })
    if (answer.outcome === 'done') return toImportCheck(answer.data)
    log('check', answer)
    return importRefusalFrom(answer.status, answer.data)
  }

  async function save(html: string, name: string): Promise<ImportSaved> {
    const known = preCheck(html)
    if (known) return { ok: false, check: known, error: saveText(known) }
    const body = { html, target: 'newsletter', name: importNameFor(name) }
    const answer = await request('/email/imports', { method: 'POST', body, refusals: REFUSALS })
    // False when the request failed and null when the record is unreadable; both go on to the
    // failure below.
    const design = answer.outcome === 'done' && toSavedImport(recordOf(answer.data).design)
    if (design) return { ok: true, design }
    log('save', answer)
    // A finished request with an unreadable design is no refusal, so its status isn't interpreted
    // as one.
    const refusal: ImportCheck =
      answer.outcome === 'done'
        ? { state: 'couldnt_check', message: COULDNT_CHECK }
        : importRefusalFrom(answer.status, answer.data)
    // importRefusalFrom doesn't know this code, so only the message names the cause, while check
    // keeps what the status gave.
    const isName = errorCodeIn(answer.data) === 'invalid_name'
    return {
      ok: false,
      check: refusal,
      error: isName ? 'Give the design a name of up to 80 characters.' : saveText(refusal),
    }
  }

  async function get(templateId: string): Promise<ImportOpened> {
    const answer = await request(designPath(templateId))
    const design = answer.outcome === 'done' && toImportDesign(recordOf(answer.data).design)
    if (design) return { ok: true, design }
    log('get', answer)
    // A finished request has no failure status to pass on, so an unreadable design is reported as
    // 500.
    const status = answer.outcome === 'done' ? 500 : answer.status
    if (status === 404) return { ok: false, status, error: 'This design is gone.' }
    const offline = status === 0 && 'You’re offline. Open it again when you’re back online.'
    return { ok: false, status, error: offline || 'The design didn’t open. Try again.' }
  }

  // Goes from cheap to costly: the choice, the file's ending, its size on disk, and only then its
  // contents.
  async function pickFile(): Promise<PickedFile> {
    const path = await choose()
    if (!path) return { ok: false, canceled: true }
    // Accepts .htm and .html in upper or lower case.
    if (!/\.html?$/i.test(path)) return { ok: false, check: { state: 'nothing_usable' } }
    // Names the step for the log, so it must change before the read starts.
    let what = 'file_stat'
    try {
      const onDisk = await size(path)
      // Has to come before the limit, because NaN > limit is false and would let the file through
      // to the read.
      if (Number.isNaN(onDisk)) return FILE_FAILED
      if (onDisk > IMPORT_MAX_BYTES) return { ok: false, check: { state: 'too_large', bytes: onDisk } }
      what = 'file_read'
      const html = await readText(path)
      // Decoding can make the text longer than the file.
      const bytes = Buffer.byteLength(html)
      // Measures the decoded text in UTF-8, where a byte that isn't valid becomes a replacement
      // character of three bytes.
      if (bytes > IMPORT_MAX_BYTES) return { ok: false, check: { state: 'too_large', bytes } }
      return { ok: true, html, bytes }
    } catch {
      // The path and the error itself stay out of the log.
      warn('design_import_failed', { what })
      return FILE_FAILED
    }
  }

  async function saveNewsletterValues(
    newsletterId: string,
    version: number,
    templateId: string,
    values: Record<string, string>,
  ): Promise<NewsletterSaved> {
    // importedValues shapes the values before they are sent; the caller's object isn't passed on
    // directly.
    const content = { type: 'imported', template_id: templateId, values: importedValues(values) }
    const path = `/newsletters/${idInPath(newsletterId)}`
    const answer = await request(path, { method: 'PATCH', body: { version, content } })
    // recordOf is applied at both levels, so an answer without a newsletter ends in the failure
    // below. The version found is returned for the caller's next write.
    const next = answer.outcome === 'done' && versionIn(recordOf(recordOf(answer.data).newsletter).version)
    if (next) return { ok: true, version: next }
    warn('newsletters_failed', { what: 'save_imported', status: answer.status, code: errorCodeIn(answer.data) })
    return refusedWrite(answer, importedSaveErrorFrom)
  }

  async function replaceImage(
    templateId: string,
    version: number,
    field: string,
    imageId: string,
    alt: string,
  ): Promise<ImageReplaced> {
    // Both checks run before any request, and their statuses are set here rather than by the
    // service.
    if (!BLOCK_IMAGE_ID_PATTERN.test(imageId))
      return { ok: false, status: 422, code: IMAGE_GONE, error: replaceImageErrorFrom(422, IMAGE_GONE) }
    const problem = altTextError(alt)
    if (problem) return { ok: false, status: 400, code: 'ALT_REQUIRED', error: problem }
    // The problem is looked for in the text as typed, but the cleaned form is what gets sent.
    const image = { field, image_id: imageId, alt: cleanAltText(alt) }
    const answer = await request(designPath(templateId), { method: 'PATCH', body: { version, image } })
    const design = answer.outcome === 'done' && toImportDesign(recordOf(answer.data).design)
    if (design) return { ok: true, design }
    log('replace_image', answer)
    // Also receives a finished answer whose design couldn't be read, not just a refused one.
    return refusedWrite(answer, replaceImageErrorFrom)
  }

  return { check, save, get, pickFile, saveNewsletterValues, replaceImage }
}
