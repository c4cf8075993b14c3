import { expect, test } from 'vitest'

import type { Outcome } from './signedInRequest.ts'
import { createUnsettled } from './unsettledCore.ts'

test('a wish keeps its id and body until its outcome is known, for ten minutes', async () => {
  let clock = 0
  let ids = 0
  const { send, clear } = createUnsettled({ now: () => clock, newId: () => `id${(ids += 1)}` })
  const sealed = (id: string) => `${id}, sealed at ${clock}`
  const press = async (outcome: Outcome, content = 'refund 5') => {
    const bodies: string[] = []
    const wish = { operation: 'refund', target: 'invoice1', content }
    await send(wish, sealed, async ({ body }) => {
      bodies.push(body)
      return { outcome }
    })
    return bodies[0]
  }

  expect(await press('unknown')).toBe('id1, sealed at 0')
  clock = 60_000
  expect(await press('unknown', 'refund 6')).toBe('id2, sealed at 60000')
  expect(await Promise.all([press('unknown'), press('unknown')])).toEqual(['id1, sealed at 0', 'id1, sealed at 0'])
  expect(await press('done')).toBe('id1, sealed at 0')
  expect(await press('unknown')).toBe('id3, sealed at 60000')
  clock += 10 * 60_000 + 1
  expect(await press('unknown')).toBe(`id4, sealed at ${clock}`)
  clear()
  expect(await press('done')).toBe(`id5, sealed at ${clock}`)
})
