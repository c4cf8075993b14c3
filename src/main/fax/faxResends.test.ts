/*
 * Follows a group of resent faxes from the first failure to delivery, with a meta store on a test
 * database and a plain object in place of the fax service.
 */
import { expect, test } from 'vitest'

import { createMetaStore } from '#main/core/database/metaStore.ts'
import { createTestDatabase } from '#main/core/database/testDatabase.ts'
import type { FaxRecord } from '#shared/practice/fax.ts'

import { createFaxResends } from './faxResends.ts'

test('once an attempt arrives, the failed ones are done, also after a restart and a lost connection', async () => {
  const faxes: Record<string, Partial<FaxRecord>> = {}
  const set = (id: string, status: FaxRecord['status']) => (faxes[id] = { id, status, done: false })
  let online = true
  // Each start builds a new instance on the same store, which is what a restart amounts to: only
  // what was stored carries over.
  const start = (meta: Parameters<typeof createFaxResends>[0]['meta']) =>
    createFaxResends({
      meta,
      get: async (id) =>
        online ? { ok: true, fax: faxes[id] as FaxRecord } : { ok: false, code: 'NETWORK', message: null },
      setDone: async (id, done) => {
        Object.assign(faxes[id] ?? {}, { done })
        return { ok: true }
      },
      settled: () => {},
    })
  const meta = createMetaStore(createTestDatabase().getDb)

  const resends = start(meta)
  set('first', 'failed')
  set('second', 'failed')
  set('other', 'failed')
  resends.note('first', 'second')
  // Naming 'first' again extends its group, which is now first, second and third.
  resends.note('first', 'third')
  set('third', 'sending')
  expect(await resends.catchUp('third')).toBe(true)
  expect(faxes.first).toMatchObject({ done: false })

  set('third', 'delivered')
  online = false
  // A failed read gives false and keeps the group stored, so the next try can still finish it.
  expect(await start(meta).catchUp(null)).toBe(false)
  online = true
  expect(await start(meta).catchUp(null)).toBe(true)
  expect(Object.values(faxes).map(({ id, done }) => [id, done])).toEqual([
    ['first', true],
    ['second', true],
    ['other', false],
    ['third', false],
  ])
  // The settled group has been removed, so nothing is left to follow and the answer is true.
  expect(await start(meta).catchUp(null)).toBe(true)
})
