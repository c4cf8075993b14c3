/*
 * Runs the whole Team chat core against a real test database, with the service, the keys and the
 * storage played in memory. A test puts items into the feed with `arrive`, or changes the
 * `service` switches, then calls `sync` and compares what is shown, counted, notified or sent.
 * `setUp` makes a new computer each time, so tests share no state. The clock stands still at
 * `NOW`, and ages are given in minutes before it. Where the code has to recover by itself, the
 * test polls with `vi.waitFor` and doesn't call `sync` again.
 */
import { randomBytes } from 'node:crypto'
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

import { expect, onTestFinished, test, vi } from 'vitest'

import { AnswerLostError } from '#main/core/api/httpRequest.ts'
import { gives } from '#main/core/api/testRequest.ts'
import { createMetaStore } from '#main/core/database/metaStore.ts'
import { createTestDatabase } from '#main/core/database/testDatabase.ts'
import { createFieldEncryption } from '#main/core/secrets/fieldEncryptionCore.ts'
import { createSignedInRequest } from '#main/core/signedInRequest.ts'
import { createUnsettled } from '#main/core/unsettledCore.ts'
import { recordOf } from '#shared/values/read.ts'

import { createTeamChat } from './teamChatCore.ts'
import { createTeamChatStore } from './teamChatStore.ts'
import { createTeamFiles } from './teamFiles.ts'

const NOW = Date.parse('2026-03-04T18:00:00Z')
const iso = (minutesAgo: number) => new Date(NOW - minutesAgo * 60_000).toISOString()

interface FeedItem {
  message_id: string
  thread: string
  sender_id: string
  mentions_me: boolean
  created_at: string
  key_version: number
  ciphertext_b64: string
}

/** A computer of Dana's with a real database, over a service that the test plays. "Sealed" is plain JSON here. */
function setUp() {
  const database = createTestDatabase()
  const { getDb } = database
  // Key versions on this computer. The functions under `keys` read the set at each call, so a test
  // lets a key arrive by adding its number. With only 2 held, version 1 is an older key that is
  // missing and 3 a newer one.
  const held = new Set([2])
  const notices: string[] = []
  const feed: FeedItem[] = []
  const lineFeed: object[] = []
  const sent: Record<string, unknown>[] = []
  const uploads: Uint8Array[] = []
  const told: unknown[] = []
  const service = {
    read: null as Record<string, string> | null,
    channels: [{ id: 'general', name: 'General' }],
    loseNextSend: false,
    outages: 0,
    beforeFeed: () => {},
  }
  let deletions = 0
  // Orders by time, then by id for messages of the same moment. Comparing as text works because
  // `iso` writes every time at the same width.
  const cursorOf = (item: FeedItem) => `${item.created_at}|${item.message_id}`

  function serve(path: string, body: unknown) {
    // Counts down with each request, whatever its path: with `outages` at 1, just the next request
    // fails. It fails before anything is recorded, so a read marker sent then doesn't appear in
    // `told`.
    if (service.outages > 0) {
      service.outages -= 1
      return { status: 503, data: null }
    }
    const url = new URL(path, 'http://service')
    switch (url.pathname) {
      case '/team/feed': {
        const items = feed.filter((item) => cursorOf(item) > (url.searchParams.get('cursor') ?? ''))
        // Runs after the items were picked, so whatever a test does here happens while the
        // response that still lists them is on its way.
        service.beforeFeed()
        return gives({
          items,
          next_cursor: items.length > 0 ? cursorOf(items[items.length - 1] as FeedItem) : null,
          has_more: false,
        })
      }
      case '/lines/front/team':
        return gives({ items: lineFeed })
      case '/team/read':
        if (body) told.push(body)
        // Until a test sets `read`, the markers can't be fetched. An empty object is different:
        // the service answers, and nothing has been read yet.
        return service.read ? gives({ threads: service.read }) : { status: 503, data: null }
      case '/team/channels':
        return gives({ channels: service.channels })
      case '/team/attachments/upload-url':
        // Numbered by the uploads finished so far: the first file becomes `blob0`, and a file
        // uploaded twice would show up as `blob1`.
        return gives({ blob_id: `blob${uploads.length}`, upload_url: 'https://storage.example/1' })
      case '/team/attachments/blob0/download-url':
        return gives({ download_url: 'https://storage.example/1' })
      case '/team/messages': {
        // Recorded before the response is lost, as if the service had received the message. That
        // lets a test compare both attempts.
        sent.push(recordOf(body))
        if (!service.loseNextSend) return gives({ message_id: 'mine', created_at: iso(0) })
        service.loseNextSend = false
        throw new AnswerLostError('lost')
      }
      case '/team/messages/kept':
        deletions += 1
        // The first deletion reaches the service but its answer doesn't come back; a repeat finds
        // the message gone and gets 404.
        if (deletions === 1) throw new AnswerLostError('lost')
        return { status: 404, data: null }
      default:
        return { status: 404, data: null }
    }
  }

  const request = createSignedInRequest({
    token: async () => 'token',
    client: async (path, call) => serve(path, call?.body),
  })
  const masterKey = randomBytes(32).toString('base64')
  const folder = mkdtempSync(join(tmpdir(), 'kivo-team-chat-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const picture = join(folder, 'plan.png')
  writeFileSync(picture, 'a plan')
  const silent = () => {}
  const teamChat = createTeamChat({
    available: true,
    request,
    unsettled: createUnsettled({ now: () => NOW, newId: () => `id-${randomBytes(4).toString('hex')}` }),
    member: async () => ({ practiceId: 'willow', sub: 'dana', email: 'dana@example.com', isCurrent: () => true }),
    keys: {
      newestHeld: () => Math.max(...held),
      hasVersion: (version) => held.has(version),
      openPractice: (text) => JSON.parse(text) as unknown,
      hasLineKey: async () => true,
      openLine: (_line, text) => JSON.parse(text) as unknown,
    },
    fields: createFieldEncryption({
      keychain: { getSecret: async () => Buffer.from(masterKey), setSecret: async () => {} },
      practiceWritesAreClosed: () => false,
      info: silent,
    }),
    lines: () => [{ id: 'front', display_name: 'Front desk' }],
    epochGuard: () => () => true,
    meta: createMetaStore(getDb),
    store: createTeamChatStore(getDb),
    files: createTeamFiles({
      request,
      // `push` returns the new length, so this stores the bytes and reports success in one step.
      putToStorage: async (_grant, bytes) => uploads.push(bytes) > 0,
      getFromStorage: async () => ({ status: 200, headers: {}, bytes: Buffer.from(uploads[0] ?? '') }),
    }),
    chooseFiles: async () => [picture],
    startSaving: () => async () => ({ canceled: true }),
    notify: ({ body }) => notices.push(body),
    changed: silent,
    now: () => NOW,
    info: silent,
    warn: silent,
  })

  // The id doubles as the body, so notices, which hold bodies, can be compared with the same words
  // as the shown ids. Fields in `more` replace the defaults, as they are spread last.
  function arrive(id: string, more: Partial<FeedItem> & { minutesAgo?: number } = {}): void {
    const { minutesAgo = 1, ...item } = more
    const payload = { type: 'team_message', sender_id: 'sam', sender_name: 'Sam', body: id }
    feed.push({
      message_id: id,
      thread: 'channel:general',
      sender_id: 'sam',
      mentions_me: false,
      created_at: iso(minutesAgo),
      key_version: 2,
      ciphertext_b64: JSON.stringify(payload),
      ...item,
    })
  }
  const shown = async (thread = '') => (await teamChat.messages(thread, 100)).map(({ id }) => id)

  return { teamChat, arrive, shown, held, notices, service, feed, lineFeed, sent, uploads, told, getDb }
}

// Version 1 is below the newest held key, so `old` mustn't hold up the messages after it; version
// 3 is above it, so `newer key` has to stay due.
test('messages under an older key are passed over and read once it comes; a newer key is waited for', async () => {
  const { teamChat, arrive, shown, held, notices } = setUp()
  arrive('old', { key_version: 1, minutesAgo: 9 })
  arrive('today', { minutesAgo: 8 })
  arrive('fresh')
  arrive('newer key', { key_version: 3, minutesAgo: 0 })
  await teamChat.sync()
  expect(await shown()).toEqual(['today', 'fresh'])
  held.add(1).add(3)
  await teamChat.sync()
  expect(await shown()).toEqual(['old', 'today', 'fresh', 'newer key'])
  // The messages 8 and 9 minutes old bring no notice, even though `old` is first readable now.
  // Those 1 and 0 minutes old do.
  expect(notices).toEqual(['fresh', 'newer key'])
})

test.each(['team_chat_messages', 'meta'])(
  'a message that came while %s couldn’t be written is fetched again',
  async (table) => {
    const { teamChat, arrive, shown, notices, getDb } = setUp()
    arrive('kept')
    // Makes each insert into the table fail, once for the messages and once for `meta`. A
    // temporary trigger exists only on this connection.
    getDb().exec(`CREATE TEMP TRIGGER full BEFORE INSERT ON ${table} BEGIN SELECT RAISE(ABORT, 'disk full'); END`)
    await teamChat.sync()
    getDb().exec('DROP TRIGGER full')
    arrive('next', { minutesAgo: 0 })
    // Shown and notified are checked together: fetching `kept` a second time mustn't announce it
    // twice.
    await vi.waitFor(async () =>
      expect([await shown(), notices]).toEqual([
        ['kept', 'next'],
        ['kept', 'next'],
      ]),
    )
  },
)

test('a message whose response is lost goes out again as the same message, its file uploaded once', async () => {
  const { teamChat, service, sent, uploads, shown } = setUp()
  const [file] = await teamChat.pickFiles()
  const draft = { body: 'The plan', mentions: [], files: [file?.token ?? ''], cards: [] }
  service.loseNextSend = true
  await expect(teamChat.send('dm:dana|sam', draft)).rejects.toThrow('Try again')
  const message = await teamChat.send('dm:dana|sam', draft)
  // Compares the entire request bodies. Encrypting or uploading anew for the second attempt would
  // make them differ.
  expect(sent[0]).toEqual(sent[1])
  // The thread names both people; the recipient is the one who isn't the signed-in `dana`.
  expect(sent[0]).toMatchObject({ recipient_id: 'sam', attachments: ['blob0'] })
  expect(uploads).toHaveLength(1)
  // What reaches storage mustn't contain the file's plain text.
  expect(Buffer.from(uploads[0] ?? '').includes('a plan')).toBe(false)
  expect(await shown('dm:dana|sam')).toEqual(['mine'])
  expect(await teamChat.image(message.id, 'blob0')).toBe(
    `data:image/png;base64,${Buffer.from('a plan').toString('base64')}`,
  )
})

test('what the line-only build sends to one person, or to a private channel, is shown to nobody else on the line', async () => {
  const { teamChat, lineFeed } = setUp()
  // Five targets: the whole line, Dana with a capital letter in her address, somebody else, a
  // channel she has, and one missing from her channel list. The third and the fifth must stay
  // hidden.
  for (const to of [
    {},
    { recipient_id: 'Dana@example.com' },
    { recipient_id: 'lee@example.com' },
    { channel_id: 'general' },
    { channel_id: 'supervision' },
  ]) {
    const ciphertext_b64 = JSON.stringify({ type: 'team_message', sender_id: 'sam@example.com', body: 'Hi' })
    // Newest first, with ages falling from 9 to 5 minutes, while the messages are expected oldest
    // first.
    lineFeed.unshift({ message_id: JSON.stringify(to), created_at: iso(9 - lineFeed.length), ciphertext_b64, ...to })
  }
  await teamChat.sync()
  const bodies = (await teamChat.messages('line:front', 100)).map(({ body }) => body)
  expect(bodies).toEqual(['Hi', 'To you alone: Hi', '#General: Hi'])
})

test('after an outage, messages and read markers get through without another event', async () => {
  const { teamChat, arrive, shown, service, told } = setUp()
  service.read = {}
  arrive('missed')
  service.outages = 1
  await teamChat.sync()
  await vi.waitFor(async () => expect(await shown()).toEqual(['missed']))

  service.outages = 1
  // The failed request leaves the marker on this computer. A later sync finds it ahead of the
  // service's empty list and sends it again.
  await teamChat.markRead('channel:general', NOW)
  await vi.waitFor(() => expect(told).toEqual([{ threads: { 'channel:general': iso(0) } }]))
})

test('deleted messages disappear, also those deleted during a sync or while the computer was off', async () => {
  const { teamChat, arrive, shown, feed, service } = setUp()
  for (const [at, id] of ['stays', 'deleted while off', 'deleted during the sync'].entries())
    arrive(id, { minutesAgo: 30 - at })
  arrive('deleted a minute later')
  // The message is already in the response when its deletion becomes known, so storing the
  // response mustn't bring it back.
  service.beforeFeed = () => teamChat.forget('deleted during the sync')
  await teamChat.sync()
  expect(await shown()).toEqual(['stays', 'deleted while off', 'deleted a minute later'])
  // Leaves only `stays` in the feed. The other two stored messages are now missing there, and
  // `catchUp` has to notice that.
  feed.splice(1, 3)
  await teamChat.catchUp()
  expect(await shown()).toEqual(['stays'])
})

// Both end in a 404. After a lost answer it means that the deletion worked; as the first answer it
// proves nothing, so the message stays and the person is told.
test('a deletion whose response is lost is no failure, and one that the service can’t place hides nothing', async () => {
  const { teamChat, arrive, shown } = setUp()
  for (const id of ['kept', 'in a conversation that was left']) arrive(id)
  await teamChat.sync()
  await teamChat.remove('kept')
  await expect(teamChat.remove('in a conversation that was left')).rejects.toThrow('Couldn’t delete')
  expect(await shown()).toEqual(['in a conversation that was left'])
})

// `overview` is deliberately not called here: the count has to work without it. The mention counts
// under `forYou` alone.
test('a mention counts on a computer whose Team chat was never opened', async () => {
  const { teamChat, arrive, service } = setUp()
  service.read = {}
  arrive('for Dana', { mentions_me: true })
  await teamChat.sync()
  expect(await teamChat.counts()).toEqual({ forYou: 1, channels: 0 })
})

test('nothing counts as unread before the read markers are known, or in a channel that is gone', async () => {
  const { teamChat, arrive, service } = setUp()
  arrive('read', { minutesAgo: 50 })
  arrive('unread')
  arrive('for Dana', { thread: 'channel:left', mentions_me: true })
  arrive('direct', { thread: 'dm:dana|sam' })
  await teamChat.sync()
  await teamChat.overview()
  expect(await teamChat.counts()).toEqual({ forYou: 0, channels: 0 })
  // Written without milliseconds, the marker must still equal the time of `read`, which therefore
  // isn't unread. That leaves `direct` under `forYou` and `unread` under `channels`; the mention
  // in `channel:left` counts nowhere, since that channel isn't listed.
  service.read = { 'channel:general': iso(50).replace('.000Z', 'Z') }
  await teamChat.sync()
  expect(await teamChat.counts()).toEqual({ forYou: 1, channels: 1 })
  await teamChat.markRead('dm:dana|sam', NOW)
  expect(await teamChat.counts()).toEqual({ forYou: 0, channels: 1 })
})

test('a stored message with a changed byte is fetched again', async () => {
  const { teamChat, arrive, shown, getDb } = setUp()
  arrive('first', { minutesAgo: 5 })
  arrive('second')
  await teamChat.sync()
  getDb().exec(`UPDATE team_chat_messages SET payload_enc = zeroblob(40) WHERE id = 'first'`)
  // This first look leaves out the row that no longer decrypts and also sets off the new fetch,
  // which the next line waits for.
  expect(await shown()).toEqual(['second'])
  await vi.waitFor(async () => expect(await shown()).toEqual(['first', 'second']))
})
