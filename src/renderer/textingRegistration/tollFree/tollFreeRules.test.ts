/*
 * Pins down the form rules at their edges: lengths, the opt-out word, links, phone numbers, what
 * is sent, blockers and the size of the consent form. The cases start from `good`, a form without
 * errors, and change one thing at a time. They call the functions directly and need no dialog or
 * service.
 */
import { expect, test } from 'vitest'

import type { TollFreeForm, TollFreeVerificationRecord } from '#shared/lines/textingRegistration.ts'

import {
  consentFileProblem,
  EMPTY_TOLL_FREE_FORM,
  hardBlockers,
  tollFreeContentOf,
  tollFreeFormErrors,
} from './tollFreeRules.ts'

/**
 * Several values sit right at a limit: both long texts have the minimum of 40 characters, and
 * `sample1` has exactly 20. Raising a minimum therefore breaks the cases below.
 */
const good: TollFreeForm = {
  ...EMPTY_TOLL_FREE_FORM,
  use_case: 'Mixed',
  message_volume: '100',
  description: 'x'.repeat(40),
  message_flow: 'x'.repeat(40),
  sample1: 'See you. Reply STOP.',
  sample2: 'See you. Reply stop.',
  contact_first_name: 'Dana',
  contact_last_name: 'Reyes',
  contact_email: 'dana@example.com',
  contact_phone: '1 512 555 0123',
}

// Each case changes a single field. The 39 letters plus a space show that length is counted after
// trimming; "stopped" and "nonstop" show that STOP must be a whole word. Four link entries pass
// because three are blank and don't count towards the limit of 3. The last number is the line's
// own in another notation.
test.each<{ change: Partial<TollFreeForm>; error: string | undefined }>([
  { change: { description: `${'x'.repeat(39)} ` }, error: 'At least 40 characters' },
  { change: { sample1: 'We stopped this nonstop' }, error: 'Include how to opt out, e.g. "Reply STOP to opt out"' },
  { change: { opt_in_methods: [] }, error: 'Choose at least one' },
  { change: { opt_in_image_urls: ['', ' ', 'https://a.example/x', ''] }, error: undefined },
  { change: { opt_in_image_urls: ['http://a.example'] }, error: 'Each link must be a public https:// address' },
  { change: { opt_in_image_urls: ['https://intranet/x'] }, error: 'Each link must be a public https:// address' },
  { change: { contact_phone: '(512) 155-0123' }, error: 'Enter a US phone number' },
  { change: { contact_phone: '833.555.0130' }, error: 'Use a different number from the one being verified' },
])('$change gives $error', ({ change, error }) => {
  // The name of the changed field is also where the error must appear. Comparing the whole object
  // proves that no other field reports one.
  const [field = ''] = Object.keys(change)
  const errors = tollFreeFormErrors({ ...good, ...change }, '+18335550130')
  expect(errors).toEqual(error ? { [field]: error } : {})
})

test('the details are sent clean, with a whole number and without blank links', () => {
  const form = { ...good, help_message: ' ', opt_in_image_urls: ['', ' https://a.example/x '] }
  expect(tollFreeContentOf(form)).toMatchObject({
    help_message: null,
    opt_in_image_urls: ['https://a.example/x'],
    contact_phone: '+15125550123',
  })
})

test('missing business details stop nobody who can still enter them', () => {
  const blockers = [{ code: 'BUSINESS_INFO_INCOMPLETE', message: 'Incomplete' }]
  const found = (registered: boolean) =>
    hardBlockers({ blockers, business: { registered } } as TollFreeVerificationRecord).length
  expect([found(false), found(true)]).toEqual([0, 1])
})

test('a consent form of 700 KB is accepted, one byte more is not', () => {
  // The limit is 700 × 1024 = 716,800 bytes and includes that value. The GIF is 1 byte long, so
  // only its type can be the reason for refusing it.
  const problem = (size: number, type = 'image/png') => consentFileProblem({ size, type })
  expect([problem(716_800), problem(716_801), problem(1, 'image/gif')]).toEqual([
    null,
    expect.stringContaining('700 KB or smaller'),
    'Choose a PDF, PNG or JPEG file.',
  ])
})
