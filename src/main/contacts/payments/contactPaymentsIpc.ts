/*
 * Ties each payments channel to one call of the payments service and describes its arguments with
 * zod schemas. These cover shape and length; whether a day exists or a person can be found is
 * decided by the service.
 */
import { z } from 'zod'

import { checked, type HandlersOf } from '#main/ipc/handlers.ts'
import { BCP47_RE, CHANNEL_PREF_VALUES, PAYER_NAME_MAX, PAYER_RELATIONS } from '#shared/clients/contactPayments.ts'
import type { contactPayments } from '#shared/ipcChannels/contacts.ts'

/**
 * Loads the service at the first call rather than with the handlers; later calls get the same
 * module instance.
 */
const service = async () => (await import('./contactPaymentsService.ts')).contactPayments

export const personIdSchema = z.string().regex(/^[A-Za-z0-9_.:-]{1,100}$/, 'Invalid person id')
/**
 * Strict, so an argument with an unknown key is rejected instead of having it dropped.
 */
const ofPerson = <Shape extends z.ZodRawShape>(shape: Shape) => z.strictObject({ personId: personIdSchema, ...shape })

/**
 * Text is trimmed before its length is checked, so a name of spaces fails. Either a phone or an
 * email is enough.
 */
const payerSchema = z
  .strictObject({
    name: z.string().trim().min(1).max(PAYER_NAME_MAX),
    relation: z.enum(PAYER_RELATIONS),
    phone: z.string().trim().min(1).max(32).optional(),
    email: z.string().trim().min(3).max(254).optional(),
  })
  .refine(({ phone, email }) => phone ?? email, 'A mobile or an email is needed')

const languageSchema = z.strictObject({
  preferredLanguage: z.string().max(35).regex(BCP47_RE).nullable(),
  needsCommunicationAids: z.boolean(),
})

/**
 * Checks the pattern only: 2026-02-30 passes here and is turned down by `setLanguageOptOut`.
 */
const daySchema = z.string().regex(/^\d{4}-\d{2}-\d{2}$/)

export const CONTACT_PAYMENTS_HANDLERS: HandlersOf<typeof contactPayments> = {
  CONTACT_PAYMENTS_CONTEXT: async () => (await service()).context(),
  CONTACT_PAYMENTS_SET_PAYER: checked(ofPerson({ payer: payerSchema.nullable() }), async ({ personId, payer }) =>
    (await service()).setPayer(personId, payer),
  ),
  CONTACT_PAYMENTS_SET_CHANNEL_PREF: checked(
    ofPerson({ value: z.enum(CHANNEL_PREF_VALUES) }),
    async ({ personId, value }) => (await service()).setChannelPref(personId, value),
  ),
  CONTACT_PAYMENTS_SET_FEES: checked(ofPerson({ on: z.boolean() }), async ({ personId, on }) =>
    (await service()).setMissedVisitFees(personId, on),
  ),
  CONTACT_PAYMENTS_SET_LANGUAGE: checked(ofPerson({ value: languageSchema }), async ({ personId, value }) =>
    (await service()).setLanguage(personId, value),
  ),
  CONTACT_PAYMENTS_SET_LANGUAGE_OPT_OUT: checked(ofPerson({ date: daySchema.nullable() }), async ({ personId, date }) =>
    (await service()).setLanguageOptOut(personId, date),
  ),
  CONTACT_PAYMENTS_RESEND: checked(ofPerson({}), async ({ personId }) => (await service()).resend(personId)),
}
