/*
 * Fixes three rules of the terms dialog: which documents it shows, when they count as accepted,
 * and how the agreement names them.
 */
import { expect, test } from 'vitest'

import type { LegalStatus } from '#shared/account/legal.ts'

import { legalWords } from './legalCopy.ts'
import { legalDocsToShow, legalStatusStep } from './legalRules.ts'

/**
 * Leaves `due` out entirely when it isn't given, which stands for the older service. An empty
 * array is truthy and is kept, so "nothing due" and "not told" stay different cases.
 */
const status = (required: LegalStatus['required'], due?: LegalStatus['required']): LegalStatus => ({
  required,
  ...(due && { due }),
  current: {},
})
const ALL = ['terms', 'privacy', 'baa'] as const

// The last two rows differ only in that: an empty `due` filters out the whole review, while a
// missing one lets the asked documents through.
test.each([
  { why: 'nothing is known yet', of: null, review: ALL, shows: [] },
  { why: 'nothing is due', of: status([]), review: null, shows: [] },
  { why: 'required comes before a review', of: status(['baa']), review: ALL, shows: ['baa'] },
  { why: 'a review of what is due', of: status([], ['terms']), review: ALL, shows: ['terms'] },
  { why: 'a review with nothing due', of: status([], []), review: ALL, shows: [] },
  { why: 'an older service names nothing as due', of: status([]), review: ['privacy'] as const, shows: ['privacy'] },
])('$why', ({ of, review, shows }) =>
  expect(legalDocsToShow(of, review)).toEqual({
    docs: shows,
    voluntary: shows.length > 0 && of?.required.length === 0,
  }),
)

// A null status keeps what was pending, so not knowing is never taken for acceptance. The last
// line shows that an empty list isn't one either if nothing was waiting before.
test('terms count as accepted once, when the last required one is gone', () => {
  expect(legalStatusStep(true, null)).toEqual({ pending: true, accepted: false })
  expect(legalStatusStep(true, status(['baa']))).toEqual({ pending: true, accepted: false })
  expect(legalStatusStep(true, status([]))).toEqual({ pending: false, accepted: true })
  expect(legalStatusStep(false, status([]))).toEqual({ pending: false, accepted: false })
})

test.each([
  [['baa'] as const, 'the Business Associate Agreement on behalf of my practice.'],
  [['terms', 'privacy'] as const, 'the Terms of Service and the Privacy Policy.'],
  [ALL, 'the Terms of Service, the Privacy Policy, the Business Associate Agreement.'],
])('%j: "I have read and agree to %s"', (documents, named) =>
  expect(legalWords(documents).agreement).toBe(`I have read and agree to ${named}`),
)
