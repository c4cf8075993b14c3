/*
 * Plays a practice with three clients whom one group text didn't reach, and reads the order,
 * number and visit of each from the rendered row. The bridge answers from one array of visits,
 * which the test adds to between renders. The group and the clock are changed in place as well, so
 * each step builds on the state that the one before left behind.
 */
import { render, screen, waitFor } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'

import { playKivo } from '#renderer/data/testBridge.ts'
import type { LineRecord } from '#shared/lines/lines.ts'
import { DAY_MS, HOUR_MS } from '#shared/time/day.ts'
import { KivoThemeProvider } from '#ui/theme/KivoThemeProvider.tsx'

import type { RowContext } from './useRowNames.ts'
import { useUnreachedRows } from './useUnreachedRows.tsx'

afterEach(() => void vi.unstubAllGlobals())

/**
 * Rows are told apart by the last three digits: 141, 142 and 143. Ben's newer number ends in 149,
 * so 0149 in the text proves that his old one was replaced.
 */
const [ANA, BEN, CLEO, BENS_NEW] = ['+15035550141', '+15035550142', '+15035550143', '+15035550149'] as const
const LINES = [{ id: 'front' }] as LineRecord[]

test('whoever a group text didn’t reach stands in the order of their visits, with the number that they have now', async () => {
  const now = Date.now()
  // Days count from now and may be a fraction: 0.5 starts in twelve hours. With a third argument
  // the visit is cancelled at that time, without it booked.
  const visit = (caller_number: string, days: number, cancelledAt?: number) => {
    const at = now + days * DAY_MS
    return {
      id: `${caller_number} ${days}`,
      caller_number,
      created_at: new Date(now - 10 * DAY_MS).toISOString(),
      starts_at: new Date(at).toISOString(),
      ends_at: new Date(at + HOUR_MS).toISOString(),
      ...(cancelledAt
        ? { status: 'cancelled', cancelled_at: new Date(cancelledAt).toISOString() }
        : { status: 'booked' }),
    }
  }
  // The text is about the visit that was cancelled with it, not about one that stands or that another text cancelled.
  const cleos = [visit(CLEO, 0.5), visit(CLEO, 1, now - HOUR_MS / 2), visit(CLEO, 3, now - 1000)]
  // Ana's visit was cancelled nine days before the text, so she is expected last and without a
  // visit. Ben's stands on day 2. Of Cleo's three, only the one on day 3 was cancelled within a
  // second of the text, which puts her after Ben.
  const visits = [visit(ANA, 1, now - 9 * DAY_MS), visit(BEN, 2), ...cleos]
  playKivo({
    lines: {
      getScheduling: async () => ({ form_id: 'form', enabled: true, notify_line_id: null, data: null }) as never,
      getSchedulingAppointments: async () => visits as never,
    },
    schedule: { formsBookings: async () => [] },
    people: {
      pastOwners: async () => [
        { phone: BEN, until: now, personId: 'ben', name: 'Ben', phoneNow: BENS_NEW, shared: false },
      ],
    },
  })
  const names = {
    saved: (phone: string) => phone.slice(-3),
    reach: (phone: string) => (phone === BEN ? BENS_NEW : phone),
  }
  const context = { names, now } as unknown as RowContext
  const group = { ids: ['text'], line_id: 'front', body: 'Closed tomorrow', created_at: now, phones: [ANA, BEN, CLEO] }
  const unreached = { groups: [group], paused: [] } as unknown as Parameters<typeof useUnreachedRows>[2]
  // Hooks run only inside a component. It is defined once, outside the renders, so that a rerender
  // updates the mounted one instead of starting afresh.
  const Rows = () => useUnreachedRows(context, LINES, unreached).rows
  const { rerender } = render(<Rows />, { wrapper: KivoThemeProvider })
  await waitFor(() =>
    expect(screen.getByText(/^142/).textContent).toMatch(
      /^142 .*0149, visit .* · 143 .*visit .*\(cancelled\) · 141 [^,]*$/,
    ),
  )

  // A colleague closes another day while this page stays open.
  visits.push(visit(ANA, 5, now))
  // The array and the group are new objects with one more id, so that the change can be noticed;
  // the visit pushed above is in the array that the bridge already returns.
  unreached.groups = [{ ...group, ids: ['text', 'later'] }]
  rerender(<Rows />)
  await waitFor(() => expect(screen.getByText(/^142/).textContent).toMatch(/ · 141 .*visit .*\(cancelled\)$/))

  // The next visit of a weekly client stands, and whoever calls must not say that it is off.
  visits.push(visit(CLEO, 10))
  // On day 4 Ben's visit of day 2 has passed, so his entry is expected without a comma and a
  // visit. Ana's of day 5 is still ahead.
  context.now = now + 4 * DAY_MS
  rerender(<Rows />)
  await waitFor(() => expect(screen.getByText(/142/).textContent).toMatch(/142 [^,]*(?: · |$)/))
  expect(screen.getByText(/142/).textContent).toMatch(/^141 .* · 143 [^·]*\(cancelled\)/)
})
