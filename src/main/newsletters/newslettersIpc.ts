/*
 * Describes what the newsletter and design import channels accept, and hands what passes to the
 * matching service method. Input goes through a strict schema first, so an unexpected key is
 * refused instead of being passed along. These checks cover shape, size and ids; whether the words
 * are acceptable is left to the service. Limits come mostly from shared constants.
 */
import { z } from 'zod'

import { checked, recordId, type HandlersOf } from '#main/ipc/handlers.ts'
import { BLOCK_IMAGE_ID_PATTERN, CLIENT_DETAIL_FIELDS, type EmailBlockSpec } from '#shared/email/email.ts'
import type { designImports, newsletters } from '#shared/ipcChannels/newsletters.ts'
import { IMPORT_MAX_BYTES, IMPORTED_VALUE_MAX } from '#shared/newsletters/designImports.ts'
import { MAX_LISTS, NEWSLETTER_NAME_MAX, NOTE_IDS, WORD_SETS } from '#shared/newsletters/newsletters.ts'
import { isRecordObject } from '#shared/values/read.ts'

import { VALUE_KEY } from './newsletterRecords.ts'

/**
 * The services are loaded at the first call that needs them. Later imports return the same module,
 * so all handlers share one instance of each service.
 */
const services = () => import('./newslettersService.ts')
const newsletterService = async () => (await services()).newslettersService
const importService = async () => (await services()).designImportsService

/**
 * Measured on the JSON text, so keys, quotes and brackets count as well as the words.
 */
const MAX_SPEC_CHARS = 200_000
const MAX_VALUES = 100

/**
 * The lower bound matches newsletterRecords, which never hands out a version below 1.
 */
const version = z.int().min(1).max(1_000_000)
const name = z.string().min(1).max(NEWSLETTER_NAME_MAX)
/**
 * The key may be left out, but exactOptional refuses it when it is present as undefined.
 */
const wordSet = z.enum(WORD_SETS).exactOptional()
/** The service checks the words themselves. */
const spec = z
  .custom<EmailBlockSpec>(isRecordObject, 'Invalid input')
  .refine((words) => JSON.stringify(words).length <= MAX_SPEC_CHARS, 'too_large')
/**
 * Both shapes are strict, so an object with both keys fits neither. The core relies on that when
 * it tells them apart by whether spec is present.
 */
const from = z.union([z.strictObject({ newsletterId: recordId }), z.strictObject({ spec })])
const newsletter = z.strictObject({ newsletterId: recordId })
const template = z.strictObject({ templateId: recordId, version })

/**
 * The type decides which other keys are allowed: a blank source with an id is refused. Repeated
 * list ids pass and count towards the maximum; draftBody removes them later.
 */
const draft = z.strictObject({
  name,
  source: z.discriminatedUnion('type', [
    z.strictObject({ type: z.literal('blank') }),
    z.strictObject({ type: z.literal('kivo_design'), id: recordId, word_set: wordSet }),
    z.strictObject({ type: z.literal('my_template'), id: recordId }),
    z.strictObject({ type: z.literal('imported'), id: recordId }),
  ]),
  listIds: z.array(recordId).max(MAX_LISTS).exactOptional(),
})

/**
 * A subject is one line, so a line break is refused. Null is accepted, and preview then leaves the
 * subject out of its request.
 */
const previewRequest = z.strictObject({
  spec,
  subject: z
    .string()
    .max(150)
    .regex(/^[^\r\n]*$/)
    .nullable()
    .exactOptional(),
  emptyFields: z.array(z.enum(CLIENT_DETAIL_FIELDS)).max(CLIENT_DETAIL_FIELDS.length).exactOptional(),
})

/**
 * This counts UTF-16 units while the limit is in bytes. UTF-8 never needs fewer bytes than units,
 * so no design within the limit is refused here; an é is one unit and two bytes.
 */
const html = z.string().max(IMPORT_MAX_BYTES)
const valueKey = z.string().regex(VALUE_KEY)
const values = z
  .record(valueKey, z.string().max(IMPORTED_VALUE_MAX))
  .refine((all) => Object.keys(all).length <= MAX_VALUES, 'too_many_values')

/**
 * Handlers unpack the checked object into separate arguments, so their order must match the
 * service method. The designs schema defaults to {}, so that channel can be called without input.
 */
export const newsletterHandlers: HandlersOf<typeof newsletters> = {
  NEWSLETTERS_LIST: async () => (await newsletterService()).list(),
  NEWSLETTERS_DESIGNS: checked(z.strictObject({ wordSet }).default({}), async (asked) =>
    (await newsletterService()).designs(asked.wordSet),
  ),
  NEWSLETTERS_CANCEL: checked(newsletter.extend({ version }), async (one) =>
    (await newsletterService()).cancel(one.newsletterId, one.version),
  ),
  NEWSLETTERS_TEMPLATES: async () => (await newsletterService()).templates(),
  NEWSLETTERS_TEMPLATE_SAVE: checked(z.strictObject({ name, from }), async (input) =>
    (await newsletterService()).saveTemplate(input),
  ),
  NEWSLETTERS_TEMPLATE_REPLACE: checked(template.extend({ from }), async (one) =>
    (await newsletterService()).replaceTemplate(one.templateId, one.version, one.from),
  ),
  NEWSLETTERS_TEMPLATE_RENAME: checked(template.extend({ name }), async (one) =>
    (await newsletterService()).renameTemplate(one.templateId, one.version, one.name),
  ),
  NEWSLETTERS_TEMPLATE_DELETE: checked(template, async (one) =>
    (await newsletterService()).deleteTemplate(one.templateId, one.version),
  ),
  NEWSLETTERS_CREATE: checked(draft, async (input) => (await newsletterService()).createDraft(input)),
  NEWSLETTERS_GET: checked(newsletter, async ({ newsletterId }) => (await newsletterService()).get(newsletterId)),
  NEWSLETTERS_SAVE: checked(newsletter.extend({ version, spec }), async (one) =>
    (await newsletterService()).save(one.newsletterId, one.version, one.spec),
  ),
  NEWSLETTERS_PREVIEW: checked(newsletter.extend({ req: previewRequest }), async (one) =>
    (await newsletterService()).preview(one.newsletterId, one.req),
  ),
  NEWSLETTERS_NOTES: async () => (await newsletterService()).notes(),
  NEWSLETTERS_NOTE_SEEN: checked(z.strictObject({ noteId: z.enum(NOTE_IDS) }), async ({ noteId }) =>
    (await newsletterService()).markNoteSeen(noteId),
  ),
}

/**
 * Saving an imported newsletter belongs here because the import service does that write. A
 * description may have up to 300 characters at this point, so one of 151 isn't stopped by this
 * schema, although the sentence for ALT_TOO_LONG asks for 150.
 */
export const designImportHandlers: HandlersOf<typeof designImports> = {
  EMAIL_IMPORTS_CHECK: checked(z.strictObject({ html }), async (design) => (await importService()).check(design.html)),
  EMAIL_IMPORTS_SAVE: checked(z.strictObject({ html, name: z.string().max(NEWSLETTER_NAME_MAX) }), async (design) =>
    (await importService()).save(design.html, design.name),
  ),
  EMAIL_IMPORTS_GET: checked(z.strictObject({ templateId: recordId }), async ({ templateId }) =>
    (await importService()).get(templateId),
  ),
  EMAIL_IMPORTS_PICK_FILE: async () => (await importService()).pickFile(),
  NEWSLETTERS_SAVE_IMPORTED: checked(newsletter.extend({ version, templateId: recordId, values }), async (one) =>
    (await importService()).saveNewsletterValues(one.newsletterId, one.version, one.templateId, one.values),
  ),
  EMAIL_IMPORTS_REPLACE_IMAGE: checked(
    template.extend({
      field: valueKey,
      imageId: z.string().regex(BLOCK_IMAGE_ID_PATTERN),
      alt: z.string().max(300),
    }),
    async (one) => (await importService()).replaceImage(one.templateId, one.version, one.field, one.imageId, one.alt),
  ),
}
