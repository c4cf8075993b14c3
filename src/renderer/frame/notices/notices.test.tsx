/*
 * Renders the shell's notices and the closed-practice screen against played answers. `open` sets
 * up one computer with one line, lets a test vary the role, the network and whether it can call,
 * and returns `join` to move it to another network. Events are pushed through the played bridge,
 * and the tests then look at roles, texts, stored answers and navigation. The location answers
 * live in `localStorage`, so it is emptied after each test.
 */
import { act, render, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, expect, test, vi } from 'vitest'

import { tellPages } from '#renderer/data/kept/pageEvents.ts'
import { playKivo } from '#renderer/data/testBridge.ts'
import { noteSendRefusal } from '#renderer/messages/texting/textingPause.ts'
import type { LineRecord, ServerLine } from '#shared/lines/lines.ts'
import { KivoThemeProvider } from '#ui/theme/KivoThemeProvider.tsx'

import { ClosedPracticeScreen } from './ClosedPracticeScreen.tsx'
import { ShellNotices } from './ShellNotices.tsx'

afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
  localStorage.clear()
})

const LINES = [{ id: 'l1', display_name: 'Main line' } as LineRecord]
const OFFICE = { id: 'a', text: '12 Elm St, Springfield, IL 62704' }
const ANNEX = { id: 'b', text: '9 Oak St, Decatur, IL 62521' }

async function open({ admin = false, acknowledged = true, network = null as string | null, canCall = true } = {}) {
  const kivo = playKivo({
    users: { list: async () => [{ user_id: 'robin', email: 'r@example.com', name: 'Robin', role: 'member' }] },
    emergency: { network: async () => network },
    lines: { callFrom: async () => (canCall ? [{ id: 'l1', name: 'Main line', number: '' }] : []) },
    lineControls: {
      // The line has its own address while the default is the office, so the question must name
      // the annex.
      all: async () => [{ id: 'l1', emergency_address_id: ANNEX.id } as ServerLine],
      emergencyAddresses: async () => ({ addresses: [OFFICE, ANNEX], default_id: 'a', suggested: null, acknowledged }),
      acknowledgeE911: async () => ({ acknowledged: true }),
    },
  })
  const onNavigate = vi.fn<(path: string) => void>()
  const page = (
    <>
      <input aria-label="Draft" />
      <ShellNotices admin={admin} lines={LINES} onNavigate={onNavigate} />
    </>
  )
  await act(async () => render(page, { wrapper: KivoThemeProvider }))
  async function join(next: string) {
    // The stub reads this variable, so a later load gives the same network as the pushed change.
    network = next
    await act(async () => kivo.push('emergency', 'onNetworkChange', next))
    // Gives the promises that the change set off a turn to settle before the test looks.
    await act(() => new Promise((resolve) => setTimeout(resolve)))
  }
  return { kivo, onNavigate, join }
}
const press = async (name: string) => userEvent.click(await screen.findByRole('button', { name }))
const alerts = () => screen.queryAllByRole('alert').map(({ textContent }) => textContent)

test('a 911 alert shows at once and only once, the name follows, and the newest three are kept', async () => {
  const { kivo } = await open()
  const alert = (envelopeId: string, fields = {}) =>
    act(() => kivo.push('signal', 'onEnvelope', { type: 'emergency-alert', code: '911', envelopeId, ...fields }))

  // The same envelope arrives twice and must give one alert. The check below runs before the users
  // have loaded, which is why it still says Someone.
  alert('first', { lineId: 'l1', bySub: 'robin' })
  alert('first', { lineId: 'l1', bySub: 'robin' })
  expect(alerts()).toEqual(['Someone on Main line called 911'])
  await screen.findByText('Robin on Main line called 911')

  for (const id of ['second', 'third']) alert(id)
  alert('fourth', { code: '933' })
  // Newest first, the three kept are fourth, third and second, so index 1 dismisses the third.
  await userEvent.click(screen.getAllByRole('button', { name: 'Dismiss' })[1] as HTMLElement)
  expect(alerts()).toEqual(['Someone made a 911 test call (933)', 'Someone called 911'])
})

test('the texting pause shows from the refusal until midnight in UTC', async () => {
  // Midnight is 90 seconds away, and the 120 below go past it. Timeouts stay real, since only the
  // date and intervals are faked.
  vi.useFakeTimers({ now: Date.parse('2026-03-04T23:58:30Z'), toFake: ['Date', 'setInterval', 'clearInterval'] })
  await open()
  await act(async () => noteSendRefusal('texting_paused'))
  expect(screen.getByText('Outgoing texts are paused')).toBeTruthy()
  await act(() => vi.advanceTimersByTimeAsync(120_000))
  expect(screen.queryByText('Outgoing texts are paused')).toBeNull()
})

test('each network is asked about once, and the question never takes the focus from someone typing', async () => {
  // Unreadable JSON must count as no answers and not break the screen.
  localStorage.setItem('kivo.e911Location', '{damaged')
  const { join } = await open({ network: 'office' })
  await screen.findByText(/Kivo sends 9 Oak St, Decatur\.$/)
  // Nobody is typing, so the confirm button has the focus and Enter answers yes.
  await userEvent.keyboard('{Enter}')
  expect(screen.queryByRole('dialog')).toBeNull()

  await userEvent.click(screen.getByLabelText('Draft'))
  await join('home')
  // These keys go to the draft. Had the button taken the focus, they would have confirmed home,
  // and the next press would find no question.
  await userEvent.keyboard(' {Enter}')
  await press('I’m somewhere else')
  await join('office')
  expect([screen.queryByRole('dialog'), screen.queryByRole('status')]).toEqual([null, null])

  // Home was answered with being away, so it shows the banner. Its button takes the network out of
  // `asked`, and the question returns.
  await join('home')
  await press('Confirm')
  await press('Yes, I’m here')
  expect(JSON.parse(localStorage.getItem('kivo.e911Location') ?? '')).toEqual({
    confirmed: ['home', 'office'],
    away: null,
    asked: ['home', 'office'],
  })
})

test.each([
  { why: 'by itself, and leads on to the lines', acknowledged: false, goesTo: [['/lines']] },
  { why: 'on request, and leaves the page alone', acknowledged: true, goesTo: [] },
])('an admin’s 911 panel opens $why', async ({ acknowledged, goesTo }) => {
  // The case that opens by itself also gets a network, to prove that the location question waits
  // while the panel is open.
  const { onNavigate } = await open({ admin: true, acknowledged, network: acknowledged ? null : 'office' })
  if (acknowledged) await act(async () => tellPages('kivo:e911-setup', null))
  await userEvent.click(await screen.findByRole('checkbox'))
  expect(screen.queryByText(/at the office/)).toBeNull()
  await press('Save and continue')
  await waitFor(() => expect(screen.queryByText('Your 911 location')).toBeNull())
  expect(onNavigate.mock.calls).toEqual(goesTo)
})

test('an admin who is on no line isn’t told that this computer sends an address to 911', async () => {
  await open({ admin: true, network: 'office', canCall: false })
  // The question would come only after its loads, so an immediate check would pass without proving
  // anything.
  await act(() => new Promise((resolve) => setTimeout(resolve, 50)))
  expect(screen.queryByText(/at the office/)).toBeNull()
})

test('a member gets the location question but never the 911 panel', async () => {
  await open({ acknowledged: false, network: 'office' })
  // Neither the missing acknowledgement nor this request may open the panel for someone who is no
  // admin.
  await act(async () => tellPages('kivo:e911-setup', null))
  await screen.findByText('Are you at the office?')
  expect(screen.queryByText('Your 911 location')).toBeNull()
})

test('the closed practice’s screen leaves out the dates that it doesn’t know', () => {
  // The unreadable and the missing date together drop the closing day, and the null end drops the
  // deletion sentence.
  const dates = { closed_at: 'never', requested_at: null, numbers_released_on: '2026-03-04', export_until: null }
  const request = { status: 'closed', ...dates }
  render(<ClosedPracticeScreen practiceName="Willow" request={request} onSignOut={() => {}} />, {
    wrapper: KivoThemeProvider,
  })
  // `textContent` joins the elements without spaces between them.
  expect(screen.getByRole('main').textContent).toContain(
    'You closed the practice. Calls and texts have stopped, and your numbers are released on Mar 4. ' +
      'Everything is still here to export.Export is openOne password-protected file with everything.Export my data',
  )
})
