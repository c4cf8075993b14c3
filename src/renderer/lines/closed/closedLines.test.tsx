/*
 * Checks the row builder with a fixed clock and the reminder card in a rendered component. The
 * first two tests call the builder with made-up lines, hours and context, so they need no bridge.
 * The last one plays the server through a fake bridge and follows one person through dismissing a
 * reminder, a failed reopening and a successful one.
 */
import { render, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, expect, test, vi } from 'vitest'

import { playKivo } from '#renderer/data/testBridge.ts'
import type { SessionContext } from '#shared/account/session.ts'
import type { LineClosure, ServerLine } from '#shared/lines/lines.ts'
import type { PracticeHours } from '#shared/lines/practiceHours.ts'
import { KivoThemeProvider } from '#ui/theme/KivoThemeProvider.tsx'

import { ClosedLineReminder } from './ClosedLineReminder.tsx'
import { closedLineRows } from './closedLineRows.ts'

// Dismissed reminders are kept in local storage, so without this they would stay hidden in a later
// test.
afterEach(() => {
  vi.unstubAllGlobals()
  localStorage.clear()
})

/** A Wednesday: noon in Chicago, 10 am in Los Angeles, 3 am on Thursday in Tokyo. */
const NOW = Date.parse('2026-03-04T18:00:00Z')
/**
 * Dana is signed in. Only Robin has a name here, so a closure by anyone else but Dana reads
 * "someone".
 */
const CONTEXT = {
  me: 'dana',
  nameOf: (id: string | null) => (id === 'robin' ? 'Robin Vale' : ''),
  isAiOff: (id: string) => id === 'aiOff',
}

/**
 * An open-ended voicemail closure by Dana unless `fields` says otherwise; they are spread last and
 * so win over the defaults.
 */
function closed(id: string, minutesAgo: number, fields: Partial<LineClosure> = {}): ServerLine {
  const closed_at = new Date(NOW - minutesAgo * 60_000).toISOString()
  const closure = { closed_at, closed_by: 'dana', until: null, reason: null, mode: 'voicemail', forward_to: null }
  return { id, display_name: id, telnyx_number: '', closure: { ...closure, ...fields } }
}
/**
 * Only Wednesday has a range, the weekday of NOW in Chicago. In Tokyo it is already Thursday, so
 * the same hours give no range there.
 */
const hours = (timezone: string, start: string, end: string, closedOn = ''): PracticeHours => ({
  timezone,
  weekly: { wed: [{ start, end }] },
  closed_days: [{ date: closedOn }],
})

// An empty list expects no row at all, while [null] expects a row without a closing time. At noon,
// 12:00–24:00 counts as open and 08:00–12:00 as closed: the start minute belongs to a range, the
// end minute doesn't.
test.each<[why: string, PracticeHours | null, closesAt: (string | null)[]]>([
  ['unknown hours', null, [null]],
  ['the first minute of a range', hours('', '12:00', '24:00'), ['12:00 am']],
  ['the end minute of a range', hours('', '08:00', '12:00'), []],
  ['the practice’s own zone', hours('America/Los_Angeles', '08:00', '11:30'), ['11:30 am']],
  ['another day in that zone', hours('Asia/Tokyo', '00:00', '24:00'), []],
  ['a zone that doesn’t exist', hours('Mars/Olympus', '11:00', '13:00'), ['1:00 pm']],
  ['a closed day', hours('', '08:00', '18:00', '2026-03-04'), []],
])('reminders follow the practice hours: %s', (_why, practiceHours, closesAt) =>
  // The zone is named only where the computer that runs the test is in another one.
  expect(
    closedLineRows([closed('Main', 90)], practiceHours, NOW, CONTEXT).map(
      (row) => row.closesAt?.replace(/ [A-Z]{3}$/, '') ?? null,
    ),
  ).toEqual(closesAt),
)

// 59 minutes falls just short and 60 just counts. With the timed and the damaged closure left out
// too, four lines remain, in the order 90, 80, 70 and 60 minutes.
test('only open-ended closures of an hour or more count, oldest first', () => {
  const lines = [
    closed('recent', 59),
    closed('timed', 300, { until: '2026-03-05T00:00:00Z' }),
    closed('damaged', 300, { closed_at: 'yesterday' }),
    closed('mine', 60, { reason: ' Lunch ' }),
    closed('robins', 70, { closed_by: 'robin', mode: 'forward', forward_to: '+15035550100' }),
    closed('unknown', 80, { closed_by: null, mode: 'ai' }),
    { ...closed('aiOff', 90, { mode: 'ai' }), voicemail_enabled: false },
  ]
  // Clock times become T, so the comparison is about wording and order only.
  const details = closedLineRows(lines, null, NOW, CONTEXT).map(({ detail }) => detail.replace(/\d+:\d\d [ap]m/, 'T'))
  expect(details).toEqual([
    'Closed by you at T · no end time · callers can’t leave a message: voicemail is off',
    'Closed by someone at T · no end time · calls go to Kivo (AI receptionist)',
    'Closed by Robin at T · no end time · calls go to (503) 555-0100',
    'Closed by you at T for lunch · no end time · calls go to voicemail',
  ])
})

test('the closer is reminded of one line at a time, and a failed reopening leaves the card', async () => {
  // The fixed closing times replace those worked out from the minutes, so the stored key can be
  // written out in full below.
  const older = closed('Older', 200, { closed_at: '2020-01-01T10:00:00Z' })
  const newer = closed('Newer', 100, { closed_at: '2020-01-01T11:00:00Z' })
  // The first call rejects; the next one clears the closure in the source data, so a reload agrees
  // with the local change.
  const reopen = vi.fn<() => Promise<void>>(async () => void (older.closure = null))
  reopen.mockRejectedValueOnce(new Error('down'))
  playKivo({
    lineControls: {
      // Each load hands out copies, as a server would. Robins has the latest closure but mustn't
      // come up, because Dana didn't close it.
      all: async () => structuredClone([older, newer, closed('Robins', 61, { closed_by: 'robin' })]),
      reopen,
    },
    users: { list: async () => [{ user_id: 'dana', email: 'Dana@Example.com', role: 'owner' }] },
  })
  // The list of users spells this address with capitals, so finding Dana depends on ignoring case.
  const session = { user_email: 'dana@example.com' } as SessionContext
  render(<ClosedLineReminder session={session} lines={[]} />, { wrapper: KivoThemeProvider })

  await screen.findByText('Newer is still closed')
  await userEvent.click(screen.getByRole('button', { name: 'Keep closed' }))
  expect(localStorage.getItem('kivo.closedLineReminders')).toBe('["Newer:2020-01-01T11:00:00Z"]')
  await screen.findByText('Older is still closed')
  await userEvent.click(screen.getByRole('button', { name: 'Open line' }))
  await screen.findByText('Couldn’t open the line. Try again.')
  await userEvent.click(screen.getByRole('button', { name: 'Open line' }))
  // Newer is dismissed, Older is open and Robins belongs to someone else, so no card is left.
  await waitFor(() => expect(screen.queryByRole('dialog')).toBeNull())
})
