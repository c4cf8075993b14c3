/*
 * Closes the whole practice where there are no lines and no practice hours, so that the form is
 * all that is left to close.
 */
import { expect, test } from 'vitest'

import { playKivo } from '#renderer/data/testBridge.ts'

import { closeDays } from './closeDays.ts'

test('closing a day also closes booking forms with hours of their own', async () => {
  const closed: unknown[] = []
  playKivo({
    lines: { list: async () => [], listSendableLinks: async () => [{ id: 'f', has_scheduling: true }] },
    lineControls: { hours: async () => null },
    forms: {
      list: async () => ({ forms: [{ form_id: 'f', name: 'Book', is_enabled: true }] }) as never,
      // No linked calendar in the config means that the form has hours of its own.
      getConfig: async () => ({ form_spec: { elements: [{ type: 'scheduling', scheduling_config: {} }] } }) as never,
      setDaysOff: async (id, days) => {
        closed.push([id, ...days])
        return days
      },
    },
  })
  await closeDays({ days: ['2027-01-06'], on: null })
  expect(closed).toEqual([['f', '2027-01-06']])
})
