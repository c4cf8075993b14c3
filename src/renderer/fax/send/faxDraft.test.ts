/*
 * Pins down how typed text, past faxes and the kept cover default decide what a fax draft becomes.
 * Most cases build a draft with `draftOf` and pass it through `resolveDraft`, overriding the
 * shared context where past faxes matter. The repeat warning and the page limit are checked on
 * `wasRepeated` and `faxSendBlocker` directly.
 */
import { expect, test } from 'vitest'

import { wasRepeated } from '#renderer/fax/model/faxRules.ts'
import type { FaxNumber, FaxRecord } from '#shared/practice/fax.ts'

import { draftOf, faxSendBlocker, resolveDraft, typedRecipient } from './faxDraft.ts'

const TO = '+15125550142'
const context = { numbers: [{ id: 'n1' } as FaxNumber], faxContacts: [], contactsOn: true, faxes: [] }

test.each([
  { typed: '1 512 555 0142', to: TO },
  { typed: '+1 512 555 0142', to: TO },
  { typed: '+47 22 33 44 55', to: null },
  { typed: '0472233445 5', to: null },
  { typed: '011 47 22 33 44 55', to: null },
  { typed: '512555014299', to: null },
])('"$typed", typed or pasted, is the recipient $to', ({ typed, to }) => {
  // Each key is added to text that is already formatted, so the formatter has to cope with its own
  // output as well as with a raw paste.
  const keyByKey = typed.split('').reduce((text, key) => typedRecipient(text + key), '')
  for (const toText of [keyByKey, typedRecipient(typed)])
    expect(resolveDraft({ ...draftOf({}), toText }, context).to).toBe(to)
})

test.each([
  { why: 'only failed sends', fax: { direction: 'outbound', status: 'failed' }, first: true },
  { why: 'only received faxes', fax: { direction: 'inbound', status: 'received' }, first: true },
  { why: 'a delivered fax', fax: { direction: 'outbound', status: 'delivered' }, first: false },
])('a number with $why gets the cover and the warning: $first', ({ fax, first }) => {
  const faxes = [{ ...fax, number: TO } as FaxRecord]
  // `draftOf` leaves `coverOn` and `coverDefault` null here, so `cover` falls through to
  // `firstFax`.
  expect(resolveDraft(draftOf({ to: TO }), { ...context, faxes })).toMatchObject({ firstFax: first, cover: first })
})

test('the cover page is decided when the number is chosen, whatever goes there while the fax is written', () => {
  const first = draftOf({ to: TO })
  const { coverDefault } = resolveDraft(first, context)
  const faxes = [{ direction: 'outbound', status: 'delivered', number: TO } as FaxRecord]
  // `TO` keeps its stored default of true despite the delivered fax. The other two differ from
  // `coverDefault.to`, so they are decided anew: false for 0143, which has a delivered fax, and
  // true for 0144, which has none.
  const cover = (to: string) =>
    resolveDraft(
      { ...first, coverDefault, toText: to },
      { ...context, faxes: [...faxes, { ...faxes[0], number: '+15125550143' } as FaxRecord] },
    ).cover
  expect([TO, '+15125550143', '+15125550144'].map(cover)).toEqual([true, false, true])
})

test('sending a failed fax again warns once a repeat is on its way, and not of earlier or failed ones', () => {
  // The fax being sent again was created at 5, so 6 is a later send and 4 an earlier one.
  const warns = (fax: Partial<FaxRecord>) =>
    wasRepeated({ createdAt: 5 }, TO, [{ direction: 'outbound', number: TO, ...fax } as FaxRecord])
  expect(warns({ status: 'sending', createdAt: 6 })).toBe(true)
  expect(warns({ status: 'failed', createdAt: 6 })).toBe(false)
  expect(warns({ status: 'delivered', createdAt: 4 })).toBe(false)
})

test('50 pages may go with a cover page, 51 may not', () => {
  const resolved = resolveDraft(draftOf({ to: TO, coverOn: true }), context)
  expect([50, 51].map((pages) => faxSendBlocker(resolved, pages))).toEqual([
    null,
    expect.stringContaining('up to 50 pages'),
  ])
})
