import { expect, test } from 'vitest'

import { contactNumberText, crisisDraftChanged, validateCrisisDraft, type CrisisDraft } from './crisis.ts'

const LINE = '+15035550110'
const draft = (...contacts: [name: string, number: string][]): CrisisDraft => ({
  mode: 'oncall_then_988',
  oncall: contacts.map(([name, number]) => ({ name, number })),
  ring_secs: 25,
})

const WHOLE = 'Enter a full phone number, like (555) 123-4567'

test.each([
  ['', 'Enter a phone number'],
  ['(503) 555-0142', undefined],
  ['+45 12 34 56 78', undefined],
  ['+1 503 555 014', WHOLE],
  ['+1 (503) 555-0142 ext 22', WHOLE],
  ['555-0142', WHOLE],
  ['911x', WHOLE],
  ['1-911', '911 can’t be an on-call contact. Use the clinician’s phone.'],
  ['503 555 0110', 'This is the line’s own number. Use the clinician’s phone.'],
])('an on-call contact at %j', (number, error) =>
  expect(validateCrisisDraft(draft(['Ana', number]), LINE).errors.contacts[0]?.number).toBe(error),
)

test.each<[why: string, draft: CrisisDraft, errors: object]>([
  [
    'a repeat names the first row that has the number, blank rows counted',
    draft([' ', ''], ['Ana', '5035550142'], ['', '+1 503 555 0142']),
    { contacts: [{}, {}, { name: 'Enter a name', number: 'Same number as contact 2' }] },
  ],
  ['blank rows are nobody', draft(['', ' ']), { form: 'Add at least one on-call contact, or choose 988 only' }],
  ['rings too long', { ...draft(['Ana', '5035550142']), ring_secs: 60.4 }, { ring: 'Choose 15 to 60 seconds' }],
])('the check of a draft: %s', (_why, checked, errors) =>
  expect(validateCrisisDraft(checked, LINE)).toMatchObject({ errors, config: null }),
)

test('a draft is saved without blank rows, and in the service’s form', () => {
  const saved = { ...draft(['Ana', '+15035550142'], ['Ben', '+4512345678']), ring_secs: 15 }
  const typed = { ...draft([' Ana ', '503.555.0142'], ['', ''], ['Ben', '+45 1234 5678']), ring_secs: 15.4 }
  expect(validateCrisisDraft(typed, LINE).config).toEqual(saved)
  expect(crisisDraftChanged(saved, { ...typed, ring_secs: 15 })).toBe(false)
  expect(['+15035550142', '+4512345678', '+1503555'].map(contactNumberText)).toEqual([
    '(503) 555-0142',
    '+45 1234 5678',
    '+1503555',
  ])
})
