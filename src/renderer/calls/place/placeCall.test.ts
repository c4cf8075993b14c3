/*
 * Runs the functions that place calls against a played bridge and a mocked dialer, and checks both
 * the text a person would see and the calls that were really started. `play` sets up that bridge
 * and hands back its mocks, so each test calls it before placing anything. Page events are
 * listened to where the result is a notice, a setup or the dialer rather than a call.
 */
import { afterEach, expect, test, vi } from 'vitest'

import { telnyxBridge } from '#renderer/calls/client/telnyxBridge.ts'
import { callEmergencyFrom } from '#renderer/calls/emergency/placeEmergencyCall.ts'
import { onPageEvent } from '#renderer/data/kept/pageEvents.ts'
import { playKivo } from '#renderer/data/testBridge.ts'
import type { ActiveCall } from '#shared/calls/calls.ts'
import type { KivoBridge } from '#shared/ipcChannels/index.ts'
import type { KnownLine } from '#shared/lines/lines.ts'

import { rememberCallLine } from './callFromLines.ts'
import { callBack, callContact, placeCall } from './placeCall.ts'
import { placeCallErrorText } from './placeCallResult.ts'

/**
 * The form in which a US number reaches `startOutbound`; a test that types it with brackets and
 * dashes expects this one.
 */
const MAYA = '+15035550142'
type CallManager = KivoBridge['callManager']

// The last call line lives in `localStorage` and would otherwise choose the line for the next
// test.
afterEach(() => {
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
  localStorage.clear()
})

/**
 * By default the start and the dial both succeed. `more` is spread last, so a `callManager` given
 * there replaces both mocks.
 */
function play(more: Parameters<typeof playKivo>[0] = {}) {
  const startOutbound = vi.fn<CallManager['startOutbound']>(async () => ({ id: 'c1', status: 'dialing' }) as ActiveCall)
  const updateStatus = vi.fn<CallManager['updateStatus']>(async () => {})
  playKivo({ callManager: { startOutbound, updateStatus }, ...more })
  return { startOutbound, updateStatus, dial: vi.spyOn(telnyxBridge, 'dial').mockResolvedValue({ ok: true }) }
}

// The number abroad gives no text because its result is marked as shown already: the notice says
// it. An extension makes an otherwise full number invalid.
test.each([
  ['555 0100', 'Enter a 10-digit US number.'],
  ['Unknown', 'Enter a 10-digit US number.'],
  ['503 555 0142 ext 12', 'Enter a 10-digit US number.'],
  ['011 44 20 7946 0000', null],
])('%s starts no call and says: %s', async (number, text) => {
  const { startOutbound } = play()
  expect(placeCallErrorText(await placeCall('a', number))).toBe(text)
  expect(startOutbound).not.toHaveBeenCalled()
})

/**
 * Builds a service refusal as it arrives through Electron's IPC, with only the code varying.
 */
const refused = (code: string) =>
  `Error invoking remote method 'x': Error: kivo_api_error|call_start_failed|409|${code}|`

// A plain message loses its IPC prefix, and an unknown code gives the general text. A refused
// emergency call must also point to a phone, and "9-1-1" counts as one despite its dashes.
test.each([
  [MAYA, "Error invoking remote method 'x': Error: A call is already active", 'A call is already active'],
  [MAYA, refused('OTHER'), "The call couldn't start. Please try again."],
  ['9-1-1', 'A call is already active', 'A call is already active. Dial 911 from a phone.'],
  ['988', refused('EMERGENCY_CALLS_OFF_DEMO'), expect.stringMatching(/^Emergency calls are turned off.*own phone\.$/)],
])('a start to %s refused with "%s" is put into words', async (number, message, text) => {
  play().startOutbound.mockRejectedValue(new Error(message))
  expect(placeCallErrorText(await placeCall('a', number))).toEqual(text)
})

test('a refusal for a missing 911 address opens the 911 setup', async () => {
  play().startOutbound.mockRejectedValue(new Error(refused('e911_address_required')))
  const opened = vi.fn<() => void>()
  // Listens before the call is placed, since the event is sent while `placeCall` runs.
  const stop = onPageEvent('kivo:e911-setup', opened)
  expect(placeCallErrorText(await placeCall('a', MAYA))).toBe('Add your practice’s 911 address first, then try again.')
  stop()
  expect(opened).toHaveBeenCalledOnce()
})

test('a failed dial fails its own call, and a cancelled one says nothing', async () => {
  const { dial, updateStatus } = play()
  dial.mockResolvedValueOnce({ ok: false, reason: 'Timed out' })
  expect(placeCallErrorText(await placeCall('a', MAYA))).toBe("Couldn't connect the call: Timed out")
  dial.mockResolvedValueOnce({ ok: false, reason: '', cancelled: true })
  expect(placeCallErrorText(await placeCall('a', '911'))).toBeNull()
  dial.mockResolvedValueOnce({ ok: false, reason: 'Timed out' })
  await placeCall('a', '911')
  // Three dials but two updates: the cancelled one isn't marked as failed. The id ties each
  // failure to its own call, and the 911 one carries the advice to use a phone.
  expect(updateStatus.mock.calls).toEqual([
    ['failed', 'Timed out', 'c1'],
    ['failed', 'Timed out. Dial 911 from a phone.', 'c1'],
  ])
})

// The call on line "a" is at 10. A text at 20 therefore picks "b", and one at 5 leaves "a". Where
// "b" isn't eligible, the newest contact is still on "b", so the remembered "c" is used rather
// than the older call's "a".
test.each([
  { why: 'the newer text', eligible: 'abc', textAt: 20, line: 'b' },
  { why: 'the newer call', eligible: 'abc', textAt: 5, line: 'a' },
  { why: 'the last call line, as theirs isn’t allowed', eligible: 'ac', textAt: 20, line: 'c' },
])('a contact is called from the line of $why', async ({ eligible, textAt, line }) => {
  const { startOutbound } = play({
    lines: { callFrom: async () => eligible.split('').map((id) => ({ id, name: id, number: '' })) },
    conversations: { listAll: async () => [{ line_id: 'b', contact_phone: MAYA, last_message_at: textAt }] as never },
    calls: { listWith: async () => [{ line_id: 'a', from_number: MAYA, created_at: 10 }] as never },
  })
  rememberCallLine('c')
  await callContact('(503) 555-0142', ['c', 'a'])
  expect(startOutbound.mock.calls).toEqual([[line, MAYA, expect.anything()]])
})

test('a call back and a 911 call go out from their own line, or from another if that one is gone or a colleague’s', async () => {
  const { startOutbound } = play({
    lines: {
      // "own" has no `mine` at all, and still counts as this person's line: only an explicit false
      // sends a call back to the default line.
      listKnown: async () =>
        [{ id: 'gone', gone: true, mine: false }, { id: 'colleague’s', mine: false }, { id: 'own' }] as KnownLine[],
      callFrom: async () => ['other', 'own'].map((id) => ({ id, name: '', number: '' })),
    },
  })
  for (const id of ['own', 'gone', 'colleague’s']) {
    // Set again in each round, so that no round depends on what the one before left in storage.
    rememberCallLine('other')
    await callBack(id, MAYA)
    await callEmergencyFrom(id, '911')
  }
  // Two calls for each id, the call back and then the 911 call: the first pair keeps its own line,
  // the other two pairs move to the last call line.
  expect(startOutbound.mock.calls.map(([line]) => line)).toEqual(['own', 'own', 'other', 'other', 'other', 'other'])
})

// By default the request at 10 still waits, so the dialer opens with the other number. It no
// longer counts once `waits` is false, or when a later call waits as a crisis. With `until` at 15
// the request at 10 belongs to the number's earlier owner, while with 5 both calls are the present
// owner's.
test.each([
  { who: 'whoever waits for a call at work', calls: false, opens: ['+15035550188'] },
  { who: 'whoever was called there', waits: false, calls: true, opens: [] },
  { who: 'whoever may be in a crisis', since: 'crisis', calls: true, opens: [] },
  { who: 'whoever has the number of somebody who waits for that', until: 15, calls: true, opens: [] },
])(
  '$who is called where they rang from: $calls',
  async ({ waits = true, since = 'missed', until = 5, calls, opens }) => {
    const asked = { created_at: 10, waits: null, callback: { phone: '+15035550188', waits } }
    const later = { created_at: 20, waits: since, callback: null }
    const { startOutbound } = play({
      lines: { callFrom: async () => [{ id: 'a', name: '', number: '' }] },
      calls: { listWith: async () => [later, asked] as never },
      people: { pastOwners: async () => [{ phone: MAYA, until, phoneNow: '+15035550188' }] as never },
    })
    const opened: string[] = []
    const stop = onPageEvent('kivo:open-dialer', ({ number }) => opened.push(number))
    expect(placeCallErrorText(await callBack('a', MAYA))).toBeNull()
    expect(placeCallErrorText(await callContact(MAYA, ['a']))).toBeNull()
    stop()
    // Each case goes through both `callBack` and `callContact`, hence two calls or none, and the
    // expected openings twice over.
    expect([startOutbound.mock.calls.length, opened]).toEqual([calls ? 2 : 0, [...opens, ...opens]])
  },
)

// Even with no line at all, 911 gets its own words, which send the person to a phone.
test('without a line to call from, nothing starts', async () => {
  const { startOutbound } = play()
  expect(placeCallErrorText(await callBack(null, MAYA))).toBe("You aren't on a line that can place calls")
  expect(placeCallErrorText(await callBack(null, '911'))).toBe('This computer can’t call 911 right now. Use a phone.')
  expect(startOutbound).not.toHaveBeenCalled()
})
