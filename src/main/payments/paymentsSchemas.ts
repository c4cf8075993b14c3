/*
 * Defines the shapes that payments input must have before it is acted on. Small field schemas for
 * ids, amounts, dates and notes come first, and the request schemas are built from them. The
 * objects are strict, so an unknown key fails the input instead of being dropped. Optional fields
 * may be left out, but a key that is present with undefined is refused. Rules that span several
 * fields are refinements on the finished object.
 */
import { z } from 'zod'

import { recordId } from '#main/ipc/handlers.ts'
import { E164_RE } from '#shared/clients/phone.ts'
import {
  PAYMENTS_CHANNELS,
  PAYMENTS_EXPIRY_DAYS,
  PAYMENTS_LIMITS as LIMITS,
  PAYMENTS_METHODS,
  PAYMENTS_OTHER_WAY_METHODS,
  PAYMENTS_REFUND_REASONS,
  PAYMENTS_SEARCH_MAX_CHARS,
  PAYMENTS_TABS,
} from '#shared/practice/payments.ts'

import { PAYMENTS_PAYOUT_ID_RE, PAYMENTS_PERSON_ID_RE, PAYMENTS_SUB_RE } from './paymentsReaders.ts'

const PAYMENTS_DRAFT_KEY_RE = /^[0-9a-f]{8}-[0-9a-f]{4}-[1-8][0-9a-f]{3}-[89ab][0-9a-f]{3}-[0-9a-f]{12}$/i
/**
 * A day, optionally followed by T or a space, a time and an offset. It checks shape only:
 * 2026-13-01 matches here.
 */
const DATE_RE = /^\d{4}-\d{2}-\d{2}([T ][\d:.]+(Z|[+-]\d{2}:?\d{2})?)?$/

/**
 * Trimming runs before the length checks, so a text of spaces fails as empty, and ' Visit ' is
 * counted and passed on as the five characters of 'Visit'.
 */
const textOfLength = (most: number) => z.string().trim().min(1).max(most)
const personId = z.string().regex(PAYMENTS_PERSON_ID_RE, 'Invalid person id')
const member = z.string().regex(PAYMENTS_SUB_RE, 'Invalid member')
const draftKey = z.string().regex(PAYMENTS_DRAFT_KEY_RE, 'Invalid draft key')
const payoutId = z.string().regex(PAYMENTS_PAYOUT_ID_RE, 'Invalid payout id')
const cents = z.int().min(LIMITS.minCents).max(LIMITS.maxCents)
const quantity = z.int().min(LIMITS.minQuantity).max(LIMITS.maxQuantity)
const phone = z.string().max(LIMITS.phoneChars).regex(E164_RE, 'Invalid phone')
const email = z.email().max(LIMITS.emailChars)
const expiresInDays = z.literal(PAYMENTS_EXPIRY_DAYS)
const teamNote = textOfLength(LIMITS.teamNoteChars)
/**
 * Both tests are needed. The pattern keeps out the looser forms that Date.parse accepts, and
 * Date.parse turns down impossible values such as month 13.
 */
const date = z
  .string()
  .max(40)
  .refine((text) => DATE_RE.test(text) && !Number.isNaN(Date.parse(text)), 'Invalid date')

/**
 * For calls that take no input: either nothing or an empty object, but no stray keys.
 */
export const none = z.union([z.undefined(), z.strictObject({})])
export const byId = z.strictObject({ requestId: recordId })
/**
 * Base of the edit, paid and refund schemas below. Extending it keeps it strict and keeps both ids
 * required.
 */
export const onRequest = z.strictObject({ requestId: recordId, draftKey })

const listQuerySchema = z.strictObject({
  tab: z.enum(PAYMENTS_TABS).exactOptional(),
  status: z
    .string()
    .regex(/^[a-z_]{1,32}$/)
    .exactOptional(),
  from: date.exactOptional(),
  to: date.exactOptional(),
  sender: member.exactOptional(),
  serviceId: recordId.exactOptional(),
  method: z.enum(PAYMENTS_METHODS).exactOptional(),
  tipsOnly: z.boolean().exactOptional(),
  personId: personId.exactOptional(),
  appointmentId: recordId.exactOptional(),
  limit: z.int().min(1).max(100).exactOptional(),
})
export const listInput = z.strictObject({ query: listQuerySchema })
export const listMoreInput = z.strictObject({
  query: listQuerySchema,
  cursor: z.string().regex(/^[A-Za-z0-9_-]{1,512}$/),
})
/**
 * Because the query stays strict after the omission, a personId or limit in it makes the whole
 * search fail rather than being ignored.
 */
export const searchSchema = z.strictObject({
  text: textOfLength(PAYMENTS_SEARCH_MAX_CHARS),
  query: listQuerySchema.omit({ personId: true, limit: true }),
})

/**
 * An item is either a service, whose amount may be left out, or a free label, whose amount is
 * required. One that carries both serviceId and label matches neither strict shape and is refused.
 */
const items = z
  .array(
    z.union([
      z.strictObject({ serviceId: recordId, quantity, amountCents: cents.exactOptional() }),
      z.strictObject({ label: textOfLength(LIMITS.labelChars), amountCents: cents, quantity }),
    ]),
  )
  .min(1)
  .max(LIMITS.maxItems)

/**
 * The two refinements look for the address in one place: the payer if there is one, otherwise the
 * request itself. A payer without a phone therefore fails a text even when the request has its own
 * phone. A text also needs a lineId; a link needs no address at all.
 */
export const createSchema = z
  .strictObject({
    draftKey,
    items,
    channel: z.enum(PAYMENTS_CHANNELS),
    personId: personId.exactOptional(),
    phone: phone.exactOptional(),
    email: email.exactOptional(),
    payer: z
      .strictObject({
        name: textOfLength(80),
        relation: textOfLength(40),
        phone: phone.exactOptional(),
        email: email.exactOptional(),
      })
      .exactOptional(),
    appointmentId: recordId.exactOptional(),
    tipForSub: member.exactOptional(),
    teamNote: teamNote.exactOptional(),
    lineId: recordId.exactOptional(),
    expiresInDays: expiresInDays.exactOptional(),
    confirmDuplicate: z.boolean().exactOptional(),
    sendMode: z.enum(['now', 'scheduled']).exactOptional(),
  })
  .refine(({ channel, payer, lineId, ...own }) => channel !== 'text' || ((payer ?? own).phone && lineId), {
    error: 'A text needs a number and a line',
  })
  .refine(({ channel, payer, ...own }) => channel !== 'email' || (payer ?? own).email, {
    error: 'An email needs an address',
  })

/**
 * The version is required even though the other changes are optional. For the note, null and a
 * missing key are different inputs: null is accepted as a value, while leaving the key out says
 * nothing about the note.
 */
export const editSchema = onRequest.extend({
  change: z.strictObject({
    items: items.exactOptional(),
    expiresInDays: expiresInDays.exactOptional(),
    teamNote: teamNote.nullable().exactOptional(),
    version: z.int().min(0),
  }),
})
export const paidOtherWaySchema = onRequest.extend({
  paid: z.strictObject({ method: z.enum(PAYMENTS_OTHER_WAY_METHODS), amountCents: cents }),
})
export const refundSchema = onRequest.extend({
  refund: z.strictObject({ amountCents: cents, reason: z.enum(PAYMENTS_REFUND_REASONS).exactOptional() }),
})
/**
 * The request id is optional for a send ask, and the refinement makes it required once the action
 * is 'refund'.
 */
export const askOwnerSchema = z.strictObject({
  draftKey,
  ask: z
    .strictObject({
      action: z.enum(['send', 'refund']),
      toSub: member,
      amountCents: cents,
      personId: personId.exactOptional(),
      requestId: recordId.exactOptional(),
    })
    .refine(({ action, requestId }) => action !== 'refund' || requestId, {
      error: 'A refund ask names the request',
    }),
})
export const askTextingConsentSchema = z.strictObject({ lineId: recordId, phone })
/**
 * The whole input may be undefined, which asks for the first page; an empty object passes as well.
 */
export const payoutsListSchema = z.strictObject({ cursor: payoutId.exactOptional() }).optional()
export const payoutGetSchema = z.strictObject({ payoutId })
export const accountGetSchema = z.strictObject({ refresh: z.boolean().exactOptional() }).optional()
export const accountKeySchema = z.strictObject({ draftKey })
/**
 * The reference must be exactly 22 letters, digits, underscores or hyphens, and the retry field
 * has a single permitted value.
 */
export const approveSchema = z.strictObject({
  requestRef: z.string().regex(/^[A-Za-z0-9_-]{22}$/),
  retry: z.literal('after_sign_in').exactOptional(),
})
