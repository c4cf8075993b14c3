/*
 * Answers the packet channels of the renderer. Channels that take input pair a zod schema with a
 * function through `checked`, and the parsed fields go on to the packets service; the two reads
 * take none.
 */
import { z } from 'zod'

import { checked, recordId, type HandlersOf } from '#main/ipc/handlers.ts'
import { MAX_PACKET_NAME, MAX_PACKET_NOTE, PACKET_NAME_MISSING } from '#shared/forms/packets.ts'
import type { formsPackets } from '#shared/ipcChannels/forms.ts'

/**
 * The service module loads with the first call; later calls get the same module from the cache.
 */
const service = async () => (await import('./formsPacketsService.ts')).formsPacketsService

const MAX_FORMS = 50

const packetItemSchema = z.object({
  form_id: recordId,
  required: z.boolean(),
  order_index: z.int().min(0).max(500),
  title_override: z.string().max(200).nullish(),
  description_override: z.string().max(500).nullish(),
})

/**
 * `max` comes before `trim`, so outer spaces count towards the limit. `min(1)` comes after it, so
 * a name of spaces only is refused.
 */
const packetCreateSchema = z.object({
  name: z.string().max(MAX_PACKET_NAME).trim().min(1, PACKET_NAME_MISSING),
  description: z.string().max(MAX_PACKET_NOTE).nullable(),
})

const items = z.array(packetItemSchema).max(MAX_FORMS, `A packet holds up to ${MAX_FORMS} forms.`)

/**
 * A key that is absent from the patch stays as stored, while a null description clears it. Unknown
 * keys are refused.
 */
const packetSaveSchema = z.object({
  bundleId: recordId,
  patch: z.strictObject({ ...packetCreateSchema.shape, items, enabled: z.boolean() }).partial(),
  itemsBefore: items.optional(),
})

export const formsPacketsHandlers: HandlersOf<typeof formsPackets> = {
  FORMS_PACKETS_LIST: async () => (await service()).list(),
  FORMS_PACKETS_FORMS: async () => (await service()).forms(),
  FORMS_PACKETS_CREATE: checked(packetCreateSchema, async (input) => (await service()).create(input)),
  FORMS_PACKETS_SAVE: checked(packetSaveSchema, async ({ bundleId, patch, itemsBefore }) =>
    (await service()).save(bundleId, patch, itemsBefore),
  ),
  FORMS_PACKETS_REMOVE: checked(z.object({ bundleId: recordId }), async ({ bundleId }) =>
    (await service()).remove(bundleId),
  ),
}
