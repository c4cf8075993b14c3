import { expect, test } from 'vitest'

import { createTestDatabase } from '#main/core/database/testDatabase.ts'

import { processFeedItems, type FeedContext } from './feedProcessors.ts'
import { createFeedStore } from './feedStore.ts'
import { createLineSync } from './lineSyncCore.ts'

/** A line's feed of numbered texts, newest first, as the service pages it. */
function computer(feed: { length: number }) {
  const stored = new Map<string, boolean>()
  processFeedItems({
    sms_message: async ({ envelope_id }, { announce }: FeedContext) => {
      await Promise.resolve()
      if (!stored.has(envelope_id)) stored.set(envelope_id, announce)
    },
  })
  let signedIn = true
  const store = createFeedStore(createTestDatabase().getDb)
  const fails = new Set<string>()
  let pages = 0
  const line = createLineSync({
    request: async (path) => {
      await Promise.resolve()
      pages += 1
      const cursor = new URL(path, 'http://x').searchParams.get('cursor')
      if (fails.has(cursor ?? 'top')) return { status: 500, outcome: 'unknown', data: null }
      const from = cursor === null ? feed.length : Number(cursor)
      const ids = Array.from({ length: Math.min(50, from) }, (_, at) => from - at)
      const data = {
        items: ids.map((id) => ({ envelope_id: `m${id}`, type: 'sms_message' })),
        has_more: from > 50,
        next_cursor: String(from - 50),
      }
      return { status: 200, outcome: 'done', data }
    },
    practiceId: () => Promise.resolve('willow'),
    store,
    lineIds: () => ['l1'],
    keyVersion: () => 1,
    epochGuard: () => () => signedIn,
    now: () => 0,
    info: () => {},
    warn: () => {},
  })
  return { ...line, stored, store, fails, pages: () => pages, signOut: () => (signedIn = false) }
}

test('a new computer reads the newest page silently, and walks back a page at each later look', async () => {
  const feed = { length: 120 }
  const { sync, stored, store } = computer(feed)
  expect(await sync('l1')).toEqual({ ok: true, count: 50 })
  expect([...stored.values()]).not.toContain(true)
  expect(store.cursor('l1')).toBe('70')
  feed.length = 121
  await sync('l1')
  expect(stored.get('m121')).toBe(true)
  expect([stored.size, store.cursor('l1')]).toEqual([101, '20'])
  await sync('l1')
  expect([stored.size, store.cursor('l1')]).toEqual([121, null])
})

test.each([0, 400])('what came while the computer was off is read at once, after %i earlier items', async (earlier) => {
  const feed = { length: earlier }
  const { sync, stored } = computer(feed)
  await sync('l1')
  feed.length += 180
  // Sent from here, so it is known before the feed tells of it. What lies below it isn't.
  stored.set(`m${feed.length}`, false)
  await sync('l1')
  const came = Array.from({ length: 180 }, (_, at) => `m${earlier + 1 + at}`)
  expect(came.filter((id) => !stored.has(id))).toEqual([])
})

test('a burst is read whole, in a few looks, while each of its items asks for one', async () => {
  const feed = { length: 100 }
  const { sync, stored, pages } = computer(feed)
  await sync('l1')
  const asked: Promise<unknown>[] = []
  for (let at = 0; at < 300; at += 1) {
    feed.length += 1
    asked.push(sync('l1'))
    if (at % 60 === 0) await new Promise(setImmediate)
  }
  await Promise.all(asked)
  expect(Array.from({ length: 300 }, (_, at) => `m${101 + at}`).filter((id) => !stored.has(id))).toEqual([])
  expect(pages()).toBeLessThan(40)
})

test('a page that fails keeps its place; after a sign-out nothing more is stored', async () => {
  const { sync, stored, store, fails, signOut } = computer({ length: 200 })
  await sync('l1')
  fails.add('150')
  expect(await sync('l1')).toEqual({ ok: false, count: 50 })
  expect(store.cursor('l1')).toBe('150')
  fails.clear()
  const running = sync('l1')
  signOut()
  expect((await running).ok).toBe(false)
  expect([stored.size, store.cursor('l1')]).toEqual([50, '150'])
})
