/*
 * Checks the set-up's state without rendering anything: single reducer steps, the state a run
 * starts in, the saving and restoring of a run, and the rules for the two buttons. The tables
 * build on `form`, a fresh run with accepted terms, and on `connecting`, the same run one step
 * further. `toMatchObject` compares only the fields that a row names, so a row says nothing about
 * the others.
 */
import { expect, test } from 'vitest'

import { DAY_MS } from '#shared/time/day.ts'

import { fromSaved, toSaved } from './savedSetup.ts'
import {
  canConnect,
  canUseKivo,
  initialSetup,
  setupReducer,
  type SetupAction,
  type SetupStart,
  type SetupState,
} from './setupReducer.ts'

/**
 * `newTerms` differs in the version and in not being accepted, which is what sends a run back to
 * the terms.
 */
const terms = { terms_version: '1', aup_version: '1', terms_url: '', aup_url: '', accepted: true }
const newTerms = { ...terms, terms_version: '2', accepted: false }
const made = { address: 'willow@mail.example', name_held: false, created: true }
const DOMAIN_ID = `d_${'0'.repeat(40)}`

/**
 * A practice without an address, with accepted terms and nothing saved. The blanks around "Willow"
 * and the path after the website's domain are there to be taken off. `more` replaces whole
 * top-level entries; it doesn't merge into `prefill`.
 */
const start = (more: Partial<SetupStart> = {}): SetupStart => ({
  prefill: {
    full: true,
    prefill: {
      name: ' Willow ',
      website: 'https://www.willow.example/team',
      suggestedLocalPart: 'willow',
      sharedDomain: 'mail.example',
    },
    current: { setUp: false, address: null, domain: null },
  },
  terms,
  newKey: 'new'.repeat(8),
  saved: null,
  request: null,
  ...more,
})
/**
 * Goes through `initialSetup`, so its fields are the filled-in ones: name "Willow", `localPart`
 * "willow", `ownDomain` "willow.example". Both buttons are usable in this state, which the last
 * test relies on.
 */
const form = initialSetup(start())
const connecting: SetupState = { ...form, step: 2, kivoReady: made }

// For the long field, the line break goes first, which leaves 81 characters, and the cut at 64
// then keeps the "a" and 63 times "b". In the `kivo_ready` row `busy` starts as true, so the row
// also proves that it is cleared before the move to step 2 is decided.
test.each<{ why: string; from: SetupState; action: SetupAction; to: Partial<SetupState> }>([
  {
    why: 'newer terms return to the terms',
    from: connecting,
    action: { type: 'terms_again', terms: newTerms },
    to: { step: 1, phase: 'terms', terms: newTerms, agreed: false },
  },
  {
    why: 'as does a refusal because of them',
    from: form,
    action: { type: 'failed', code: 'EMAIL_TERMS_REQUIRED' },
    to: { phase: 'terms', error: null },
  },
  {
    why: 'an agreement that didn’t count says so',
    from: form,
    action: { type: 'terms_accepted', terms: newTerms },
    to: { phase: 'terms', error: 'failed' },
  },
  {
    why: 'fields hold one short line',
    from: form,
    action: { type: 'edit', field: 'localPart', value: `a\n${'b'.repeat(80)}` },
    to: { localPart: `a${'b'.repeat(63)}` },
  },
  {
    why: 'the Kivo address leads on to the domain',
    from: { ...form, busy: true },
    action: { type: 'kivo_ready', result: made },
    to: { step: 2, kivoReady: made, busy: false },
  },
  {
    why: 'a strange id starts no guided steps',
    from: connecting,
    action: { type: 'guided', domain_id: '../x' },
    to: { step: 3, guidedDomainId: null },
  },
  {
    why: 'a connected domain ends the run',
    from: connecting,
    action: { type: 'domain_connected', domain: 'willow.example' },
    to: { phase: 'done', done: made, connectedDomain: 'willow.example' },
  },
  {
    why: 'but not one that answers after "Back"',
    from: { ...connecting, step: 1 },
    action: { type: 'domain_connected', domain: 'willow.example' },
    to: { phase: 'form', connectedDomain: null },
  },
  {
    why: '"Back" waits for a running request',
    from: { ...connecting, busy: true },
    action: { type: 'back' },
    to: { step: 2 },
  },
])('set-up: $why', ({ from, action, to }) => expect(setupReducer(from, action)).toMatchObject(to))

/**
 * Its key differs from the `newKey` of `start`, so a row can tell whether the run went on with its
 * old key. Step 3 is saved on purpose: a restored run comes back at step 2 at most.
 */
const saved = { step: 3, runKey: 'old'.repeat(8), name: 'W', localPart: 'w', ownLocal: 'hello', ownDomain: 'w.example' }
/**
 * Goes through JSON and `fromSaved`, as a stored run would, so a value that doesn't pass its
 * checks becomes null here. Saved and read at time 0, it is never too old.
 */
const savedRun = (more: object) => fromSaved(JSON.stringify({ ...saved, savedAt: 0, ...more }), 0)
/**
 * A practice that has its Kivo address already; with `domain` set, it has a domain of its own as
 * well.
 */
const has = (address: string, domain: string | null) => {
  const { prefill } = start()
  return { prefill: { ...prefill, current: { setUp: true, address, domain } } }
}

// A saved step counts only when the practice has its address and the domain is sound. The same
// saved run therefore gives step 2 with an address, but step 1 without one or with the domain "w".
// The two request rows need no saved run, since the domain comes from the practice.
test.each<{ why: string; from: Partial<SetupStart>; to: Partial<SetupState> }>([
  {
    why: 'the website’s domain is filled in',
    from: {},
    to: { step: 1, name: 'Willow', ownDomain: 'willow.example', ownLocal: 'frontdesk' },
  },
  {
    why: 'a run with its address goes on at the domain',
    from: { ...has('w@mail.example', null), saved: savedRun({}) },
    to: { step: 2, runKey: saved.runKey, ownLocal: 'hello' },
  },
  {
    why: 'one without starts again with the same key',
    from: { saved: savedRun({}) },
    to: { step: 1, runKey: saved.runKey, kivoReady: null },
  },
  {
    why: 'one without a sound domain asks for it again',
    from: { ...has('w@mail.example', null), saved: savedRun({ ownDomain: 'w' }) },
    to: { step: 1 },
  },
  {
    why: 'a practice with an address gets no second one',
    from: has('w@mail.example', null),
    to: { step: 1, localPart: 'w', kivoReady: { ...made, address: 'w@mail.example', created: false } },
  },
  {
    why: '"Continue" returns to the domain',
    from: { ...has('w@mail.example', 'w.example'), request: { step: 'continue', domainId: DOMAIN_ID } },
    to: { step: 2, ownDomain: 'w.example' },
  },
  {
    why: '"Fix it" shows its settings',
    from: { ...has('w@mail.example', 'w.example'), request: { step: 'fix', domainId: DOMAIN_ID } },
    to: { step: 3, guidedDomainId: DOMAIN_ID },
  },
])('at the start, $why', ({ from, to }) => expect(initialSetup(start(from))).toMatchObject(to))

// Exactly seven days is still accepted and one millisecond more is not. A run stamped 60,001 ms
// ahead of the clock is refused too. The four spoiled texts have a short key, an unknown step, a
// name that is a number, and broken JSON.
test('a saved run ends after a week, with the set-up, and when it was tampered with', () => {
  const text = JSON.stringify(toSaved(connecting, 0))
  expect(fromSaved(text, 7 * DAY_MS)).toMatchObject({ step: 2 })
  expect(fromSaved(text, 7 * DAY_MS + 1)).toBeNull()
  expect(fromSaved(text, -60_001)).toBeNull()
  expect([savedRun({ runKey: 'short' }), savedRun({ step: 4 }), savedRun({ name: 1 }), fromSaved('{', 0)]).toEqual(
    Array.from({ length: 4 }, () => null),
  )
  expect(toSaved({ ...form, phase: 'done' }, 0)).toBeNull()
})

// Each row changes one thing in a form where both buttons work. The name and the Kivo address
// matter only to the first button, the domain and its address only to the second, and a running
// request stops both.
test('the buttons need a sound name, address and domain', () => {
  const edits: [Partial<SetupState>, kivo: boolean, own: boolean][] = [
    [{}, true, true],
    [{ name: ' ' }, false, true],
    [{ localPart: 'a..b' }, false, true],
    [{ ownDomain: 'gmail.com' }, true, false],
    [{ ownLocal: 'a' }, true, false],
    [{ busy: true }, false, false],
  ]
  for (const [edit, kivo, own] of edits) {
    const state = { ...form, ...edit }
    // The edit stands on both sides so that a failing comparison shows which row it was.
    expect([edit, canUseKivo(state), canConnect(state)]).toEqual([edit, kivo, own])
  }
})
