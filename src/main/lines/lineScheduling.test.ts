/*
 * Checks that a line's appointments are listed with their callers filled in, and that its calendar
 * settings keep their shape whatever the service answers. newScheduling runs the real module over
 * played routes, with fakes for unsealing contacts and looking up names. The steps of the first
 * test share one cache of opened contacts, so their order matters.
 */
import { expect, test } from 'vitest'

import { createTestRequest, gives } from '#main/core/api/testRequest.ts'

import { createLineScheduling } from './lineScheduling.ts'

const PATH = 'GET /lines/cal/scheduling'

/** A sealed contact that only the named line can open. */
const sealed = (line: string, contact: object) => JSON.stringify({ line, contact })

function newScheduling(routes: Parameters<typeof createTestRequest>[0]) {
  const played = createTestRequest(routes)
  const opened: string[] = []
  const scheduling = createLineScheduling({
    request: played.request,
    requireSession: async () => ({ practiceId: 'p' }),
    openSealedForLine: (lineId, { ciphertext_b64 }) => {
      // Noted before the line is checked, so that a failed attempt counts too and the length of
      // this list shows what the cache saved.
      opened.push(lineId)
      const box = JSON.parse(ciphertext_b64) as { line: string; contact: unknown }
      if (box.line !== lineId) throw new Error('sealed_open_failed')
      return box.contact
    },
    nameFor: async (_practice, phone) => {
      // The booking with this number carries its own name, which goes first. A failed lookup
      // becomes a null name, so a listing that preferred the lookup would show null here.
      if (phone === '+1503') throw new Error('no contacts')
      return phone === '5035550101' ? 'Ana Lund' : null
    },
  })
  return { ...played, ...scheduling, opened }
}

test('appointments carry their callers, opened by the line to call back from', async () => {
  const appointments = [
    {
      id: 'known',
      line_id: 'x',
      from_hash: 'h',
      alert_line_id: 'desk',
      alert_contact_sealed_b64: sealed('desk', { from_number: '(503) 555-0101', name: ' ' }),
      contact_sealed_b64: sealed('cal', { from_number: '1' }),
    },
    {
      id: 'booked',
      alert_line_id: 'desk',
      alert_contact_sealed_b64: sealed('lost', { from_number: '1' }),
      contact_sealed_b64: sealed('cal', { from_number: '+1503', name: ` ${'B'.repeat(130)} ` }),
    },
    { id: 'closed', contact_sealed_b64: sealed('lost', {}), status: 'booked' },
    { id: 'withheld', contact_sealed_b64: sealed('cal', {}) },
    { id: 'without a phone', contact_sealed_b64: sealed('cal', { name: 'Cleo', from_number: '' }) },
  ]
  const { getSchedulingAppointments, opened, bookedPhoneOf, forgetCallers } = newScheduling({
    [`${PATH}/appointments?from=2026-01-01`]: gives({ data: appointments }),
  })
  const nobody = { caller_number: null, caller_name: null, action_line_id: null }
  const listed = await getSchedulingAppointments('cal', { from: '2026-01-01' })
  // The first name is blank, so it is looked up by the bare number 5035550101. The second contact
  // can't be opened by desk and falls back to cal, with its 130 letters cut to 120. An empty
  // contact that does open gives nulls, but no caller_shut.
  expect(listed).toEqual([
    {
      id: 'known',
      line_id: 'cal',
      alert_line_id: 'desk',
      caller_number: '(503) 555-0101',
      caller_name: 'Ana Lund',
      action_line_id: 'desk',
    },
    {
      id: 'booked',
      line_id: 'cal',
      alert_line_id: 'desk',
      caller_number: '+1503',
      caller_name: 'B'.repeat(120),
      action_line_id: 'cal',
    },
    { id: 'closed', line_id: 'cal', status: 'booked', ...nobody, caller_shut: true },
    { id: 'withheld', line_id: 'cal', ...nobody },
    { id: 'without a phone', line_id: 'cal', caller_number: null, caller_name: 'Cleo', action_line_id: 'cal' },
  ])
  expect(bookedPhoneOf('h')).toBe('5035550101')
  const before = opened.length
  await getSchedulingAppointments('cal', { from: '2026-01-01' })
  // The first listing made 6 attempts, two of them for the second booking. Desk's attempt at that
  // one and cal's at the closed one failed, and only these 2 are repeated.
  expect(opened.length - before, 'only what never opened is tried again').toBe(2)
  forgetCallers()
  await getSchedulingAppointments('cal', { from: '2026-01-01' })
  // With the cache emptied, all 6 attempts are made again on top of those 2.
  expect(opened.length - before).toBe(2 + before)
})

// A link of 1 isn't true and is dropped, and without hours_source neither of the hours fields
// appears. A source other than practice, here line, is read as own.
test.each([
  {
    why: 'an older service',
    answer: { data: { days: [] }, enabled: true, booking_pages_link: 1 },
    gives: { data: { days: [] }, enabled: true, notify_line_id: null },
  },
  {
    why: 'hours of one’s own',
    answer: { form_id: 'f', hours_source: 'line', booking_pages_link: true },
    gives: {
      data: null,
      form_id: 'f',
      enabled: false,
      notify_line_id: null,
      hours_source: 'own',
      practice_hours_summary: null,
      booking_pages_link: true,
    },
  },
])('getScheduling: $why', async ({ answer, gives: expected }) => {
  expect(await newScheduling({ [PATH]: gives(answer) }).getScheduling('cal')).toEqual(expected)
})
