/*
 * Checks the rules for campaign texts without rendering anything: that the filled-in templates
 * pass the form's own checks, that errors come in the right order, and that the opt-in preview's
 * state decides what is shown and sent.
 */
import { expect, test } from 'vitest'

import { PRACTICE_SPECIALTIES } from '#shared/practice/businessDetails.ts'

import {
  applyPracticeInfo,
  EDITED_TEXTS,
  fieldError,
  optInFieldsToSend,
  optInViewFrom,
  paymentSampleShown,
  templateOptIn,
  TEXT_RULES,
} from './campaignRules.ts'
import { CAMPAIGN_TEMPLATES } from './campaignTemplates.ts'

test.each(PRACTICE_SPECIALTIES)('the texts for %s can be submitted as they are', (specialty) => {
  // The name has 71 characters, to press on the maximum lengths. Its "$&" would be replaced by the
  // matched placeholder if the name were given to replaceAll as a plain string.
  const name = 'Dr. $& Ames Integrative Health and Wellness Associates of Portland PLLC'
  const texts = applyPracticeInfo(CAMPAIGN_TEMPLATES[specialty], name, '(503) 555-0110')
  for (const text of Object.values(texts)) expect(text).toMatch(/\bSTOP\b|agreed to it/)
  for (const field of EDITED_TEXTS) {
    expect(fieldError(texts[field], TEXT_RULES[field].min, name)).toBeNull()
    expect(texts[field].length).toBeLessThanOrEqual(TEXT_RULES[field].max)
  }
})

// Padding shows that trailing spaces count towards the minimum: 49 characters fail and 50 pass.
// The lower-case name shows that case is ignored.
test.each([
  { text: '   ', error: 'Required' },
  { text: 'Willow'.padEnd(49), error: 'At least 50 characters required' },
  { text: 'willow counseling'.padEnd(50), error: null },
  { text: 'Somebody else'.padEnd(50), error: 'Should include "Willow Counseling"' },
])('"$text" gives $error', ({ text, error }) => expect(fieldError(text, 50, 'Willow Counseling')).toBe(error))

/**
 * Builds an error in the form that failureOf takes apart. The code is given in lower case below
 * and still has to lead to the blocked view.
 */
const refusal = (code: string, message = '') =>
  new Error(`kivo_api_error|10dlc_optin_preview_failed|422|${code}|${message}`)
/**
 * Has no sample3, so the server view is expected to show no payment sample.
 */
const server = { kind: 'server', messageFlow: 'Their form', optinMessage: 'Welcome', method: '', pageUrl: '' } as const

test.each([
  { why: 'under way', read: {}, view: 'loading', sample: true, sends: true },
  { why: 'the service’s own', read: { data: server }, view: 'server', sample: false, sends: false },
  { why: 'none there', read: { data: { kind: 'unsupported' } as const }, view: 'fallback', sample: false, sends: true },
  {
    why: 'no way to agree',
    read: { error: refusal('opt_in_method_required') },
    view: 'blocked',
    sample: false,
    sends: true,
  },
  { why: 'an outage', read: { error: refusal('') }, view: 'error', sample: true, sends: true },
])('opt-in wording: $why', ({ read, view: kind, sample, sends }) => {
  // The defaults stand for a read still under way; each case overrides just the data or the error.
  const view = optInViewFrom({ data: undefined, error: null, ...read })
  const template = templateOptIn(null, 'Willow', '')
  expect(view.kind).toBe(kind)
  expect(paymentSampleShown(view, template) !== '').toBe(sample)
  expect('messageFlow' in optInFieldsToSend(view, template)).toBe(sends)
})
