/*
 * Plays the service's answers to a group text and checks what the sender is told. The later tests
 * lose the answer on purpose, then send the same text again while the line's feed shows some, all
 * or none of its copies. The clock stands still at 1000, so a copy dated 500 belongs to an earlier
 * text and one dated 2000 may belong to this one.
 */
import { expect, test } from 'vitest'

import { AnswerLostError } from '#main/core/api/httpRequest.ts'
import { createTestRequest, gives, refuses } from '#main/core/api/testRequest.ts'
import { createUnsettled } from '#main/core/unsettledCore.ts'
import { createSentCopies } from '#main/lines/sentCopies.ts'

import { createBroadcasts } from './broadcastsCore.ts'

const PATH = 'POST /lines/a/sms/broadcast'
const TO: [string, string, string] = ['+15035550101', '+15035550102', '+15035550103']

function newBroadcasts(routes: Parameters<typeof createTestRequest>[0]) {
  const played = createTestRequest(routes)
  let ids = 0
  const unsettled = createUnsettled({ now: () => 1000, newId: () => `id${(ids += 1)}` })
  const { request } = played
  const sentCopies = createSentCopies({
    request,
    // Nothing is really sealed: the envelope is plain JSON, and text that isn't JSON throws, as an
    // envelope that can't be opened would.
    openSealedForLine: (_line, { ciphertext_b64 }) => JSON.parse(ciphertext_b64),
    serviceClock: { now: () => 1000, earliestAt: (time) => time },
  })
  return {
    ...played,
    ...createBroadcasts({ request, requireSession: async () => ({}), unsettled, sentCopies }),
  }
}

test('a scheduled text says what can be cancelled and whom it didn’t reach', async () => {
  const results = [
    { to: TO[0], ok: true, telnyx_message_id: 'm1' },
    { to: TO[1], ok: true },
    { to: TO[2], ok: false, telnyx_message_id: 'm3' },
  ]
  // Only m1 can be cancelled: the second result went out without an id, and m3 belongs to a text
  // that failed.
  const { sendBroadcast, seen } = newBroadcasts({ [PATH]: gives({ ok: true, sent: 2, failed: 1, results }) })
  expect(await sendBroadcast('a', TO, 'Hi', '2026-01-01T10:00:00Z')).toMatchObject({
    ok: true,
    scheduled: true,
    not_sent: [TO[2]],
    scheduled_ids: ['m1'],
  })
  expect(seen[0]?.body).toMatchObject({ recipients: TO, body: 'Hi', send_at: '2026-01-01T10:00:00Z' })
  expect(await sendBroadcast('a', TO, 'Hi')).toMatchObject({ scheduled: false, scheduled_ids: [] })
})

test.each([
  { status: 429, code: 'texting_paused', textingPaused: true },
  { status: 422, code: 'no_sendable_recipients', textingPaused: false },
  { status: 422, code: 'TEXT_TO_988', textingPaused: false },
])('a refusal that the screens have a message for: $code', async ({ status, code, textingPaused }) => {
  const { sendBroadcast } = newBroadcasts({ [PATH]: refuses(status, code, 'No') })
  // A refusal reaches nobody, so all three recipients count as failed.
  expect(await sendBroadcast('a', TO, 'Hi')).toMatchObject({
    ok: false,
    sent: 0,
    failed: 3,
    textingPaused,
    error_code: code,
    error_message: 'No',
  })
})

/** A text on the line's feed, as the service copies it there. */
const copy = (to_number: string, at: number, body = 'Hi') => ({
  envelope_id: `${to_number}-${at}`,
  type: 'sms_message',
  created_at: new Date(at).toISOString(),
  ciphertext_b64: JSON.stringify({ direction: 'outbound', body, to_number }),
})

test.each([
  { what: 'a lost answer', answer: new AnswerLostError('ECONNRESET') },
  { what: 'an empty answer', answer: gives(null) },
])('$what is settled by the copies that come back, and nobody is texted twice', async ({ answer }) => {
  // None of these may count: the first has another wording, and the rest are older than the send.
  const feed: object[] = [copy(TO[0], 2000, 'Other'), ...TO.map((to) => copy(to, 500))]
  const routes: Parameters<typeof newBroadcasts>[0] = {
    [PATH]: answer,
    'GET /lines/a/envelopes?limit=50': () => gives({ items: feed }),
    'POST /lines/a/sms/recipients/check': gives({ opted_out: [TO[1]] }),
  }
  const { sendBroadcast, paths } = newBroadcasts(routes)
  const posts = () => paths().filter((path) => path === PATH).length
  // Nobody is reported as failed either, because the texts may have gone out.
  expect(await sendBroadcast('a', TO, 'Hi')).toMatchObject({ ok: false, sent: 0, failed: 0, error_code: 'UNKNOWN' })
  feed.unshift(copy(TO[0], 2000))
  // One copy is back and the second number has opted out, so the third is still open and the
  // outcome stays unknown.
  expect(await sendBroadcast('a', TO, 'Hi')).toMatchObject({ ok: false, sent: 1, error_code: 'UNKNOWN' })
  feed.unshift(copy(TO[2], 2000))
  // Both numbers that could be texted now have their copy, which settles the text as sent.
  expect(await sendBroadcast('a', TO, 'Hi')).toMatchObject({
    ok: true,
    sent: 2,
    failed: 0,
    skipped: [{ to: TO[1], reason: 'opted_out' }],
  })
  expect(posts()).toBe(1)
})

test('a text goes out again, as the same request, only once the whole feed shows no trace of it', async () => {
  const routes: Parameters<typeof newBroadcasts>[0] = { [PATH]: new AnswerLostError('ECONNRESET') }
  const { sendBroadcast, seen } = newBroadcasts(routes)
  // Leaves an unsettled text behind, which the calls below pick up because their content is the
  // same.
  await sendBroadcast('a', TO, 'Hi')
  routes[PATH] = gives({ ok: true, sent: 3 })
  const unreadable = gives({ items: [{ ...copy(TO[0], 2000), ciphertext_b64: 'sealed to a newer key' }] })
  // A refused feed, an answer without items and an envelope that can't be opened all leave open
  // whether the text went out, so none of them may lead to a second send.
  for (const feed of [refuses(503), gives({}), unreadable]) {
    routes['GET /lines/a/envelopes?limit=50'] = feed
    expect(await sendBroadcast('a', TO, 'Hi')).toMatchObject({ ok: false, error_code: 'UNKNOWN' })
  }
  routes['GET /lines/a/envelopes?limit=50'] = gives({ items: [] })
  expect(await sendBroadcast('a', TO, 'Hi')).toMatchObject({ ok: true, sent: 3 })
  const sent = seen.filter(({ path }) => path === PATH)
  // The repeat must equal the first request in full, not just in its wording.
  expect(sent[1]).toEqual(sent[0])
  // The text before was settled, so this one is posted anew, and a refusal without a sentence of
  // its own throws.
  routes[PATH] = refuses(403)
  await expect(sendBroadcast('a', TO, 'Hi')).rejects.toThrow('broadcast_failed:403')
})
