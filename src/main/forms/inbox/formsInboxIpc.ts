/*
 * Answers the requests about inbox submissions and their export that come in over IPC. Input is
 * checked against a zod schema before a handler runs, then passed to the inbox or the export
 * service, whose result is the answer. Handlers that take no input call their service directly.
 */
import { z } from 'zod'

import { checked, type HandlersOf } from '#main/ipc/handlers.ts'
import { MAX_ZIP_PASSWORD, SUBMISSION_STATUSES } from '#shared/forms/formsInbox.ts'
import type { fax } from '#shared/ipcChannels/fax.ts'
import type { formsInbox } from '#shared/ipcChannels/forms.ts'

/**
 * Imported at the first request and not at startup; later calls get the same module, and so the
 * same inbox.
 */
const inbox = async () => (await import('./formsInboxService.ts')).formsInbox
const exporting = async () => (await import('#main/forms/export/formsExportService.ts')).formsExport

const id = z.string().min(1).max(200)
/**
 * An empty list is refused and not taken as nothing to do. The fax handler has its own, lower
 * limit of 50.
 */
const ids = z.object({ submissionIds: z.array(id).min(1).max(200) })

export const formsInboxHandlers: HandlersOf<typeof formsInbox & Pick<typeof fax, 'submissionPdf'>> = {
  FORMS_INBOX_STATE: async () => (await inbox()).state(),
  FORMS_INBOX_LIST: checked(z.object({ most: z.int().positive() }), async ({ most }) => (await inbox()).list(most)),
  FORMS_INBOX_GET: checked(z.object({ submissionId: id }), async ({ submissionId }) =>
    (await inbox()).get(submissionId),
  ),
  FORMS_INBOX_WAS_DELETED: checked(z.object({ submissionId: id }), async ({ submissionId }) =>
    (await inbox()).wasDeleted(submissionId),
  ),
  FORMS_INBOX_SET_STATUS: checked(
    ids.extend({ status: z.enum(SUBMISSION_STATUSES) }),
    async ({ submissionIds, status }) => (await inbox()).setStatus(submissionIds, status),
  ),
  FORMS_INBOX_REMOVE: checked(ids, async ({ submissionIds }) => (await inbox()).remove(submissionIds)),
  // Gives the state after the sync. A pass that failed shows there and doesn't reject the request.
  FORMS_INBOX_SYNC: async () => (await inbox()).sync(),
  FORMS_INBOX_FAILURES: async () => (await inbox()).failures(),
  FORMS_INBOX_RETRY: async () => (await inbox()).retry(),
  FORMS_INBOX_SAVE_ATTACHMENT: checked(
    z.object({ submissionId: id, fieldId: id, index: z.int().min(0).max(100) }),
    async ({ submissionId, fieldId, index }) => (await exporting()).saveAttachment(submissionId, fieldId, index),
  ),
  FORMS_INBOX_EXPORT_PDF: checked(ids, async ({ submissionIds }) => (await exporting()).exportPdf(submissionIds)),
  FORMS_INBOX_EXPORT_ZIP: checked(
    ids.extend({ password: z.string().max(MAX_ZIP_PASSWORD) }),
    async ({ submissionIds, password }) => (await exporting()).exportZip(submissionIds, password),
  ),
  FAX_SUBMISSION_PDF: checked(z.object({ submissionIds: z.array(id).min(1).max(50) }), async ({ submissionIds }) =>
    (await exporting()).pdfBase64(submissionIds),
  ),
}
