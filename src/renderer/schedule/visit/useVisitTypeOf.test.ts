/*
 * Renders useVisitTypeOf over four bookings and one video appointment, with a played bridge
 * answering for the booking forms, and compares the words for each.
 */
import { renderHook, waitFor } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'

import { playKivo } from '#renderer/data/testBridge.ts'
import { fromBooking } from '#renderer/data/visits/scheduleItems.ts'
import { march, testBooking, testVisits } from '#renderer/schedule/testSchedule.ts'

import { useVisitTypeOf } from './useVisitTypeOf.ts'

// Takes the stubbed kivoConfig away again, so it can't reach another test.
afterEach(() => vi.unstubAllGlobals())

test('a visit from a booking page may be by video or phone, unless its page offers neither', async () => {
  vi.stubGlobal('kivoConfig', { practiceScope: true })
  // Office has no options at all, which has to count as in person.
  const typesOn: Record<string, string[] | undefined> = {
    Office: undefined,
    Video: ['in_person', 'virtual'],
    Phone: ['phone'],
  }
  playKivo({
    lines: { listSendableLinks: async () => [] },
    forms: {
      list: async () => ({ forms: Object.keys(typesOn).map((name) => ({ form_id: name, name })) }) as never,
      getConfig: async (name) =>
        ({
          form_spec: { elements: [{ type: 'scheduling', scheduling_config: { modality_options: typesOn[name] } }] },
        }) as never,
    },
  })
  // 'Deleted' is booked under a name no form has, so the hook finds no page for it.
  const booked = [...Object.keys(typesOn), 'Deleted'].flatMap(
    (form_name) => fromBooking(testBooking(form_name, march(3, 9), { form_name })) ?? [],
  )
  const items = [...booked, ...testVisits(['video', march(3, 9), march(3, 10), { modality: 'virtual' }])]
  const { result } = renderHook(() => useVisitTypeOf(items))
  const maybe = 'May be by video or phone: see their form'
  // Bookings give null until the forms have loaded, so the expected words appear only after a
  // wait.
  await waitFor(() => expect(items.map(result.current)).toEqual([null, maybe, maybe, maybe, 'Video visit']))
})
