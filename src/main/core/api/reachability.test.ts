/*
 * Plays an outage through the watcher and counts how often its end is reported.
 */
import { expect, test } from 'vitest'

import { createReachability } from './reachability.ts'

test.each([
  { why: 'without an answer', fails: () => Promise.reject(new Error('ECONNREFUSED')) },
  { why: 'with a gateway’s answer', fails: () => Promise.resolve({ status: 503, data: null }) },
])('an outage $why ends with the first answer to any request', async ({ fails }) => {
  let ended = 0
  const watch = createReachability(() => void (ended += 1))
  // A 503 with a code comes from the service itself, so no outage begins.
  await watch(Promise.resolve({ status: 503, data: { error: { code: 'FAX_NOT_CONFIGURED' } } }))
  for (let attempt = 0; attempt < 2; attempt += 1) await watch(fails()).catch(() => {})
  expect(ended).toBe(0)
  // The 401 already ends the outage; the 200 after it must not report again.
  for (const status of [401, 200]) await watch(Promise.resolve({ status, data: null }))
  expect(ended).toBe(1)
})
