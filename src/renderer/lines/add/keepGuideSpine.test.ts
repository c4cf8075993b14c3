/*
 * Checks the state and summary of each guide step in two views: moving through the guide, and
 * correcting a returned request.
 */
import { expect, test } from 'vitest'

import { keepGuideSpine, type GuidedPort } from './keepGuideSpine.ts'

const STEPS = ['number', 'account', 'loa', 'review'].map((key) => ({ key, title: key }))
const PORT: GuidedPort = {
  phone_number: '+15125550196',
  wireless: true,
  toll_free: false,
  details: { account_number_last4: '4821' },
  loa: { signed: true, stale: true, typed_name: 'Ana Ruiz', signed_at: null },
  bill: null,
  corrections: ['ACCOUNT_NUMBER_MISMATCH', 'ACCOUNT_NUMBER_REQUIRED', 'NEW_CODE'].map((code) => ({
    code,
    step: 'account',
    no_action: false,
  })),
}

// In the second case two codes share "Account number" and appear once, and the unlisted NEW_CODE
// becomes "Details". The stale signature asks to sign again without any correction for that step.
test.each([
  { at: 1, fixing: false, rows: ['done (512) 555-0196 · mobile · can move', 'current null', 'next null', 'next null'] },
  {
    at: -1,
    fixing: true,
    rows: ['done (512) 555-0196 · mobile', 'fix Account number, Details · fix', 'fix Sign again · fix', 'next null'],
  },
])('the guide’s steps at $at, fixing: $fixing', ({ at, fixing, rows }) => {
  const spine = keepGuideSpine(STEPS, at, PORT, { sent: false, fixing, sourceName: null })
  expect(spine.map(({ state, summary }) => `${state} ${summary}`)).toEqual(rows)
})
