/*
 * Runs the call overlay with its real dialer against a played bridge, and checks what the user
 * sees and which line and number a call is placed with. Each dialog test goes through one helper
 * that renders the overlay and then opens the dialer by its page event. Call states are pushed
 * through the bridge afterwards, so a test decides whether the dialer was open before or after a
 * call began. Only the typing table tests a plain function.
 */
import { act, fireEvent, render, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, expect, test, vi } from 'vitest'

import { ringLines } from '#renderer/calls/ring/ringLines.ts'
import { playKivo } from '#renderer/data/testBridge.ts'
import { openDialer } from '#renderer/frame/shell/navigation.ts'
import type { ActiveCall } from '#shared/calls/calls.ts'
import type { KivoBridge } from '#shared/ipcChannels/index.ts'
import type { LineRecord } from '#shared/lines/lines.ts'
import { KivoThemeProvider } from '#ui/theme/KivoThemeProvider.tsx'

import { CallOverlay } from './CallOverlay.tsx'
import { dialerText } from './dialerText.ts'

// The test of the three seconds swaps in fake timers, which would stall the waiting queries of the
// tests after it.
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

const FRONT_DESK = { id: 'a', name: 'Front desk', number: '+15035550110' }
const LENA = { id: 'b', name: 'Lena', number: '+15035550113' }
/**
 * Looked up at each use, because the field is gone while the dialer is hidden.
 */
const field = () => screen.getByRole<HTMLInputElement>('textbox', { name: 'Phone number' })

/** The ordinary list never comes, as with a silent service. */
async function open(number: string, lines = [{ id: 'a' }] as LineRecord[]) {
  // Refuses unless a test overrides it, so the arguments of a dial can be read without any call
  // starting.
  const startOutbound = vi.fn<KivoBridge['callManager']['startOutbound']>(() => Promise.reject(new Error('Refused')))
  const asked = { from_number: '+15035550188', created_at: 1, callback: { waits: true, phone: '+15035550177' } }
  const kivo = playKivo({
    callManager: { startOutbound },
    calls: { listWith: async ([phone]) => (phone?.endsWith('0188') ? [asked as never] : []) },
    people: {
      // The answers hang on the last digits of the number: 0188 asked to be called elsewhere, 0199
      // wants secure messages only, and 0142 last wrote with line b.
      pastOwners: async () => [],
      channelPrefs: async (to) => (to[0]?.endsWith('0199') ? { [to[0]]: 'secure_only' } : {}),
    },
    conversations: {
      listAll: async () => [{ line_id: 'b', contact_phone_norm: '+15035550142', last_message_at: 1 }] as never,
    },
    lines: { callFrom: async (options) => (options?.emergency ? [FRONT_DESK, LENA] : new Promise(() => {})) },
  })
  render(
    <CallOverlay
      admin
      lines={lines}
      linesStatus={lines.length > 0 ? 'known' : 'loading'}
      onLinesChanged={async () => {}}
    />,
    { wrapper: KivoThemeProvider },
  )
  // Comes after the render, since the overlay hears the event only once it is mounted.
  await act(async () => openDialer(number))
  return { kivo, startOutbound }
}

// Each row is fed one key at a time, as the field does it. "911" is shown bare, but one more digit
// makes it an ordinary number again, so "9112" becomes "+1 (911) 2". A leading 0 or + keeps the
// text as typed.
test.each([
  ['12125550100', '+1 (212) 555-0100'],
  ['1911', '911'],
  ['9112', '+1 (911) 2'],
  ['+442079460958', '+442079460958'],
  ['011442079460958', '011442079460958'],
  ['442079460958', '+1 (442) 079-460958'],
  ['02079460958', '02079460958'],
])('typing %s key by key shows %s', (keys, shown) => {
  expect(keys.split('').reduce((text, key) => dialerText(text + key), '')).toBe(shown)
})

// The ordinary list stays pending here, so the line shown and dialled comes from the emergency
// list.
test('no call waits for the ordinary lines, and a refusal of 911 stays in the dialog', async () => {
  const { startOutbound } = await open('')
  expect(await screen.findByText(/^Front desk/)).toBeTruthy()
  await waitFor(() => expect(document.activeElement).toBe(field()))
  // The star and hash keys add nothing, so these five clicks leave 911 in the field. They also
  // leave the focus there, which lets the Enter below dial.
  for (const name of ['9 WXYZ', '*', '1', '#', '1']) await userEvent.click(screen.getByRole('button', { name }))
  expect(screen.getByRole('note').textContent).toContain('Tell the dispatcher where you are.')
  await userEvent.keyboard('{Enter}')
  expect((await screen.findByRole('alert')).textContent).toBe('Refused. Dial 911 from a phone.')
  expect(startOutbound.mock.calls).toMatchObject([['a', '911', { e911Address: null }]])
})

test('a client is called from the line that last texted them, unless another is chosen', async () => {
  const { startOutbound } = await open('+15035550142')
  await userEvent.click(await screen.findByRole('button', { name: 'Call' }))
  // Opening again brings back the suggested line b. Picking the front desk then replaces that
  // suggestion, so the second dial goes out from a.
  await act(async () => openDialer('+15035550142'))
  fireEvent.mouseDown(screen.getByRole('combobox', { name: /Call from/ }))
  fireEvent.click(await screen.findByTitle(/Front desk/))
  await userEvent.click(screen.getByRole('button', { name: 'Call' }))
  expect(startOutbound.mock.calls.map(([lineId]) => lineId)).toEqual(['b', 'a'])
})

test('whoever calls a client is told that they asked to be called elsewhere', async () => {
  await open('+15035550188')
  await userEvent.click(await screen.findByRole('button', { name: 'Use that number' }))
  expect(field().value).toBe('+1 (503) 555-0177')
  expect(document.activeElement).toBe(field())
  expect(screen.queryByText(/wants to be called/)).toBeNull()
})

// The first dial is held open by a promise that the test resolves by hand; the second falls back
// to the default refusal. Opening the dialer in between makes it forget the first dial, so the
// second click is not ignored as a repeat.
test('a dial that ends late neither holds up nor closes a dialer that was opened since', async () => {
  const { startOutbound } = await open('911')
  let end = (_call: ActiveCall) => {}
  startOutbound.mockReturnValueOnce(new Promise((resolve) => (end = resolve)))
  const call = await screen.findByRole('button', { name: 'Call 911' })
  await userEvent.click(call)
  await act(async () => openDialer('911'))
  await act(async () => end({ id: 'first', status: 'ended' } as ActiveCall))
  await userEvent.click(call)
  expect(startOutbound).toHaveBeenCalledTimes(2)
  expect((await screen.findByRole('alert')).textContent).toBe('Refused. Dial 911 from a phone.')
})

test('the dialer says that a client asked for secure messages only, before it rings at their home', async () => {
  await open('+12125550199')
  expect(await screen.findByText('This client asked for secure messages only.')).toBeTruthy()
  await act(async () => openDialer('+12125550100'))
  await waitFor(() => expect(screen.queryByText('This client asked for secure messages only.')).toBeNull())
})

test('a call hides the dialer, which returns with its number three seconds after the end', async () => {
  const { kivo } = await open('+1 212 555 0100')
  // The clock is faked only once the dialer is open. The timer under test starts later, when the
  // call ends.
  vi.useFakeTimers()
  act(() => kivo.push('callManager', 'onStateChange', {}, { status: 'ringing' }))
  act(() => kivo.push('callManager', 'onStateChange', {}, { status: 'ended' }))
  await act(() => vi.advanceTimersByTimeAsync(2999))
  expect(screen.queryByRole('dialog')).toBeNull()
  await act(() => vi.advanceTimersByTimeAsync(1))
  expect(field().value).toBe('+1 (212) 555-0100')
})

// Every row starts with the dialer open on 911 and no call. The call state is pushed next, and
// then the dialer is opened again if opensWith is given. An empty string opens it without a
// number, while a missing one leaves the 911 dialer as it was.
test.each([
  { when: 'opened during a ring', call: { direction: 'inbound', status: 'ringing' }, opensWith: '', shows: true },
  { when: 'opened just after a failed call', call: { status: 'failed' }, opensWith: '', shows: true },
  {
    when: 'opened during a conversation',
    call: { status: 'active' },
    opensWith: '',
    shows: false,
    says: 'You’re on a call.',
  },
  { when: 'opened with 911 during a conversation', call: { status: 'active' }, opensWith: '911', shows: true },
  { when: 'holding 911 when a ring comes', call: { direction: 'inbound', status: 'ringing' }, shows: true },
  { when: 'holding 911 once that is dialled', call: { status: 'dialing', emergency: '911' }, shows: false },
])('the dialer $when shows: $shows', async ({ call, opensWith, shows, says }) => {
  const { kivo } = await open('911')
  act(() => kivo.push('callManager', 'onStateChange', {}, call))
  if (opensWith !== undefined) await act(async () => openDialer(opensWith))
  expect(screen.queryByRole('dialog') !== null).toBe(shows)
  if (says) await screen.findByText(says)
})

test('a shell whose lines are still loading doesn’t stop them ringing', async () => {
  await open('', [])
  // Null is not the same as an empty list here: an empty list would say that no line should ring.
  expect(ringLines.get()).toBeNull()
})
