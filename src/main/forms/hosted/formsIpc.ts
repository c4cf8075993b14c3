/*
 * Connects the forms channels to the forms service. Payloads are checked against the zod schemas
 * here before the service sees them, and channels without a payload call it directly. Saving a QR
 * code is the exception: it is done here, without the service. The schemas share groups of fields,
 * so changing a limit in one group affects several channels.
 */
import { z } from 'zod'

import { startSaving } from '#main/core/desktop/startSaving.ts'
import { checked, recordId, type HandlersOf } from '#main/ipc/handlers.ts'
import type { FormPatch, NewForm } from '#shared/forms/forms.ts'
import type { forms } from '#shared/ipcChannels/forms.ts'
import { isDay } from '#shared/time/day.ts'
import { isRecordObject } from '#shared/values/read.ts'

/**
 * The import runs at the first call that needs it, and later calls get the same loaded module.
 */
const service = async () => (await import('./formsService.ts')).formsService

/**
 * A plain z.object drops unknown keys, whereas the strict objects below refuse them.
 */
const ofForm = <Shape extends z.ZodRawShape>(shape: Shape) => z.object({ formId: recordId }).extend(shape)
const formAlone = z.object({ formId: recordId })
/**
 * Checks only that the value is a record. What lies inside reaches the service unchecked.
 */
const anyRecord = z.custom<object>(isRecordObject, 'Expected a record')
const specs = { form_spec: anyRecord, theme_spec: anyRecord }
const mode = z.enum(['contact', 'secure_intake'])
/**
 * The public texts may be empty, but the name may not. Drafts loosen that below.
 */
const names = {
  name: z.string().min(1).max(200),
  public_title: z.string().max(240),
  public_description: z.string().max(4000),
}
const origin = z.url().max(300)

/**
 * Strict, so that an input with both a templateId and a form_spec fits neither shape. createForm
 * chooses its way by which of these keys is present.
 */
const formsCreateInput = z.union([
  z.strictObject({
    templateId: z.string().regex(/^[a-z0-9][a-z0-9-]{0,79}$/, 'Invalid template'),
    practiceName: z.string().trim().max(200).optional(),
  }),
  z.strictObject({
    ...specs,
    name: z.string().trim().min(1).max(200),
    mode,
    template: z.object({
      kind: z.enum(['standard', 'custom']),
      id: z.string().min(1).max(200),
      version: z.int().min(1),
    }),
  }),
])

/**
 * Fields may be left out, but a misspelt one refuses the patch instead of being ignored. The
 * header text can be null but not empty. As a slug, 'new-client' passes, while 'new--client' and
 * '-new' don't.
 */
const formPatch = z
  .strictObject({
    ...names,
    mode,
    hosted_page_enabled: z.boolean(),
    embed_enabled: z.boolean(),
    show_practice_branding: z.boolean(),
    show_hipaa_badge: z.boolean(),
    show_hosted_header: z.boolean(),
    hosted_header_text: z.string().min(1).max(240).nullable(),
    form_slug: z
      .string()
      .min(3)
      .max(80)
      .regex(/^[a-z0-9]+(?:-[a-z0-9]+)*$/),
    new_client_inquiry: z.boolean(),
  })
  .partial()

/**
 * When it is left out, publishing doesn't compare versions.
 */
const version = { config_version: z.int().min(0).optional() }

/**
 * The later `name` replaces the one from `names`, so a draft can be saved while its name is still
 * empty. saved_at is required here, yet saving sets it anew.
 */
const draft = z.object({
  ...specs,
  ...names,
  name: z.string().max(200),
  ...version,
  saved_at: z.number(),
})

/**
 * The limit counts characters of the whole data URL, which makes the image itself at most about 3
 * MB.
 */
const qrCode = z.object({
  name: z.string().max(120),
  dataUrl: z
    .string()
    .max(4 * 1024 * 1024)
    .regex(/^data:image\/png;base64,[A-Za-z0-9+/=]+$/),
})

async function saveQrPng({ name, dataUrl }: z.output<typeof qrCode>): Promise<{ saved: boolean }> {
  // 'Intake / New Client' loses the slash and becomes 'Intake-New-Client', since a run of spaces
  // turns into one hyphen. Letters of any script stay. A name made only of symbols ends up empty
  // and becomes 'form'.
  const stem =
    name
      .replace(/[^\p{L}\p{N} _-]/gu, '')
      .trim()
      .replace(/\s+/g, '-')
      .slice(0, 80) || 'form'
  // The schema has made sure of the prefix, so the first comma is where the base64 text begins.
  const bytes = Buffer.from(dataUrl.slice(dataUrl.indexOf(',') + 1), 'base64')
  const result = await startSaving()({
    title: 'Save QR code',
    name: `${stem}-qr.png`,
    isNeutral: true,
    filterName: 'PNG image',
    bytes,
  })
  // An error is thrown for the caller to show. A result with neither an error nor a path gives
  // saved: false.
  if ('error' in result) throw new Error(result.error)
  return { saved: 'path' in result }
}

export const formHandlers: HandlersOf<typeof forms> = {
  FORMS_LIST: async () => (await service()).list(),
  FORMS_GET_CONFIG: checked(formAlone, async ({ formId }) => (await service()).getConfig(formId)),
  FORMS_CREATE: checked(formsCreateInput, async (input) => (await service()).createForm(input as NewForm)),
  FORMS_UPDATE: checked(ofForm({ patch: formPatch }), async ({ formId, patch }) =>
    (await service()).update(formId, patch as FormPatch),
  ),
  FORMS_PUBLISH: checked(ofForm({ input: z.object({ ...names, ...specs, ...version }) }), async ({ formId, input }) =>
    (await service()).publish(formId, input),
  ),
  FORMS_SET_DAYS_OFF: checked(
    ofForm({ days: z.array(z.string().refine(isDay)).max(366), off: z.boolean() }),
    async ({ formId, days, off }) => (await service()).setDaysOff(formId, days, off),
  ),
  FORMS_SET_WAITLIST: checked(ofForm({ on: z.boolean() }), async ({ formId, on }) =>
    (await service()).setWaitlist(formId, on),
  ),
  FORMS_SET_ENABLED: checked(ofForm({ enabled: z.boolean() }), async ({ formId, enabled }) =>
    (await service()).setEnabled(formId, enabled),
  ),
  FORMS_SET_RECIPIENTS: checked(
    ofForm({ mode: z.enum(['all', 'selected']), ids: z.array(z.string().max(200)).max(50) }),
    async ({ formId, mode, ids }) => (await service()).setRecipients(formId, mode, ids),
  ),
  FORMS_SET_NOTIFY_EMAILS: checked(ofForm({ emails: z.array(z.email()).max(50) }), async ({ formId, emails }) =>
    (await service()).setNotifyEmails(formId, emails),
  ),
  FORMS_SET_ORIGINS: checked(ofForm({ origins: z.array(origin).max(50) }), async ({ formId, origins }) =>
    (await service()).setOrigins(formId, origins),
  ),
  FORMS_REMOVE: checked(formAlone, async ({ formId }) => (await service()).remove(formId)),
  FORMS_DUPLICATE: checked(formAlone, async ({ formId }) => (await service()).duplicate(formId)),
  FORMS_PEOPLE: async () => (await service()).people(),
  FORMS_PREVIEW: checked(
    z.object({ ...specs, title: names.public_title, description: names.public_description }),
    async (input) => (await service()).preview(input),
  ),
  FORMS_SAVE_QR_PNG: checked(qrCode, saveQrPng),
  FORMS_EMBED_SNIPPET: checked(ofForm({ origin, rotate: z.boolean().optional() }), async ({ formId, origin, rotate }) =>
    (await service()).embedSnippet(formId, origin, rotate),
  ),
  FORMS_DOMAINS: async () => (await service()).domains(),
  FORMS_ADD_DOMAIN: checked(z.object({ domain: z.string().regex(/^[a-z0-9.-]{3,253}$/i) }), async ({ domain }) =>
    (await service()).addDomain(domain.toLowerCase()),
  ),
  // Takes no path from the caller: the file is the one that choosePdf returns in the service.
  FORMS_PICK_PDF: async () => (await service()).pickPdf(),
  FORMS_GET_DRAFT: checked(formAlone, async ({ formId }) => (await service()).getDraft(formId)),
  FORMS_SAVE_DRAFT: checked(ofForm({ draft }), async ({ formId, draft }) => (await service()).saveDraft(formId, draft)),
  FORMS_CLEAR_DRAFT: checked(formAlone, async ({ formId }) => (await service()).clearDraft(formId)),
  FORMS_COUNT_DRAFTS: async () => (await service()).countDrafts(),
}
