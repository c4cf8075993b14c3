/*
 * Checks which sentence a failed change yields: status 0 beats the code, a 404 means a deleted
 * reply only with the exact code, and known codes beat the service's message.
 */
import { expect, test } from 'vitest'

import { errorOf } from './quickReplyErrors.ts'

// The code 'constructor' shows that names inherited by plain objects aren't mistaken for known
// codes.
test.each([
  { why: 'nothing was sent', status: 0, code: 'ADMIN_REQUIRED', says: /^You’re offline/ },
  { why: 'an older service', status: 404, code: 'QUICK_REPLIES_FULL', says: /newer Kivo server/ },
  { why: 'codes count as they are written', status: 404, code: 'not_found', says: /newer Kivo server/ },
  { why: 'the reply is gone', status: 404, code: 'NOT_FOUND', says: /^Someone else deleted/ },
  { why: 'our words before the service’s', status: 400, code: 'LABEL_TOO_LONG', message: 'x', says: /^Labels/ },
  { why: 'the service’s words, even none', status: 409, code: 'constructor', message: '', says: /^$/ },
  { why: 'no words at all', status: 500, says: /^Something went wrong/ },
])('$why', ({ status, code, message, says }) => {
  expect(errorOf({ status, data: code ? { error: { code, message } } : null }).message).toMatch(says)
})
