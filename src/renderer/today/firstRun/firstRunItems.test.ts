/*
 * Checks how the facts about a practice decide what a first-run step says and offers. Each case
 * lays a few facts over an empty practice and looks at one step only.
 */
import { expect, test } from 'vitest'

import { firstRunItems, type FirstRunFacts, type FirstRunKey } from './firstRunItems.ts'

/**
 * `einOk` is null here, not false: only the case that sets it to false expects "Add tax ID".
 */
const NEW_PRACTICE: FirstRunFacts = {
  lines: 0,
  openTransfers: 0,
  draftTransfers: 0,
  identity: null,
  owner: false,
  einOk: null,
  hoursSet: null,
  customGreeting: false,
  greetingHeard: false,
  texting: false,
  withCarriers: false,
  phoneDevice: false,
  people: 1,
  worksAlone: false,
  forms: 0,
  server: null,
  email: null,
  portalUrl: 'https://sign-in.example.com/',
}
/**
 * Stands for a service that reports a single step. Its ids differ from the item keys in places:
 * "baa" belongs to `account` and "website" to `form`.
 */
const step = (id: string, fields: object) => ({ server: { steps: [{ id, ...fields }] } })
const ownCheck = { enabled: true, status: 'in_review', numbers_allowed: false, source: 'self' } as const
const waiting = { status: 'Waiting on ID check' }

// The cases also settle conflicts: a texting step that the service calls open stays open although
// `texting` is true, and a done website step counts when `forms` is null but not when it is 0.
test.each<[FirstRunKey, Partial<FirstRunFacts>, object]>([
  ['number', { openTransfers: 1 }, { done: true, sub: 'Your number is on its way to Kivo.' }],
  ['number', { draftTransfers: 1 }, { done: false, action: 'Finish moving your number', path: '/lines' }],
  ['number', { identity: ownCheck }, { action: 'Pick a number' }],
  ['number', { identity: ownCheck, owner: true }, { ...waiting, sub: expect.stringContaining('by hand') }],
  ['number', step('number', { blocked_reason: 'identity_not_verified' }), waiting],
  ['number', { einOk: false }, { action: 'Add tax ID' }],
  ['account', step('baa', { done: false }), { done: false, href: NEW_PRACTICE.portalUrl }],
  ['texting', step('texting', { skipped: true }), { done: true, skipped: true }],
  ['texting', { ...step('texting', { done: false }), texting: true }, { done: false }],
  ['texting', { withCarriers: true }, { done: false, status: 'With the carriers' }],
  ['team', { worksAlone: true }, { done: true, skipped: true }],
  ['email', { email: { setUp: true, isPaused: true } }, { done: false, path: '/help' }],
  ['form', { ...step('website', { done: true }), forms: null }, { done: true }],
  ['form', step('website', { done: true }), { done: false }],
])('the %s item with %j', (key, facts, expected) => {
  // Fields that a case doesn't name are ignored, but a step missing from the list fails, as
  // undefined matches no object.
  expect(firstRunItems({ ...NEW_PRACTICE, ...facts }).find((item) => item.key === key)).toMatchObject(expected)
})
