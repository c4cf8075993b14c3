/*
 * Answers the screens' requests about email templates, drafts, images and automations. Each
 * handler but one pairs a schema for its argument with a call to the content service and two
 * replies, one for a bad argument and one for a failure. The schemas set shape and size limits,
 * while the work itself is left to the service. The reply sets near the top decide which error
 * messages a screen may get to see.
 */
import { z } from 'zod'

import { orElse, rejecting } from '#main/email/orElse.ts'
import { recordId, type HandlersOf } from '#main/ipc/handlers.ts'
import { BLOCK_IMAGE_ID_PATTERN, BlockSpecSchema, CLIENT_DETAIL_FIELDS, ONE_LINE } from '#shared/email/email.ts'
import { BUILTIN_KEYS } from '#shared/email/emailAutomations.ts'
import { EMAIL_IMAGE_MAX_BYTES, EMAIL_IMAGE_TYPES } from '#shared/email/emailImages.ts'
import {
  DRAFT_KEY_PATTERN,
  PREVIEW_UNAVAILABLE,
  SecureContentSchema,
  TEMPLATE_LIMITS,
  type TemplateInput,
} from '#shared/email/emailTemplates.ts'
import type * as areas from '#shared/ipcChannels/email.ts'
import { oneOf } from '#shared/values/read.ts'

import { SAVE_FAILED, SAVE_INVALID, TEST_FAILED } from './emailAutomationsCore.ts'
import { DRAFT_MAX_BYTES } from './emailDraftsCore.ts'

/**
 * Imported inside the handlers, so loading this module doesn't load the service and all it needs.
 * Repeated imports give the same module instance.
 */
const service = () => import('./contentService.ts')

const noArgument = z.unknown()
const version = z.int().min(1).max(1_000_000_000)

/** Rejects with the error's own message where the screens can use it, else with `otherwise`. */
const keeping =
  (isReadable: (message: string) => boolean, otherwise: string) =>
  (error: unknown): never => {
    // Something thrown that isn't an Error has no message to judge and ends up as `otherwise`.
    const message = error instanceof Error ? error.message : ''
    // The empty message is ruled out first, because it would pass a check that only limits the
    // length.
    throw new Error(message && isReadable(message) ? message : otherwise)
  }
const badArgument = rejecting('invalid_request')
/**
 * Just one exact sentence gets through; every other failure becomes the code
 * "email_templates_failed".
 */
const templates = {
  badArgument,
  failure: keeping((message) => message === 'Sign in again to continue.', 'email_templates_failed'),
}
/**
 * A message may be shown if it has at most 200 characters and no "<", which keeps a page of markup
 * off the screen. One of 201 characters is replaced by PREVIEW_UNAVAILABLE.
 */
const previews = {
  badArgument,
  failure: keeping((message) => message.length <= 200 && !message.includes('<'), PREVIEW_UNAVAILABLE),
}
const images = { badArgument, failure: keeping((message) => message.length <= 200, 'email_images_failed') }
const drafts = { badArgument, failure: rejecting('email_draft_failed') }

/**
 * Strict, like the other objects here: a key that isn't listed makes the argument invalid instead
 * of being dropped.
 */
const templateId = z.strictObject({ id: recordId })
/**
 * The key may be left out, but an explicit undefined is refused. The length limit is the number of
 * fields there are, enough to name each of them once.
 */
const emptyFields = z.array(z.enum(CLIENT_DETAIL_FIELDS)).max(CLIENT_DETAIL_FIELDS.length).exactOptional()

/**
 * The subject may be missing, null or empty, but a line break in it is refused.
 */
const emailPreviewSchema = z.strictObject({
  spec: BlockSpecSchema,
  subject: z
    .string()
    .max(TEMPLATE_LIMITS.subjectChars)
    .regex(/^[^\r\n]*$/)
    .nullable()
    .exactOptional(),
  emptyFields,
})

/**
 * The two refinements check what single fields can't. An id without a version, or the reverse,
 * fails; both or neither pass. "regular" needs a subject and a spec, and an empty subject counts
 * as none; "secure" needs only its secure content, and a subject isn't asked for.
 */
const emailTemplateSaveSchema = z
  .strictObject({
    id: recordId.exactOptional(),
    version: version.exactOptional(),
    // The screens count code points, of which some take two units.
    name: z
      .string()
      .min(1)
      .max(2 * TEMPLATE_LIMITS.nameChars),
    sends_as: z.enum(['regular', 'secure']),
    subject: z
      .string()
      .max(2 * TEMPLATE_LIMITS.subjectChars)
      .regex(ONE_LINE)
      .nullable()
      .exactOptional(),
    spec: BlockSpecSchema.nullable().exactOptional(),
    secure: SecureContentSchema.nullable().exactOptional(),
  })
  .refine((input) => (input.id === undefined) === (input.version === undefined), 'id and version go together')
  .refine(
    (input) => (input.sends_as === 'regular' ? input.subject && input.spec : input.secure),
    'content for sends_as',
  ) satisfies z.ZodType<TemplateInput>

const draftKey = z.string().regex(DRAFT_KEY_PATTERN)
/**
 * The test for undefined must come first: JSON.stringify gives undefined for it, and
 * Buffer.byteLength throws on that. The limit counts UTF-8 bytes of the JSON, so "é" takes two,
 * while null passes as four bytes.
 */
const draftFits = (spec: unknown) => spec !== undefined && Buffer.byteLength(JSON.stringify(spec)) <= DRAFT_MAX_BYTES

// The base64 length of the largest picture.
const MAX_IMAGE_B64 = Math.ceil(EMAIL_IMAGE_MAX_BYTES / 3) * 4 + 4
/**
 * Three bytes become four characters of base64. With a limit of 10 bytes, the longest text allowed
 * would be ceil(10 / 3) * 4 + 4 = 20 characters.
 */
const emailImageUploadSchema = z.strictObject({
  mime: z.string().refine((mime) => oneOf(EMAIL_IMAGE_TYPES, mime)),
  dataB64: z
    .string()
    .min(4)
    .max(MAX_IMAGE_B64)
    .regex(/^[A-Za-z0-9+/]+={0,2}$/),
})

/**
 * Serves as both replies for the list of automations, so the screen gets a state to show and not a
 * rejection.
 */
const unread = () => ({ state: 'error' }) as const

/**
 * Left out and false stay distinct, so a change can leave the switch unmentioned.
 */
const enabled = z.boolean().exactOptional()
const channels = z
  .strictObject({ email: z.boolean().exactOptional(), sms: z.boolean().exactOptional() })
  .exactOptional()
/**
 * The key selects one shape, so an automation accepts its own settings only: a bundle_id sent with
 * "forms_reminder" is refused. The reminder hours are one to three whole numbers from 1 to 720, so
 * [24, 2] passes while [] and [0] fail.
 */
const emailAutomationSaveSchema = z.discriminatedUnion('key', [
  z.strictObject({ key: z.literal('client_journey'), enabled: z.boolean() }),
  z.strictObject({
    key: z.literal('welcome_packet'),
    enabled,
    bundle_id: recordId.nullable().exactOptional(),
    channels,
  }),
  z.strictObject({
    key: z.literal('appointment_emails'),
    enabled,
    hours_before: z.array(z.int().min(1).max(720)).min(1).max(3).exactOptional(),
    channels,
    sms_text: z.string().max(480).exactOptional(),
    email_subject: z.string().max(150).regex(ONE_LINE).exactOptional(),
    email_body: z.string().max(2000).exactOptional(),
    confirmations: z.boolean().exactOptional(),
  }),
  z.strictObject({
    key: z.literal('forms_reminder'),
    enabled,
    channels: z.strictObject({ email: z.boolean().exactOptional() }).exactOptional(),
  }),
])
const emailAutomationTestSchema = z.strictObject({
  // The client journey is tested on its own screen.
  key: z.enum(BUILTIN_KEYS).refine((key) => key !== 'client_journey'),
})

/**
 * Templates and previews fail by throwing, with a message picked by `keeping`. Saving or testing
 * an automation hands back SAVE_INVALID, SAVE_FAILED or TEST_FAILED as an ordinary result, so
 * callers must look at the value.
 */
export const emailContentHandlers: HandlersOf<
  Pick<typeof areas, 'emailTemplates' | 'emailDrafts' | 'emailImages' | 'emailAutomations'>
> = {
  EMAIL_TEMPLATES_LIST: orElse(noArgument, async () => (await service()).emailTemplates.list(), templates),
  EMAIL_TEMPLATES_GET: orElse(templateId, async ({ id }) => (await service()).emailTemplates.get(id), templates),
  EMAIL_TEMPLATES_SAVE: orElse(
    emailTemplateSaveSchema,
    async (input) => (await service()).emailTemplates.save(input),
    templates,
  ),
  EMAIL_TEMPLATES_ARCHIVE: orElse(
    z.strictObject({ id: recordId, version }),
    async (template) => (await service()).emailTemplates.archive(template.id, template.version),
    templates,
  ),
  EMAIL_TEMPLATES_TEST: orElse(templateId, async ({ id }) => (await service()).emailTemplates.test(id), templates),
  EMAIL_TEMPLATES_FIELDS: orElse(noArgument, async () => (await service()).emailTemplates.fields(), previews),
  EMAIL_TEMPLATES_PREVIEW: orElse(
    emailPreviewSchema,
    async (request) => (await service()).emailTemplates.preview(request),
    previews,
  ),
  EMAIL_TEMPLATES_PREVIEW_SECURE: orElse(
    z.strictObject({ secure: SecureContentSchema, emptyFields }),
    async (request) => (await service()).emailTemplates.previewSecure(request),
    previews,
  ),

  EMAIL_DRAFTS_LOAD: orElse(
    z.strictObject({ key: draftKey }),
    async ({ key }) => (await service()).emailDraftStore.load(key),
    drafts,
  ),
  EMAIL_DRAFTS_SAVE: orElse(
    z.strictObject({ key: draftKey, spec: z.unknown().optional().refine(draftFits), version: z.int().min(0) }),
    async ({ key, spec, version }) => (await service()).emailDraftStore.save(key, spec, version),
    drafts,
  ),
  EMAIL_DRAFTS_CLEAR: orElse(
    z.strictObject({ key: draftKey }),
    async ({ key }) => (await service()).emailDraftStore.clear(key),
    drafts,
  ),
  // Takes no argument and has no reply of its own for failures: an error from the store reaches
  // the caller unchanged.
  EMAIL_DRAFTS_COUNT: async () => (await service()).emailDraftStore.count(),

  EMAIL_IMAGES_LIST: orElse(noArgument, async () => (await service()).emailImages.list(), images),
  EMAIL_IMAGES_UPLOAD: orElse(emailImageUploadSchema, async (file) => (await service()).emailImages.upload(file), {
    ...images,
    badArgument: rejecting('Use a PNG, JPG or WebP image up to 5 MB.'),
  }),
  EMAIL_IMAGES_REMOVE: orElse(
    z.strictObject({ hash: z.string().regex(BLOCK_IMAGE_ID_PATTERN) }),
    async ({ hash }) => (await service()).emailImages.remove(hash),
    images,
  ),

  EMAIL_AUTOMATIONS_LIST: orElse(noArgument, async () => (await service()).emailAutomations.list(), {
    badArgument: unread,
    failure: unread,
  }),
  EMAIL_AUTOMATIONS_SAVE: orElse(
    emailAutomationSaveSchema,
    async (change) => (await service()).emailAutomations.save(change),
    { badArgument: () => SAVE_INVALID, failure: () => SAVE_FAILED },
  ),
  EMAIL_AUTOMATIONS_TEST: orElse(
    emailAutomationTestSchema,
    async ({ key }) => (await service()).emailAutomations.test(key),
    { badArgument: () => TEST_FAILED, failure: () => TEST_FAILED },
  ),
}
