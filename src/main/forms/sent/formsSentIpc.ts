/*
 * Answers the channels for sent forms. Apart from the list, each one has its input checked by a
 * schema and then calls the method of the service with the parsed fields. The schemas check shape
 * and length; the core checks meaning, such as whether a day exists or lies ahead.
 */
import { z } from 'zod'

import { checked, type HandlersOf } from '#main/ipc/handlers.ts'
import { MAX_CLIENT_EMAIL, MAX_CLIENT_NAME, MAX_CLIENT_PHONE } from '#shared/forms/formsSending.ts'
import type { formsSent } from '#shared/ipcChannels/forms.ts'

/**
 * The import is deferred to the first call and cached from then on.
 */
const service = async () => (await import('./formsSentService.ts')).formsSent

const anyId = z.string().min(1).max(200)
/**
 * Checks the pattern only: '2027-02-30' passes here and is refused by the core.
 */
const day = z.string().regex(/^\d{4}-\d{2}-\d{2}$/)
/**
 * Spread into the send and edit schemas. Trimming comes first, so a name of spaces only fails. The
 * phone may be empty.
 */
const client = {
  name: z.string().trim().min(1).max(MAX_CLIENT_NAME),
  email: z.string().trim().min(3).max(MAX_CLIENT_EMAIL),
  phone: z.string().max(MAX_CLIENT_PHONE),
}

const assignmentIdSchema = z.object({ id: anyId })
/**
 * Any text of this length passes; `changeDueDate` refuses what it can't parse as a date.
 */
const dueTimeSchema = assignmentIdSchema.extend({ deadlineIso: z.string().min(10).max(40) })
const reactivateIpcSchema = assignmentIdSchema.extend({ dueDate: day })
const editRecipientIpcSchema = assignmentIdSchema.extend(client)
const sendFormsIpcSchema = z.object({
  what: z.object({ kind: z.enum(['packet', 'form']), id: anyId }),
  ...client,
  dueDate: day,
  visitAt: z.number().optional(),
})

export const formsSentHandlers: HandlersOf<typeof formsSent> = {
  FORMS_SENT_LIST: async () => (await service()).list(),
  FORMS_SENT_GET: checked(assignmentIdSchema, async ({ id }) => (await service()).get(id)),
  FORMS_SENT_COPY_LINK: checked(assignmentIdSchema, async ({ id }) => (await service()).copyLink(id)),
  FORMS_SENT_SEND_REMINDER: checked(assignmentIdSchema, async ({ id }) => (await service()).sendReminder(id)),
  FORMS_SENT_CHANGE_DUE_DATE: checked(dueTimeSchema, async ({ id, deadlineIso }) =>
    (await service()).changeDueDate(id, deadlineIso),
  ),
  FORMS_SENT_REVOKE: checked(assignmentIdSchema, async ({ id }) => (await service()).revoke(id)),
  FORMS_SENT_SEND: checked(sendFormsIpcSchema, async (input) => (await service()).send(input)),
  FORMS_SENT_RESEND: checked(assignmentIdSchema, async ({ id }) => (await service()).resend(id)),
  FORMS_SENT_REACTIVATE: checked(reactivateIpcSchema, async ({ id, dueDate }) =>
    (await service()).reactivate(id, dueDate),
  ),
  FORMS_SENT_EDIT_RECIPIENT: checked(editRecipientIpcSchema, async ({ id, ...details }) =>
    (await service()).editRecipient(id, details),
  ),
}
