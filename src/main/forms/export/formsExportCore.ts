/*
 * Exports submissions as a PDF, as an encrypted ZIP or as base64 for a fax, and saves single
 * attachments. Except for the attachments, each export starts in `pdfFor`, which loads the forms,
 * puts them in order, names the document and renders it. The ZIP adds the answers and files
 * through `zipEntries`. Whatever is saved to disk runs inside `exporting`, which turns errors
 * thrown along the way into a failed result with a fixed message. No state is kept between calls.
 */
import type { FileToSave, startSaving } from '#main/core/desktop/startSaving.ts'
import { shortError, type LogEvent } from '#main/core/logEvent.ts'
import type { FormsInbox } from '#main/forms/inbox/formsInboxCore.ts'
import type { LoadedSubmission } from '#main/forms/inbox/inboxReadingCore.ts'
import { safeFileName } from '#main/forms/inbox/safeFileName.ts'
import { fileNameOf, fileRefsFor } from '#main/forms/inbox/submissionAnswers.ts'
import { mayBeSamePerson } from '#shared/clients/nameSearch.ts'
import {
  displayNameFor,
  MIN_ZIP_PASSWORD,
  ZIP_FAILED,
  ZIP_PASSWORD_TOO_SHORT,
  type ExportResult,
  type SubmissionDetail,
} from '#shared/forms/formsInbox.ts'
import type { FaxAnswer } from '#shared/practice/fax.ts'
import { dayOf } from '#shared/time/day.ts'
import { andList } from '#shared/values/words.ts'

import { buildEncryptedZip, type ZipEntry } from './encryptedZip.ts'
import { buildSubmissionPdfHtml } from './submissionPdfHtml.ts'

/** A couple may share a packet, and whoever gets the document has to know that it tells of both. */
function namesIn(forms: readonly LoadedSubmission[]): string {
  const names: string[] = []
  // A name is added only if it matches none of those kept so far, so a person who wrote it in two
  // ways is listed once, as in the earliest form.
  for (const { row } of forms)
    if (row.name && !names.some((known) => mayBeSamePerson(known, row.name))) names.push(row.name)
  return andList(names)
}

export interface FormsExportDeps {
  inbox: Pick<FormsInbox, 'loadSubmission' | 'detailOf' | 'openAttachment'>
  /** Never rejects. */
  practiceTimeZone: () => Promise<string | null>
  /** The client to whom a packet was sent. */
  recipientOf: (sessionId: string) => Promise<string | undefined>
  htmlToPdf: (html: string) => Promise<Uint8Array>
  startSaving: typeof startSaving
  /**
   * In milliseconds since 1970, like `Date.now`.
   */
  now: () => number
  info: LogEvent
  warn: LogEvent
}

/**
 * `detail` is null when the submission exists but its answers can't be opened.
 */
type ExportedForm = LoadedSubmission & { title: string; detail: SubmissionDetail | null }

const NOTHING: ExportResult = { ok: false, error: 'Nothing to export.' }

/**
 * Files appear by name only, since their bytes are separate entries in the archive. A drawn
 * signature isn't included either; its image is in the PDF.
 */
const answersJson = ({ form_title, received_at, submitted_at, answers }: SubmissionDetail) => ({
  form: form_title,
  received_at: new Date(received_at).toISOString(),
  submitted_at,
  answers: answers.map((answer) => ({
    question: answer.label,
    answer: answer.kind === 'files' ? answer.files.map(({ file_name }) => file_name) : answer.text,
    ...(answer.kind === 'signature' && { signed_date: answer.signedDate, signed_at: answer.signedAt }),
  })),
})

export function createFormsExport({ inbox, info, warn, ...deps }: FormsExportDeps) {
  /** The PDF of the submissions in packet order. One that exists but doesn't open is named in it, never left out. */
  async function pdfFor(submissionIds: string[]) {
    const forms: ExportedForm[] = []
    // The set drops repeated ids, so a form selected twice is printed once. An id that no longer
    // loads is skipped without a trace.
    for (const id of new Set(submissionIds)) {
      const loaded = await inbox.loadSubmission(id)
      if (loaded)
        forms.push({ ...loaded, title: loaded.row.form_title ?? 'Form', detail: await inbox.detailOf(loaded) })
    }
    // A form outside a packet counts as index 0, and equal indexes fall back to the time of
    // arrival. Forms that arrived as 1, 2, 0 come out as 0, 1, 2. This has to happen before
    // `first` is taken, which supplies the packet, the title and the date.
    forms.sort(
      ({ row: one }, { row: other }) =>
        (one.packet?.index ?? 0) - (other.packet?.index ?? 0) || one.received_at - other.received_at,
    )
    const [first] = forms
    // One readable form is enough to go on. The document is refused only when nothing loaded or
    // nothing opens.
    if (!first || !forms.some(({ detail }) => detail)) return null

    // Matters only when no form gives a name: the first one with an email or a phone number then
    // stands for the sender.
    const contact = forms.find(({ row }) => row.name ?? row.email ?? row.phone)?.row
    const sender = namesIn(forms) || (contact ? displayNameFor(contact) : null)
    const { packet } = first.row
    // A parent may fill out what was sent for a child, and sign with their own name.
    const sentFor = packet && (await deps.recipientOf(packet.sessionId).catch(() => null))
    // One matching name among the forms is enough to leave out the recipient. A packet sent to Leo
    // and signed by Zoë alone becomes "Zoë for Leo".
    const isForOther = sentFor && !forms.some(({ row }) => row.name && mayBeSamePerson(sentFor, row.name))
    const person = sender && isForOther ? `${sender} for ${sentFor}` : sender
    const packetTitle = packet?.title ?? null
    const timeZone = await deps.practiceTimeZone()
    const html = buildSubmissionPdfHtml({
      person,
      packetTitle,
      forms: forms.map(({ title, row, detail }) => ({
        title,
        receivedAt: row.received_at,
        answers: detail?.answers ?? null,
      })),
      timeZone,
      exportedAt: deps.now(),
    })
    // The date is the day on which the first form arrived, in the practice's time zone, for
    // example "Zoë for Leo - New client 2026-03-05". The name is cleaned only afterwards, so the
    // document's heading keeps the original characters.
    const name = `${person ? `${person} - ` : ''}${packetTitle ?? first.title} ${dayOf(first.row.received_at, timeZone ?? undefined)}`
    return { forms, baseName: safeFileName(name, 'Submission'), pdf: await deps.htmlToPdf(html) }
  }

  // Everything goes into one folder named after the document. Names may repeat here, because
  // `buildEncryptedZip` numbers the duplicates.
  async function zipEntries({ forms, baseName, pdf }: NonNullable<Awaited<ReturnType<typeof pdfFor>>>) {
    const entries: ZipEntry[] = []
    const add = (name: string, data: Uint8Array) => entries.push({ name: `${baseName}/${name}`, data })
    const missing: string[] = []
    add(`${baseName}.pdf`, pdf)
    for (const { title, stored, detail } of forms) {
      const answersName = `${safeFileName(title, 'Form')} answers.json`
      // A form that doesn't open counts as one missing file, its answers. Its attachments can't be
      // listed, since the references to them are in the same payload.
      if (!stored || !detail) {
        missing.push(answersName)
        continue
      }
      add(answersName, Buffer.from(JSON.stringify(answersJson(detail), null, 2)))
      const { fields } = stored.payload
      for (const fieldId of Object.keys(fields))
        for (const [index, reference] of fileRefsFor(fields, fieldId).entries()) {
          // The index counts within one field, so it starts at 0 again for the next.
          const file = await inbox.openAttachment(stored, fieldId, index)
          if (file) add(`files/${safeFileName(file.name)}`, file.data)
          else missing.push(fileNameOf(reference))
        }
    }
    // The note is added only when something is missing. It counts as an entry of the archive but
    // not as a missing file.
    const list = missing.map((name) => `- ${name}\n`).join('')
    if (list) add('not-included.txt', Buffer.from(`These files couldn’t be opened on this computer:\n${list}`))
    return { entries, missing: missing.length }
  }

  type Save = (file: FileToSave, event: string, meta: Record<string, unknown>) => Promise<ExportResult>

  // Canceling is a result of its own and is neither logged nor shown as an error. A failed save is
  // thrown instead, so that it ends in the same `catch` as a failure in the work itself: the log
  // gets the cause and the user the fixed message.
  async function exporting(
    failedEvent: string,
    error: string,
    work: (save: Save) => Promise<ExportResult>,
  ): Promise<ExportResult> {
    const save = deps.startSaving()
    try {
      return await work(async (file, event, meta) => {
        const saved = await save(file)
        if ('canceled' in saved) return { ok: false, canceled: true }
        if ('error' in saved) throw new Error(saved.error)
        info(event, meta)
        return { ok: true, path: saved.path }
      })
    } catch (cause) {
      warn(failedEvent, { error: shortError(cause) })
      return { ok: false, error }
    }
  }

  return {
    exportPdf: (submissionIds: string[]) =>
      exporting('forms_pdf_export_failed', 'The PDF couldn’t be made. Try again.', async (save) => {
        const made = await pdfFor(submissionIds)
        if (!made) return NOTHING
        return save({ title: 'Download PDF', name: `${made.baseName}.pdf`, bytes: made.pdf }, 'forms_pdf_exported', {
          count: made.forms.length,
        })
      }),
    exportZip: (submissionIds: string[], password: string) =>
      exporting('forms_zip_export_failed', ZIP_FAILED, async (save) => {
        // Checked before anything is loaded, so a short password costs no rendering.
        if (password.length < MIN_ZIP_PASSWORD) return { ok: false, error: ZIP_PASSWORD_TOO_SHORT }
        const made = await pdfFor(submissionIds)
        if (!made) return NOTHING
        const { entries, missing } = await zipEntries(made)
        const file = { title: 'Export ZIP', name: `${made.baseName}.zip`, filterName: 'ZIP archive' }
        const counts = { count: made.forms.length, files: entries.length, missing }
        // From here on the bytes of the entries, the PDF's included, belong to the worker and
        // can't be read again.
        const bytes = await buildEncryptedZip(entries, password)
        const saved = await save({ ...file, bytes }, 'forms_zip_exported', counts)
        // The count goes along with a successful save, so that the caller can say the archive is
        // incomplete.
        return saved.ok ? { ...saved, missing } : saved
      }),
    saveAttachment: (submissionId: string, fieldId: string, index: number) =>
      exporting('forms_attachment_save_failed', 'This file couldn’t be saved. Try again.', async (save) => {
        const stored = (await inbox.loadSubmission(submissionId))?.stored
        const file = stored && (await inbox.openAttachment(stored, fieldId, index))
        // A missing submission, a payload that doesn't open and a missing file all end here, with
        // one message and no log entry.
        if (!file) return { ok: false, error: 'This file couldn’t be opened. Try again.' }
        return save({ title: 'Save file', name: safeFileName(file.name), bytes: file.data }, 'forms_attachment_saved', {
          submission_id: submissionId,
        })
      }),
    /** For a fax: nothing is written to disk. */
    pdfBase64: async (submissionIds: string[]): Promise<FaxAnswer<{ pdfB64: string; name: string }>> => {
      try {
        const made = await pdfFor(submissionIds)
        // This also covers submissions that exist but can't be opened, since `pdfFor` returns null
        // for both.
        if (!made) return { ok: false, code: 'SUBMISSION_NOT_FOUND', message: null }
        return { ok: true, pdfB64: Buffer.from(made.pdf).toString('base64'), name: `${made.baseName}.pdf` }
      } catch (error) {
        warn('fax_submission_pdf_failed', { error: shortError(error) })
        return { ok: false, code: 'SUBMISSION_PDF_FAILED', message: null }
      }
    },
  }
}
