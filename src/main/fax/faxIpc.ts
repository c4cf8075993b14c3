/*
 * Checks the arguments of the fax channels and hands them to the fax service, which does the work.
 * Handlers that take arguments are wrapped in checked with a zod schema that sets the shape and
 * the size limits; those without arguments call the service directly. PDFs cross this boundary as
 * Blobs while the service works with base64 text, so FAX_OPEN and FAX_SEND convert between the
 * two.
 */
import { z } from 'zod'

import { checked, recordId, type HandlersOf } from '#main/ipc/handlers.ts'
import { CONTACT_STATUSES } from '#shared/clients/contacts.ts'
import type { fax } from '#shared/ipcChannels/fax.ts'
import { FAX_CONTACT_KINDS, FAX_LABELS, MAX_FAX_BYTES, MAX_FAX_PAGES, MAX_PRINT_PAGES } from '#shared/practice/fax.ts'

/**
 * The import runs when a handler is called, not when this table is built, so loading the handlers
 * doesn't pull in the service and its dependencies. Later calls get the same module instance.
 */
const service = async () => (await import('./faxService.ts')).faxService

const upTo = (length: number) => z.string().max(length)
const oneFax = z.object({ faxId: recordId })
const kind = z.enum(FAX_CONTACT_KINDS)
const officeName = upTo(120).min(1)
/**
 * Only the length is checked here, so ten letters would pass. Whether it is a fax number is
 * decided further on: faxContactRecord, for one, returns null when faxE164 can't read it.
 */
const faxNumber = upTo(30).min(10)
const pageImages = (most: number) => z.array(upTo(20_000_000)).min(1).max(most)
/**
 * Nullish keeps a missing field and null apart, so a change can leave a field out or send null for
 * it.
 */
const about = { contactId: recordId.nullish(), label: z.enum(FAX_LABELS).nullish(), labelText: upTo(80).nullish() }

/**
 * A strict object refuses a request with an unknown key, where z.object would silently drop the
 * key. The PDF must be larger than 5 bytes, so 5 fails and 6 passes, and a file of exactly
 * MAX_FAX_BYTES still passes.
 */
const faxSendSchema = z.strictObject({
  faxNumberId: recordId,
  to: faxNumber,
  pdf: z.instanceof(Blob).refine(({ size }) => size > 5 && size <= MAX_FAX_BYTES, 'Invalid input'),
  cover: z
    .object({ toName: upTo(120).nullable(), subject: upTo(200).nullable(), note: upTo(2000).nullable() })
    .nullable(),
  toName: upTo(120).nullish(),
  saveContact: z.object({ name: officeName, kind }).nullish(),
  ...about,
  failedId: recordId.nullish(),
})

const faxUpdateSchema = z.strictObject({ done: z.boolean().optional(), ...about })

const faxNewContactSchema = z.strictObject({
  firstName: upTo(80),
  lastName: upTo(80),
  phone: upTo(30).nullable(),
  sharesPhone: z.boolean().exactOptional(),
  status: z.enum(CONTACT_STATUSES),
  referredByFaxContactId: recordId.nullable(),
  attach: z.boolean(),
})

const faxContactInputSchema = z.strictObject({
  name: officeName,
  faxNumber,
  kind,
  phone: upTo(30).nullish(),
  note: upTo(1000).optional(),
})

// The forms inbox handles FAX_SUBMISSION_PDF.
export const faxHandlers: HandlersOf<Omit<typeof fax, 'submissionPdf'>> = {
  FAX_LIST: async () => (await service()).list(),
  FAX_LIST_OLDER: checked(z.object({ cursor: upTo(512).min(1) }), async ({ cursor }) =>
    (await service()).listOlder(cursor),
  ),
  FAX_GET: checked(oneFax, async ({ faxId }) => (await service()).get(faxId)),
  FAX_OPEN: checked(oneFax, async ({ faxId }) => {
    const opened = await (await service()).open(faxId)
    // The success answer is rebuilt with a Blob in place of the base64 text. A refusal goes
    // through unchanged, so its code reaches the caller.
    return opened.ok ? { ok: true, pdf: new Blob([Buffer.from(opened.pdfB64, 'base64')]) } : opened
  }),
  FAX_SET_DONE: checked(oneFax.extend({ done: z.boolean() }), async ({ faxId, done }) =>
    (await service()).setDone(faxId, done),
  ),
  FAX_UPDATE: checked(oneFax.extend({ change: faxUpdateSchema }), async ({ faxId, change }) =>
    (await service()).update(faxId, change),
  ),
  FAX_CREATE_CONTACT: checked(oneFax.extend({ input: faxNewContactSchema }), async ({ faxId, input }) =>
    (await service()).createContact(faxId, input),
  ),
  FAX_REMOVE: checked(oneFax, async ({ faxId }) => (await service()).remove(faxId)),
  FAX_SEND: checked(faxSendSchema, async ({ pdf, ...input }) => {
    // The Blob is split off from the rest of the input, so the service gets only pdfB64. Base64
    // makes it a third larger: 3 MB of PDF becomes 4 MB of text.
    const pdfB64 = Buffer.from(await pdf.arrayBuffer()).toString('base64')
    return (await service()).send({ ...input, pdfB64 })
  }),

  FAX_DOWNLOAD: checked(oneFax, async ({ faxId }) => (await service()).download(faxId)),
  FAX_DOWNLOAD_CONFIRMATION: checked(oneFax, async ({ faxId }) => (await service()).downloadConfirmation(faxId)),
  FAX_PRINT: checked(z.object({ pages: pageImages(MAX_PRINT_PAGES) }), async ({ pages }) =>
    (await service()).print(pages),
  ),
  FAX_COMPOSE: checked(z.object({ images: pageImages(MAX_FAX_PAGES) }), async ({ images }) =>
    (await service()).composePdf(images),
  ),

  FAX_CONTACTS: async () => (await service()).contacts(),
  FAX_SAVE_CONTACT: checked(
    z.object({ input: faxContactInputSchema, existing: z.object({ id: recordId, rev: z.int().min(0) }).nullish() }),
    async ({ input, existing }) => (await service()).saveContact(input, existing ?? null),
  ),
  FAX_REMOVE_CONTACT: checked(z.object({ officeId: recordId }), async ({ officeId }) =>
    (await service()).removeContact(officeId),
  ),
  FAX_LABELS: async () => (await service()).labels(),

  // The display names in the channels below may be blank at this point. In createFaxNumbers,
  // ordering falls back to 'Fax' for a blank name, while renaming refuses it.
  FAX_NUMBERS: async () => (await service()).numbers(),
  FAX_SEARCH_NUMBERS: checked(z.object({ areaCode: upTo(10) }), async ({ areaCode }) =>
    (await service()).searchNumbers(areaCode),
  ),
  FAX_ORDER_NUMBER: checked(
    z.object({ phoneNumber: upTo(30), displayName: upTo(100) }),
    async ({ phoneNumber, displayName }) => (await service()).orderNumber(phoneNumber, displayName),
  ),
  FAX_RENAME_NUMBER: checked(z.object({ id: recordId, displayName: upTo(100) }), async ({ id, displayName }) =>
    (await service()).renameNumber(id, displayName),
  ),
  FAX_RELEASE_NUMBER: checked(
    z.object({ id: recordId, confirmPhoneNumber: upTo(30) }),
    async ({ id, confirmPhoneNumber }) => (await service()).releaseNumber(id, confirmPhoneNumber),
  ),
}
