/*
 * Checks the rules for what is typed or drawn in the flow: the account and address forms, the
 * patch made from the account form, the proof file and the signature. Most tests are tables whose
 * rows change one sound example, so a row shows only what matters to it. The form tables compare
 * the names of the refused fields, in the order in which the validators list them, and not the
 * messages.
 */
import { expect, test } from 'vitest'

import { testPort } from '#shared/account/testPort.ts'

import { billFileCheck } from './billFile.ts'
import { accountPatch, validateAccount, validateAddress, type AccountForm, type AddressForm } from './portForms.ts'
import { hasSignature, normalizeStrokes, sameSignerName } from './signature.ts'

/**
 * The same number as the form's `btn` in another notation, so the number that moves is also the
 * account's main number.
 */
const PHONE = '+15125550134'
const ACCOUNT: AccountForm = {
  carrierName: 'AT&T',
  accountNumber: '4821',
  pin: '',
  btn: '(512) 555-0134',
  otherNumbersStay: false,
  newBtn: '',
}
/**
 * Nothing is on file and the line isn't mobile: an account number must be typed, a PIN needn't be.
 */
const EMPTY = testPort({
  phone_number: PHONE,
  wireless: false,
  details: { ...testPort().details, account_number_set: false, pin_set: false },
})
const ON_FILE = { ...EMPTY, details: { ...EMPTY.details, account_number_set: true, pin_set: true } }
const STAY = { otherNumbersStay: true }

// With `STAY` the main number moves away from others, so a new one is needed, and it can't be the
// moving number itself. The last row has another main number, which lifts the demand.
test.each<{ form?: Partial<AccountForm>; port?: typeof EMPTY; pinRequired?: boolean; wrong: string[] }>([
  { wrong: [] },
  {
    form: { carrierName: 'A', accountNumber: ' ', btn: '1', otherNumbersStay: null },
    wrong: ['carrierName', 'accountNumber', 'btn', 'otherNumbersStay'],
  },
  { form: { accountNumber: '' }, port: ON_FILE, pinRequired: true, wrong: [] },
  { port: { ...EMPTY, wireless: true }, wrong: ['pin'] },
  { pinRequired: true, wrong: ['pin'] },
  { form: STAY, wrong: ['newBtn'] },
  { form: { ...STAY, newBtn: PHONE }, wrong: ['newBtn'] },
  { form: { ...STAY, btn: '(512) 555-0100' }, wrong: [] },
])('account $form: $wrong', ({ form, port = EMPTY, pinRequired = false, wrong }) => {
  expect(Object.keys(validateAccount({ ...ACCOUNT, ...form }, port, { pinRequired }))).toEqual(wrong)
})

test('a new main number is sent only when the old one moves away from others', () => {
  const form = { ...ACCOUNT, ...STAY, newBtn: '512 555 0100' }
  expect(accountPatch(form, PHONE)).toMatchObject({ btn: PHONE, new_billing_phone_number: '+15125550100' })
  expect(accountPatch({ ...form, otherNumbersStay: false }, PHONE)).toMatchObject({ new_billing_phone_number: null })
  // An empty PIN leaves out the key altogether instead of sending an empty value.
  expect(accountPatch(form, PHONE)).not.toHaveProperty('pin')
})

/**
 * Sound although unusual: Puerto Rico counts as a state, the spaces around the ZIP code are
 * trimmed, and a name may have three words.
 */
const ADDRESS: AddressForm = {
  entityName: 'Willow',
  street: '1 Elm St',
  extended: '',
  city: 'Austin',
  state: 'PR',
  postalCode: ' 78701-1234 ',
  authPersonName: 'Ana María Ruiz',
  authPersonTitle: '',
}

// "78701-12" fails because the extension needs four digits, and " Ana " is one word once trimmed.
test.each<{ form: Partial<AddressForm>; wrong: string[] }>([
  { form: {}, wrong: [] },
  {
    form: { state: 'GU', postalCode: '78701-12', authPersonName: ' Ana ' },
    wrong: ['state', 'postalCode', 'authPersonName'],
  },
])('address $form: $wrong', ({ form, wrong }) => {
  expect(Object.keys(validateAddress({ ...ADDRESS, ...form }))).toEqual(wrong)
})

// The limit is 10 × 1024 × 1024 = 10,485,760 bytes, and that size still passes. Without a type the
// extension decides, in any case; "scan" passes by its type alone. "constructor" is a property
// that plain objects inherit, so a careless lookup by name would find something.
test.each<[name: string, size: number, type: string, answer: object]>([
  ['Bill.PDF', 10_485_760, '', { mime: 'application/pdf' }],
  ['scan', 1, 'image/png', { mime: 'image/png' }],
  ['bill.pdf', 10_485_761, '', { error: expect.stringContaining('larger than 10 MB') }],
  ['bill.pdf', 0, '', { error: 'That file is empty.' }],
  ['photo.heic', 1, 'image/heic', { error: expect.stringContaining('PDF, PNG or JPEG') }],
  ['constructor', 1, '', { error: expect.stringContaining('PDF, PNG or JPEG') }],
])('the proof %s of %i bytes', (name, size, type, answer) => expect(billFileCheck(name, size, type)).toEqual(answer))

test('a drawing is thinned, keeps the ends of its strokes and stays within the pad', () => {
  // x runs from -50 to 649.9 on a pad 480 wide, so both ends lie outside and are held at 0 and 1;
  // y is 80 / 160 = 0.5. Every second of 7000 points makes 3500, and the last point is added:
  // 3501.
  const long = Array.from({ length: 7000 }, (_, index) => ({ x: index / 10 - 50, y: 80 }))
  const [stroke = []] = normalizeStrokes([long, []], 480, 160)
  expect(stroke).toHaveLength(3501)
  expect([stroke[0], stroke.at(-1)]).toEqual([
    [0, 0.5],
    [1, 0.5],
  ])
})

// From (0.1, 0.5) a move of 0.3 is enough, across or down; 0.29 isn't.
test.each([
  { to: [0.4, 0.5], counts: true },
  { to: [0.39, 0.5], counts: false },
  { to: [0.1, 0.8], counts: true },
] as const)('a line to $to is a signature: $counts', ({ to: [x, y], counts }) => {
  expect(
    hasSignature([
      [
        [0.1, 0.5],
        [x, y],
      ],
    ]),
  ).toBe(counts)
})

// Case, accents, apostrophes, hyphens and a final period don't matter, but a missing middle name
// does. Digits alone are no name, even when both sides are equal.
test.each([
  ['ana maria oneil-ruiz.', 'Ana María O’Neil Ruiz', true],
  ['Ana Ruiz', 'Ana María Ruiz', false],
  ['123', '123', false],
])('"%s" signs as "%s": %s', (typed, required, same) => expect(sameSignerName(typed, required)).toBe(same))
