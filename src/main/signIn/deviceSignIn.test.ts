import { expect, test } from 'vitest'

import type { ActiveSession } from '#main/core/lateBound.ts'

import { createDeviceSignIn, readPoll, sessionFrom, type Account, type DeviceSignInDeps } from './deviceSignIn.ts'

test.each([
  { why: 'a used code', answer: { status: 404, data: null }, gives: { status: 'error', error: 'invalid_device_code' } },
  { why: 'too fast', answer: { status: 429, data: { interval: 5 } }, gives: { debug: 'slow_down', interval: 5 } },
  { why: 'an outage keeps polling', answer: { status: 502, data: null }, gives: { debug: 'server_502' } },
  {
    why: 'too fast, said in words',
    answer: { status: 400, data: { error: { message: 'Polled too frequently' } } },
    gives: { status: 'pending' },
  },
  {
    why: 'a refusal on the portal',
    answer: { status: 400, data: { error: 'access_denied' } },
    gives: { status: 'error', error: 'access_denied' },
  },
  {
    why: 'a choice of practices',
    answer: { status: 409, data: { practices: [{ id: 7, name: 'Willow' }, { practice_id: '' }, 'x'] } },
    gives: { practices: [{ id: '7', name: 'Willow', role: '', products: [], baa_status: 'inactive' }] },
  },
])('readPoll: $why', ({ answer, gives }) => {
  expect(readPoll(answer)).toMatchObject(gives)
})

test('a session is found wherever a broker puts it', () => {
  const body = {
    session: { kivo_access_token: 'token', expires_in: 60 },
    setup_result: { practice: { id: 'willow' } },
  }
  expect(sessionFrom(body, 1000)).toEqual({ token: 'token', tokenExpiry: 61_000, practiceId: 'willow' })
})

const tokenOf = (sub: string) => `.${Buffer.from(JSON.stringify({ sub })).toString('base64url')}.`

function signIn(known: { last: Account | null; locked?: boolean }, approved: { sub: string; practice: string }) {
  const done: string[] = []
  const stored: ActiveSession[] = []
  const step = (name: string) => () => {
    done.push(name)
    return Promise.resolve()
  }
  const deps: DeviceSignInDeps = {
    broker: () =>
      Promise.resolve({
        status: 200,
        data: { status: 'approved', access_token: tokenOf(approved.sub), practice_id: approved.practice },
      }),
    portal: 'https://portal.example/',
    productHint: 'kivo',
    session: {
      active: () => Promise.resolve(null),
      store: (session) => (stored.push(session), step('store')()),
      release: step('release'),
      lastKnownSignIn: () => Promise.resolve(known.last),
      isStored: () => true,
      isSignedOut: () => false,
    },
    settleWipe: step('settle'),
    signOutPrevious: step('sign-out'),
    previousSignedOut: () => {},
    noteIdentity: () => Promise.resolve(),
    registerDevice: () => Promise.resolve(true),
    enrollRenewal: () => Promise.resolve(),
    keys: { isUnlocked: () => false, openFromTransfer: () => Promise.resolve() },
    lock: { pending: () => known.locked === true, signedIn: () => {} },
    resetAttempts: () => {},
    now: () => 0,
    log: () => {},
    warn: () => {},
  }
  return {
    done,
    stored,
    poll: (expect?: Account) => createDeviceSignIn(deps).devicePoll({ deviceCode: 'c', ...(expect ? { expect } : {}) }),
  }
}

const dana = { sub: 'dana', practiceId: 'willow' }

test.each([
  { why: 'the same account', known: { last: dana }, next: { sub: 'dana', practice: 'willow' }, out: false },
  { why: 'another person', known: { last: dana }, next: { sub: 'sam', practice: 'willow' }, out: true },
  {
    why: 'another practice, whose records would mix',
    known: { last: dana },
    next: { sub: 'dana', practice: 'harbor' },
    out: true,
  },
  {
    why: 'a lock of no one known',
    known: { last: null, locked: true },
    next: { sub: 'sam', practice: 'willow' },
    out: true,
  },
  {
    why: 'a lock of their own',
    known: { last: dana, locked: true },
    next: { sub: 'dana', practice: 'willow' },
    out: false,
  },
])('whoever was here is signed out first: $why', async ({ known, next, out }) => {
  const { done, poll } = signIn(known, next)
  expect(await poll()).toMatchObject({ status: 'authorized' })
  expect(done).toEqual(out ? ['settle', 'sign-out', 'store'] : ['settle', 'store'])
})

test('the lock screen accepts only the person who was there', async () => {
  const { poll, stored } = signIn({ last: dana }, { sub: 'dana', practice: 'harbor' })
  expect(await poll(dana)).toEqual({ status: 'error', error: 'different_account' })
  expect(stored).toEqual([])
})
