import { expect, test, vi } from 'vitest'

import { createTestDatabase } from '#main/core/database/testDatabase.ts'
import { FieldUnreadableError } from '#main/core/secrets/fieldEncryptionCore.ts'

import { createTeamMessages } from './teamMessagesCore.ts'
import { createTeamMessagesStore } from './teamMessagesStore.ts'

/**
 * With no practice key held, the practice feed's read returns true before any request, so the
 * third test deals with line feeds alone.
 */
const NO_PRACTICE_KEY = {
  practiceKeys: { newestHeld: () => null, open: () => null },
  colleagues: async () => [],
}

// The same story for both feeds: `place` is merged into the item that the service hands out, and
// `to` is the query that has to find it again.
test.each([
  { feed: '/lines/l1/team', place: {}, to: {} },
  { feed: '/team/feed', place: { thread: 'dm:dana|sam', sender_id: 'sam' }, to: { dmWith: 'sam@example.com' } },
])(
  'a message on $feed survives a refused read, a full disk and damage to its stored copy, until it is deleted elsewhere',
  async ({ feed, place, to }) => {
    const { getDb } = createTestDatabase()
    getDb().exec(`INSERT INTO lines (id, practice_id, telnyx_number, display_name, created_at)
    VALUES ('l1', 'willow', '', '', 0)`)
    const store = createTeamMessagesStore(getDb)
    // Cleared one by one below, so that each step has one obstacle fewer. While `hasNoList`
    // stands, the practice feed gives up before it stores anything, and its message arrives later
    // through a background read.
    const troubles = { isAway: true, isFull: true, hasNoList: true, isDeleted: false }
    // One hour old by the test's clock: well within the 30 days of the practice feed's first read,
    // and past the two minutes in which a message is announced.
    const item = { message_id: 'm1', ciphertext_b64: 'Running late', created_at: '2026-06-01T12:00:00Z', ...place }
    const everyone = ['dana', 'sam'].map((id) => ({ user_id: id, email: `${id}@example.com` }))
    const messages = createTeamMessages({
      practiceKeys: { newestHeld: () => 1, open: (body) => ({ type: 'team_message', body }) },
      // The members of this computer's lines stand in for the service's list.
      colleagues: async () =>
        troubles.hasNoList ? everyone.map(({ user_id }) => ({ user_id, email: user_id })) : everyone,
      request: async (path) => {
        if (troubles.isAway) return { status: 503, outcome: 'unknown', data: null }
        // The feed that isn't under test answers with an empty list, which counts as a complete
        // read.
        const items = troubles.isDeleted || !path.startsWith(feed) ? [] : [item]
        return { status: 200, outcome: 'done', data: { items, has_more: false } }
      },
      unsettled: { send: () => Promise.reject(new Error('not sent')) },
      session: async () => ({ practiceId: 'willow', email: 'dana@example.com', sub: 'dana', isCurrent: () => true }),
      epochGuard: () => () => true,
      hasLineKey: async () => true,
      openForLine: (_line, body) => ({ body, sender_id: 'sam' }),
      fields: {
        encryptFieldFor: async (_practice, _purpose, text) => Buffer.from(text),
        decryptFieldFor: async (_practice, _purpose, sealed) => {
          // A first byte of zero stands for damage. The words begin with 'R', which is 82, so an
          // intact body never looks damaged.
          if (sealed[0] === 0) throw new FieldUnreadableError('damaged')
          return Buffer.from(sealed)
        },
      },
      store: {
        ...store,
        // Throws before the real store is reached, so nothing of the message is written while the
        // disk is full.
        save: (row) => {
          if (troubles.isFull) throw new Error('database or disk is full')
          store.save(row)
        },
      },
      lineIds: () => ['l1'],
      notify: () => {},
      now: () => Date.parse('2026-06-01T13:00:00Z'),
      warn: () => {},
      error: () => {},
      changed: () => {},
    })
    // Polls for up to five seconds, because the message may come from a background read. Listing
    // is also what discovers a damaged body and starts its repair, so the first poll may see the
    // placeholder and a later one the words.
    const isThere = () =>
      vi.waitFor(async () => expect(await messages.list('l1', to)).toMatchObject([{ body: 'Running late' }]), 5000)

    await messages.sync('l1')
    troubles.isAway = false
    await messages.sync('l1')
    troubles.isFull = false
    await messages.sync('l1')
    troubles.hasNoList = false
    await isThere()
    // Nine zero bytes in place of the body: the next listing can't open it and has the message
    // fetched again.
    getDb().exec('UPDATE team_messages SET body_enc = zeroblob(9)')
    await isThere()
    troubles.isDeleted = true
    // Sends the practice feed back to its start. A read that continues from its cursor gives no
    // list, so the deletion would go unnoticed there.
    messages.lookForDeleted()
    await messages.sync('l1')
    expect(await messages.list('l1', to)).toEqual([])
  },
)

// Listed from 'main', the conversation includes 'asked' from 'billing', since both lines belong to
// 'willow', and leaves out 'elsewhere', whose line belongs to 'harbor'.
test('a conversation with a colleague holds what either wrote, on any line, and is new to each until they look', () => {
  const { getDb } = createTestDatabase()
  const store = createTeamMessagesStore(getDb)
  getDb().exec(`INSERT INTO lines (id, practice_id, telnyx_number, display_name, created_at) VALUES
    ('main', 'willow', '', '', 0), ('billing', 'willow', '', '', 0), ('theirs', 'harbor', '', '', 0)`)
  const write = (id: string, line_id: string, [sender_id, recipient_id]: [string, string]) =>
    store.save({
      id,
      line_id,
      sender_id,
      recipient_id,
      sender_name: '',
      body_enc: Buffer.of(),
      created_at: 0,
      channel_id: null,
    })
  write('asked', 'billing', ['ana', 'nora'])
  write('answered', 'main', ['nora', 'ana'])
  write('elsewhere', 'theirs', ['ana', 'nora'])
  // Seen marks go by `sub`, while sender and recipient go by address. Ana's mark therefore shows
  // as 1 in her own list and stays 0 in Nora's.
  store.markSeen('answered', 'kivo:ana', 0)
  const read = (email: string, dmWith: string) =>
    store.list('main', { email, sub: `kivo:${email}` }, { dmWith }).map(({ id, seen }) => `${id} ${seen}`)
  expect(read('ana', 'nora')).toEqual(['asked 0', 'answered 1'])
  expect(read('nora', 'ana')).toEqual(['asked 0', 'answered 0'])
})

test('a channel reaches colleagues on every line of its writer, once, and tells them of what is new', async () => {
  const feeds = new Map<string, { message_id: string; ciphertext_b64: string; channel_id: string }[]>()
  const at = '2026-06-01T12:00:00Z'
  // One person's computer, with its own database and notices. `feeds` lies outside it and plays
  // the service that they share.
  function computer(email: string, lines: string[]) {
    const { getDb } = createTestDatabase()
    const notices: string[] = []
    const messages = createTeamMessages({
      ...NO_PRACTICE_KEY,
      request: async (path, call) => {
        const answer = (data: object) => ({ status: 200, outcome: 'done' as const, data })
        if (path === '/team/channels') return answer({ channels: [{ id: 'general', name: 'General' }] })
        // For '/lines/a/team/a0' the pieces are '', 'lines', 'a', 'team' and 'a0', so the line is
        // the third and the message the fifth.
        const [, , line = '', , last = ''] = path.split(/[/?]/)
        const feed = feeds.get(line) ?? []
        feeds.set(line, feed)
        if (call?.method === 'DELETE')
          return answer(
            feed.splice(
              feed.findIndex((one) => one.message_id === last),
              1,
            ),
          )
        if (!call?.body) return answer({ items: feed.map((item) => ({ ...item, created_at: at })), has_more: false })
        const { body, channel_id } = call.body as { body: string; channel_id: string }
        const message_id = `${line}${feed.length}`
        // Put in front because a line's feed is served newest first.
        feed.unshift({ message_id, channel_id, ciphertext_b64: JSON.stringify({ body, sender_id: email }) })
        return answer({ ok: true, message_id })
      },
      unsettled: { send: async (_what, _body, send) => send({ body: _body('id') } as never) },
      session: async () => ({ practiceId: 'willow', email, sub: email, isCurrent: () => true }),
      epochGuard: () => () => true,
      hasLineKey: async () => true,
      openForLine: (_line, sealed) => JSON.parse(sealed),
      fields: {
        encryptFieldFor: async (_practice, _purpose, text) => Buffer.from(text),
        decryptFieldFor: async (_practice, _purpose, sealed) => Buffer.from(sealed),
      },
      store: createTeamMessagesStore(getDb),
      lineIds: () => lines,
      notify: ({ body }) => notices.push(body),
      now: () => Date.parse(at),
      warn: () => {},
      error: () => {},
      changed: () => {},
    })
    async function read() {
      for (const line of lines) await messages.sync(line)
      return (await messages.list(lines[0] ?? '', { channelId: 'general' })).map(({ body }) => body)
    }
    return { ...messages, read, notices }
  }
  const [dana, nora, sam] = [computer('dana', ['a', 'b']), computer('nora', ['b']), computer('sam', ['b', 'a'])]
  // Goes out as 'a0' on line a and 'b0' on line b. Dana and Sam read both copies and Nora one, yet
  // each sees the message once.
  await dana.send('a', 'She is in the waiting room', { channelId: 'general' })
  for (const each of [dana, nora, sam]) expect(await each.read()).toEqual(['She is in the waiting room'])
  // Dana wrote it and gets no notice. Sam gets one for two copies.
  expect([dana, nora, sam].map(({ notices }) => notices.length)).toEqual([0, 1, 1])
  // Deleting one copy has to take the other with it, which leaves both feeds empty.
  await dana.deleteMessage((await dana.list('a', { channelId: 'general' }))[0]?.id ?? '')
  expect([...feeds.values()]).toEqual([[], []])
})
