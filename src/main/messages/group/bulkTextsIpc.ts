/*
 * Checks what arrives over IPC for group texts and broadcasts, and passes it to the service that
 * does the work. The schemas settle shape and size, while rules that need data, such as whether a
 * day exists, are left to the services. Both services are imported when a handler first needs
 * them, so loading the handlers doesn't load them.
 */
import { z } from 'zod'

import { checked, recordId, type HandlersOf } from '#main/ipc/handlers.ts'
import { E164_RE } from '#shared/clients/phone.ts'
import type { bulkTexts, lines } from '#shared/ipcChannels/messages.ts'
import { BULK_MAX_BODY, BULK_MAX_NUMBERS, GROUP_MOMENTS } from '#shared/messages/bulkTexts.ts'

/**
 * Later imports give the same module instance, which create relies on to find the audience that
 * preview counted.
 */
const service = async () => (await import('./bulkTextsService.ts')).bulkTextsService
const broadcasts = async () => (await import('./broadcastsService.ts')).broadcasts

/**
 * Checks the shape only: 2026-03-32 passes here and is refused when the audience is built.
 */
const day = z.string().regex(/^\d{4}-\d{2}-\d{2}$/, 'Invalid date')
/**
 * An empty list is refused, and duplicates pass.
 */
const several = <Item extends z.ZodType>(item: Item) => z.array(item).min(1).max(BULK_MAX_NUMBERS)
/**
 * May be left out or null, but an explicit undefined is refused.
 */
const optionalId = recordId.nullable().exactOptional()

const audience = z.discriminatedUnion('kind', [
  z.object({ kind: z.literal('list'), list_id: recordId }),
  z.object({ kind: z.literal('appointments'), from: day, to: day, line_id: optionalId }),
  z.object({ kind: z.literal('numbers'), numbers: several(z.string().regex(E164_RE, 'Invalid number')) }),
  z.object({ kind: z.literal('clinician_day'), clinician_sub: z.string().min(1).max(200), from: day, to: day }),
  z.object({
    kind: z.literal('appointment_ids'),
    ids: several(recordId),
    from: day.exactOptional(),
    to: day.exactOptional(),
  }),
  z.object({
    kind: z.literal('group_visit'),
    session_id: z.string().regex(/^[^/]{1,300}$/, 'Invalid group visit'),
    day: day.exactOptional(),
  }),
  z.object({ kind: z.literal('active_clients'), months: z.int().min(1).max(36) }),
  z.object({ kind: z.literal('waitlist'), line_id: optionalId, form_id: optionalId }),
])

const opts = z
  .object({
    moment: z.enum(GROUP_MOMENTS).exactOptional(),
    cancel_appointments: z.boolean().exactOptional(),
    start_after_seconds: z.int().min(0).max(60).exactOptional(),
  })
  .optional()

const preview = z.object({ lineId: recordId, audience, opts, body: z.string().max(BULK_MAX_BODY).optional() })
/**
 * Unlike in a preview, the body is required. It is trimmed before its length is checked, so one of
 * only spaces fails, and the trimmed text is what gets sent.
 */
const create = preview.extend({
  body: z.string().trim().min(1).max(BULK_MAX_BODY),
  sendAt: z.iso.datetime().optional(),
})
/**
 * Any strings pass here, without the number format that the audience of kind numbers demands.
 */
const recipients = z.object({ lineId: recordId, recipients: z.array(z.string()) })
const byId = z.object({ id: recordId })

export const bulkTextHandlers: HandlersOf<{ bulkTexts: typeof bulkTexts; lines: typeof lines }> = {
  BULK_TEXTS_LIST: async () => (await service()).list(),
  BULK_TEXTS_PREVIEW: checked(preview, async ({ lineId, audience, body, opts }) =>
    (await service()).preview(lineId, audience, body, opts),
  ),
  BULK_TEXTS_CREATE: checked(create, async ({ lineId, audience, body, sendAt, opts }) =>
    (await service()).create(lineId, audience, body, sendAt, opts),
  ),
  BULK_TEXTS_GET: checked(byId, async ({ id }) => (await service()).get(id)),
  BULK_TEXTS_CANCEL: checked(byId, async ({ id }) => (await service()).cancel(id)),
  BULK_TEXTS_RESUME: checked(byId, async ({ id }) => (await service()).resume(id)),

  LINES_SEND_BROADCAST: checked(recipients.extend({ body: z.string(), sendAt: z.string().optional() }), async (given) =>
    (await broadcasts()).sendBroadcast(given.lineId, given.recipients, given.body, given.sendAt),
  ),
  LINES_CHECK_RECIPIENTS: checked(recipients, async (given) =>
    (await broadcasts()).checkRecipients(given.lineId, given.recipients),
  ),
}
