/*
 * Books a visit for Maya Chen through the toast hook and the forms provider, then checks what the
 * toast says. Each row sets the sends that the stubbed bridge lists, and their names, statuses and
 * deadlines decide between asking for forms, a plain "Booked." and a hint to check. Where a row
 * has a path, the test also presses Open and expects a single navigation to it.
 */
import { fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, onTestFinished, test, vi } from 'vitest'

import { onPageEvent } from '#renderer/data/kept/pageEvents.ts'
import { playKivo } from '#renderer/data/testBridge.ts'
import { useBookedToast } from '#renderer/schedule/booking/useBookedToast.ts'
import type { SentStatus } from '#shared/forms/formsSent.ts'
import { addDays } from '#shared/time/day.ts'
import { KivoThemeProvider } from '#ui/theme/KivoThemeProvider.tsx'

import { SendFormsProvider } from './SendFormsProvider.tsx'

afterEach(() => vi.unstubAllGlobals())

const at = (days: number, hour: number) => addDays(new Date().setHours(hour, 0, 0, 0), days)
/**
 * The id is the day offset, so the path /forms/sent/3 proves that the send due in 3 days was
 * opened, not the first in the list.
 */
const sent = (days: number, status: SentStatus = 'sent', recipient_name = 'Maya Chen') => ({
  id: `${days}`,
  recipient_name,
  status,
  deadline_at: new Date(at(days, 17)).toISOString(),
})
const [ASKS, CHECK] = ['Booked. Forms to fill out before the visit?', 'Booked. Check when Maya’s forms are due.']

function Book() {
  const tellBooked = useBookedToast()
  const client = { id: 'maya', name: 'Maya', fullName: 'Maya Chen', email: null, phone: '+15035550142', status: 'new' }
  // The visit is in 10 days at 9 am, so its forms are due at 5 pm that day, which is the deadline
  // of sent(10).
  return <button onClick={() => tellBooked({ client, at: at(10, 9), confirmation: 'sent' })}>Book</button>
}

test.each([
  { forms: 'that are done or another’s', sends: [sent(3, 'completed'), sent(4, 'sent', 'Ben Chen')], says: ASKS },
  { forms: 'that can’t be read', sends: null, says: ASKS },
  { forms: 'that are due on the day of the visit', sends: [sent(10), sent(10, 'in_progress')], says: 'Booked.' },
  { forms: 'of which some are due sooner', sends: [sent(10), sent(3)], says: CHECK, opens: '/forms/sent/3' },
  { forms: 'that are past due', sends: [sent(-2)], says: CHECK, opens: '/forms/sent/-2' },
])('after a booking for a client with forms $forms, it says "$says"', async ({ sends, says, opens }) => {
  playKivo({
    formsSent: {
      // Null makes the read fail, and the booking must still be announced.
      list: async () => (sends ?? Promise.reject(new Error('offline'))) as never,
      get: async () => ({ recipient_email: 'maya@example.com' }) as never,
    },
    people: {
      state: async () => 'ready',
      // Without contacts Maya has no namesake, so the address below rules no send out.
      changes: async () => ({ contacts: [], removed: [], cursor: '1', more: false, fromStart: true }),
    },
    settings: { getSnapshot: async () => ({}) },
  })
  render(
    <SendFormsProvider admin practiceName="" onNavigate={() => {}}>
      <Book />
    </SendFormsProvider>,
    { wrapper: KivoThemeProvider },
  )
  fireEvent.click(screen.getByRole('button', { name: 'Book' }))
  await screen.findByText(says)
  if (!opens) return
  const open = vi.fn<(path: string) => void>()
  onTestFinished(onPageEvent('kivo-navigate', open))
  fireEvent.click(screen.getByRole('button', { name: 'Open' }))
  expect(open.mock.calls).toEqual([[opens]])
})
