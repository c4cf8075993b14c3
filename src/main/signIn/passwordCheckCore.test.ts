/*
 * Runs verifyPassword against a faked provider answer and checks which of three outcomes results:
 * accepted, wrong password, or no verdict. The session carries an email, so the check goes
 * straight to the provider and the failing api stub is not asked.
 */
import { expect, test } from 'vitest'

import { createPasswordCheck } from './passwordCheckCore.ts'

// Three rows share status 400 and differ in the message alone, so the verdict can't rest on the
// status.
test.each([
  { why: 'a wrong password', status: 400, message: 'INVALID_LOGIN_CREDENTIALS', gives: 'INVALID_CREDENTIALS' },
  { why: 'a right one that awaits a second factor', status: 400, message: 'MFA_REQUIRED', gives: 'accepted' },
  {
    why: 'a pause after many tries, whatever the password',
    status: 400,
    message: 'TOO_MANY_ATTEMPTS_TRY_LATER : Access is off for now.',
    gives: 'PASSWORD_CHECK_UNREACHABLE',
  },
  { why: 'an outage', status: 503, message: '', gives: 'PASSWORD_CHECK_UNREACHABLE' },
  { why: 'a proxy’s page', status: 200, message: null, gives: 'PASSWORD_CHECK_UNREACHABLE' },
  { why: 'a proxy’s refusal', status: 403, message: null, gives: 'PASSWORD_CHECK_UNREACHABLE' },
])('$why: $gives', async ({ status, message, gives }) => {
  const { verifyPassword } = createPasswordCheck({
    api: async () => ({ status: 500, data: null }),
    // A null message stands for a body that could not be parsed, which counts as unreachable even
    // with status 200.
    provider: async () => ({ status, data: message === null ? null : { error: { message } } }),
    providerKey: () => 'key',
    environment: 'test',
    activeSession: async () => ({ token: 't', practiceId: 'willow', tokenExpiry: null, userEmail: 'dana@willow.test' }),
    setEmail: () => {},
    warn: () => {},
    error: () => {},
  })
  // Folds success and failure into one string, so that a single column can hold either.
  const answer = await verifyPassword('secret').then(
    () => 'accepted',
    (error: Error) => error.message,
  )
  expect(answer).toBe(gives)
})
