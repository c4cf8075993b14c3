/*
 * Runs `createLineSync` against a simulated service and a test database, and checks which items
 * end up stored, whether they may raise a notice, and how many requests that takes. Each test
 * builds its world with `computer` and then changes the feed, the keys or the failures between
 * syncs; the fake reads them at each request, so a change takes effect at once. Passes that start
 * by timer are driven with `useFakeMinutes`. Processors and steps are registered for the whole
 * module, so they outlast the test that adds them.
 */
import { expect, onTestFinished, test, vi } from 'vitest'

import { createTestDatabase } from '#main/core/database/testDatabase.ts'

import { processFeedItems, processFeedRuns, type FeedContext } from './feedProcessors.ts'
import { onLineSync } from './feedSteps.ts'
import { createFeedStore } from './feedStore.ts'
import { createLineSync } from './lineSyncCore.ts'

/** A line's feed of numbered texts, newest first, as the service pages it. */
function computer(feed: {
  length: number
  /**
   * Items with a higher number are sealed to key version 2, the others to version 1.
   */
  rotatedAt?: number
  gone?: boolean
  currentKey?: number
  failsWith?: number
}) {
  const keyVersions = [1]
  /** Items that can't be stored, or opened with any key. */
  const broken = new Map<string, 'failed' | 'unreadable'>()
  // By item id, whether the item was allowed to raise a notice when it was first stored.
  const stored = new Map<string, boolean>()
  // There is one processor for each kind of item, so this replaces the one of the previous
  // `computer`.
  processFeedItems({
    sms_message: async ({ envelope_id, key_version }, { announce }: FeedContext) => {
      await Promise.resolve()
      if (broken.get(envelope_id) === 'failed') throw new Error('SQLITE_BUSY')
      if (broken.has(envelope_id) || !keyVersions.includes(key_version ?? 1)) return 'unreadable'
      // Passes read the newest page again and again, so only the first copy may decide the value.
      if (!stored.has(envelope_id)) stored.set(envelope_id, announce)
      return null
    },
  })
  let signedIn = true
  // Passes and their timers check this before they go on, so what a finished test leaves scheduled
  // stores nothing more.
  onTestFinished(() => void (signedIn = false))
  const store = createFeedStore(createTestDatabase().getDb)
  const fails = new Set<string>()
  let pages = 0
  // A second call acts as a restart: the store and the keys stay, but the new sync knows nothing
  // of what the first held in memory.
  const start = () =>
    createLineSync({
      request: async (path) => {
        await Promise.resolve()
        pages += 1
        if (path === '/lines/l1') return { status: 200, outcome: 'done', data: { key_version: feed.currentKey } }
        if (feed.gone) return { status: 404, outcome: 'refused', data: null }
        const cursor = new URL(path, 'http://x').searchParams.get('cursor')
        // Status 0 must survive here, hence `??`: the sync takes it for a service out of reach.
        if (fails.has(cursor ?? 'top')) return { status: feed.failsWith ?? 500, outcome: 'unknown', data: null }
        // A cursor is the number of the newest item on its page. With 320 items, the first page
        // holds m320 to m271 and leads to 270; cursor 20 gives m20 to m1 and ends the feed.
        const from = cursor === null ? feed.length : Number(cursor)
        const ids = Array.from({ length: Math.min(50, from) }, (_, at) => from - at)
        const data = {
          items: ids.map((id) => ({
            envelope_id: `m${id}`,
            type: 'sms_message',
            key_version: id > (feed.rotatedAt ?? Infinity) ? 2 : 1,
          })),
          has_more: from > 50,
          next_cursor: String(from - 50),
        }
        return { status: 200, outcome: 'done', data }
      },
      practiceId: () => Promise.resolve('willow'),
      store,
      lineIds: () => ['l1'],
      keyVersions: () => [...keyVersions],
      noteFirstRead: () => {},
      onBackgroundPass: () => {},
      onState: () => {},
      epochGuard: () => () => signedIn,
      now: Date.now,
      info: () => {},
      warn: () => {},
    })
  return {
    ...start(),
    start,
    keyVersions,
    broken,
    stored,
    store,
    fails,
    pages: () => pages,
    signOut: () => (signedIn = false),
  }
}

test('a new computer reads the newest page without notices, backfills a page at each later sync, and goes on by itself', async () => {
  const passMinutes = useFakeMinutes()
  const feed = { length: 320 }
  const { sync, state, stored, store, pages } = computer(feed)
  expect(await sync('l1')).toEqual({ ok: true, count: 50 })
  expect(state()).toEqual({ isBehind: false, isCutOff: false, readsHistory: true })
  expect([...stored.values()]).not.toContain(true)
  expect(store.cursor('l1')).toBe('270')
  feed.length += 1
  await sync('l1')
  expect(stored.get('m321')).toBe(true)
  // The newest page adds only m321, and the backfill adds m270 to m221: 50 + 1 + 50 = 101.
  expect([stored.size, store.cursor('l1')]).toEqual([101, '220'])
  await passMinutes(6)
  expect([stored.size, store.cursor('l1')]).toEqual([321, null])
  expect(state().readsHistory).toBe(false)
  const settled = pages()
  await passMinutes(2)
  expect(pages()).toBe(settled)
})

test.each([0, 400])('what came while the computer was off is read at once, after %i earlier items', async (earlier) => {
  const feed = { length: earlier }
  const { sync, stored } = computer(feed)
  await sync('l1')
  feed.length += 180
  // Sent from here, so it is stored before the feed delivers it. Older items are not.
  stored.set(`m${feed.length}`, false)
  // With 400 earlier items, the newest page is m580 to m531. It lacks m400, so the same pass reads
  // on down to the page from m430 to m381.
  await sync('l1')
  const came = Array.from({ length: 180 }, (_, at) => `m${earlier + 1 + at}`)
  expect(came.filter((id) => !stored.has(id))).toEqual([])
})

test('a burst is read completely in a few passes, although each item requests one', async () => {
  const feed = { length: 100 }
  const { sync, stored, pages } = computer(feed)
  await sync('l1')
  const asked: Promise<unknown>[] = []
  for (let at = 0; at < 300; at += 1) {
    feed.length += 1
    asked.push(sync('l1'))
    // Lets passes get under way, so that items also arrive in the middle of one.
    if (at % 60 === 0) await new Promise(setImmediate)
  }
  await Promise.all(asked)
  expect(Array.from({ length: 300 }, (_, at) => `m${101 + at}`).filter((id) => !stored.has(id))).toEqual([])
  // A pass for each call would take 300 requests for the newest page alone.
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
  // The pass has begun but its page hasn't arrived, so the answer comes after the sign-out and has
  // to be dropped.
  signOut()
  expect((await running).ok).toBe(false)
  expect([stored.size, store.cursor('l1')]).toEqual([50, '150'])
})

/** Lets a minute pass at a time, and the passes that it starts run to their end. */
function useFakeMinutes() {
  // `setImmediate` stays real because the loop below waits with it; `performance` does too, so a
  // history turn is measured in real time.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] })
  onTestFinished(() => void vi.useRealTimers())
  return async (minutes: number) => {
    for (let minute = 0; minute < minutes; minute += 1) {
      vi.advanceTimersByTime(60_000)
      // A timer set during these turns fires only when the next minute passes.
      for (let turn = 0; turn < 3000; turn += 1) await new Promise(setImmediate)
    }
  }
}

test('items sealed to a key that comes late are all read when it does, also after a restart', async () => {
  const feed = { length: 2000, rotatedAt: 2000 }
  const { sync, start, stored, keyVersions } = computer(feed)
  await sync('l1')
  feed.length += 180
  for (let pass = 0; pass < 3; pass += 1) await sync('l1')
  keyVersions.push(2)
  // The new sync has to find the items through the store, as their pages were already read without
  // the key.
  await start().sync('l1')
  expect(Array.from({ length: 180 }, (_, at) => `m${2001 + at}`).filter((id) => !stored.has(id))).toEqual([])
})

test('a text on a line whose first key has just been handed over is read at once', async () => {
  const { sync, stored, keyVersions } = computer({ length: 1 })
  // Empties the array in place, since `computer` reads this same array.
  const waitingKeys = keyVersions.splice(0)
  onLineSync('before', 'no_key_update', () => keyVersions.push(...waitingKeys.splice(0)))
  await sync('l1')
  expect(stored.has('m1')).toBe(true)
})

test('for a secure chat that no key here opens, keys are only looked for if the line has a newer one', async () => {
  const feed = { length: 0, currentKey: 1 }
  const { hasKeyFor } = computer(feed)
  const look = vi.fn<() => void>()
  onLineSync('before', 'no_key_update', look)
  await hasKeyFor('l1')
  expect(look).not.toHaveBeenCalled()
  feed.currentKey = 2
  await hasKeyFor('l1')
  expect(look).toHaveBeenCalledOnce()
})

test('an item that failed is retried with its notice; one that never opens holds nothing up and is given up', async () => {
  const passMinutes = useFakeMinutes()
  const feed = { length: 1000 }
  const { sync, stored, store, broken, pages } = computer(feed)
  // Marks the feed as walked. Otherwise the next sync would be a first pass, which gives no
  // notices and goes on to fetch the history.
  store.saveCursor('l1', null, 0)
  await sync('l1')
  broken.set('m1001', 'failed').set('m1002', 'unreadable')
  feed.length += 2
  await sync('l1')
  feed.length += 120
  await sync('l1')
  // The newest page ends at m1073, so m1003 is stored only if the gap is closed past the two
  // broken items.
  expect([stored.has('m1001'), stored.has('m1003'), stored.has('m1122')]).toEqual([false, true, true])

  broken.delete('m1001')
  await passMinutes(2)
  expect(stored.get('m1001')).toBe(true)
  const settled = pages()
  await passMinutes(2)
  expect(pages()).toBe(settled)
})

test('a failed read is retried without another signal, and a gap of any size is closed', async () => {
  const passMinutes = useFakeMinutes()
  const feed = { length: 10 }
  const { sync, stored, fails } = computer(feed)
  await sync('l1')
  feed.length += 2500
  fails.add('top')
  await sync('l1')
  await passMinutes(1)
  fails.clear()
  // The first minute's pass reads the newest page and 40 older ones, m2510 to m461. It leaves a
  // gap, so another pass is due at once, and the second minute lets it read down to m10.
  await passMinutes(2)
  expect(stored.size).toBe(2510)
})

test('an item that may still change is read again far down the feed, when its time has come or a signal names it', async () => {
  const passMinutes = useFakeMinutes()
  const feed = { length: 300 }
  const { sync, store } = computer(feed)
  let [reads, isScheduled] = [0, true]
  processFeedRuns({
    sms_message: async (items) => {
      const isHere = items.some(({ envelope_id }) => envelope_id === 'm299')
      reads += Number(isHere)
      return new Map(isHere && isScheduled ? [['m299', 600_000]] : [])
    },
  })
  await sync('l1')
  feed.length += 120
  await sync('l1')
  reads = 0
  // The newest page is m420 to m371 and the backfill goes on from m270, so neither holds m299.
  await sync('l1')
  expect(reads).toBe(0)
  await sync('l1', 'm299')
  expect(reads).toBe(1)
  isScheduled = false
  // The read that the signal caused asked for another look in ten minutes; that look no longer
  // does.
  await passMinutes(11)
  expect(reads).toBe(2)
  expect(store.openItems.nextLook('l1')).toBeNull()
})

test('an item that has left the feed is searched for once', async () => {
  const { sync, fetchAgain, store } = computer({ length: 200 })
  fetchAgain('l1', 'gone')
  await sync('l1')
  expect(store.openItems.due('l1', [1], Date.now())).toEqual([])
})

test('a line that moved away doesn’t count as unread for ever', async () => {
  const feed = { length: 3, gone: false }
  const { syncAll, fails } = computer(feed)
  expect(await syncAll()).toBe(true)
  fails.add('top')
  expect(await syncAll()).toBe(false)
  // The fake answers 404 before it looks at `fails`, so the line now counts as gone, not as
  // failing.
  feed.gone = true
  expect(await syncAll()).toBe(true)
})

test('only a service that has been out of reach for some seconds counts as cut off', async () => {
  const feed = { length: 3, failsWith: 0 }
  const { sync, state, fails } = computer(feed)
  const clock = vi.spyOn(performance, 'now').mockReturnValue(0)
  onTestFinished(() => clock.mockRestore())
  fails.add('top')
  await sync('l1')
  expect(state()).toMatchObject({ isBehind: false, isCutOff: false })
  clock.mockReturnValue(6000)
  await sync('l1')
  // The first failed pass began at 0, and 6000 ms is past the limit of 5000. A 503 leaves the line
  // behind, but shows that the service can be reached.
  expect(state()).toMatchObject({ isBehind: true, isCutOff: true })
  feed.failsWith = 503
  await sync('l1')
  expect(state()).toMatchObject({ isBehind: true, isCutOff: false })
})

test('items that can’t be stored don’t hold up the rest of a new computer’s history', async () => {
  const passMinutes = useFakeMinutes()
  const { sync, stored, broken } = computer({ length: 3000 })
  // One is on the newest page, the other ten pages further down, so both kinds of read meet a
  // failure.
  for (const id of ['m2990', 'm2500']) broken.set(id, 'failed')
  await sync('l1')
  await passMinutes(4)
  expect(stored.size).toBe(2998)
  broken.clear()
  await passMinutes(2)
  expect(stored.size).toBe(3000)
})
