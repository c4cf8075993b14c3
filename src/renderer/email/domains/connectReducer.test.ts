/*
 * Pins down the connect reducer, the delay between domain checks, and how typed domains and
 * address names are read. The cases are tables: each row gives an input and the expected result,
 * and one short assertion runs them. The reducer rows start from a few prepared states that build
 * on one another, and pass the time in as a number, so no clock is involved.
 */
import { expect, test } from 'vitest'

import type { DomainCheck } from '#shared/email/emailDomains.ts'

import { connectReducer, initialConnect, type ConnectAction, type ConnectState } from './connectReducer.ts'
import { domainOf, domainProblem, localPartLooksRight } from './domainNames.ts'
import { nextPollDelay } from './nextPollDelay.ts'

const MINUTE = 60_000
/**
 * A domain still being verified, with none of its 3 records found and the automatic way on offer.
 * Each row overrides just what it is about.
 */
const check = (more: Partial<DomainCheck> = {}): DomainCheck => ({
  domain_id: 'd',
  domain: 'willow.example',
  status: 'verifying',
  ready: false,
  host: { key: 'godaddy', name: 'GoDaddy' },
  connect_automatically: true,
  found: 0,
  required: 3,
  attempt: null,
  records: [],
  ...more,
})
/**
 * A connection attempt that is still waiting, without a host error, unless a row says otherwise.
 */
const attempt = (more: object) => ({ template: 'sending', state: 'waiting', host_error: false, ...more }) as const
/**
 * The time defaults to 0, which is also when the checking state below started, so now is the time
 * elapsed there.
 */
const checked = (more: Partial<DomainCheck> = {}, now = 0) => ({ type: 'checked', check: check(more), now }) as const

/**
 * The check's domain_id is 'd' as well. Without the same id here, the reducer would ignore these
 * checks as another domain's.
 */
const claiming = { ...initialConnect('willow.example'), domainId: 'd' }
const choose: ConnectState = { ...claiming, phase: 'choose', check: check(), choice: 'automatic' }
/**
 * Inherits the check and the choice from the state above it, so going back has a choice to return
 * to.
 */
const checking: ConnectState = { ...choose, phase: 'checking', checkingSince: 0, dmarcAvailable: true }

// toMatchObject compares just the fields a row names, so other changes go unnoticed. The row about
// another domain expects the whole starting state and so covers its fields. The two-minute limit
// is tested on both sides: 119,999 ms leaves notYet false and 120,000 ms sets it.
test.each<{ why: string; from: ConnectState; action: ConnectAction; to: Partial<ConnectState> }>([
  {
    why: 'a connected domain skips the choice',
    from: claiming,
    action: checked({ ready: true }),
    to: { phase: 'connected' },
  },
  {
    why: 'the choice starts with the automatic way',
    from: claiming,
    action: checked(),
    to: { phase: 'choose', choice: 'automatic' },
  },
  {
    why: 'or by hand, where there is no other',
    from: claiming,
    action: checked({ connect_automatically: false }),
    to: { choice: 'guided' },
  },
  {
    why: 'a failed claim can be tried again',
    from: claiming,
    action: { type: 'failed', code: 'offline' },
    to: { phase: 'error', error: 'offline' },
  },
  {
    why: 'another domain’s check is ignored',
    from: choose,
    action: checked({ domain_id: 'e', ready: true }),
    to: choose,
  },
  {
    why: 'a way that isn’t offered can’t be chosen',
    from: { ...choose, choice: 'send', check: check({ connect_automatically: false }) },
    action: { type: 'choose', choice: 'automatic' },
    to: { choice: 'send' },
  },
  {
    why: 'a blocked link leads to the guided steps',
    from: { ...choose, busy: true },
    action: { type: 'failed', code: 'blocked' },
    to: { choice: 'guided', busy: false },
  },
  {
    why: 'a rate limit doesn’t',
    from: choose,
    action: { type: 'failed', code: 'RATE_LIMITED' },
    to: { choice: 'automatic' },
  },
  {
    why: 'the opened page starts the checks',
    from: choose,
    action: { type: 'opened', template: 'sending', now: 5, dmarcAvailable: true },
    to: { phase: 'checking', checkingSince: 5, dmarcAvailable: true },
  },
  {
    why: 'the DMARC page doesn’t start them anew',
    from: checking,
    action: { type: 'opened', template: 'dmarc', now: 5, dmarcAvailable: false },
    to: { checkingSince: 0, dmarcOpened: true },
  },
  {
    why: 'a cancelled approval returns to the choice',
    from: checking,
    action: checked({ attempt: attempt({ host_error: true }) }),
    to: { phase: 'choose', cancelled: true, dmarcAvailable: false },
  },
  { why: 'an early check says nothing', from: checking, action: checked({}, 2 * MINUTE - 1), to: { notYet: false } },
  {
    why: 'after two minutes it can take a while',
    from: checking,
    action: checked({}, 2 * MINUTE),
    to: { notYet: true },
  },
  {
    why: 'as when the person is back already',
    from: checking,
    action: checked({ attempt: attempt({ state: 'returned' }) }),
    to: { notYet: true },
  },
  { why: 'and that stays', from: { ...checking, notYet: true }, action: checked(), to: { notYet: true } },
  {
    why: '"Back" waits for a running request',
    from: { ...checking, busy: true },
    action: { type: 'stop_checking' },
    to: { phase: 'checking' },
  },
  {
    why: '"Back" ends the checks',
    from: checking,
    action: { type: 'stop_checking' },
    to: { phase: 'choose', checkingSince: null },
  },
])('connecting: $why', ({ from, action, to }) => expect(connectReducer(from, action)).toMatchObject(to))

// Without a limit the wait grows from 5 to 30 seconds once two minutes have passed; a limit
// without a time makes that 30 and 60. A retry_after counts in seconds, so 90 gives 90,000 ms, and
// 3600 is cut to five minutes.
test.each([
  [0, null, 5000],
  [2 * MINUTE, null, 30_000],
  [0, {}, 30_000],
  [2 * MINUTE, {}, 60_000],
  [0, { retry_after: 90 }, 90_000],
  [0, { retry_after: 3600 }, 5 * MINUTE],
])('%d ms after the start, limited by %o, the next check waits %d ms', (elapsed, limited, wait) =>
  expect(nextPollDelay(elapsed, limited)).toBe(wait),
)

test.each([
  ['HTTPS://www.Willow.example./contact?a=1', 'willow.example', null],
  ['  ', null, null],
  ['localhost', null, 'invalid'],
  ['10.0.0.1', null, 'invalid'],
  ['me@mail.gmail.com', 'mail.gmail.com', 'free_mail'],
  ['notgmail.com', 'notgmail.com', null],
  ['app.kivo.example', 'app.kivo.example', 'kivo_domain'],
])('the typed domain %o is read as %o with the problem %o', (typed, domain, problem) =>
  expect([domainOf(typed), domainProblem(typed)]).toEqual([domain, problem]),
)

// Capitals, single dots and inner hyphens pass. Two characters are too few and 33 too many, and a
// double dot or a closing hyphen is refused.
test.each([
  ['Dr.a-b', true],
  ['ab', false],
  ['a..b', false],
  ['ab-', false],
  ['a'.repeat(33), false],
])('%o can be an address’s name: %o', (name, right) => expect(localPartLooksRight(name)).toBe(right))
