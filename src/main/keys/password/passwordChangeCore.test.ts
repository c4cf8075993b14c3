/*
 * Drives changePassword with real key encryption and checks what is sent, how the root's steps are
 * ordered and what the person is told. newChange keeps the service's side: the salt, the wrapped
 * copies and a list of answers to successive attempts. It gives back the sent bodies and a log of
 * steps, which the tests compare with the outcome.
 */
import { expect, test } from 'vitest'

import type { ApiResponse } from '#main/core/api/makeClient.ts'
import { toB64 } from '#main/core/crypto/base64.ts'
import { decryptField, deriveLineKey, encryptField, type PasswordKey } from '#main/core/crypto/lineCrypto.ts'
import { signedInAs } from '#main/keys/signedIn.ts'
import type { KeyCopy, PasswordChangeBody } from '#shared/account/keyApi.ts'

import { createPasswordChange } from './passwordChangeCore.ts'

/**
 * These bytes begin as +/v7 in standard base64 and as -_v7 in base64url, so the salt's text
 * depends on the alphabet; the service side here uses base64url.
 */
const SALT = Buffer.alloc(16, 0xfb)
const current = await deriveLineKey('current password', SALT)
/**
 * Wraps the copy that the current password can't open; with the same salt, the password alone
 * makes the difference.
 */
const other = await deriveLineKey('other password', SALT)
const next = await deriveLineKey('next password', SALT)
const PRIVATE_KEY = Buffer.alloc(32, 7)
const copy = (key_version: number, key: PasswordKey = current): KeyCopy => ({
  key_version,
  public_key_b64: 'pub',
  ...encryptField(PRIVATE_KEY, key),
})

const ok = (data: unknown): ApiResponse => ({ status: 200, data })
const refused = (status: number, code?: string): ApiResponse => ({ status, data: code ? { error: { code } } : null })
const DONE = ok({ ok: true, keys_rewrapped: true })

interface Plan {
  answers?: Record<string, ApiResponse>
  /** The service's response to each attempt; "taken" changes the salt and loses the response. */
  changes?: (ApiResponse | 'taken')[]
  unlocked?: boolean
}

function newChange({ answers = {}, changes = [DONE], unlocked = true }: Plan = {}) {
  const bodies: PasswordChangeBody[] = []
  const steps: string[] = []
  let salt = SALT.toString('base64url')
  const request = async (path: string, { body }: { body?: unknown } = {}): Promise<ApiResponse> => {
    if (path === '/me/password') {
      bodies.push(body as PasswordChangeBody)
      // Attempts past the end of the list succeed: with one 409 in it, the first attempt gets that
      // and the second gets DONE.
      const answer = changes[bodies.length - 1] ?? DONE
      if (answer !== 'taken') return answer
      // The service has taken the new password, but the caller sees status 0, just as after a
      // plain loss. What tells the two apart is the salt that /users/me/key-salt gives from now
      // on.
      salt = bodies.at(-1)?.new_salt ?? ''
      return { status: 0, data: { error: { code: 'UNKNOWN' } } }
    }
    // Two versions of one line: version 1 opens with the current key, version 2 doesn't and must
    // be listed as unreadable.
    const lines = [
      { line_id: 'front', ...copy(1) },
      { line_id: 'front', ...copy(2, other) },
    ]
    const usual: Record<string, ApiResponse> = {
      '/users/me/key-salt': ok({ salt }),
      '/users/me/line-keys': ok({ keys: lines }),
      '/practice-key': ok({ wrapped_private_keys: [copy(1)] }),
      '/inbox-keys/me': refused(404, 'NO_INBOX_KEY'),
    }
    return answers[path] ?? usual[path] ?? refused(500)
  }
  const { changePassword } = createPasswordChange({
    whoIsSignedIn: async () =>
      signedInAs({ practiceId: 'harbor', sub: 'dana', deviceId: 'laptop', devicePublicKeyB64: null }, request),
    lineKeys: {
      isUnlocked: () => unlocked,
      currentSaltB64: () => toB64(SALT),
      unwrapSecret: (wrapped) => decryptField(wrapped, current),
      adoptPasswordKey: () => void steps.push('adopt'),
      reopenAll: async () => {},
    },
    // Gives the same key whatever the password and salt. forget does nothing, so the tests can
    // still decrypt with next afterwards.
    derive: async () => ({ ...next, forget: () => {} }),
    keepSalt: () => {},
    rootRewrap: {
      prepareRootRewrap: async () => {
        steps.push('prepare')
        return 'prepared'
      },
      abandonRootRewrap: async () => void steps.push('abandon'),
      // push returns the new length, which is at least 1, so this logs the step and resolves to
      // true.
      commitRootRewrap: async () => Boolean(steps.push('commit')),
    },
    verifyAccountPassword: async () => 'accepted',
    wait: async () => {},
    info: () => {},
  })
  return { change: () => changePassword('current password', 'next password'), bodies, steps }
}

test('every copy that opens is rewrapped under the new password, and the others are listed', async () => {
  const { change, bodies, steps } = newChange()
  expect(await change()).toEqual({ keysRewrapped: true })
  const [body] = bodies
  expect(body?.line_keys).toMatchObject([{ line_id: 'front', key_version: 1, public_key_b64: 'pub' }])
  // Decrypting with the next key proves the rewrap, since a copy passed on as it was would still
  // need the current one.
  for (const key of [...(body?.line_keys ?? []), ...(body?.practice_keys ?? [])])
    expect(decryptField(key, next)).toEqual(PRIVATE_KEY)
  expect(body).toMatchObject({
    old_salt: SALT.toString('base64url'),
    inbox_keys: [],
    unreadable: { line_keys: [{ line_id: 'front', key_version: 2 }], practice_keys: [], inbox_keys: [] },
  })
  expect(steps).toEqual(['prepare', 'adopt', 'commit'])
})

const lost: ApiResponse = { status: 0, data: { error: { code: 'UNKNOWN' } } }
const keep = ['prepare', 'abandon']
// The prepared root is abandoned when the answer shows that the password stayed as it was, even
// with a 503 if its code names a decision. When that can't be told, it stays prepared, because the
// change may have gone through. The cases with sent: 0 stop before anything is prepared, so their
// steps are empty. KEYS_CHANGED leads to one more attempt with a second prepare.
test.each<Plan & { why: string; says?: string; steps: string[]; sent?: number }>([
  { why: 'a lost answer, but the new salt is there', changes: ['taken'], steps: ['prepare', 'adopt', 'commit'] },
  {
    why: 'a lost answer and the old salt: the prepared root stays',
    changes: [lost],
    says: 'can’t tell',
    steps: ['prepare'],
  },
  { why: 'a success that says nothing', changes: [ok({})], says: 'can’t tell', steps: ['prepare'] },
  { why: 'a refusal', changes: [refused(403, 'WRONG_PASSWORD')], says: 'Current password is wrong.', steps: keep },
  {
    why: 'an outage that was decided on',
    changes: [refused(503, 'RATE_LIMITED')],
    says: 'Too many tries',
    steps: keep,
  },
  {
    why: 'nothing was sent',
    changes: [{ status: 0, data: { error: { code: 'NOT_SENT' } } }],
    says: 'reach Kivo',
    steps: keep,
  },
  {
    why: 'copies that changed meanwhile are read again',
    changes: [refused(409, 'KEYS_CHANGED')],
    steps: [...keep, 'prepare', 'adopt', 'commit'],
    sent: 2,
  },
  {
    why: 'but only once',
    changes: [refused(409, 'KEYS_CHANGED'), refused(409, 'KEYS_CHANGED')],
    says: 'wasn’t changed',
    steps: [...keep, ...keep],
    sent: 2,
  },
  { why: 'keys are locked', unlocked: false, says: 'Unlock your messages', steps: [], sent: 0 },
  {
    why: 'changed elsewhere',
    answers: { '/users/me/key-salt': ok({ salt: toB64(Buffer.alloc(16)) }) },
    says: 'on another device',
    steps: [],
    sent: 0,
  },
  ...['/users/me/key-salt', '/users/me/line-keys', '/practice-key', '/inbox-keys/me'].map((path) => ({
    why: `${path} can’t be read`,
    answers: { [path]: refused(503) },
    says: 'reach Kivo',
    steps: [],
    sent: 0,
  })),
])('$why', async ({ says = 'changed', steps: expected, sent = 1, ...plan }) => {
  const { change, bodies, steps } = newChange(plan)
  const outcome = await change().then(
    () => 'changed',
    (error: Error) => error.message,
  )
  expect(outcome).toContain(says)
  expect([steps, bodies.length]).toEqual([expected, sent])
  // A retry must not reuse the salt of the attempt before: two attempts give two salts, and no
  // attempt gives an empty set of size 0.
  expect(new Set(bodies.map((body) => body.new_salt)).size).toBe(sent)
})

test('someone without keys changes only the password', async () => {
  const none = refused(404, 'NONE')
  // The keys are locked here too, but with no copies there is nothing to rewrap, so the change
  // goes through and its body has no salt or key fields.
  const { change, bodies } = newChange({
    unlocked: false,
    answers: { '/users/me/key-salt': none, '/users/me/line-keys': ok({ keys: [] }), '/practice-key': none },
  })
  await change()
  expect(bodies).toEqual([{ current_password: 'current password', new_password: 'next password' }])
})
