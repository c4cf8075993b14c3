import { expect, test, vi } from 'vitest'

import { playKivo } from '#renderer/data/testBridge.ts'

import { closeDays } from './closeDays.ts'

vi.hoisted(() => void (globalThis.kivoBuildSettings = { BUILD_KIVO_APP_ID: 'kivo_line' }))

test.each([
  { why: 'a form of the practice build with hours of its own closes, too', links: [{ id: 'f', has_scheduling: true }] },
  { why: 'a practice without forms isn’t asked for any', links: [] },
])('closing a day in the line-only build: $why', async ({ links }) => {
  const closed: unknown[] = []
  playKivo({
    lines: { list: async () => [], listSendableLinks: async () => links },
    lineControls: { hours: async () => null },
    forms: {
      list: async () => {
        if (links.length === 0) throw new Error('NO_FORMS')
        return { forms: links.map(({ id }) => ({ form_id: id, name: id, is_enabled: true })) } as never
      },
      getConfig: async () => ({ form_spec: { elements: [{ type: 'scheduling', scheduling_config: {} }] } }) as never,
      setDaysOff: async (id, days) => {
        closed.push([id, ...days])
        return days
      },
    },
  })
  await closeDays({ days: ['2027-01-06'], on: null })
  expect(closed).toEqual(links.map(({ id }) => [id, '2027-01-06']))
})
