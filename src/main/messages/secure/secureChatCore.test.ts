/*
 * Runs the whole secure chat service against a scripted server, a test database and a fixed clock.
 * `computer` builds one such setup and hands out its parts. A test relays encrypted messages into
 * the server's history, changes routes or queues answers, then calls the service and checks what
 * it lists, stores or requests. Routes, history, calls and the session flags are shared mutable
 * objects, so a change takes effect in a service that is already running. The order of the steps
 * within a test therefore matters.
 */
import { createSecretKey } from 'node:crypto'

import { expect, test, vi } from 'vitest'

import type { FollowUpCall } from '#main/calls/waiting/followUpsCore.ts'
import { AnswerLostError, AnswerTooLargeError, NotSentError, type HttpAnswer } from '#main/core/api/httpRequest.ts'
import type { ApiResponse } from '#main/core/api/makeClient.ts'
import { createTestRequest, gives, refuses } from '#main/core/api/testRequest.ts'
import { encryptBytes } from '#main/core/crypto/aesGcm.ts'
import { generateLineKeypair, openSealedMessage, sealMessage } from '#main/core/crypto/lineSealedBox.ts'
import { createTestDatabase } from '#main/core/database/testDatabase.ts'
import { FieldUnreadableError } from '#main/core/secrets/fieldEncryptionCore.ts'
import { keepSettled, settledAmong } from '#main/lines/feed/settledStore.ts'
import { DAY_MS } from '#shared/time/day.ts'
import { recordOf } from '#shared/values/read.ts'

import type { RebuildImage } from './photos/imageRebuildCore.ts'
import { createPractice } from './secureChatContext.ts'
import { createSecureChat } from './secureChatCore.ts'
import { encryptPayload } from './secureChatCrypto.ts'
import { createSecureChatStore } from './secureChatStore.ts'

/**
 * The clock never moves, so tests order messages by giving them offsets from this time, and
 * cursors can be compared exactly.
 */
const NOW = 1_800_000_000_000
const [SESSIONS, CHAT] = ['/secure-chat/sessions', '/secure-chat/sessions/s1']
const RAW_KEY = Buffer.alloc(32, 7)
const KEY = createSecretKey(RAW_KEY)
/**
 * The start is enough for the type check to take these bytes for a JPEG. The length of 6 is the
 * `size` that relayed photos claim.
 */
const JPEG = Buffer.from([0xff, 0xd8, 0xff, 1, 2, 3])
const PHOTO = { bytes: JPEG, mime: 'image/jpeg', width: 4, height: 3, name: 'a.jpg' } as const
/**
 * Stored bytes with this text count as unreadable, see `open` below.
 */
const DAMAGED = 'damaged'
/**
 * The request went out but its answer didn't come back, so the server may or may not have acted on
 * it.
 */
const lost = new AnswerLostError('cut')

type Played = ApiResponse | Error

/** A computer on the line of a chat that a colleague started. */
function computer() {
  const line = generateLineKeypair()
  const history: Record<string, unknown>[] = []
  // Answers for the next sends, used up in order. When it is empty, a send is accepted with the
  // timestamp `NOW + 5`.
  const sendAnswers: Played[] = []
  // Tests replace entries here after the service has been created, for example to take the history
  // down and bring it back.
  const routes: Parameters<typeof createTestRequest>[0] = {
    [`GET ${CHAT}/key`]: gives({
      ok: true,
      line_id: 'l1',
      sealed_session_key: sealMessage(`${RAW_KEY.toString('base64')}\n`, line.publicKey).ciphertext_b64,
    }),
    // Answers with the same array that `relay` adds to, so messages relayed later are found too.
    [`GET ${CHAT}/history`]: () => gives({ ok: true, messages: history }),
    [`POST ${CHAT}/send`]: () => sendAnswers.shift() ?? gives({ ok: true, timestamp: NOW + 5 }),
    [`POST ${CHAT}/attachments/upload-url`]: gives({
      ok: true,
      blob_id: 'b',
      upload_url: 'https://up',
      upload_headers: {},
    }),
    [`GET ${CHAT}/attachments/b/download-url`]: gives({ ok: true, download_url: 'https://down' }),
  }
  const { request, seen } = createTestRequest(routes)
  const { getDb } = createTestDatabase()
  const store = createSecureChatStore(getDb)
  // Field encryption that changes nothing: the database holds the plain bytes, which lets a test
  // write a body directly.
  const copy = async (_practice: string, _purpose: string, bytes: string | Uint8Array) => Buffer.from(bytes)
  // Throws the error by which `readText` tells a copy that will never open from one that fails for
  // now.
  const open: typeof copy = async (...given) => {
    if (String(given[2]) === DAMAGED) throw new FieldUnreadableError('damaged')
    return copy(...given)
  }
  // Setting `current` to false acts as a sign-out, also for operations that are already under way.
  const session = { current: true, hasLeftLine: false }
  const calls: FollowUpCall[] = []
  const putToStorage = vi.fn<() => Promise<boolean>>(async () => true)
  // Has no answer of its own, so a test that opens a received photo has to provide one.
  const getFromStorage = vi.fn<() => Promise<HttpAnswer>>()
  const rebuildImage = vi.fn<RebuildImage>()
  const [notify, log] = [vi.fn<() => void>(), () => {}]
  let ids = 0
  // A second service on the same store, server and id counter. What it knows beyond those must
  // come from the database, as after a restart of the program.
  const restart = () =>
    createSecureChat({
      request,
      store,
      putToStorage,
      getFromStorage,
      rebuildImage,
      notify,
      // Makes a new practice for each call, but all of them read the same flag. One obtained
      // before a sign-out therefore stops being current as well.
      practice: async () =>
        createPractice('p', () => session.current, { encryptFieldFor: copy, decryptFieldFor: open }),
      openSealedBytesForLine: (_line, sealed) => openSealedMessage(sealed, line),
      hasLineKey: async () => true,
      hasLeftLine: async () => session.hasLeftLine,
      linePublicKey: () => line.publicKey,
      lineIds: () => ['l1'],
      followUps: async () => () => ({ calls, isContact: false }),
      // Knows one client from a booked visit, the one whose hash is `ph_s3`. Tests that need a
      // known client without a conversation use that hash.
      bookedPhoneOf: (hash) => (hash === 'ph_s3' ? '+15035550103' : undefined),
      verifyPassword: async () => true,
      startSaving: () => async () => ({ canceled: true }),
      now: () => NOW,
      // Gives `own1`, `own2` and so on, so tests can name our messages in receipts and in the
      // history before they exist.
      newId: () => `own${(ids += 1)}`,
      secureChatStarted: log,
      notifyStored: log,
      openedHere: (ids) => settledAmong(getDb(), ids, 'opened'),
      info: log,
      warn: log,
      error: log,
    })
  const service = restart()

  // Puts a client's message into the server's history and returns it, so that the same message can
  // also be pushed. Ids count up from `m0`. `more` is spread last and may replace any field, even
  // an encrypted one.
  function relay(payload: object, more: object = {}) {
    const message = {
      message_id: `m${history.length}`,
      session_id: 's1',
      direction: 'patient',
      timestamp: NOW,
      ...encryptPayload(KEY, payload),
      ...more,
    }
    history.push(message)
    return message
  }
  const messages = async () => (await service.listMessages('s1')).messages
  // The message ids of the send requests, in order, which show whether a retry was sent under the
  // same id.
  const sentIds = () => seen.filter(({ path }) => path.endsWith('/send')).map(({ body }) => recordOf(body).message_id)
  return {
    service,
    restart,
    getDb,
    store,
    routes,
    seen,
    session,
    calls,
    sendAnswers,
    putToStorage,
    getFromStorage,
    rebuildImage,
    notify,
    relay,
    messages,
    sentIds,
  }
}

test('whatever the client’s page sends is stored as a readable message, and counts as unread', async () => {
  const { service, relay, messages } = computer()
  // A direction other than `patient` still counts as the client's: all four messages are unread
  // below.
  relay({ type: 'text', body: 'Hello' }, { direction: 'inbound' })
  // A `blob_id` that looks like a path isn't accepted, so the message becomes a note instead of a
  // photo.
  relay({ type: 'image', blob_id: '../key', body: '' })
  relay({ type: 'poll', body: { nested: true } })
  // The nonce is replaced after the encryption, so this message can't be decrypted. It is stored
  // with a note rather than dropped.
  relay({ type: 'text' }, { nonce: 'AAAA' })
  expect((await messages()).map(({ body }) => body)).toEqual([
    'Hello',
    '[Photo could not be shown]',
    '',
    '[Cannot decrypt]',
  ])
  // `markRead` returns how many it marked, so a second call finds nothing left.
  expect([service.markRead('s1'), service.markRead('s1')]).toEqual([4, 0])
})

test('a client who wrote while a photo was on its way to them waits until the next answer', async () => {
  const { service, routes, relay } = computer()
  const session = { session_id: 's1', status: 'active', last_activity_at: NOW }
  routes[`GET ${SESSIONS}?line_id=l1`] = gives({ ok: true, sessions: [session] })
  const unread = async () => (await service.listSessions('l1')).map(({ unread_count }) => unread_count)
  // The photo is queued before the client writes and sent afterwards. Whoever chose it hadn't seen
  // the message, so sending it must not mark the message as read.
  const { message_id } = await service.queueImage('s1', PHOTO, '')
  await service.handleIncomingMessage(relay({ body: 'I am not safe at home' }))
  expect(await service.sendQueuedImage('s1', message_id)).toEqual({ ok: true })
  expect(await unread()).toEqual([1])
  // This text is written after the client's message, so it counts as an answer to it.
  await service.sendMessage('s1', 'Go to Cleo’s. I’m here.')
  expect(await unread()).toEqual([0])
})

test('a stored message with a changed byte comes again from the history', async () => {
  const { relay, messages, store } = computer()
  relay({ type: 'text', body: 'Hello' })
  await messages()
  // Overwrites the stored body, while the history still has the message in full.
  store.setBody('m0', Buffer.from(DAMAGED))
  expect((await messages()).map(({ body }) => body)).toEqual(['[Message cannot be decrypted]'])
  // The first listing shows the note, and the replacement arrives a little later, hence the
  // repeated asking.
  await vi.waitFor(async () => expect((await messages()).map(({ body }) => body)).toEqual(['Hello']))
})

test('messages wait for a key that can’t be fetched yet, and the page says so', async () => {
  const { service, routes, relay, messages } = computer()
  const key = routes[`GET ${CHAT}/key`] ?? lost
  routes[`GET ${CHAT}/key`] = refuses(503)
  // False says that the pushed message wasn't taken in. It isn't lost, because the history still
  // has it once the key can be fetched.
  expect(await service.handleIncomingMessage(relay({ body: 'Hello' }))).toBe(false)
  expect(await service.listMessages('s1')).toMatchObject({ messages: [], gap: 'unreachable' })
  routes[`GET ${CHAT}/key`] = key
  expect(await messages()).toMatchObject([{ body: 'Hello' }])
})

test('pages end at 500 messages, and equal times are ordered by id', async () => {
  const { service, relay } = computer()
  // Makes 501 messages with the same time. The ids all have four digits, so their order as text is
  // also their order as numbers.
  for (let index = 1000; index <= 1500; index += 1) relay({ body: '' }, { message_id: String(index) })
  // A cursor that can't be read is treated like none, which gives the newest page.
  const { messages, next_cursor } = await service.listMessages('s1', 'no cursor')
  // The newest 500 are 1001 to 1500. The cursor names the oldest of them by time and id, because
  // the time alone couldn't tell it from 1000.
  expect([messages.length, next_cursor]).toEqual([500, `${NOW}:1001`])
  expect(await service.listMessages('s1', next_cursor ?? '')).toMatchObject({
    messages: [{ message_id: '1000' }],
    next_cursor: null,
  })
})

test('a catch-up finds a message that a later push would hide, also in a chat that has ended', async () => {
  const { service, routes, relay, notify } = computer()
  // Relayed but not pushed, so at first it exists only in the history.
  relay({ body: 'Missed' })
  await service.handleIncomingMessage(relay({ body: 'Pushed' }, { timestamp: NOW + 1 }))
  // The last activity equals the time of the pushed message. Comparing it with the newest stored
  // message would suggest that nothing is left to fetch.
  routes[`GET ${SESSIONS}?line_id=l1`] = gives({
    ok: true,
    sessions: [{ session_id: 's1', status: 'closed', last_activity_at: NOW + 1 }],
  })
  await service.catchUp()
  expect(await service.listSessions('l1')).toMatchObject([{ unread_count: 2, patient_phone_display: '***' }])
  // The pushed message is announced first and the older one at the catch-up, and neither is
  // announced twice.
  expect(notify.mock.calls.flat()).toMatchObject([{ body: 'Pushed' }, { body: 'Missed', routeTo: '/secure-chat/s1' }])

  routes[`GET ${SESSIONS}?line_id=l1`] = refuses(500)
  // An ordinary server error rejects, unlike a `NOT_MEMBER` refusal, after which the stored chats
  // are listed.
  await expect(service.listSessions('l1')).rejects.toThrow('secure_chat_list_failed')
})

// A refusal is final. After a lost answer the history decides, and if it can't be read either, the
// text stays `unconfirmed`. Being offline at the retry doesn't turn that into `failed`, because
// the first attempt may have arrived.
test.each([
  { why: 'refused', answers: [refuses(410, 'SESSION_CLOSED')], gives: 'failed' },
  { why: 'lost, and the history has it', answers: [lost], arrived: true, gives: 'sent' },
  { why: 'lost, and the history lacks it', answers: [lost], gives: 'failed' },
  { why: 'lost, and the history can’t be read', answers: [lost], historyDown: true, gives: 'unconfirmed' },
  {
    why: 'lost, then offline at the retry',
    answers: [lost, new NotSentError()],
    historyDown: true,
    gives: 'unconfirmed',
  },
  { why: 'lost, then accepted at the retry', answers: [lost, gives({ ok: true })], historyDown: true, gives: 'sent' },
])('a text that was $why is $gives, and keeps one id', async ({ answers, arrived, historyDown, gives: status }) => {
  const { service, routes, sendAnswers, relay, messages, sentIds } = computer()
  // Our own message in the history, under the id that the send is about to use, shows that the
  // server had received it.
  if (arrived) relay({ body: 'Hi' }, { message_id: 'own1', direction: 'provider' })
  if (historyDown) routes[`GET ${CHAT}/history`] = refuses(503)
  for (const answer of answers) {
    sendAnswers.push(answer)
    // Sending the same words again while the first attempt isn't known to have arrived continues
    // that message instead of creating another.
    await service.sendMessage('s1', 'Hi')
  }
  expect(await messages()).toMatchObject([{ body: 'Hi', status }])
  // One id for all attempts lets a message that arrived twice be recognised as the same one.
  expect(sentIds()).toEqual(answers.map(() => 'own1'))
})

test('the same words after a successful send are a new message, and a receipt marks only our own', async () => {
  const { service, relay, messages } = computer()
  await service.handleIncomingMessage(relay({ body: 'Ready?' }))
  await service.sendMessage('s1', 'Yes')
  await service.sendMessage('s1', 'Yes')
  // The receipt also names `m0`, which the client wrote. That one stays `delivered`, and only
  // `own1` becomes `read`.
  service.handleReadReceipt({ session_id: 's1', message_ids: ['m0', 'own1'], read_at: NOW })
  // `own2` exists, but in another chat than the receipt says, so it stays `sent`.
  service.handleReadReceipt({ session_id: 'other', message_ids: ['own2'], read_at: NOW })
  expect((await messages()).map(({ status }) => status)).toEqual(['delivered', 'read', 'sent'])
})

test('a chat tells whose it is where the invite was sent, and wherever the client’s texts or visits are', async () => {
  // Two computers with separate databases see the same three chats, so each can name only the
  // clients it has a source for.
  const colleague = computer()
  const mine = computer()
  for (const { routes } of [mine, colleague]) {
    const sessions = ['s1', 's2', 's3'].map((session_id) => ({
      session_id,
      patient_phone_hash: `ph_${session_id}`,
      status: 'pending',
    }))
    routes[`GET ${SESSIONS}?line_id=l1`] = gives({ ok: true, sessions })
    routes[`POST ${SESSIONS}`] = gives({ ok: true, session_id: 's1', invite_url_base: 'https://chat/s/s1' })
  }
  // The first source: the computer that sent the invite knows the number for `s1`.
  await mine.service.createSession('l1', '+15035550101')
  // The second source: a conversation by text whose contact has the hash of `s2`. The third, a
  // booked visit, gives both computers the number for `s3`.
  colleague.getDb().exec(
    `INSERT INTO conversations (id, line_id, contact_phone, contact_phone_norm, contact_hash)
       VALUES ('c', 'l1', '+15035550102', '+15035550102', 'ph_s2')`,
  )
  const phones = async ({ restart }: typeof mine) =>
    (await restart().listSessions('l1')).map(({ patient_phone }) => patient_phone)
  expect([await phones(mine), await phones(colleague)]).toEqual([
    ['+15035550101', null, '+15035550103'],
    [null, '+15035550102', '+15035550103'],
  ])
})

test('a message that the client never read waits for the practice, from the chat’s end until somebody has seen that', async () => {
  const { service, routes, messages } = computer()
  const listed = async (status: string) => {
    const session = { session_id: 's1', status, last_activity_at: NOW }
    routes[`GET ${SESSIONS}?line_id=l1`] = gives({ ok: true, sessions: [session] })
    return (await service.listSessions('l1')).map(({ missed_by_client }) => missed_by_client)
  }
  await service.sendMessage('s1', 'Are you safe?')
  await messages()
  // Marked as read while the chat is still open. That must not count as having seen that the
  // client missed the message, which can't be known before the chat ends.
  service.markRead('s1')
  expect([await listed('active'), await listed('closed')]).toEqual([[false], [true]])
  // The entries are evaluated from left to right, so the listing shows the state after `markRead`.
  // The 1 is our own unread message.
  expect([service.markRead('s1'), await listed('closed')]).toEqual([1, [false]])

  await service.sendMessage('s1', 'Shall I call?')
  // The client did read this one, so the end of the chat leaves nothing to report.
  service.handleReadReceipt({ session_id: 's1', message_ids: ['own2'], read_at: NOW })
  expect(await listed('closed')).toEqual([false])
})

test('what somebody read in a chat stays unanswered until they write or are done, unless it only said thanks', async () => {
  const { service, routes, relay, messages, sendAnswers, getDb } = computer()
  routes[`GET ${SESSIONS}?line_id=l1`] = gives({
    ok: true,
    // Before a holiday.
    sessions: [
      { session_id: 's1', status: 'active', last_activity_at: NOW - 17 * DAY_MS, patient_phone_hash: 'ph_s3' },
    ],
  })
  const unanswered = async () => (await service.listSessions('l1'))[0]?.unanswered
  // Brings in a client's message, waits until it is the last one listed and marks it as read. What
  // remains open afterwards is therefore unanswered, not unread.
  const reads = async (body: string, timestamp = NOW) => {
    relay({ body }, { timestamp })
    await vi.waitFor(async () => expect((await messages()).at(-1)?.body).toBe(body))
    service.markRead('s1')
  }
  // Thanks alone ask for no answer, so the chat isn't held open.
  await reads('Thank you!', NOW - 9)
  expect(await unanswered()).toBeNull()
  // Nobody may have booked that yet.
  sendAnswers.push(gives({ ok: true, timestamp: NOW - 5 }))
  // The time `NOW - 5` puts the question before the replies at `NOW`. With the usual `NOW + 5` it
  // would look like an answer to them.
  await service.sendMessage('s1', 'Does Thursday at 9 suit you?')
  // After a question, even one word of agreement is something to act on, so it stays open.
  await reads('Perfect')
  expect(await unanswered()).not.toBeNull()
  await reads('I feel worse')
  // A closing `ok` must not hide the message before it that needs an answer.
  await reads('ok')
  const open = await unanswered()
  expect(open).toMatchObject({ at: expect.any(Number) as number })
  // Settles what is open now, by its id. The message at `NOW + 1` isn't covered by that and opens
  // the chat again.
  keepSettled(getDb(), open?.id ?? '', NOW, 'handled')
  expect(await unanswered()).toBeNull()
  await reads('Are you there?', NOW + 1)
  expect(await unanswered()).not.toBeNull()
  // Later than the client's last message at `NOW + 1`, so the text counts as its answer.
  sendAnswers.push(gives({ ok: true, timestamp: NOW + 2 }))
  await service.sendMessage('s1', 'I’m calling you now.')
  expect(await unanswered()).toBeNull()
})

test('a talk settles what somebody had read in a chat, and leaves unread what nobody has', async () => {
  const { service, routes, relay, messages, calls } = computer()
  const session = { session_id: 's1', status: 'active', last_activity_at: NOW, patient_phone_hash: 'ph_s3' }
  routes[`GET ${SESSIONS}?line_id=l1`] = gives({ ok: true, sessions: [session] })
  relay({ body: 'Could we move to Friday?' })
  await messages()
  service.markRead('s1')
  // Comes after `markRead`, so one message has been read and one hasn't when the call is added.
  relay({ body: 'Please don’t call my home number any more' }, { timestamp: NOW + 1 })
  await messages()
  expect(await service.listSessions('l1')).toMatchObject([{ unread_count: 1, unanswered: { at: NOW } }])
  // The talk is later than both messages, yet it settles just the one somebody had read. The other
  // might say something that never came up in the call.
  calls.push({ was: 'talk', lineId: 'l1', onSharedPhone: false, at: NOW + 2 } as FollowUpCall)
  expect(await service.listSessions('l1')).toMatchObject([{ unread_count: 1, unanswered: null }])
})

test('what the practice wrote first stays open if the chat ended before the client read it, until somebody is done', async () => {
  const { service, routes, getDb } = computer()
  const listed = async () => (await service.listSessions('l1'))[0]
  const sessions = [{ session_id: 's1', status: 'closed', last_activity_at: NOW }]
  routes[`GET ${SESSIONS}?line_id=l1`] = gives({ ok: true, sessions })
  await service.sendMessage('s1', 'I have to move our visit to 3. Is that all right?')
  // Listing the chat first lets the service learn that it has ended. `markRead` then counts as
  // having seen that the client missed the message.
  await listed()
  service.markRead('s1')
  const open = await listed()
  // Seen but not done: the chat is no longer reported as missed, and the unread message stays open
  // as unanswered instead.
  expect(open).toMatchObject({ missed_by_client: false, unanswered: { answerUnread: true } })
  // Marking it as handled closes it, although the client still hasn't read it.
  keepSettled(getDb(), open?.unanswered?.id ?? '', NOW, 'handled')
  expect(await listed()).toMatchObject({ unanswered: null })
})

test('an invite that led to no message waits for whoever sent it, until they have seen that', async () => {
  const { service, routes } = computer()
  routes[`POST ${SESSIONS}`] = gives({ ok: true, session_id: 's1', invite_url_base: 'https://chat/s/s1' })
  // Stores the invite on this computer, which is what later tells `s1` from the chat of a
  // colleague.
  await service.createSession('l1', '+15035550142')
  const client = { patient_phone_hash: 'ann' }
  const sessions = ['s1', 'colleagues'].map((session_id) => ({
    ...client,
    session_id,
    status: 'closed',
    last_activity_at: NOW,
  }))
  const missed = async () => (await service.listSessions('l1')).map(({ missed_by_client }) => missed_by_client)
  const again = { ...client, session_id: 'newer', status: 'active', created_at: NOW }
  routes[`GET ${SESSIONS}?line_id=l1`] = gives({ ok: true, sessions: [...sessions, again] })
  // The same client has a newer open chat, so the invite that came to nothing needs no attention.
  expect(await missed()).toEqual([false, false, false])
  routes[`GET ${SESSIONS}?line_id=l1`] = gives({ ok: true, sessions })
  // Without the newer chat `s1` is reported, but not the colleague's, which this computer didn't
  // start.
  expect(await missed()).toEqual([true, false])
  // There is no message to mark here, so the 1 stands for the invite itself.
  expect([service.markRead('s1'), await missed()]).toEqual([1, [false, false]])
})

test('invites that led to no message wait for each client after the line was given up', async () => {
  const { service, routes, getDb } = computer()
  for (const id of ['s1', 's2']) {
    routes[`POST ${SESSIONS}`] = gives({ ok: true, session_id: id, invite_url_base: `https://chat/s/${id}` })
    await service.createSession('l1', id === 's1' ? '+15035550142' : '+15035550143')
  }
  // Makes `s2` the later chat. A later chat of the same client would hide the earlier invite, but
  // these are two clients, so both must be reported.
  getDb().exec(`UPDATE secure_chat_sessions SET created_at = created_at + 1 WHERE session_id = 's2'`)
  // The server no longer lists the chats, so what is reported has to come from the database.
  routes[`GET ${SESSIONS}?line_id=l1`] = refuses(403, 'NOT_MEMBER')
  expect((await service.listSessions('l1')).map(({ missed_by_client }) => missed_by_client)).toEqual([true, true])
})

test('what somebody opened isn’t new again after a sign-out', async () => {
  const { service, routes, relay, messages, getDb } = computer()
  routes[`GET ${SESSIONS}?line_id=l1`] = gives({ ok: true, sessions: [{ session_id: 's1', status: 'active' }] })
  relay({ body: 'I feel worse' })
  await messages()
  service.markRead('s1')
  // Acts as the sign-out: the messages go, and the next listing fetches them from the history
  // again. What was opened is recorded separately and survives.
  getDb().exec('DELETE FROM secure_chat_messages')
  await messages()
  expect(await service.listSessions('l1')).toMatchObject([{ unread_count: 0 }])
})

test('what a client wrote to a colleague during a holiday still waits, but not on a new computer', async () => {
  const unread = async (knownDays: number) => {
    const { service, routes, relay, getDb } = computer()
    const at = NOW - 20 * DAY_MS
    // Sets since when this computer has known the line. The message is 20 days old, so with 40
    // days it came during that time and is unread, and with 0 days it is older than the computer's
    // first day.
    keepSettled(getDb(), 'l1', NOW - knownDays * DAY_MS, 'line')
    relay({ body: 'Can I come on Monday?' }, { timestamp: at })
    const session = { session_id: 's1', status: 'closed', last_activity_at: at }
    routes[`GET ${SESSIONS}?line_id=l1`] = gives({ ok: true, sessions: [session] })
    await service.catchUp()
    return (await service.listSessions('l1')).map(({ unread_count }) => unread_count)
  }
  expect([await unread(40), await unread(0)]).toEqual([[1], [0]])
})

test('what a client wrote still waits, and stays readable, after the line was given up, and whoever left it gets no more', async () => {
  const { service, routes, session, relay, messages, notify, getDb } = computer()
  const patient_phone = '+15035550142'
  getDb().exec(
    `INSERT INTO conversations (id, line_id, contact_phone, contact_phone_norm, contact_hash)
       VALUES ('c', 'l1', '${patient_phone}', '${patient_phone}', 'ph')`,
  )
  relay({ type: 'text', body: 'I am not safe at home' })
  await messages()
  const sessions = [{ session_id: 's1', patient_phone_hash: 'ph', status: 'active', last_activity_at: NOW }]
  routes[`GET ${SESSIONS}?line_id=l1`] = gives({ ok: true, sessions })
  // Listing while the line is still ours stores the chat with its client's hash, which the list
  // after the refusal depends on.
  await service.listSessions('l1')
  routes[`GET ${SESSIONS}?line_id=l1`] = refuses(403, 'NOT_MEMBER')
  routes[`GET ${CHAT}/history`] = refuses(404, 'SESSION_NOT_FOUND')
  // The chat is now shown as closed, with its unread message and the client's number, all from the
  // database.
  expect(await service.listSessions('l1')).toMatchObject([
    { session_id: 's1', status: 'closed', unread_count: 1, patient_phone },
  ])
  // The history is gone for good rather than unreachable, so no gap is shown.
  expect(await service.listMessages('s1')).toMatchObject({ messages: [{ body: 'I am not safe at home' }], gap: null })

  // The key can't be fetched any more, but the chat was opened before, and its next message is
  // still readable.
  routes[`GET ${CHAT}/key`] = refuses(404, 'SESSION_NOT_FOUND')
  await service.handleIncomingMessage(relay({ body: 'Are you there?' }))
  // The second message comes while the service can't say who is on the line.
  for (const hasLeftLine of [true, false]) {
    session.hasLeftLine = hasLeftLine
    // Neither message is stored or announced. Having once left the line holds, even when the next
    // check no longer says so.
    await service.handleIncomingMessage(relay({ body: 'For those on the line' }))
  }
  expect((await messages()).map(({ body }) => body)).toEqual(['I am not safe at home', 'Are you there?'])
  expect(notify).toHaveBeenCalledTimes(2)
})

test('a line isn’t given up before what its clients wrote last was read', async () => {
  const { service, routes, relay, messages } = computer()
  relay({ type: 'text', body: 'I am not safe at home' })
  const sessions = [{ session_id: 's1', patient_phone_hash: 'ph', status: 'active', last_activity_at: NOW }]
  routes[`GET ${SESSIONS}?line_id=l1`] = gives({ ok: true, sessions })
  routes[`POST ${CHAT}/close`] = gives({ ok: true })
  const history = routes[`GET ${CHAT}/history`]
  routes[`GET ${CHAT}/history`] = refuses(503)
  // Nothing has fetched the client's message yet. Closing the chat now could lose it, so the
  // failed read stops the closing.
  await expect(service.closeSessionsOf('l1')).rejects.toThrow('secure_chat_not_read')
  Object.assign(routes, { [`GET ${CHAT}/history`]: history })
  await service.closeSessionsOf('l1')
  routes[`GET ${CHAT}/history`] = refuses(404, 'SESSION_NOT_FOUND')
  // The history is gone by now, so the message can only have been stored while the line was being
  // closed.
  expect(await messages()).toMatchObject([{ body: 'I am not safe at home' }])
})

test('a message that didn’t go out is named while its chat is open, also after a restart, and when it has ended', async () => {
  const { service, restart, routes, sendAnswers } = computer()
  const listed = async (status: string) => {
    const session = { session_id: 's1', status, last_activity_at: NOW }
    routes[`GET ${SESSIONS}?line_id=l1`] = gives({ ok: true, sessions: [session] })
    // Lists through a new service each time, so the unsent message must be found in the database.
    const [chat] = await restart().listSessions('l1')
    return [chat?.last_unsent, chat?.missed_by_client, service.countUnsent()]
  }
  sendAnswers.push(refuses(503))
  await service.sendMessage('s1', 'Are you safe?')
  expect(await listed('active')).toEqual([true, false, 1])
  // Once the chat has ended the text can't be sent any more, so it moves from unsent to missed by
  // the client.
  expect(await listed('closed')).toEqual([false, true, 0])
  // The same words again take up the failed message, so nothing unsent is left beside the new
  // attempt.
  await service.sendMessage('s1', 'Are you safe?')
  expect(await listed('active')).toEqual([false, false, 0])
})

test('a history that arrives after the sign-out is not stored', async () => {
  const { service, store, routes, session, relay } = computer()
  const message = relay({ body: 'Hello' })
  routes[`GET ${CHAT}/history`] = () => {
    // Signs out while the request is under way. The operation started with a valid practice, so
    // the check after the wait has to catch it.
    session.current = false
    return gives({ ok: true, messages: [message] })
  }
  await expect(service.listMessages('s1')).rejects.toThrow('Not authenticated')
  // Not even the chat itself may have been stored.
  expect([store.session('s1'), store.message('s1', 'm0')]).toEqual([undefined, undefined])
})

test('a chat whose creation response was lost is ended, and a colleague’s is left alone', async () => {
  const { service, routes, seen } = computer()
  routes[`POST ${SESSIONS}`] = ({ body }) => {
    // The server did create `s2`, with the key material from the request. Its key answer gives
    // that back, by which the service can recognise the chat as its own.
    routes[`GET ${SESSIONS}/s2/key`] = gives({ ok: true, ...recordOf(body) })
    return lost
  }
  routes[`GET ${SESSIONS}?line_id=l1`] = gives({
    ok: true,
    sessions: ['s1', 's2'].map((session_id) => ({ session_id, status: 'pending' })),
  })
  await expect(service.createSession('l1', '+15035550142')).rejects.toThrow('Failed to create session')
  // `s1` answers with another key, so it belongs to somebody else and isn't closed.
  expect(seen.filter(({ path }) => path.endsWith('/close'))).toEqual([{ path: `POST ${SESSIONS}/s2/close` }])
})

test('a photo left sending by a crash reads as failed; two retries at once upload it once', async () => {
  const { service, restart, putToStorage, sendAnswers, messages } = computer()
  await expect(service.queueImage('s1', { ...PHOTO, mime: 'image/png' }, '')).rejects.toThrow('image_not_that_type')
  // Queued through another service that never sends it, like a program that stopped. `service`
  // isn't sending it either, so it reads the row as failed.
  const { message_id } = await restart().queueImage('s1', PHOTO, ' Sign here ')
  expect(await messages()).toMatchObject([{ status: 'failed', body: 'Sign here' }])

  // Refuses the message after the photo has been uploaded, so the first try already costs one
  // upload.
  sendAnswers.push(refuses(410, 'SESSION_EXPIRED'))
  const retry = () => service.sendQueuedImage('s1', message_id)
  expect(await retry()).toEqual({ ok: false, reason: 'send_SESSION_EXPIRED' })
  // The first two run at once and share one attempt. The third comes after the success and finds
  // the photo sent.
  expect([...(await Promise.all([retry(), retry()])), await retry()]).toEqual([
    { ok: true },
    { ok: true },
    { ok: true },
  ])
  // One upload for the refused try and one for the two retries together.
  expect(putToStorage).toHaveBeenCalledTimes(2)
})

test('a client’s photo counts as lost at a sign-out, and the practice’s own doesn’t', async () => {
  const { service, getFromStorage, rebuildImage, relay } = computer()
  await service.queueImage('s1', PHOTO, '')
  // Our own photo is stored locally too, but it isn't counted.
  expect(service.countPhotos()).toBe(0)
  const { iv, encrypted } = encryptBytes(KEY, JPEG)
  getFromStorage.mockResolvedValue({ status: 200, headers: {}, bytes: encrypted })
  rebuildImage.mockResolvedValue({ ok: true, image: PHOTO })
  await service.handleIncomingMessage(
    relay({ type: 'image', ...PHOTO, size: 6, blob_id: 'b', iv: iv.toString('base64') }),
  )
  // Opening the photo is what downloads, rebuilds and stores it, and from then on it is counted.
  expect(await service.getImage('s1', 'm0')).toMatchObject({ ok: true })
  expect(service.countPhotos()).toBe(1)
})

// `pending` is for causes that may pass, so the photo can be tried again. The other states are
// final.
test.each([
  { why: 'is gone from the server', ticket: refuses(410), state: 'expired' },
  { why: 'has no download link just now', ticket: refuses(503), state: 'pending' },
  { why: 'is held back by a proxy’s page', page: Buffer.from('<html>Scanning…</html>'), state: 'pending' },
  { why: 'is larger than any photo', download: new AnswerTooLargeError(), state: 'invalid' },
  { why: 'is not the type it claims', plain: Buffer.from('<svg/>'), state: 'invalid' },
  { why: 'is refused by the sandbox', final: true, state: 'blocked' },
  { why: 'meets a sandbox that won’t start', final: false, state: 'pending' },
])('a received photo that $why is $state, and none of it is kept', async (row) => {
  // Without other values the photo is a JPEG that the sandbox refuses for good. A result other
  // than `blocked` thus shows that the case was decided earlier, or that the refusal wasn't final.
  const { ticket, download, page, plain = JPEG, final = true, state } = row
  const { service, store, routes, getFromStorage, rebuildImage, relay, messages } = computer()
  const { iv, encrypted } = encryptBytes(KEY, plain)
  if (ticket) routes[`GET ${CHAT}/attachments/b/download-url`] = ticket
  // The proxy's page arrives with status 200, so the status alone can't tell it from a photo.
  const answer = { status: 200, headers: page ? { 'content-type': 'text/html' } : {}, bytes: page ?? encrypted }
  getFromStorage.mockImplementation(async () => (download ? Promise.reject(download) : answer))
  rebuildImage.mockResolvedValue({ ok: false, final, reason: 'why' })
  await service.handleIncomingMessage(
    relay({ type: 'image', ...PHOTO, size: 6, blob_id: 'b', iv: iv.toString('base64') }),
  )

  expect(await service.getImage('s1', 'm0')).toEqual({ ok: false, state })
  // The message list shows the same state as the answer, and no image row was written.
  expect([(await messages())[0]?.image?.state, store.image('m0')]).toEqual([state, undefined])
})
