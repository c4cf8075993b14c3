/*
 * Runs whoWrote against one invented family in which most members share a phone and an address, so
 * the name has to decide. Each row overrides parts of a default sender, who writes in February
 * 2026 from the shared phone and address, and gives the person_id expected, or undefined where
 * nobody fits or several do.
 */
import { expect, test } from 'vitest'

import type { PersonRecord } from '#shared/clients/contacts.ts'
import { pastOwnersOf } from '#shared/clients/phoneOwners.ts'

import { whoWrote } from './whoWrote.ts'

const [PHONE, EMAIL] = ['+15035550171', 'ruiz@example.com']
/**
 * `more` replaces whole arrays, so Lena no longer has the shared phone among her current ones.
 */
const member = (person_id: string, first_name: string, more = {}) =>
  ({ person_id, first_name, last_name: 'Ruiz', phones: [PHONE], emails: [EMAIL], ...more }) as PersonRecord

// She moved out in March.
const lena = member('lena', 'Lena', {
  phones: ['+15035550172'],
  emails: [],
  former_phones: [{ phone: PHONE, until: '2026-03-01T00:00:00Z', shared: true }],
  former_emails: [{ email: EMAIL, until: '2026-03-01T00:00:00Z' }],
})
/**
 * With no phone or address of her own, Zoe can be found only through her payer's details, current
 * or former.
 */
const zoe = member('zoe', 'Zoe', {
  phones: [],
  emails: [],
  usually_paid_by: { name: 'Ana Ruiz', relation: 'Parent', phone: PHONE, email: 'ana@example.com' },
  former_payer_phones: ['+15035550173'],
})
const eva = member('eva', 'Eva', { former_names: ['Eva Soto'] })
/**
 * Both Johns match "John Ruiz" exactly and share a phone, so neither is certain. "Nora Ruiz" is
 * exact for one contact alone, which drops Nora Jane.
 */
const namesakes = [member('father', 'John'), member('son', 'John'), member('jane', 'Nora Jane'), member('nora', 'Nora')]
const family = [member('amy', 'Amy'), member('ana', 'Ana'), eva, lena, zoe, ...namesakes]

test.each([
  { name: 'Ana Ruiz', who: 'ana' },
  { name: 'ana maria ruiz', who: 'ana' },
  { name: 'Leo Ruiz', who: undefined },
  { why: 'before she married', name: 'Eva Soto', who: 'eva' },
  { why: 'may be Amy or Ana', name: 'A. Ruiz', who: undefined },
  { why: 'may be anybody', name: null, who: undefined },
  { why: 'may be the father or the son', name: 'John Ruiz', who: undefined },
  { why: 'may be Nora Jane', name: 'Nora', who: undefined },
  { why: 'has a namesake with a longer name', name: 'Nora Ruiz', who: 'nora' },
  { why: 'while she had the phone', name: 'Lena Ruiz', who: 'lena' },
  { why: 'while she had the address', name: 'Lena Ruiz', phone: null, who: 'lena' },
  { why: 'after she gave it up', name: 'Lena Ruiz', at: '2026-04-01', who: undefined },
  { why: 'by the address alone', name: 'Amy Ruiz', phone: null, who: 'amy' },
  { why: 'whose mother pays', name: 'Zoe Ruiz', email: null, who: 'zoe' },
  { why: 'from her mother’s former phone', name: 'Zoe Ruiz', phone: '+15035550173', email: null, who: 'zoe' },
  { why: 'by her mother’s address', name: 'Zoe Ruiz', phone: null, email: 'ana@example.com', who: 'zoe' },
  { why: 'without either', name: 'Amy Ruiz', phone: null, email: null, who: undefined },
])(
  'of a family with one phone, $name wrote: $who $why',
  ({ name, who, at = '2026-02-01', phone = '(503) 555-0171', email = EMAIL }) => {
    // The default phone is formatted differently from PHONE, so these rows also need numbers to be
    // compared by their digits.
    const sender = { name, phone, email, at: Date.parse(at) }
    expect(whoWrote(sender, family, family.flatMap(pastOwnersOf))?.person_id).toBe(who)
  },
)

test('without a name it is the only one who has the phone', () => {
  // No name means no exact match, so the single fitting contact is taken.
  expect(whoWrote({ name: null, phone: PHONE, email: null, at: 0 }, [member('ana', 'Ana')], [])?.person_id).toBe('ana')
})
