/*
 * Checks what a text to several recipients reports back when it is scheduled, refused or left
 * without an answer. Requests are scripted, and the store of unsettled requests is the real one
 * with a fixed clock and counted ids. That makes a repeated press comparable with the first.
 */
import { expect, test } from 'vitest'

import { AnswerLostError } from '#main/core/httpRequest.ts'
import { createTestRequest, gives, refuses } from '#main/core/testRequest.ts'
import { createUnsettled } from '#main/core/unsettledCore.ts'

import { createBroadcasts } from './broadcasts.ts'

const PATH = 'POST /lines/a/sms/broadcast'
const TO = ['+1', '+2', '+3']

function newBroadcasts(routes: Parameters<typeof createTestRequest>[0]) {
  const played = createTestRequest(routes)
  let ids = 0
  // Ids count up as `id1`, `id2`, so a repeat that took a new id could be told from one that kept
  // the first.
  const unsettled = createUnsettled({ now: () => 0, newId: () => `id${(ids += 1)}` })
  return { ...played, ...createBroadcasts({ request: played.request, session: async () => ({}), unsettled }) }
}

test('a scheduled text says what can be cancelled and whom it didn’t reach', async () => {
  // Three different outcomes: `+1` can be cancelled by its id, `+2` went through but has no id to
  // cancel by, and `+3` failed, so its id must not be offered for cancelling.
  const results = [
    { to: '+1', ok: true, telnyx_message_id: 'm1' },
    { to: '+2', ok: true },
    { to: '+3', ok: false, telnyx_message_id: 'm3' },
  ]
  const { sendBroadcast, seen } = newBroadcasts({ [PATH]: gives({ ok: true, sent: 2, failed: 1, results }) })
  expect(await sendBroadcast('a', TO, 'Hi', '2026-01-01T10:00:00Z')).toMatchObject({
    ok: true,
    scheduled: true,
    not_sent: ['+3'],
    scheduled_ids: ['m1'],
  })
  expect(seen[0]?.body).toMatchObject({ recipients: TO, body: 'Hi', send_at: '2026-01-01T10:00:00Z' })
  // The same results without a send time give no ids, since there is nothing left to cancel.
  expect(await sendBroadcast('a', TO, 'Hi')).toMatchObject({ scheduled: false, scheduled_ids: [] })
})

test.each([
  { status: 429, code: 'texting_paused', textingPaused: true },
  { status: 422, code: 'no_sendable_recipients', textingPaused: false },
  { status: 422, code: 'TEXT_TO_988', textingPaused: false },
])('a refusal that the screens word: $code', async ({ status, code, textingPaused }) => {
  const { sendBroadcast } = newBroadcasts({ [PATH]: refuses(status, code, 'No') })
  // These refusals come back as a result rather than an exception, with all three recipients
  // counted as failed. Only `texting_paused` sets the flag for paused texting.
  expect(await sendBroadcast('a', TO, 'Hi')).toMatchObject({
    ok: false,
    sent: 0,
    failed: 3,
    textingPaused,
    error_code: code,
    error_message: 'No',
  })
})

test('a lost answer is no failure, and the next press is the same request', async () => {
  const routes: Parameters<typeof newBroadcasts>[0] = { [PATH]: new AnswerLostError('ECONNRESET') }
  const { sendBroadcast, seen } = newBroadcasts(routes)
  // Nobody is counted as failed, because the texts may have gone out.
  expect(await sendBroadcast('a', TO, 'Hi')).toMatchObject({ ok: false, failed: 0, error_code: 'UNKNOWN' })
  // The routes are changed in place, so the same instance, with its memory of the unsettled
  // request, sees the new answer.
  routes[PATH] = gives({ ok: true, sent: 3 })
  expect(await sendBroadcast('a', TO, 'Hi')).toMatchObject({ ok: true, sent: 3 })
  // Equal as a whole, so the service can recognise the repeat instead of texting everybody twice.
  expect(seen[1]).toEqual(seen[0])
  // A refusal without a code has no wording on the screens, so it is thrown with its HTTP status.
  routes[PATH] = refuses(403)
  await expect(sendBroadcast('a', TO, 'Hi')).rejects.toThrow('broadcast_failed:403')
})
