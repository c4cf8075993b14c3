/*
 * Connects the IPC channels for automations and the client journey to the services behind them.
 * Channels with input are wrapped in checked, together with the schema that the input must meet;
 * the others just call their service. A service is imported inside the call, so loading this
 * module doesn't load the services.
 */
import { z } from 'zod'

import { checked, memberId, recordId, type HandlersOf } from '#main/ipc/handlers.ts'
import { MAX_REPLY_BODY, MAX_REPLY_SUBJECT } from '#shared/automations/clientJourney.ts'
import { flowSpecSchema } from '#shared/automations/flowSpec.ts'
import { validEmail } from '#shared/automations/stepTypes.ts'
import type { clientJourney, formsAutomations } from '#shared/ipcChannels/automations.ts'

/**
 * The import runs on each call, but a module is evaluated once, so later calls get the same
 * service back.
 */
const automations = async () => (await import('./formsAutomationsService.ts')).formsAutomationsService
const journey = async () => (await import('./clientJourneyService.ts')).clientJourneyService
const packets = async () => (await import('#main/forms/packets/formsPacketsService.ts')).formsPacketsService

const flowSchema = z.object({ flowId: recordId })

/**
 * The length is checked before trimming and the minimum after it. A name of 119 letters and two
 * outer spaces is refused as too long, and one of spaces alone fails as empty.
 */
const automationSaveSchema = z.object({
  flowId: recordId,
  input: z.object({
    name: z.string().max(120).trim().min(1, 'Give it a name.'),
    enabled: z.boolean(),
    spec: flowSpecSchema,
  }),
})

/**
 * Email and phone must be present but may be null. The email check sits inside nullable, so null
 * skips it.
 */
const automationTestSchema = z.object({
  flowId: recordId,
  input: z.object({
    mode: z.enum(['sandbox', 'real']),
    formId: recordId,
    contact: z.object({
      name: z.string().min(1).max(200),
      email: z
        .string()
        .max(254)
        .refine((text) => validEmail(text), 'Enter an email address.')
        .nullable(),
      phone: z.string().max(50).nullable(),
    }),
  }),
})

/**
 * A strict object refuses unknown keys, where a plain z.object would drop them. Being enabled
 * without a booking page passes here and is left to the service.
 */
const journeySaveSchema = z.strictObject({
  enabled: z.boolean(),
  booking_form_id: recordId.nullable(),
  reply_subject: z.string().max(MAX_REPLY_SUBJECT).trim().min(1, 'Add a subject.'),
  reply_body: z.string().max(MAX_REPLY_BODY).trim().min(1, 'Add a message.'),
  assignee_sub: memberId.nullable(),
})

/**
 * Each field may be left out, and so may the whole draft. Blank text passes here, unlike on
 * saving, but a booking id that is given can't be null.
 */
const journeyTestSchema = z
  .strictObject({
    reply_subject: z.string().max(MAX_REPLY_SUBJECT),
    reply_body: z.string().max(MAX_REPLY_BODY),
    booking_form_id: recordId,
  })
  .partial()
  .optional()

export const automationHandlers: HandlersOf<typeof formsAutomations & typeof clientJourney> = {
  FORMS_AUTOMATIONS_LIST: async () => (await automations()).list(),
  FORMS_AUTOMATIONS_CAPABILITIES: async () => (await automations()).capabilities(),
  // The forms to choose from come from the packets service, not from the automations.
  FORMS_AUTOMATIONS_FORMS: async () => (await packets()).forms(),
  FORMS_AUTOMATIONS_GET: checked(flowSchema, async ({ flowId }) => (await automations()).get(flowId)),
  FORMS_AUTOMATIONS_SAVE: checked(automationSaveSchema, async ({ flowId, input }) =>
    (await automations()).save(flowId, input),
  ),
  FORMS_AUTOMATIONS_SET_ENABLED: checked(flowSchema.extend({ enabled: z.boolean() }), async ({ flowId, enabled }) =>
    (await automations()).setEnabled(flowId, enabled),
  ),
  FORMS_AUTOMATIONS_REMOVE: checked(flowSchema, async ({ flowId }) => (await automations()).remove(flowId)),
  FORMS_AUTOMATIONS_RUNS: checked(flowSchema, async ({ flowId }) => (await automations()).runs(flowId)),
  FORMS_AUTOMATIONS_TEST_RUN: checked(automationTestSchema, async ({ flowId, input }) =>
    (await automations()).testRun(flowId, input),
  ),
  FORMS_AUTOMATIONS_WEBHOOK_SECRET: checked(flowSchema, async ({ flowId }) =>
    (await automations()).webhookSecret(flowId),
  ),
  FORMS_AUTOMATIONS_ROTATE_WEBHOOK_SECRET: checked(flowSchema, async ({ flowId }) =>
    (await automations()).rotateWebhookSecret(flowId),
  ),
  CLIENT_JOURNEY_GET_SETTINGS: async () => (await journey()).getSettings(),
  CLIENT_JOURNEY_SAVE_SETTINGS: checked(journeySaveSchema, async (input) => (await journey()).saveSettings(input)),
  CLIENT_JOURNEY_SEND_TEST: checked(journeyTestSchema, async (draft) => (await journey()).sendTest(draft)),
  CLIENT_JOURNEY_LIST_WAITING: async () => (await journey()).listWaiting(),
  CLIENT_JOURNEY_MARK_DONE: checked(z.object({ journeyId: recordId }), async ({ journeyId }) =>
    (await journey()).markDone(journeyId),
  ),
}
