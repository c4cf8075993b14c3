/*
 * Renders the request page and the page with the move details against a played bridge, and checks
 * what a member may do, what happens when a colleague answers first, and how long a revealed PIN
 * stays visible. Each test supplies only the bridge calls it needs.
 */
import { act, render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, expect, test, vi } from 'vitest'

import { playKivo } from '#renderer/data/testBridge.ts'
import type { MoveDetails, PortOutRequest } from '#shared/lines/portOut.ts'
import { CoveredContext } from '#ui/theme/covered.ts'
import { KivoThemeProvider } from '#ui/theme/KivoThemeProvider.tsx'

import { MoveNumberPage } from './MoveNumberPage.tsx'
import { PortOutRequestPage } from './PortOutRequestPage.tsx'

type PortOut = typeof window.kivo.portOut

afterEach(() => {
  // Runs after each test, so the fake clock of the PIN test can't reach another one.
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

/**
 * Waits for the button to appear, as the pages load their data first.
 */
const press = async (name: string) => userEvent.click(await screen.findByRole('button', { name }))

/**
 * Holds just the fields these tests rely on, hence the cast.
 */
const REQUEST = {
  id: 'r1',
  stage: 'needs_answer',
  numbers: [{ number: '+15035550110', kind: 'voice', lineId: 'l1', faxNumberId: null, displayName: 'Front desk' }],
  answer: null,
  decision: null,
} as unknown as PortOutRequest

function showRequest(admin: boolean, played: Partial<PortOut>) {
  playKivo({ portOut: played })
  const page = { id: 'r1', admin, practiceLegalName: null, onBack() {}, onMoveDetails() {} }
  render(<PortOutRequestPage {...page} />, { wrapper: KivoThemeProvider })
}

test('a member reads a request, and is sent to those who may answer it', async () => {
  showRequest(false, { get: async () => ({ ok: true, value: REQUEST }) })
  await screen.findByText('Ask an owner or admin to answer.')
  expect(screen.queryByRole('button', { name: 'This was me' })).toBeNull()
})

test('when a colleague answered first, the page says who did', async () => {
  const answer = { value: 'mine' as const, bySub: 's', byName: 'Sam Okafor', at: '2026-03-04T17:00:00Z' }
  // Read by `get` at each call. `answer` swaps it before it fails, so the reload that follows the
  // failure finds the colleague's decision.
  let now = REQUEST
  showRequest(true, {
    get: async () => ({ ok: true, value: now }),
    async answer() {
      now = { ...REQUEST, stage: 'confirmed', answer }
      return { ok: false, status: 409, code: 'ALREADY_ANSWERED', message: 'Sam Okafor already answered this request.' }
    },
  })
  await press('I didn’t ask for this')
  await press('Confirm it’s you and stop it')
  await screen.findByText(/^Sam Okafor confirmed this at/)
  // The failure has to outlive the dialog: it now stands on the page.
  screen.getByText('Sam Okafor already answered this request.')
  expect(screen.queryByRole('dialog')).toBeNull()
})

test('a shown transfer PIN disappears behind the lock, and after two minutes', async () => {
  // The fake clock keeps moving with real time, since the `find` queries would otherwise wait on
  // timers that never fire.
  vi.useFakeTimers({ shouldAdvanceTime: true })
  const details = { kind: 'voice', number: '+15035550110', accountNumber: '', billingNumber: '', otherNumbers: 0 }
  const value = { ...details, pin: { enabled: true, isSet: true } } as MoveDetails
  const revealPin = vi.fn<PortOut['revealPin']>(async () => ({ ok: true, value: { pin: '402817' } }))
  playKivo({ portOut: { details: async () => ({ ok: true, value }), revealPin } })
  const target = { lineId: 'l1' }
  const page = (covered: boolean) => (
    <KivoThemeProvider>
      <CoveredContext value={covered}>
        <MoveNumberPage target={target} onBack={() => {}} />
      </CoveredContext>
    </KivoThemeProvider>
  )
  const { rerender } = render(page(false))
  await press('Show')
  await screen.findByText('402817')
  // Covers the page and uncovers it again. The PIN must not come back by itself.
  rerender(page(true))
  rerender(page(false))
  expect(screen.queryByText('402817')).toBeNull()

  await press('Show')
  await screen.findByText('402817')
  // One second past the two minutes.
  act(() => void vi.advanceTimersByTime(121_000))
  expect(screen.queryByText('402817')).toBeNull()
  // One call for each press of "Show": after it was hidden, the PIN is fetched again, not taken
  // from memory.
  expect(revealPin).toHaveBeenCalledTimes(2)
})
