/*
 * Checks at the edges of each limit what a call trace may carry into the log.
 */
import { expect, test } from 'vitest'

import { sanitizeCallTrace } from './callTrace.ts'

// Each breaks one rule: a capital, 41 letters where 40 fit, no letter, not a string.
test.each(['Socket', 'a'.repeat(41), '', 5])('the event %s is dropped', (event) => {
  expect(sanitizeCallTrace(event, {})).toBeNull()
})

// One field a case, so a dropped field leaves an empty `meta` while the event survives.
test.each([
  { why: 'a small number stays', meta: { code: 999_999 }, kept: true },
  { why: 'a long number could be a phone’s', meta: { code: 1_000_000 }, kept: false },
  { why: 'no number at all', meta: { code: NaN }, kept: false },
  { why: 'six digits stay', meta: { name: 'leg 123456' }, kept: true },
  { why: 'seven digits could be a phone’s', meta: { name: 'leg 1234567' }, kept: false },
  { why: 'a long text could hold anything', meta: { sip_reason: 'x'.repeat(81) }, kept: false },
  { why: 'an unlisted field', meta: { number: 'none' }, kept: false },
])('$why', ({ meta, kept }) => expect(sanitizeCallTrace('state', meta)?.meta).toEqual(kept ? meta : {}))
