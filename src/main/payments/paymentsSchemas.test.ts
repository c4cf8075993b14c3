/*
 * Runs one table of inputs through the payments schemas and checks whether each is accepted. The
 * rows start from a valid link request and a valid payer, and change as little as the case needs.
 * A row without an error must pass; a row with one must fail with a message that contains it.
 */
import { expect, test } from 'vitest'

import {
  accountKeySchema,
  askOwnerSchema,
  createSchema,
  listInput,
  payoutsListSchema,
  searchSchema,
} from './paymentsSchemas.ts'

/**
 * Upper case on purpose to the pattern, which ignores case. The row with a wrong version replaces
 * the first "-4", so the third group 469F becomes 969F, and 9 lies outside the accepted 1 to 8.
 */
const draftKey = '0F8FAD5B-D9CB-469F-A165-70867728950E'
const item = { label: ' Visit ', amountCents: 100, quantity: 1 }
const create = { draftKey, items: [item], channel: 'link' }
const payer = { name: 'Marisol', relation: 'Parent', phone: '+15035550179' }

// An empty error means the input must fail with no particular wording expected, since those
// messages come from zod. In the email row the request has its own address, but the payer has
// none, and a payer's details replace the request's own.
test.each([
  { why: 'a link needs no address', schema: createSchema, input: create },
  { why: 'a text goes from a line', schema: createSchema, input: { ...create, channel: 'text', payer, lineId: 'l' } },
  {
    why: 'a text without a line',
    schema: createSchema,
    input: { ...create, channel: 'text', payer },
    error: 'A text needs a number and a line',
  },
  {
    why: 'an email to a payer without an address',
    schema: createSchema,
    input: { ...create, channel: 'email', email: 'a@example.com', payer },
    error: 'An email needs an address',
  },
  {
    why: 'less than a dollar',
    schema: createSchema,
    input: { ...create, items: [{ ...item, amountCents: 99 }] },
    error: '',
  },
  {
    why: 'an item of both kinds',
    schema: createSchema,
    input: { ...create, items: [{ ...item, serviceId: 's' }] },
    error: '',
  },
  { why: 'an odd expiry', schema: createSchema, input: { ...create, expiresInDays: 5 }, error: '' },
  {
    why: 'a key of no known version',
    schema: accountKeySchema,
    input: { draftKey: draftKey.replace('-4', '-9') },
    error: 'Invalid draft key',
  },
  {
    why: 'a refund ask without a request',
    schema: askOwnerSchema,
    input: { draftKey, ask: { action: 'refund', toSub: 'kivo:dana', amountCents: 100 } },
    error: 'A refund ask names the request',
  },
  { why: 'the longest list', schema: listInput, input: { query: { limit: 100, from: '2026-03-01' } } },
  { why: 'a day that isn’t one', schema: listInput, input: { query: { from: '2026-13-01' } }, error: 'Invalid date' },
  { why: 'an unknown filter', schema: listInput, input: { query: { url: 'x' } }, error: '' },
  {
    why: 'a search within one client',
    schema: searchSchema,
    input: { text: 'a', query: { personId: 'p' } },
    error: '',
  },
  { why: 'a search for spaces', schema: searchSchema, input: { text: '  ', query: {} }, error: '' },
  { why: 'payouts from the start', schema: payoutsListSchema, input: undefined },
  {
    why: 'payouts after something else',
    schema: payoutsListSchema,
    input: { cursor: 'x_1' },
    error: 'Invalid payout id',
  },
])('$why', ({ schema, input, error }) => {
  const { success, error: found } = schema.safeParse(input)
  // Tests against undefined rather than for truthiness, because an empty error still marks a row
  // that must fail.
  expect(success).toBe(error === undefined)
  // A passing row compares '' with '', and an empty error is contained in whatever message comes
  // back, so this line adds a check only where wording is given.
  expect(found?.message ?? '').toContain(error ?? '')
})
