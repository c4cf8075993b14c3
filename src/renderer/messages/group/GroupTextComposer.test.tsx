/*
 * Tests the group text composer, and the detail of a text that was sent, against a bridge whose
 * answers each test plays through `playKivo`. A prefill usually goes in with `openGroupText` and
 * is picked up by `takeGroupText` during the render. The tests then press buttons by their visible
 * names and check what the screen says or which calls arrived. Closed days, quiet hours and the
 * time to undo depend on the clock, so several tests set or move it, and the real timers come back
 * after each one.
 */
import { act, cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'

import { playKivo } from '#renderer/data/testBridge.ts'
import { testText } from '#renderer/messages/testTexts.ts'
import type { LineAppointment, LineRecord, ServerLine } from '#shared/lines/lines.ts'
import { practiceHoursOf, type PracticeHours } from '#shared/lines/practiceHours.ts'
import type {
  BulkCreateAnswer,
  BulkText,
  BulkTextAnswer,
  BulkTextAudience,
  BulkTextPreview,
} from '#shared/messages/bulkTexts.ts'
import type { PracticeUser } from '#shared/team/team.ts'
import { KivoThemeProvider } from '#ui/theme/KivoThemeProvider.tsx'

import { GroupTextComposer } from './GroupTextComposer.tsx'
import { GroupTextDetail } from './GroupTextDetail.tsx'
import { openGroupText, takeGroupText } from './openGroupText.ts'

const LINE = { id: 'l1', display_name: 'Front desk', sms_enabled: 1 } as LineRecord
/**
 * A single day, written with the same `from` and `to`. It is the day after the evening on which
 * `openComposer` starts.
 */
const CLOSED = { from: '2026-03-05', to: '2026-03-05' }
/**
 * The 3 in `sendable` is what makes the button read "Send to 3 people", which the tests look for.
 */
const PREVIEW = { sendable: 3, daily_limit: 2000, skipped: {}, quiet_hours: null, sample: null } as BulkTextPreview

/**
 * `sent` says how many of the 3 had gone out. The undo tests use it to tell a full undo, with 0,
 * from one that came too late.
 */
const groupText = (sent = 0) =>
  ({
    id: 'g1',
    created_at: '2026-03-04T00:00:00Z',
    counts: { total: 3, sent, delivered: 0, failed: 0, skipped: 0 },
    replies: 0,
    remaining: 0,
    cancelled_appointments: { count: 0, items: [] as object[] },
  }) as BulkText

/**
 * Fake time moves inside `act`, so React has applied its updates before the next check.
 */
const wait = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms))
/**
 * The wait of 0 ms lets the promises that the click started settle. It needs fake timers, so tests
 * on real ones click with `fireEvent` and wait with `findBy…`.
 */
async function press(name: string | RegExp) {
  fireEvent.click(screen.getByRole('button', { name }))
  await wait(0)
}

/** A composer that Schedule opened for tomorrow's closure, late in the evening. */
async function openComposer(counts: Partial<BulkTextPreview> = {}, played: Parameters<typeof playKivo>[0] = {}) {
  // Months count from 0, so this is March 4 at 11 pm, local time.
  vi.useFakeTimers({ now: new Date(2026, 2, 4, 23, 0) })
  const counted: BulkTextAudience[] = []
  const create = vi.fn<() => Promise<BulkCreateAnswer>>(async () => ({
    ok: true,
    bulk_text: groupText(),
    queued_for_quiet_hours: false,
    undo_until: '2026-03-04T00:00:30Z',
  }))
  // It has no answer of its own, so a test that presses "Undo" has to give it one.
  const cancel = vi.fn<() => Promise<BulkTextAnswer>>()
  const onSent = vi.fn<(item: BulkText) => void>()
  // Keeps each audience that the composer asks to have counted, so that a test can check the days
  // in it.
  const preview = async (_line: string, audience: BulkTextAudience) => {
    counted.push(audience)
    return { ok: true, ...PREVIEW, ...counts } as const
  }
  // `played` is spread last and only one level deep: a group such as `bulkTexts` in it would
  // replace the whole group here, not add to it.
  playKivo({ bulkTexts: { preview, create, cancel }, ...played })
  // Has to come before the render, whose props take the prefill.
  openGroupText({ moment: 'office_closed', audience: { kind: 'appointments', ...CLOSED } })
  render(<GroupTextComposer lines={[LINE]} prefill={takeGroupText()} onClose={() => {}} onSent={onSent} />, {
    wrapper: KivoThemeProvider,
  })
  // Half a second of fake time lets the first count arrive. Until then there is no number of
  // people to press "Send" with.
  await wait(500)
  return { counted, create, cancel, onSent }
}

// Without this, a stopped clock would carry over into tests that wait in real time.
afterEach(() => void vi.useRealTimers())

test('left open overnight, it keeps to the day that was closed and refuses a send time that has passed', async () => {
  const { counted, create } = await openComposer()
  // Only the first send is refused, with 8 am on March 5 as the next allowed time. The composer
  // offers that time as a button, which is pressed next.
  create.mockResolvedValueOnce({
    ok: false,
    error: 'Quiet hours.',
    next_allowed_at: new Date(2026, 2, 5, 8).toISOString(),
  })
  await press('Send to 3 people')
  await press('Use Thu, Mar 5 at 8:00 am')

  // Now it is 9 am, an hour past the chosen time. Setting the clock fires no timers, so the focus
  // event is what makes the composer look again.
  vi.setSystemTime(new Date(2026, 2, 5, 9))
  fireEvent.focus(window)
  await wait(500)
  // The filter keeps any count that had no days or began on another one. After midnight, a day
  // worked out as "tomorrow" would have slipped to March 6 and turned up here.
  expect(counted.filter((audience) => !('from' in audience && audience.from === CLOSED.from))).toEqual([])
  screen.getByText('Thu, Mar 5')
  await press('Send to 3 people')
  screen.getByText(/^That time has passed/)
  // That one call is the send refused last night; the second press never reached the service.
  expect(create).toHaveBeenCalledTimes(1)

  // On March 6 the closed day itself is past, so a new send time wouldn't help, and the days have
  // to be chosen again.
  vi.setSystemTime(new Date(2026, 2, 6, 9))
  fireEvent.focus(window)
  await wait(500)
  screen.getByText('These days are over. Choose the days again.')
})

// `handedOn` counts the calls of `onSent`. A text of which nothing was sent isn't handed on; one
// with 2 of 3 already sent is, and so is one whose undo was refused.
test.each<{ why: string; answer: BulkTextAnswer; says: string; handedOn: number }>([
  { why: 'in time', answer: { ok: true, bulk_text: groupText() }, says: 'Undone. Nothing was sent.', handedOn: 0 },
  { why: 'too late', answer: { ok: true, bulk_text: groupText(2) }, says: 'sending had already started', handedOn: 1 },
  { why: 'refused', answer: { ok: false, error: 'No.' }, says: 'Couldn’t undo: No.', handedOn: 1 },
])('an undo that is answered after the deadline and was $why says so', async ({ answer, says, handedOn }) => {
  const { cancel, onSent } = await openComposer()
  // The answer takes 3 seconds. "Undo" is pressed when the countdown shows 1s, so the answer comes
  // about 2 seconds after it would have run out.
  cancel.mockImplementation(() => new Promise((done) => setTimeout(() => done(answer), 3000)))
  await press('Send to 3 people')
  await wait(9000)
  screen.getByText('Sending to 3 people in 1s')
  await press('Undo')
  await wait(3000)
  await wait(100)
  // Compared as a pair, so that a failure shows the text on the screen along with the number of
  // calls.
  expect([document.body.textContent, onSent.mock.calls.length]).toEqual([expect.stringContaining(says), handedOn])
})

test('a day is closed before its appointments are cancelled, and opens again with "Undo"', async () => {
  // What the played service has stored. `setHours` replaces it and `hours` reads it, so the undo
  // works on the hours that the closing left behind, with another closed day already among them.
  let hours: PracticeHours = { timezone: '', weekly: {}, closed_days: [{ date: '2026-12-25' }] }
  // One log for the hours, the booking page and the send, as their order among each other is what
  // counts.
  const happened: string[] = []
  const { create, cancel } = await openComposer(
    { cancel_allowed: true, would_cancel: 3 },
    {
      lines: {
        // The booking page goes by the id 'page' in the links, the forms and the configuration, so
        // the composer can find one that is enabled and takes appointments.
        list: async () => [LINE],
        getScheduling: async () => ({ data: null, enabled: false, notify_line_id: null }),
        listSendableLinks: async () => [{ id: 'page', has_scheduling: true }],
      },
      forms: {
        // `as never` fits any type, so the answer can hold just the fields that matter here.
        list: async () => ({ forms: [{ form_id: 'page', is_enabled: true }] }) as never,
        getConfig: async () => ({ form_spec: { elements: [{ type: 'scheduling' }] } }) as never,
        setDaysOff: async (_formId, days, off) => {
          happened.push(`page ${off ? 'closed' : 'open'}`)
          return [...days]
        },
      },
      lineControls: {
        hours: async () => ({ hours }),
        setHours: async (saved) => {
          hours = practiceHoursOf(saved) ?? hours
          // Logs all closed days after the save, so the log also shows whether December 25 has
          // survived it.
          happened.push(hours.closed_days.map(({ date }) => date).join())
          return { hours }
        },
      },
    },
  )
  // The first send logs itself, and its place in the log shows whether the closings were finished
  // by then.
  create.mockImplementationOnce(async () => {
    happened.push('sent')
    return { ok: true, bulk_text: groupText(), queued_for_quiet_hours: false, undo_until: '2026-03-04T00:00:30Z' }
  })
  cancel.mockResolvedValue({ ok: true, bulk_text: groupText() })
  screen.getByText('First choose what happens to their appointments.')
  // With 3 appointments to cancel, sending is blocked until the person has chosen what becomes of
  // them.
  expect(screen.getByRole<HTMLButtonElement>('button', { name: 'Send to 3 people' }).disabled).toBe(true)
  fireEvent.click(screen.getByRole('radio', { name: /^Cancel these 3 appointments/ }))
  await wait(500)
  // The box is ticked without a click, so choosing to cancel is enough to have the day closed.
  screen.getByRole('checkbox', { name: 'Close Your practice on Thu, Mar 5', checked: true })
  await press('Send to 3 people')
  await press('Undo')
  screen.getByText('Undone. Nothing was sent.')
  // Both closings come before the send. Otherwise a client could book the freed time again while
  // the texts go out.
  expect(happened.slice(0, 3)).toEqual(['2026-03-05,2026-12-25', 'page closed', 'sent'])
  // The hours and the page may open again in either order, so the two entries are sorted before
  // they are compared.
  expect(happened.slice(3).toSorted()).toEqual(['2026-12-25', 'page open'])
})

// Hours without any weekly times still count as hours, since a closed day can be added to them.
// With null there are none to add it to, so the sentence must not mention the lines.
test.each([
  { hours: { timezone: '', weekly: {}, closed_days: [] }, closesLines: true },
  { hours: null, closesLines: false },
])('a closed day is said to close the lines only where the practice has hours', async ({ hours, closesLines }) => {
  await openComposer({ cancel_allowed: true, would_cancel: 3 }, { lineControls: { hours: async () => ({ hours }) } })
  fireEvent.click(screen.getByRole('radio', { name: /^Cancel these 3 appointments/ }))
  await wait(500)
  expect(screen.getByText(/^Nobody can book then/).textContent.includes('Lines')).toBe(closesLines)
})

/**
 * Starts on the day in `CLOSED`. `more` is spread last, so it can add a status or a clinician, or
 * replace a field.
 */
const visit = (id: string, caller_name: string, caller_number: string | null, more = {}) =>
  ({
    id,
    caller_name,
    caller_number,
    starts_at: '2026-03-05T10:00:00Z',
    ends_at: '2026-03-05T11:00:00Z',
    ...more,
  }) as unknown as LineAppointment

/**
 * Waits for the list with this accessible name and gives each row as plain text. A button's label
 * ends up in that text, which is why rows with a person to call end in "Call".
 */
const list = async (name: string) =>
  [...(await screen.findByRole('list', { name })).children].map(({ textContent }) => textContent)

test('of eight clients of a closed day, those who get no text are named before and after it goes out', async () => {
  // The index is the last digit of the phone number: client 5 has the number ending in 0145, and
  // client 7 the one ending in 0147.
  const visits = Array.from({ length: 8 }, (_, index) => visit(`${index}`, `Client ${index}`, `+1503555014${index}`))
  Object.assign(visits[2] ?? {}, { caller_number: null })
  const { onSent } = await openComposer(
    {},
    {
      lines: {
        getScheduling: async () => ({ data: null, enabled: false, notify_line_id: null }),
        getSchedulingAppointments: async () => visits,
        checkRecipients: async () => ({ opted_out: ['+15035550145'], blocked: [] }),
      },
      schedule: { formsBookings: async () => [] },
      lineControls: { all: async () => [] },
      users: { list: async () => [] },
      people: { pastOwners: async () => [], channelPrefs: async () => ({}) },
      conversations: { listAll: async () => [] },
      // A carrier refuses a third one.
      messages: {
        // Client 7's number, reported as not reached. It has no part in the first list, which
        // expects only clients 2 and 5, but adds a row to the second.
        unreachedByTexts: async () => [
          { ids: ['7'], line_id: LINE.id, body: '', created_at: Date.now(), phones: ['+15035550147'] },
        ],
      },
    },
  )
  // From here on `findBy…` waits for the screen, which needs a clock that runs.
  vi.useRealTimers()
  // Two are known before the send: client 2 has no number, and client 5 has opted out.
  const named = [expect.stringMatching(/^Client 2 .* no phone numberCall$/), expect.stringMatching(/^Client 5 .*Call$/)]
  expect(await list('Call them')).toEqual(named)
  fireEvent.click(screen.getByRole('button', { name: 'Send to 3 people' }))
  await screen.findByRole('button', { name: 'Undo' })
  // Takes the composer off the screen, so that the detail's list is the only one to be found.
  cleanup()

  // The played calendar returns these same objects, so the detail reads them as cancelled.
  for (const one of visits) Object.assign(one, { status: 'cancelled' })
  // The send can still be undone at this point, so the text hasn't been handed on yet.
  expect(onSent).not.toHaveBeenCalled()
  const rest = { status: 'done', audience: null, failure_reasons: {}, skipped_reasons: {}, cancel: { requested: true } }
  // 5 were sent: the 8 clients less numbers 2, 5 and 7, who are the rows to call below.
  const item = { ...groupText(5), ...rest, line_id: LINE.id } as BulkText
  const props = { item, lines: [LINE], replyRows: [], onOpenConversation() {}, onChanged() {}, onClose() {} }
  render(<GroupTextDetail {...props} />, { wrapper: KivoThemeProvider })
  const cancelled = await list('Cancelled appointments')
  expect(cancelled).toHaveLength(8)
  expect(cancelled.filter((row) => row.endsWith('Call'))).toEqual([
    ...named,
    expect.stringMatching(/^Client 7 .*Call$/),
  ])
})

test('when a text is stopped on its way, whoever didn’t get it is to be called, also on a colleague’s computer', async () => {
  const sentAt = Date.parse('2026-03-04T18:00:00Z')
  // Both texts date from a second after the send, but only the outbound one shows that the group
  // text arrived. A message that the client wrote proves nothing of the kind.
  const got = testText({ direction: 'outbound', status: 'delivered', created_at: sentAt + 1000 })
  const wrote = testText({ direction: 'inbound', status: 'read', created_at: sentAt + 1000 })
  const visits = [
    visit('1', 'Ana', '+15035550141', { status: 'cancelled' }),
    visit('2', 'Ben', '+15035550142', { status: 'cancelled' }),
  ]
  playKivo({
    lines: { getSchedulingAppointments: async () => visits },
    schedule: { formsBookings: async () => [] },
    people: { pastOwners: async () => [] },
    messages: {
      unreachedByTexts: async () => [],
      // The conversation's id ends in the phone number, so '141' picks the first visit's client,
      // and the second gets the inbound text.
      listDecrypted: async (id) => [id.endsWith('141') ? got : wrote],
    },
  })
  // `client_name` is null in the items, so the names in the expected rows have to come from the
  // calendar's visits.
  const item = {
    ...groupText(1),
    id: 'of a colleague',
    status: 'cancelled',
    send_at: new Date(sentAt).toISOString(),
    audience: null,
    failure_reasons: {},
    skipped_reasons: { cancelled: 1 },
    cancel: { requested: true },
    cancelled_appointments: {
      count: 2,
      items: visits.map(({ id, starts_at }) => ({ id, starts_at, client_name: null })),
    },
    line_id: LINE.id,
  } as unknown as BulkText
  const props = { item, lines: [LINE], replyRows: [], onOpenConversation() {}, onChanged() {}, onClose() {} }
  render(<GroupTextDetail {...props} />, { wrapper: KivoThemeProvider })
  // The first row ends in the phone number, with nothing left to do; the second ends in "Call".
  expect(await list('Cancelled appointments')).toEqual([
    expect.stringMatching(/^Ana .* 555-0141$/),
    expect.stringMatching(/^Ben .*Call$/),
  ])
})

test('where nobody can tell whom the text leaves out, it says so', async () => {
  // A calendar that fails must not pass for an empty one, which would mean that nobody is left
  // out.
  await openComposer({}, { lines: { getSchedulingAppointments: async () => Promise.reject(new Error('UNKNOWN')) } })
  expect(document.body.textContent).toContain('Some calendars couldn’t be read.')
})

/** On the calendar of both clinicians, and on one of Dana's own. */
function playVisits(visits: Record<string, LineAppointment[]>, timezone?: string, isListed = true): void {
  playKivo({
    bulkTexts: { preview: async () => ({ ok: true, ...PREVIEW }) },
    lines: {
      checkRecipients: async () => ({ opted_out: [], blocked: [] }),
      listSendableLinks: async () => [],
      // `visits` is keyed by line id, and a line that isn't in it has an empty calendar.
      getSchedulingAppointments: async (lineId) => visits[lineId] ?? [],
      getScheduling: async (lineId) => ({
        form_id: 'form',
        data: { clinician_subs: lineId === 'l1' ? ['dana', 'elena'] : ['dana'] },
        enabled: true,
        notify_line_id: null,
      }),
    },
    lineControls: { all: async () => Object.keys(visits).map((id) => ({ id }) as ServerLine) },
    forms: { list: async () => ({ forms: [] }) as never },
    contacts: { batchLookupNames: async () => ({}) },
    people: { pastOwners: async () => [] },
    schedule: { formsBookings: async () => [] },
    settings: { getSnapshot: async () => ({ practice: { timezone } }) as never },
    users: {
      // Without the service's list, only the members of this computer's lines are known, by their ids.
      list: async () =>
        (isListed ? ['dana', 'elena'] : ['dana']).map(
          (id) => ({ user_id: id, email: isListed ? `${id}@example.com` : id }) as PracticeUser,
        ),
    },
  })
}

test('a visit that names nobody, on a calendar that several clinicians share, is asked about', async () => {
  // Only `Date` is faked. Timers run as usual, so `findBy…` can poll.
  vi.useFakeTimers({ now: Date.parse('2026-03-04T09:15:00Z'), toFake: ['Date'] })
  // The first visit names its clinician. The second names nobody, and as 'l1' belongs to two
  // clinicians, it could be with either, so it is asked about rather than listed among those to
  // call.
  playVisits({ l1: [visit('1', 'Ana', '+15035550101', { clinician_sub: 'elena' }), visit('2', 'Ben', '+15035550102')] })
  openGroupText({ moment: 'clinician_out', audience: { kind: 'clinician_day', clinician_sub: 'elena', ...CLOSED } })
  render(<GroupTextComposer lines={[LINE]} prefill={takeGroupText()} onClose={() => {}} onSent={() => {}} />, {
    wrapper: KivoThemeProvider,
  })
  expect(await list('Ask whom they see')).toEqual([expect.stringMatching(/^Ben · .* · Front desk · /)])
  expect(screen.queryByRole('list', { name: 'Call them' })).toBeNull()
})

test('when a clinician is out, those whom the practice booked on their own calendar get the text, too', async () => {
  vi.useFakeTimers({ now: Date.parse('2026-03-04T09:15:00Z'), toFake: ['Date'] })
  // On a calendar of one clinician, visit 2 counts as hers although it names nobody, while visit 3
  // names a colleague and stays out. That leaves ids 1 and 2, and later 4, which names nobody
  // either.
  const danas = [
    visit('1', 'Ana', '+15035550101', { clinician_sub: 'dana' }),
    visit('2', 'Ben', '+15035550102'),
    visit('3', 'Cleo', '+15035550103', { clinician_sub: 'elena' }),
  ]
  playVisits({ danas })
  // Comes after `playVisits`, as the spy replaces a method of the bridge that was set up there.
  const preview = vi
    .spyOn(window.kivo.bulkTexts, 'preview')
    .mockResolvedValue({ ok: true, ...PREVIEW, cancel_allowed: true, would_cancel: 2 })
  openGroupText({ moment: 'clinician_out', audience: { kind: 'clinician_day', clinician_sub: 'dana', ...CLOSED } })
  render(
    <GroupTextComposer
      lines={[LINE, { ...LINE, id: 'danas' }]}
      prefill={takeGroupText()}
      onClose={() => {}}
      onSent={() => {}}
    />,
    { wrapper: KivoThemeProvider },
  )
  // Looks at the latest count only and keeps trying, since the calendars have to be read before
  // the ids are known.
  const getIt = (...ids: string[]) =>
    waitFor(() => expect(preview.mock.lastCall).toContainEqual({ kind: 'appointment_ids', ids, ...CLOSED }))
  await getIt('1', '2')
  // Added to the very array that the played calendar returns, so the read after the focus event
  // finds it.
  danas.push(visit('4', 'Dora', '+15035550104'))
  fireEvent.focus(window)
  await getIt('1', '2', '4')
  fireEvent.click(await screen.findByRole('radio', { name: /^Cancel these 2/ }))
  const closes = await screen.findByRole<HTMLInputElement>('checkbox', { name: /^Close the calendar of/ })
  expect(closes.checked).toBe(true)
})

test.each([
  ['from an empty calendar', { kind: 'clinician_day', clinician_sub: '', ...CLOSED } as const],
  ['from the menu', undefined],
])('opened %s, nobody is out before somebody says who', async (_where, audience) => {
  // No line has a calendar here, but both clinicians are in the list of users.
  playVisits({})
  openGroupText({ moment: 'clinician_out', ...(audience && { audience }) })
  render(<GroupTextComposer lines={[LINE]} prefill={takeGroupText()} onClose={() => {}} onSent={() => {}} />, {
    wrapper: KivoThemeProvider,
  })
  fireEvent.mouseDown(await screen.findByRole('combobox', { name: 'Clinician' }))
  // Both are offered, and none is chosen.
  await screen.findByTitle('elena@example.com')
  // A chosen clinician would carry the title a second time, in the field itself, so a single match
  // means that the field is empty.
  expect(screen.getAllByTitle('dana@example.com')).toHaveLength(1)
})

// An email with an address comes from the service's full list, so one user there really works
// alone. An email that just repeats the id means that only this computer's members are known, and
// there may be more.
test.each([
  { why: 'works alone', users: [{ user_id: 'dana', email: 'dana@example.com' }], row: /^People with appointments/ },
  { why: 'may have colleagues', users: [{ user_id: 'dana', email: 'dana' }], row: /^A clinician’s clients/ },
])('whoever $why and is out texts $row', async ({ users, row }) => {
  playKivo({
    bulkTexts: { preview: async () => ({ ok: true, ...PREVIEW }) },
    users: { list: async () => users as PracticeUser[] },
  })
  render(<GroupTextComposer lines={[LINE]} prefill={null} onClose={() => {}} onSent={() => {}} />, {
    wrapper: KivoThemeProvider,
  })
  // Lets the list of users arrive before the click, as the row that gets ticked depends on it.
  await act(async () => {})
  fireEvent.click(screen.getByRole('radio', { name: /^Clinician out/ }))
  expect((await screen.findByRole<HTMLInputElement>('radio', { name: row })).checked).toBe(true)
})

test('before a clinician’s calendar closes for days, it says who alone reads their line', async () => {
  playKivo({
    bulkTexts: { preview: async () => ({ ok: true, ...PREVIEW, cancel_allowed: true, would_cancel: 3 }) },
    lines: { list: async () => [LINE] },
    lineControls: { ringing: async () => ({ people: [{ name: 'Elena Ruiz', me: false }] }) as never },
    users: { list: async () => [{}, {}] as never },
  })
  // A century ahead, because this test runs on the real date and days that are over would be
  // refused.
  const days = { from: '2126-03-05', to: '2126-03-08' }
  openGroupText({ moment: 'clinician_out', audience: { kind: 'appointments', line_id: LINE.id, ...days } })
  render(<GroupTextComposer lines={[LINE]} prefill={takeGroupText()} onClose={() => {}} onSent={() => {}} />, {
    wrapper: KivoThemeProvider,
  })
  fireEvent.click(await screen.findByRole('radio', { name: /^Cancel these 3/ }))
  // The line rings one person, who isn't the one at this computer, so the notice gives her first
  // name. It must appear exactly once.
  expect(await screen.findAllByText(/^Front desk: Only Elena reads this line’s texts/)).toHaveLength(1)
})
