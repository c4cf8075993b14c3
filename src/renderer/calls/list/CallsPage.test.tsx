/*
 * Runs the whole calls page against a played bridge and checks what a person at the screen would
 * read or press. A test plays the bridge calls it cares about and the others fail, so several
 * tests also show how the page copes with a source that can't be read. `openCalls` sets up the
 * theme, the router and the page, and hands back `push` for a test that has to send a signal.
 */
import { fireEvent, render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { Link, MemoryRouter } from 'react-router'
import { afterEach, expect, test, vi } from 'vitest'

import { testCall, TEST_CALLER } from '#renderer/calls/model/testCalls.ts'
import { playKivo } from '#renderer/data/testBridge.ts'
import type { CallHistoryRow, VoicemailRecord } from '#shared/calls/callHistory.ts'
import type { ContactCard } from '#shared/clients/contacts.ts'
import type { KivoBridge } from '#shared/ipcChannels/index.ts'
import type { LineAppointment, LineRecord } from '#shared/lines/lines.ts'
import type { DecryptedMessage, ListedConversation } from '#shared/messages/messages.ts'
import { DAY_MS } from '#shared/time/day.ts'
import { KivoThemeProvider } from '#ui/theme/KivoThemeProvider.tsx'

import { CallsPage } from './CallsPage.tsx'

afterEach(() => void vi.unstubAllGlobals())

/**
 * Two lines, because the header offers its picker only for more than one.
 */
const LINES = [
  { id: 'front', display_name: 'Desk' } as LineRecord,
  { id: 'night', display_name: 'Nights' } as LineRecord,
]
/**
 * An entry of the blocked numbers; `hungUp` is a call refused by that list. Both have the same
 * number, and the last test expects a single row for them.
 */
const listed = { number: TEST_CALLER, lines: [], blocked_by: null, blocked_at: null, source: null }
const hungUp = {
  id: 'b',
  line_id: 'front',
  created_at: Date.now(),
  reason: 'block_list',
  from_number: TEST_CALLER,
} as const

/** Whatever isn't played fails, as it would offline. */
function openCalls(query: string, calls: CallHistoryRow[], played: Parameters<typeof playKivo>[0] = {}) {
  // A group in `played` replaces the default one whole. A test that passes `calls` therefore has
  // to bring its own `listAll`, or that read fails.
  const { push } = playKivo({ calls: { listAll: async () => calls }, ...played })
  const page = render(
    <KivoThemeProvider>
      <MemoryRouter initialEntries={[`/calls?${query}`]}>
        <Link to="/calls?call=missed">Notice</Link>
        <CallsPage knownLines={LINES} admin onOpenContact={() => {}} />
      </MemoryRouter>
    </KivoThemeProvider>,
  )
  return { ...page, push }
}

/**
 * Waits for the button to appear. Two buttons that match the name fail the test just as none does.
 */
const press = async (name: string | RegExp) => fireEvent.click(await screen.findByRole('button', { name }))

test('a failed read is said, and is not an empty list', async () => {
  // The empty `calls` group takes the default `listAll` away, which makes the read fail.
  openCalls('', [], { calls: {} })
  await screen.findByText('Couldn’t load calls')
  fireEvent.click(screen.getByRole('tab', { name: 'Blocked' }))
  expect((await screen.findByRole('alert')).textContent).toContain('Couldn’t load blocked calls')
})

test('a notice opens its call while another line is shown', async () => {
  // `listAll` has the call, while `list`, which answers once a line is chosen, has nothing. So
  // Nights is empty, and the call can show only if the page goes back to all lines.
  openCalls('', [testCall({ id: 'missed', line_id: 'front' })], {
    calls: { listAll: async () => [testCall({ id: 'missed', line_id: 'front' })], list: async () => [] },
  })
  await userEvent.click(await screen.findByRole('combobox', { name: 'Line' }))
  await userEvent.click(await screen.findByRole('option', { name: 'Nights' }))
  await screen.findByText('No calls yet')
  // The link changes just the address. The call isn't among those of Nights, so the page has to
  // give up the chosen line by itself.
  fireEvent.click(screen.getByText('Notice'))
  expect(await screen.findByRole('button', { name: 'More actions' })).toBeTruthy()
})

test('a new call shows while thousands of old ones are still being read', async () => {
  // Newest first, with times from 1000 down to 801.
  const calls = Array.from({ length: 200 }, (_, index) => testCall({ id: `c${index}`, created_at: 1000 - index }))
  // A page asked for without an offset answers at once, and one with an offset never does. That
  // keeps the read of older calls open for the rest of the test.
  const listAll = vi.fn<KivoBridge['calls']['listAll']>(async (page) =>
    page?.offset === undefined ? [...calls] : new Promise(() => {}),
  )
  const { push } = openCalls('', [], { calls: { listAll } })
  await press('Show older calls')
  await vi.waitFor(() => expect(listAll).toHaveBeenCalledWith({ limit: 400, offset: 0 }))
  // `listAll` copies this array at each call, so the next read has the new call in front. The
  // signal below has to start that read although the older one is still pending.
  calls.unshift(testCall({ id: 'new', created_at: 2000, from_number: '+13125550177' }))
  push('signal', 'onEnvelope', { type: 'calls' })
  await screen.findByRole('button', { name: /^\(312\) 555-0177/ })
})

test('a link opens a voicemail that is older than the listed calls', async () => {
  const call = testCall({ id: 'old', outcome: 'voicemail', waits: 'voicemail' })
  const voicemail = { id: 'v', call_id: 'old', duration_s: 12, listened_at: null } as VoicemailRecord
  // The list has only the newer call, so the linked one must come through `get` and its voicemail
  // through `getByCallId`.
  openCalls('call=old', [], {
    calls: { listAll: async () => [testCall({ id: 'new', created_at: 2000 })], get: async () => call },
    voicemails: { listAll: async () => [], getByCallId: async () => voicemail },
  })
  expect(await screen.findByText('It stays new until you’ve heard it.')).toBeTruthy()
})

test('a call’s history has the caller’s visits, but nothing of the number’s former holder, nor texts that never went out', async () => {
  // A day ahead, so the visit is still to come whenever the test runs.
  const starts_at = new Date(Date.now() + DAY_MS).toISOString()
  const booked = { caller_number: '+13125550188', created_at: new Date(2500).toISOString() }
  const visit: Partial<LineAppointment> = { id: 'visit', status: 'booked', starts_at, ends_at: starts_at, ...booked }
  // The status is `read` unless one is given; `c` is still scheduled and so hasn't gone out.
  const message = (id: string, created_at: number, body: string, status = 'read') => ({ id, created_at, body, status })
  openCalls('call=now', [testCall({ id: 'now', created_at: 3000 })], {
    people: {
      // The caller's number was Ben's until 2000 and is Ana's now, so the text at 1500 is his and
      // the one at 2500 is hers. Ana had her former number until 2700, which is why the visit
      // booked from it at 2500 belongs in her history.
      pastOwners: async () => [
        { phone: TEST_CALLER, until: 2000, personId: 'ben', name: 'Ben', phoneNow: '', shared: false },
        { phone: '+13125550188', until: 2700, personId: 'ana', name: 'Ana', phoneNow: TEST_CALLER, shared: false },
      ],
    },
    lines: { getSchedulingAppointments: async () => [visit as LineAppointment] },
    settings: { getSnapshot: async () => ({ practice: { timezone: 'Pacific/Honolulu' } }) as never },
    conversations: {
      listAll: async () => [{ id: 'c', line_id: 'front', contact_phone: TEST_CALLER }] as ListedConversation[],
    },
    messages: {
      listDecrypted: async () =>
        [
          message('a', 1500, 'From Ben'),
          message('b', 2500, 'From Ana'),
          message('c', 2600, 'See you at 4', 'scheduled'),
        ] as DecryptedMessage[],
    },
  })
  await screen.findByText('Text: “From Ana”')
  await screen.findByText('Booked appointment')
  // Whoever works in another time zone would tell the caller a wrong hour.
  await screen.findByText(/ HST$/)
  // Checked once Ana's text is on the screen; before that, Ben's could be missing merely because
  // nothing had loaded.
  expect(screen.queryByText(/From Ben/)).toBeNull()
})

test.each(['none', 'no_texts'] as const)(
  'a client whose wish is “%s” can be texted at somebody else’s phone only if they may be texted at their own',
  async (pref) => {
    // The number to call back isn't the caller's own, while the wish below is stored under the
    // caller's own number. The test shows that this wish still decides.
    const callback = { id: 'asked', phone: '+13125550188', best_time: null, waits: true }
    openCalls('call=asked', [testCall({ id: 'asked', outcome: 'ai_handled', callback })], {
      people: { pastOwners: async () => [], channelPrefs: async () => ({ [TEST_CALLER]: pref }) },
    })
    if (pref === 'no_texts') await screen.findByText('This client asked for no texts.')
    // The button is there for both wishes, but `no_texts` leaves it disabled. It may change when
    // the wish has been read, so the check is repeated until it holds.
    await vi.waitFor(() =>
      expect(screen.getByRole('button', { name: 'Text' })).toHaveProperty('disabled', pref !== 'none'),
    )
    // The row's button would have the caller's number in its name. It is missing because the
    // number to call back is a different one.
    expect(screen.queryByRole('button', { name: /^Text .*555/ })).toBeNull()
  },
)

test('a deleted client’s call isn’t ascribed to whoever has the number now', async () => {
  // The call at 1000 lies before 2000, when this client's time with the number ended, although the
  // contacts answer Ana for the same number today.
  const deleted = { phone: TEST_CALLER, until: 2000, personId: 'b', name: '', phoneNow: TEST_CALLER, shared: false }
  const getByPhone = async (phone: string) => phone && ({ display_name: 'Ana', label: '' } as ContactCard)
  openCalls('call=then', [testCall({ id: 'then', created_at: 1000 })], {
    people: { pastOwners: async () => [deleted] },
    contacts: { getByPhone, batchLookupNames: async () => ({ [TEST_CALLER]: 'Ana' }) },
  } as Parameters<typeof playKivo>[0])
  await screen.findByText('Not in your contacts')
  expect(screen.queryByText(/Ana|Open contact|Add to contacts|Block this number/)).toBeNull()
})

test('a caller whom this computer can’t name is neither done nor handled here, and the page says why', async () => {
  // `caller_shut` makes the rows say that the caller can't be shown. Both calls are still waiting,
  // so without it they could be offered as something to finish.
  const sealed = { from_number: '', caller_shut: true, created_at: 3000 }
  const calls = [
    testCall({ ...sealed, id: 'missed', waits: 'missed' }),
    testCall({ ...sealed, id: 'crisis', outcome: 'crisis_988', waits: 'crisis' }),
  ]
  openCalls('call=crisis', calls, { lines: { listShut: async () => [] } })
  // The reason is awaited first, so that the pane is drawn before the buttons are looked for.
  await screen.findByText(/^Only the people on .* can see who called/)
  expect(screen.queryByRole('button', { name: /Mark handled|^Done/ })).toBeNull()
})

test('when the contacts can’t be read, the caller is not called a stranger and blocking warns', async () => {
  // No contacts are played, so that read fails. The address has the call's `merged_local_id`, by
  // which the page must find it as well.
  openCalls('call=local', [testCall({ merged_local_id: 'local' })])
  await screen.findByText('Couldn’t check your contacts')
  // The direct button is withheld, yet the menu still offers to block, and then warns that the
  // contact check failed.
  expect(screen.queryByRole('button', { name: 'Block this number' })).toBeNull()
  await press('More actions')
  fireEvent.click(await screen.findByRole('menuitem', { name: 'Block this number…' }))
  await screen.findByText('Kivo couldn’t check whether this is a saved contact.')
})

test('an unblock that is taken back sends nothing; one that is refused shows the number blocked again', async () => {
  // Refuses each time, so the number has to come back to the list.
  const unblock = vi.fn<() => Promise<never>>().mockRejectedValue(new Error('Only owners can do this.'))
  openCalls(
    'tab=blocked',
    [testCall({ id: 's', outcome: 'screened_out', from_number: '+17025550128', created_at: Date.now() })],
    {
      blockedCalls: {
        list: async () => ({ items: [hungUp], supported: true }),
        allow: async () => ({ ok: true, allowed: null }),
      },
      blockedNumbers: { list: async () => ({ line_count: 1, can_edit: true, numbers: [listed] }), unblock },
    },
  )
  await press(/On your blocked list/)
  await press('Unblock')
  await press('Block again')
  await press('Unblock')
  await screen.findByRole('button', { name: 'Undo' })
  // Unblock has been pressed twice by now: the first was taken back, and the second still waits
  // behind its Undo.
  expect(unblock).not.toHaveBeenCalled()

  // The next undoable action takes over the toast, which sends the unblock.
  await press(/Screening · ended/)
  await press(/^Not spam/)
  await screen.findByText('Only owners can do this.')
  await screen.findByRole('button', { name: /On your blocked list/ })
  // One request in all, for the second unblock; the first never reached the bridge.
  expect(unblock.mock.calls).toEqual([[TEST_CALLER]])
})
