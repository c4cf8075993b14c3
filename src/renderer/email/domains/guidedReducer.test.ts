/*
 * Runs the guided steps and their wording on hand-made records, with no screen, network or clock.
 * Lists of actions go through `guidedReducer` from a fresh state, and the tests look at which
 * settings show, which one is current and when each was first seen. The wording functions are
 * called directly with a record and made-up times.
 */
import { expect, test } from 'vitest'

import type { DomainCheck, DomainRecord } from '#shared/email/emailDomains.ts'

import {
  currentIndex,
  guidedReducer,
  guidedSettings,
  initialGuided,
  isComplete,
  type GuidedAction,
} from './guidedReducer.ts'
import { changesExisting, checkWords, existingNote, listState, shortName, whereToClick } from './guidedWords.ts'

/**
 * A setting that is still missing, unless `more` says otherwise: it's spread last, so it wins over
 * the defaults.
 */
const record = (purpose: DomainRecord['purpose'], more: Partial<DomainRecord> = {}): DomainRecord => ({
  purpose,
  type: 'TXT',
  name: `${purpose}.willow.example`,
  value: 'v',
  state: 'not_yet',
  required: purpose !== 'dmarc',
  mistake: null,
  existing: false,
  ...more,
})
const found = { state: 'found', existing: true } as const
/**
 * The id has to match the one in `initialGuided('d')`, or the reducer drops the check. The cast
 * hides that the other fields are absent, so `ready` is undefined until a test sets it.
 */
const checked = (records: DomainRecord[], now = 0) =>
  ({ type: 'checked', check: { domain_id: 'd', records } as Partial<DomainCheck> as DomainCheck, now }) as const

function after(...actions: GuidedAction[]) {
  const state = actions.reduce(guidedReducer, initialGuided('d'))
  return { state, shown: guidedSettings(state).map(({ purpose }) => purpose), at: currentIndex(state) }
}

/**
 * Ownership is found already, which puts the first missing setting at index 1.
 */
const all = [record('ownership', found), record('spf'), record('dkim'), record('dmarc')]

test('the steps start at the first missing setting, keep it while others turn up, and go round', () => {
  expect(after(checked(all))).toMatchObject({ at: 1, shown: ['ownership', 'spf', 'dkim', 'dmarc'] })
  // The SPF record is found now, but its key is still the current one, so the step doesn't jump
  // ahead.
  const spfFound = all.with(1, record('spf', found))
  expect(after(checked(all), checked(spfFound))).toMatchObject({ at: 1 })
  const next = { type: 'next', now: 5 } as const
  // From index 1 the steps go to 2 and 3, and then (3 + 1) % 4 leads back to 0.
  expect(after(checked(all), next, next, next)).toMatchObject({ at: 0 })
  // Going back shows SPF again at 9, yet its first time, 0, is kept.
  expect(after(checked(all), next, { type: 'back', now: 9 }).state.shownAt).toEqual({
    'spf:spf.willow.example': 0,
    'dkim:dkim.willow.example': 5,
  })
})

test('the checks go on while an optional setting is missing, and until the service is ready', () => {
  const complete = (records: DomainRecord[], ready: boolean) => {
    const { check, ...action } = checked(records)
    // In the first check DMARC is missing and not the practice's own, so it becomes one of the
    // steps and has to be found as well.
    return isComplete(after(checked(all), { ...action, check: { ...check, ready } }).state)
  }
  const everything = all.map(({ purpose }) => record(purpose, found))
  expect([complete(all, true), complete(everything, false), complete(everything, true)]).toEqual([false, false, true])
})

test.each([
  { why: 'a practice with its own DMARC record isn’t asked to replace it', first: { existing: true }, later: {} },
  { why: 'nor when that record turns up later', first: {}, later: { existing: true, state: 'wrong_value' } },
  { why: 'a record that was found first never shows', first: found, later: {} },
] as const)('$why', ({ first, later }) => {
  // The first check decides whether DMARC is among the steps. A later one can still hide it, as in
  // the second case, but can't add it, as in the third.
  const [before, now] = [first, later].map((more) => checked(all.with(3, record('dmarc', more))))
  expect(before && now && after(before, now).shown).toEqual(['ownership', 'spf', 'dkim'])
})

test.each([
  { record: record('spf', found), seen: 0, kind: 'found', list: 'Found' },
  { record: record('spf', { mistake: 'two_spf' }), seen: 0, kind: 'mistake', list: 'Needs a fix' },
  { record: record('spf', { mistake: 'dns_unreachable' }), seen: 0, kind: 'mistake', list: 'checking' },
  { record: record('spf', { state: 'wrong_value' }), seen: 0, kind: 'wrong', list: 'Needs a fix' },
  { record: record('spf', { value: null }), seen: 0, kind: 'waiting', list: 'checking' },
  { record: record('spf'), seen: 1, kind: 'looking', list: 'checking' },
  { record: record('spf'), seen: 0, kind: 'not_yet', list: 'checking' },
])('after two minutes, the live check says "$kind"', ({ record: one, seen, kind, list }) => {
  // Two minutes are 120,000 ms: a setting seen at 0 has had its full time, while one seen at 1 is
  // 1 ms short and still says `looking`.
  expect(checkWords(one, seen, 120_000).kind).toBe(kind)
  expect(listState(one, true)).toBe(list)
})

test('the note on an existing record shows once, and names leave out the domain', () => {
  const missing = record('spf', { existing: true, mistake: 'spf_missing_include' })
  expect(existingNote(missing)).toContain('Replace its value')
  for (const host of ['godaddy', 'unknown'])
    expect(whereToClick(host, 'w.example', changesExisting(missing))).toMatch(/change its value/)
  // This mistake is left to the note, so the live check treats the record like one that is merely
  // missing.
  expect(checkWords(missing, 0, 0).kind).toBe('looking')
  const names = ['willow.example', '_dmarc.willow.example', 'other.example']
  expect(names.map((name) => shortName(name, 'willow.example'))).toEqual(['@', '_dmarc', 'other.example'])
})
