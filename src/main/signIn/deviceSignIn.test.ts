/*
 * Checks what devicePoll does once the broker approves a sign-in: who is signed out first, what
 * becomes of open keys, and when nothing may be stored. The fakes write their names into one list
 * as they are called, so the tests can compare the order of steps and not just their presence.
 */
import { expect, test } from 'vitest'

import type { ActiveSession } from '#main/core/lateBound.ts'
import type { SignInAccount } from '#main/core/session/signInMemory.ts'
import { testToken } from '#main/core/session/testToken.ts'

import { createDeviceSignIn, type DeviceSignInDeps } from './deviceSignIn.ts'

/**
 * What the computer knows before the sign-in. A missing locked or keysOpen counts as false.
 */
interface Known {
  last: SignInAccount | null
  locked?: boolean
  keysOpen?: boolean
}

function signIn(known: Known, approved: { sub: string; practice: string; transfer?: object | undefined }) {
  const done: string[] = []
  const stored: ActiveSession[] = []
  // The name is noted when the step is called, not when its promise settles.
  const step = (name: string) => () => {
    done.push(name)
    return Promise.resolve()
  }
  const deps: DeviceSignInDeps = {
    // The lookup of a practice fails with 503, which matters only when the approval names none.
    // Any other path answers with the approval.
    broker: async (path) =>
      path === '/session/me'
        ? { status: 503, data: null }
        : {
            status: 200,
            data: {
              status: 'approved',
              access_token: testToken({ sub: approved.sub }),
              practice_id: approved.practice,
              encrypted_derived_key: approved.transfer,
            },
          },
    portal: 'https://portal.example/',
    productHint: 'kivo',
    session: {
      // With no active session there is no old token, so the release step does not appear in the
      // lists.
      active: () => Promise.resolve(null),
      store: (session) => (stored.push(session), step('store')()),
      release: step('release'),
      lastKnownSignIn: () => Promise.resolve(known.last),
      isSignedOut: () => false,
    },
    // Fixed to false, so the signing out seen here comes from comparing accounts and from the
    // lock.
    keptKeysMayBeOthers: async () => false,
    settleWipe: step('settle'),
    signOutPrevious: step('sign-out'),
    previousSignedOut: () => {},
    noteIdentity: () => Promise.resolve(),
    registerDevice: () => Promise.resolve(true),
    enrollRenewal: () => Promise.resolve(),
    keys: {
      isUnlocked: () => known.keysOpen === true,
      openFromTransfer: step('open keys'),
      shut: () => void done.push('shut keys'),
    },
    lock: { pending: () => known.locked === true, signedIn: () => {} },
    resetAttempts: () => {},
    renewSignal: () => {},
    now: () => 0,
    info: () => {},
    warn: () => {},
  }
  return {
    done,
    stored,
    poll: (expect?: SignInAccount) =>
      createDeviceSignIn(deps).devicePoll({ deviceCode: 'c', ...(expect ? { expect } : {}) }),
  }
}

const dana = { sub: 'dana', practiceId: 'willow' }

// Dana at willow followed by Sam differs in the person, and followed by Dana at harbor differs in
// the practice; either is enough. Behind a lock with no known account, nobody can be shown to be
// the same, so that signs out too.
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
  // The keys are closed and no transfer comes, so nothing is added after 'store'.
  expect(done).toEqual(out ? ['settle', 'sign-out', 'store'] : ['settle', 'store'])
})

// Each case signs in again with the keys already open. They are opened anew with the password
// brought along, shut when the lock is on and none came, or left alone when there is no lock.
test.each([
  {
    why: 'brings the password behind the lock',
    locked: true,
    transfer: { nonce: 'n', ciphertext: 'c', salt: 's' },
    last: 'open keys',
  },
  { why: 'brings none behind the lock', locked: true, transfer: undefined, last: 'shut keys' },
  { why: 'brings none, and nothing is locked', locked: false, transfer: undefined, last: 'store' },
])('keys that are open when a sign-in $why: $last', async ({ locked, transfer, last }) => {
  const { done, poll } = signIn({ last: dana, locked, keysOpen: true }, { sub: 'dana', practice: 'willow', transfer })
  expect(await poll(dana)).toMatchObject({ status: 'authorized' })
  expect(done.at(-1)).toBe(last)
})

// The empty practice leads to the lookup, which answers 503. Not even 'settle' has run by then, so
// what is on the computer stays as it was.
test('while the broker can’t say which practice it is, nobody is signed out or in', async () => {
  const { done, poll } = signIn({ last: dana }, { sub: 'dana', practice: '' })
  expect(await poll()).toEqual({ status: 'error', error: 'practice_unknown' })
  expect(done).toEqual([])
})

// The person matches but harbor is not willow, and that alone is refused before anything is
// stored.
test('the lock screen accepts only the person who was there', async () => {
  const { poll, stored } = signIn({ last: dana }, { sub: 'dana', practice: 'harbor' })
  expect(await poll(dana)).toEqual({ status: 'error', error: 'different_account' })
  expect(stored).toEqual([])
})
