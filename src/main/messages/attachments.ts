/*
 * Saves or opens a file that arrived as base64 text. Both ways decode the text and settle on a
 * name first. Opening then asks whether the name is fit to be opened: if so, a private copy goes
 * to the system, and if not, the call ends in the same save dialog as a plain save. Cancelling is
 * an ordinary result, while bad data and a failed write throw.
 */
import type { openPrivately, opensSafely } from '#main/core/desktop/openPrivately.ts'
import type { startSaving } from '#main/core/desktop/startSaving.ts'
import type { LogEvent } from '#main/core/logEvent.ts'
import { ATTACHMENTS_FOLDER } from '#main/core/wipeClasses.ts'
import type { SavedAttachment } from '#shared/messages/messages.ts'

/**
 * Compared with the length of the base64 text, before decoding, so that oversized input never gets
 * a buffer.
 */
const LONGEST_DATA = 50 * 1024 * 1024

export interface AttachmentsDeps {
  openPrivately: typeof openPrivately
  opensSafely: typeof opensSafely
  startSaving: typeof startSaving
  info: LogEvent
  error: LogEvent
}

/** The files that came with a text. Their names may identify a client, so they are never logged. */
export function createAttachments({ openPrivately, opensSafely, startSaving, info, error }: AttachmentsDeps) {
  async function saveAttachment(data_b64: unknown, mime: string, filename: string): Promise<SavedAttachment> {
    const bytes = bytesOf(data_b64)
    const saved = await startSaving()({ title: 'Save Attachment', name: nameOf(mime, filename), bytes })
    const meta = { size: bytes.length }
    if ('path' in saved) {
      info('attachment_saved', meta)
      return { saved: true, path: saved.path }
    }
    if ('canceled' in saved) {
      info('attachment_save_cancelled', meta)
      return { saved: false }
    }
    error('attachment_save_failed', { ...meta, error: saved.error })
    throw new Error('Failed to save attachment — check disk space and permissions')
  }

  /** What might run instead of being shown is saved, so that the person decides. */
  async function openAttachment(
    data_b64: unknown,
    mime: string,
    filename: string,
  ): Promise<{ opened: true } | ({ opened: false } & SavedAttachment)> {
    const bytes = bytesOf(data_b64)
    const name = nameOf(mime, filename)
    // The original arguments are handed on, so a cancelled dialog gives opened false and saved
    // false, and a failed write rejects here too.
    if (!opensSafely(name)) return { opened: false, ...(await saveAttachment(data_b64, mime, filename)) }
    await openPrivately({ folder: ATTACHMENTS_FOLDER, name, bytes })
    return { opened: true }
  }

  return { saveAttachment, openAttachment }
}

function bytesOf(data_b64: unknown): Buffer {
  if (typeof data_b64 !== 'string' || !data_b64) throw new Error('Invalid attachment data')
  if (data_b64.length > LONGEST_DATA) throw new Error('Attachment too large (50MB max)')
  return Buffer.from(data_b64, 'base64')
}

/**
 * An empty name is built from the type: application/pdf gives attachment.pdf, and a type without a
 * slash gives attachment.bin.
 */
const nameOf = (mime: string, filename: string) => filename || `attachment.${mime.split('/')[1] || 'bin'}`
