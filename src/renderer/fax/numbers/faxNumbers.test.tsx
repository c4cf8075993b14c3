import { render, screen } from '@testing-library/react'
import { userEvent } from '@testing-library/user-event'
import { afterEach, expect, test, vi } from 'vitest'

import { playKivo } from '#renderer/data/testBridge.ts'
import { testPort } from '#shared/account/testPort.ts'
import type { FaxNumber } from '#shared/practice/fax.ts'
import { KivoThemeProvider } from '#ui/theme/KivoThemeProvider.tsx'

import { FaxHint } from './FaxHint.tsx'
import { FaxNumberPane } from './FaxNumberPane.tsx'
import { FaxPortPane } from './FaxPortPane.tsx'
import { GetFaxNumberPane } from './GetFaxNumberPane.tsx'

/**
 * Typing the mocks from the real bridge makes a changed signature fail the type check here.
 */
type Fax = typeof window.kivo.fax

// A dismissal left in localStorage, or a global left stubbed, would decide what the next test
// sees.
afterEach(() => {
  vi.unstubAllGlobals()
  localStorage.clear()
})

const number = { id: 'n1', phoneNumber: '+15125550120', displayName: 'Main fax', createdAt: '' } as FaxNumber
/**
 * Waits for the button, so it also works for one that appears only after an answer.
 */
const press = async (name: string | RegExp) => userEvent.click(await screen.findByRole('button', { name }))
const wrapper = KivoThemeProvider

test('a number is searched by its area code and ordered', async () => {
  const searchNumbers = vi.fn<Fax['searchNumbers']>(async () => ({ ok: true, numbers: [{ ...number, place: null }] }))
  const [orderNumber, onAdded] = [vi.fn<Fax['orderNumber']>(async () => ({ ok: true, number })), vi.fn<() => void>()]
  playKivo({ fax: { searchNumbers, orderNumber } })
  render(<GetFaxNumberPane practice="Willow" first onAdded={onAdded} onBring={() => {}} />, { wrapper })
  // The field drops the dash and the letter and cuts 5129 to 512, so Enter searches for 512.
  await userEvent.type(screen.getByLabelText('Area code'), '5-1a29{Enter}')
  await press(/^Choose/)
  await press('Get this number')
  expect(searchNumbers).toHaveBeenCalledWith('512')
  expect(orderNumber).toHaveBeenCalledExactlyOnceWith(number.phoneNumber, 'Main fax')
  expect(onAdded).toHaveBeenCalledWith(number)
})

test('releasing takes the typed word and confirms with the number itself', async () => {
  const releaseNumber = vi.fn<Fax['releaseNumber']>(async () => ({ ok: true }))
  playKivo({ fax: { releaseNumber } })
  render(<FaxNumberPane number={number} admin practice="Willow" onReleased={() => {}} />, { wrapper })
  await press('Release this number…')
  // Nothing is typed yet, so the button is disabled and this click must not send anything.
  await press('Release number')
  expect(releaseNumber).not.toHaveBeenCalled()
  await userEvent.type(screen.getByPlaceholderText('RELEASE'), ' release ')
  await press('Release number')
  expect(releaseNumber).toHaveBeenCalledExactlyOnceWith('n1', number.phoneNumber)
})

test('the move day is the day that the carrier named', () => {
  // The date is midnight UTC, which is still 2 November to the west of Greenwich; reading it in
  // local time there would show the wrong day. Without submitted_at the current step would be the
  // first one.
  const port = testPort({ stage: 'date_set', submitted_at: '2026-10-01', foc_date: '2026-11-03T00:00:00Z' })
  render(<FaxPortPane port={port} onContinue={() => {}} onCancelled={() => {}} />, { wrapper })
  expect(screen.getByRole('listitem', { current: 'step' }).textContent).toContain('Move day, Nov 3')
})

test('dismissing the hint hides it everywhere, for this person and practice', async () => {
  playKivo({ fax: { numbers: async () => ({ status: 'ok', numbers: [], released: [] }) } })
  const session = { practice_id: 'willow', user_email: 'dana@example.com' }
  // Two cards are on the page at once, so one click has to hide the other through the page event
  // as well.
  for (const place of ['today', 'lines'] as const)
    render(<FaxHint session={session} admin place={place} onSetUp={() => {}} />)
  // The name matches in full, which leaves out the icon button with its longer label.
  const [first] = await screen.findAllByRole('button', { name: 'Not now' })
  await userEvent.click(first as HTMLElement)
  // queryByText throws on several matches and gives null only when both cards are gone.
  expect(screen.queryByText('Get faxes in Kivo')).toBeNull()
  expect(localStorage.getItem('kivo.faxHint.dismissed.willow.dana@example.com')).toBe('1')
})
