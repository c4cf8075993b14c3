/*
 * Runs the practice feed against a list of four messages held in memory, and clears its cursor
 * halfway through a read to see that the following read starts from the beginning.
 */
import { expect, test } from 'vitest'

import { createPracticeFeed } from './practiceFeedCore.ts'

test('a connection that opens during a read has the next one look for deleted messages again', async () => {
  const items = ['a', 'b', 'c', 'd'].map((message_id) => ({ message_id, created_at: '2026-06-01T12:00:00Z' }))
  const feed = createPracticeFeed({
    request: async (path) => {
      // Serves one item a page, so the clear during 'b' falls with two pages still to come.
      const cursor = new URLSearchParams(path.split('?')[1]).get('cursor') ?? ''
      const rest = items.filter(({ created_at, message_id }) => `${created_at}|${message_id}` > cursor)
      return { status: 200, outcome: 'done', data: { items: rest.slice(0, 1), has_more: rest.length > 1 } }
    },
    practiceKeys: { newestHeld: () => 1, open: () => ({}) },
    colleagues: async () => [{ user_id: 'dana', email: 'dana@example.com' }],
    now: () => Date.parse('2026-06-02T12:00:00Z'),
  })
  const me = { email: 'dana@example.com', sub: 'dana', isCurrent: () => true }
  const lists: string[][] = []
  const read = (meanwhile = () => {}) =>
    feed.read(
      me,
      async ({ message_id }) => void (message_id === 'b' && meanwhile()),
      (_from, ids) => void lists.push(ids),
    )
  // The first read goes on to 'd' but leaves the cursor null. Had it moved on, the second read
  // would hand over no list.
  await read(feed.clear)
  await read()
  const all = ['a', 'b', 'c', 'd']
  expect(lists).toEqual([all, all])
})
