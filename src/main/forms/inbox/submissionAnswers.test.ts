/*
 * Checks how raw form fields turn into readable answers, a guessed contact and a harmless file
 * name. Most cases are table rows of input and expected output, compared with toMatchObject, so a
 * row names only the properties it is about. One test instead runs the contact guess over the
 * phone fields of all standard templates.
 */
import { expect, test } from 'vitest'

import { STANDARD_TEMPLATES } from '#main/formTemplates/catalogue/standardTemplates.ts'

import { safeFileName } from './safeFileName.ts'
import { answersFor, contactFrom } from './submissionAnswers.ts'

/**
 * The size is text on purpose: the file case expects it back as the number 12.
 */
const file = { __kivo_file: true, blob_id: 'b', file_name: 'a.png', size_bytes: '12' }

test.each([
  { why: 'false and zero are answers', value: [false, 0, '', null], gives: { text: 'No, 0' } },
  {
    why: 'choices read as their labels, "Other" as its words',
    value: ['a', 'b', '__other__'],
    gives: { text: 'Apple, b, Sleep' },
  },
  {
    why: 'a booking reads as its time, and how and with whom the client expects the visit',
    value: { slot_start: '2025-03-04T14:30:00', id: 'x', modality: 'virtual', clinician_name: 'Sam Okafor' },
    gives: { text: 'Tue, Mar 4 at 2:30 PM · Video · with Sam Okafor' },
  },
  {
    why: 'a place on the waitlist does not read as a booked day',
    value: { waitlist: true, waitlist_date: '2025-03-04', clinician_sub: 'sam' },
    gives: { text: 'Waitlist for Tue, Mar 4' },
  },
  {
    why: 'another record reads as its plain values',
    value: { line1: ' 1 Elm ', no: 4, in: {} },
    gives: { text: '1 Elm, 4' },
  },
  {
    why: 'only file references count',
    value: ['x', file],
    gives: { kind: 'files', files: [{ index: 0, size_bytes: 12 }] },
  },
  {
    why: 'a signature keeps only a PNG or JPEG, and only a full time',
    value: { drawn_signature: 'data:image/svg+xml;base64,AAAA', typed_name: null, captured_at: '2025-03-04' },
    gives: { kind: 'signature', text: '', signatureImage: null, signedAt: null },
  },
  {
    why: 'markup after the image is refused',
    value: { drawn_signature: 'data:image/png;base64,AA"><b>' },
    gives: { signatureImage: null },
  },
])('answersFor: $why', ({ value, gives }) => {
  // Each value is the answer to the one question q, with "Sleep" as its "Other" words and a label
  // for choice "a" alone, which is why "b" reads as itself. The array must match in length, so
  // q__other may not appear as an answer of its own.
  expect(answersFor({ q: value, q__other: 'Sleep' }, {}, { q: { a: 'Apple' } })).toMatchObject([gives])
})

test('answers follow the form’s order, with their parts joined and the unlabelled ones last', () => {
  // The two name parts arrive last name first and must still read "Ana Ruiz". "skipped" has a
  // label but no field, so it gives no answer, and __hp is dropped.
  const fields = { first_name: 'x', who__last: 'Ruiz', who__first: 'Ana', terms__ack: true, __hp: '' }
  const answers = answersFor(fields, { terms: 'Terms', skipped: 'Skipped', who: 'Name' })
  expect(answers.map(({ label, text }) => `${label}: ${text}`)).toEqual([
    'Terms: Yes',
    'Name: Ana Ruiz',
    'First name: x',
  ])
})

// Order matters in several rows: a name record beats a typed name, and the first fitting email or
// phone wins. "555 010" has six digits, one short of the seven required. The answer with 500,000
// dots guards against slow address matching.
test.each([
  {
    fields: { 'emergency contact name': 'Ben', username: 'ana1', 'full name': ' Ana Ruiz ' },
    gives: { name: 'Ana Ruiz' },
  },
  { fields: { guardian: { full_name: 'Ben' }, name: 'Typed', client: { firstName: 'Ana' } }, gives: { name: 'Ana' } },
  { fields: { name: 'W'.repeat(20_000) }, gives: { name: 'W'.repeat(254) } },
  { fields: { last_name: 'Ruiz', first_name: 'Ana' }, gives: { name: 'Ana Ruiz' } },
  { fields: { 'Name of the client, parent or guardian': { full_name: 'Ana' } }, gives: { name: 'Ana' } },
  { fields: { 'What should we know before the first session?': 'A secret' }, gives: { name: null } },
  {
    fields: { note: 'a@b.co', email: 'c@d.co', phone: '555 010', cell: '503 555 0142' },
    gives: { email: 'a@b.co', phone: '503 555 0142' },
  },
  {
    fields: { 'Pharmacy name': 'Elm Drugs', 'Pharmacy phone': '503 555 0142', 'Spouse’s email': 'ben@example.com' },
    gives: { name: null, email: null, phone: null },
  },
  {
    fields: { 'Preferred name': 'Al', 'Preferred phone': '503 555 0142', 'Work phone': '503 555 0100' },
    gives: { name: null, phone: '503 555 0142' },
  },
  { fields: { note: `a@${'.'.repeat(500_000)} x` }, gives: { name: null, email: null, phone: null } },
])('contactFrom gives $gives', ({ fields, gives }) => expect(contactFrom(fields)).toMatchObject(gives))

test('in no template does someone else’s phone pass for the client’s, whatever the client leaves blank', () => {
  // Each phone field is tried alone, so no client number can hide a wrong match.
  const phones = STANDARD_TEMPLATES.flatMap(({ form_spec: { elements } }) =>
    elements.flatMap(({ id, type, label = '' }) =>
      type === 'phone' && contactFrom({ [id]: '503 555 0142' }, { [id]: label }).phone ? id : [],
    ),
  )
  const guardians = ['guardian_phone', 'guardian1_cell', 'guardian1_phone', 'guardian2_cell']
  // A new template phone that passes for the client's fails this until its id is listed.
  expect(new Set(phones)).toEqual(new Set(['phone', 'client_phone', 'backup_phone', 'safe_phone', ...guardians]))
})

// In the last row, 120 characters less 4 for ".pdf" leave 116.
test.each([
  ['../x', '_x'],
  ['. .report?.pdf', 'report_.pdf'],
  ['...', 'file'],
  [`${'a'.repeat(200)}.pdf`, `${'a'.repeat(116)}.pdf`],
])('safeFileName(%j)', (name, safe) => expect(safeFileName(name)).toBe(safe))
