import { act, fireEvent, render, screen, waitFor, within } from '@testing-library/react'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'

import { testContact } from '#renderer/contacts/testContacts.ts'
import { playKivo } from '#renderer/data/testBridge.ts'
import { testConversation, testText } from '#renderer/messages/testTexts.ts'
import type { KivoBridge } from '#shared/ipcChannels/index.ts'
import type { LineRecord } from '#shared/lines/lines.ts'
import type { FormsBooking, OfferOpeningResult, WaitlistEntry } from '#shared/schedule/schedule.ts'
import { apiErrorText } from '#shared/values/apiErrorText.ts'
import { KivoThemeProvider } from '#ui/theme/KivoThemeProvider.tsx'

import { SchedulePage } from './SchedulePage.tsx'
import { march, testAppointment } from './testSchedule.ts'
import type { ScheduleProps } from './useSchedule.ts'
import { isOfferOpen } from './waitlist/offerAttempts.ts'

const LINES = [
  { id: 'front', display_name: 'Front desk' },
  { id: 'dana', display_name: 'Dana' },
] as LineRecord[]
const MONDAY = { day: 1, start_time: '09:00', end_time: '22:30' }
const CALENDAR = {
  form_id: 'form',
  enabled: true,
  notify_line_id: null,
  data: { max_per_slot: 2, weekly_hours: [MONDAY], timezone: Intl.DateTimeFormat().resolvedOptions().timeZone },
}
const LOST = new Error(apiErrorText('test', 503, null))

beforeEach(() => void vi.useFakeTimers({ now: march(3, 23, 50), toFake: ['Date'] }))
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

function open(props: Partial<ScheduleProps>, { lines, ...others }: Parameters<typeof playKivo>[0] = {}) {
  playKivo({
    forms: { list: async () => ({ forms: [] }) as never },
    auth: { getSession: async () => null },
    users: { list: async () => [] },
    lineControls: { all: async () => [] },
    ...others,
    lines: {
      getScheduling: async () => CALENDAR,
      getSchedulingAppointments: async () => [],
      listSendableLinks: async () => [],
      ...lines,
    },
    schedule: { formsBookings: async () => [], waitlist: async () => [], ...others.schedule },
  })
  render(<SchedulePage lines={LINES} canManage {...props} />, { wrapper: KivoThemeProvider })
}

const press = async (name: string | RegExp, role = 'button') => fireEvent.click(await screen.findByRole(role, { name }))
const returnToWindow = () => act(async () => void window.dispatchEvent(new Event('focus')))

describe.each([{ spine: true }, { spine: false }])('with spine $spine', ({ spine }) => {
  test('a calendar that fails is told, keeps its last visits, and never looks like no calendar', async () => {
    let online = false
    const answer = async <Value,>(value: Value) => (online ? value : Promise.reject(LOST))
    const visit = testAppointment('Ana', march(3, 9), march(3, 10))
    open(
      { spine },
      {
        lines: {
          getScheduling: () => answer(CALENDAR),
          getSchedulingAppointments: (id) => answer(id === 'front' ? [visit] : []),
        },
      },
    )
    await screen.findByRole('button', { name: 'Try again' })
    expect(screen.queryByText(/No booking calendar|Nothing booked/)).toBeNull()

    online = true
    await press('Try again')
    await screen.findByRole('button', { name: /^Ana/ })
    online = false
    await returnToWindow()
    await screen.findByText(/Some appointments couldn’t load/)
    expect(screen.queryByRole('button', { name: /^Ana/ })).not.toBeNull()
  })

  test('cancelling a group’s member sends when they texted, and a lost answer is settled by looking', async () => {
    const visits = ['Ana', 'Ben'].map((id) => testAppointment(id, march(3, 9), march(3, 10)))
    const cancelAppointment = vi.fn<KivoBridge['lines']['cancelAppointment']>(async (id) => {
      for (const visit of visits) if (visit.id === id) visit.status = 'cancelled'
      throw LOST
    })
    // Ana and Ben share a phone, and their father has replied about each of them.
    const replies = ['Ana', 'Ben', 'Ben'].map((appointment_id, index) => ({
      appointment_id,
      message_id: `reply ${index}`,
      created_at: march(2, 18, 5),
    }))
    const markOptOutHandled = vi.fn<KivoBridge['messages']['markOptOutHandled']>(async () => 1)
    open(
      { spine },
      {
        lines: {
          cancelAppointment,
          getSchedulingAppointments: async (id) => (id === 'front' ? structuredClone(visits) : []),
        },
        messages: { optOutHints: async () => replies as never, markOptOutHandled },
      },
    )
    await press(/^Group · 2 of 2/)
    await press(/^Ben/)
    await press('Cancel appointment')
    await press('The client', 'radio')
    fireEvent.click(within(screen.getByRole('dialog')).getByRole('button', { name: 'Cancel appointment' }))
    await screen.findByRole('button', { name: /^Ben.*Cancelled/ })
    expect(cancelAppointment.mock.calls).toEqual([
      [
        'Ben',
        { cancel_source: 'client', client_asked_at: new Date(march(2, 18, 5)).toISOString(), rescheduled: false },
      ],
    ])
    expect(screen.queryByRole('dialog')).toBeNull()
    await waitFor(() => expect(markOptOutHandled.mock.calls).toEqual([[['reply 1', 'reply 2']]]))
  })
})

test.each([
  { client: 'is texted, and a text that didn’t go out is told', pref: 'none', says: undefined },
  {
    client: 'isn’t texted after booking another time',
    pref: 'none',
    rescheduled: true,
    says: 'Ana isn’t told automatically, so call or text to let them know.',
  },
  {
    client: 'isn’t texted against their wish',
    pref: 'no_texts',
    says: 'This client asked for no texts, so call to let them know.',
  },
] as const)('a client whose visit the practice cancels $client, unless somebody decides so', async (given) => {
  const isTexted = !given.says
  // The page on which she booked may have shown another clock.
  const visit = testAppointment('Ana Diaz', march(5, 9), march(5, 10), { source: 'form_submission' })
  const send = vi.fn<KivoBridge['messages']['send']>(async () => ({ status: 'failed' }) as never)
  open(
    {
      spine: true,
      lines: [...LINES, { id: 'texting', sms_enabled: 1 } as LineRecord],
      focus: { appointmentId: 'Ana Diaz', at: new Date(march(5, 9)).toISOString() },
    },
    {
      lines: {
        cancelAppointment: async () => {},
        checkRecipients: async () => ({ opted_out: [], blocked: [] }),
        getSchedulingAppointments: async (id) => (id === 'front' ? [visit] : []),
      },
      people: { channelPrefs: async () => ({ '+15035550142': given.pref }) },
      messages: { optOutHints: async () => [], send },
      settings: { getSnapshot: async () => ({ practice: { timezone: CALENDAR.data.timezone } }) },
    },
  )
  await press('Cancel appointment')
  const dialog = within(screen.getByRole('dialog'))
  await press('The practice', 'radio')
  if ('rescheduled' in given) await press('They booked another time instead', 'checkbox')
  const text = dialog.getByRole('switch', { name: 'Text Ana that it’s cancelled' })
  await waitFor(() => expect(text.getAttribute('aria-checked')).toBe(String(isTexted)))
  const note = dialog.queryByText(/ so call /)?.textContent
  expect(note?.slice(-(given.says?.length ?? 0))).toBe(given.says)
  fireEvent.click(dialog.getByRole('button', { name: 'Cancel appointment' }))
  await waitFor(() => expect(screen.queryByRole('dialog')).toBeNull())
  if (isTexted) await screen.findByText(/the text didn’t go out/)
  const words = expect.stringMatching(/your visit on Thu Mar 5, 9:00 am \w+ is cancelled/)
  expect(send.mock.calls.map(([line, phone, body]) => [line, phone, body])).toEqual(
    isTexted ? [['texting', '+15035550142', words]] : [],
  )
})

test('if a client has left the family’s phone, cancelling texts nobody there, and looks for what still goes to theirs', async () => {
  const visit = testAppointment('Ana Diaz', march(5, 9), march(5, 10), { created_at: new Date(march(2)).toISOString() })
  const left = { phone: '+15035550142', until: march(3, 20), name: 'Ana Diaz', phoneNow: '+15035550143', shared: true }
  open(
    {
      spine: true,
      lines: [...LINES, { id: 'texting', sms_enabled: 1 } as LineRecord],
      focus: { appointmentId: 'Ana Diaz', at: new Date(march(5, 9)).toISOString() },
    },
    {
      lines: {
        checkRecipients: async () => ({ opted_out: [], blocked: [] }),
        getSchedulingAppointments: async (id) => (id === 'front' ? [visit] : []),
      },
      people: { channelPrefs: async () => ({}), pastOwners: async () => [{ personId: 'Ana', ...left }] },
      conversations: { listAll: async () => [testConversation({ contact_phone: '+15035550143' })] },
      messages: {
        optOutHints: async () => [],
        listDecrypted: async () => [testText({ direction: 'outbound', status: 'scheduled' })],
      },
    },
  )
  await press('Cancel appointment')
  await press('The practice', 'radio')
  const dialog = within(screen.getByRole('dialog'))
  await dialog.findByText(/This number isn’t theirs any more, so call to let them know/)
  await dialog.findByText(/still goes to \(503\) 555-0143/)
  expect(dialog.queryByRole('switch')).toBeNull()
})

test('if nobody can tell whether a visit was cancelled, the practice hears that its client wasn’t texted', async () => {
  let online = true
  const visit = testAppointment('Ana Diaz', march(5, 9), march(5, 10))
  const send = vi.fn<KivoBridge['messages']['send']>()
  open(
    {
      spine: true,
      lines: [...LINES, { id: 'texting', sms_enabled: 1 } as LineRecord],
      focus: { appointmentId: 'Ana Diaz', at: new Date(march(5, 9)).toISOString() },
    },
    {
      lines: {
        cancelAppointment: async () => {
          online = false
          throw LOST
        },
        checkRecipients: async () => ({ opted_out: [], blocked: [] }),
        getSchedulingAppointments: async (id) => (online ? (id === 'front' ? [visit] : []) : Promise.reject(LOST)),
      },
      people: { channelPrefs: async () => ({}) },
      messages: { optOutHints: async () => [], send },
    },
  )
  await press('Cancel appointment')
  await press('The practice', 'radio')
  const dialog = within(screen.getByRole('dialog'))
  await waitFor(() => expect(dialog.getByRole('switch').getAttribute('aria-checked')).toBe('true'))
  fireEvent.click(dialog.getByRole('button', { name: 'Cancel appointment' }))
  await screen.findByText(/can’t tell whether it was cancelled.*The client hasn’t been texted/)
  expect(send).not.toHaveBeenCalled()
})

test.each([
  { opened: 'by itself', focus: undefined },
  { opened: 'for one of today’s visits', focus: { appointmentId: 'Ana', at: new Date(march(3, 9)).toISOString() } },
])('a page that was opened $opened moves on to the new day overnight', async ({ focus }) => {
  open({ spine: true, focus })
  await screen.findByRole('heading', { name: 'Tuesday' })
  vi.setSystemTime(march(4, 8))
  await returnToWindow()
  expect(screen.getByRole('heading', { level: 1 }).textContent).toBe('Wednesday')
})

test('an empty calendar doesn’t say that somebody’s other lines are empty, too', async () => {
  const visit = testAppointment('Ana', march(3, 9), march(3, 10))
  const getSchedulingAppointments = async (id: string) => (id === 'dana' ? [visit] : [])
  open({ spine: true, canManage: false }, { lines: { getSchedulingAppointments } })
  await screen.findByRole('button', { name: /^Ana/ })
  fireEvent.mouseDown(screen.getByRole('combobox', { name: 'Calendars' }))
  fireEvent.click(await screen.findByTitle('Front desk'))
  const empty = await screen.findByText(/^Nothing booked/)
  expect(empty.textContent).toMatch(/^Nothing booked today/)
})

test('whoever books a time hears who else comes then, unless it is known to be to somebody else', async () => {
  const [start, end] = [march(16, 9), march(16, 10)].map((at) => new Date(at).toISOString()) as [string, string]
  const visit = (name: string, more = {}) => testAppointment(name, march(16, 9), march(16, 10), more)
  const visits: Record<string, ReturnType<typeof visit>[]> = {
    dana: [visit('Group member')],
    danasOther: [visit('Lena Ortiz'), visit('Of Sam', { clinician_sub: 'sam' })],
    sams: [visit('Sam’s own'), visit('Ben Diaz', { clinician_sub: 'dana' })],
    front: [visit('Cancelled', { status: 'cancelled' }), visit('Ana Ruiz'), visit('Cleo Ruiz')],
  }
  const ownedBy = (id: string, person_user_id: string) => ({ id, owner: { kind: 'person', person_user_id } })
  open(
    {
      spine: true,
      lines: [
        ...LINES,
        { id: 'danasOther', display_name: 'Couples' },
        { id: 'sams', display_name: 'Sam' },
      ] as LineRecord[],
      focus: { appointmentId: 'none', at: start },
    },
    {
      users: { list: async () => ['dana', 'sam'].map((id) => ({ user_id: id, name: id, role: 'owner' })) as never },
      lineControls: {
        all: async () =>
          [{ id: 'front' }, ownedBy('dana', 'dana'), ownedBy('danasOther', 'dana'), ownedBy('sams', 'sam')] as never,
      },
      lines: {
        getSchedulingAppointments: async (id) => visits[id] ?? [],
        updateScheduling: async (_id, data) => ({ ok: true, data }),
      },
      schedule: {
        openTimes: async (id) => ({
          closed: false,
          slots: id === 'dana' ? [{ start, end, time: '', available: true }] : [],
        }),
      },
    },
  )
  await press(/^Book 9:00 am.* with Dana/)
  const line = await screen.findByText(/^Also at 9:00/)
  expect(line.textContent).toBe('Also at 9:00: Ana Ruiz (Front desk), Cleo Ruiz (Front desk), 2 more')

  await press('Cancel')
  await press('Booking settings')
  const hint = () => screen.queryByText(/^Clients may book times here that are taken on another calendar/)
  const canBook = await screen.findByRole('switch', { name: 'Callers and the AI receptionist can book' })
  for (const isOn of [false, true]) {
    fireEvent.click(canBook)
    await waitFor(() => expect(canBook.getAttribute('aria-checked')).toBe(String(isOn)))
    expect(hint() !== null).toBe(isOn)
  }
})

test.each([
  { team: 'is known', email: 'sam@example.com', note: 'With somebody who has left' },
  { team: 'may have more members', email: 'sam', note: undefined },
])('if the team $team, a visit with a clinician who isn’t listed says “$note”', async ({ email, note }) => {
  const visit = testAppointment('Ana', march(3, 9), march(3, 10), { clinician_sub: 'dana' })
  open(
    { spine: true },
    {
      users: { list: async () => [{ user_id: 'sam', email, role: 'owner' }] },
      lines: { getSchedulingAppointments: async (id) => (id === 'front' ? [visit] : []) },
    },
  )
  const block = await screen.findByRole('button', { name: /^Ana/ })
  await act(async () => {})
  expect(/With [^·]*(?= ·)/.exec(block.textContent)?.[0]).toBe(note)
})

test('a visit is booked for the day that the schedule shows, and at the open time that was pressed', async () => {
  const [start, end] = [march(16, 9), march(16, 10)].map((at) => new Date(at).toISOString()) as [string, string]
  const openTimes: KivoBridge['schedule']['openTimes'] = async (id, day) => ({
    closed: false,
    slots: id === 'dana' && day === '2026-03-16' ? [{ start, end, time: '', available: true }] : [],
  })
  // On a page with hours of its own, so no line's calendar knows of it.
  const slot_start = new Date(march(16, 9, 30)).toISOString()
  const onPage = {
    hold_id: 'page',
    slot_start,
    slot_end: end,
    status: 'confirmed',
    client_name: 'Ana Ruiz',
    form_name: 'Intake',
  }
  const formsBookings = async () => [onPage] as FormsBooking[]
  const lines = LINES.toReversed()
  open(
    { spine: true, lines, focus: { appointmentId: 'none', at: start } },
    {
      lineControls: { all: async () => [{ id: 'dana', owner: { kind: 'person', person_user_id: 'dana' } }] as never },
      schedule: { openTimes, formsBookings },
    },
  )
  const chosen = () => screen.getAllByRole('radio', { checked: true }).map((one) => one.getAttribute('aria-label'))
  await press(/^Book 9:00 am.* with Dana/)
  await waitFor(() => expect(chosen()).toEqual(expect.arrayContaining(['Mon 16', expect.stringMatching(/^9:00 am/)])))
  await screen.findByText('Also at 9:00: Ana Ruiz (Intake)')

  await press('Cancel')
  await waitFor(() => expect(screen.queryByRole('radio', { name: 'Mon 16' })).toBeNull())
  fireEvent.click(within(screen.getByRole('complementary')).getByRole('button', { name: 'Book a visit' }))
  await waitFor(() => expect(chosen()).toContain('Mon 16'))

  // Whoever notices late that the visit is with somebody else still means the day that they chose.
  await press('Mon 23', 'radio')
  fireEvent.mouseDown(screen.getByRole('combobox', { name: 'With' }))
  fireEvent.click(await screen.findByTitle('Dana'))
  await screen.findByText(/Dana’s booking hours/)
  expect(chosen()).toContain('Mon 23')
})

const ownedBy = (person_user_id: string) => ({ owner: { kind: 'person', person_user_id } })

test.each([
  { why: 'one’s own line', front: {}, dana: ownedBy('me'), calendar: 'Dana' },
  { why: 'the only line that several share', front: {}, dana: ownedBy('dana'), calendar: 'Front desk' },
  { why: 'none of several shared lines', front: {}, dana: {}, calendar: null },
  { why: 'no colleague’s line', front: ownedBy('sam'), dana: ownedBy('dana'), calendar: null },
])('a visit is proposed for $why, where the booking settings open, too', async ({ front, dana, calendar }) => {
  const [frontDesk, danas] = [
    { ...LINES[0], ...front },
    { ...LINES[1], ...dana },
  ]
  open(
    { spine: true },
    {
      auth: { getSession: async () => ({ user_email: 'me@example.com' }) as never },
      users: { list: async () => [{ user_id: 'me', email: 'me@example.com', role: 'owner' }] },
      lineControls: { all: async () => [frontDesk, danas] as never },
    },
  )
  await screen.findAllByRole('button', { name: /^Book/ })
  fireEvent.click(within(screen.getByRole('complementary')).getByRole('button', { name: 'Book a visit' }))
  await screen.findByText(
    calendar ? `Grey times are already booked. Based on ${calendar}’s booking hours.` : 'Choose a calendar',
  )

  await press('Cancel')
  await press('Booking settings')
  await screen.findByRole('option', { name: /^Dana/ })
  const selected = screen.queryByRole('option', { selected: true })?.textContent ?? null
  expect(selected?.slice(0, calendar?.length) ?? null).toBe(calendar)
})

test('settings offer no set-up over a calendar that failed, and never send a bad range', async () => {
  const updateScheduling = vi.fn<KivoBridge['lines']['updateScheduling']>(async (_id, data) => ({ ok: true, data }))
  const getScheduling = async (id: string) => (id === 'front' ? CALENDAR : Promise.reject(LOST))
  open({ openSettings: true, settingsCalendar: 'front' }, { lines: { getScheduling, updateScheduling } })
  await press('Waitlist', 'switch')
  await press('Add hours on Monday')
  expect(screen.getAllByText('Ends before it starts or overlaps.')).toHaveLength(2)

  await press(/^Dana/, 'option')
  await screen.findByText('This line’s booking calendar couldn’t load.')
  expect(screen.queryByText('Set up booking')).toBeNull()
  await waitFor(() =>
    expect(updateScheduling.mock.calls).toMatchObject([['front', { waitlist_enabled: true, weekly_hours: [MONDAY] }]]),
  )
})

test('a change of the booking settings keeps what a colleague has changed since they were opened', async () => {
  let stored = CALENDAR
  const updateScheduling = vi.fn<KivoBridge['lines']['updateScheduling']>(async (_id, data) => {
    stored = { ...CALENDAR, data: data as never }
    return { ok: true, data }
  })
  const setWaitlist = vi.fn<KivoBridge['forms']['setWaitlist']>(async () => {})
  const forms: Parameters<typeof playKivo>[0] = {
    forms: {
      list: async () =>
        ({ forms: ['page front', 'page dana'].map((form_id) => ({ form_id, is_enabled: true })) }) as never,
      getConfig: async (id) =>
        ({
          form_spec: { elements: [{ type: 'scheduling', scheduling_config: { calendar_line_id: id.slice(5) } }] },
        }) as never,
      setWaitlist,
    },
  }
  open(
    { openSettings: true, settingsCalendar: 'front' },
    { ...forms, lines: { getScheduling: async () => stored, updateScheduling } },
  )
  const waitlist = await screen.findByRole('switch', { name: 'Waitlist' })
  stored = { ...CALENDAR, data: { ...CALENDAR.data, blocked_dates: ['2026-03-06'] } as never }
  fireEvent.click(waitlist)
  await screen.findByText('Mar 6, 2026')
  expect(updateScheduling.mock.lastCall).toMatchObject([
    'front',
    { waitlist_enabled: true, blocked_dates: ['2026-03-06'], weekly_hours: [MONDAY] },
  ])

  expect(setWaitlist.mock.calls, 'on the pages of this calendar').toEqual([['page front', true]])

  // The colleague's next day off and hours lie in the same lists as the person's own change.
  const tuesday = { ...MONDAY, day: 2 }
  const theirs = { blocked_dates: ['2026-03-06', '2026-03-09'], weekly_hours: [MONDAY, tuesday] }
  stored = { ...CALENDAR, data: { ...CALENDAR.data, ...theirs } as never }
  await press('Remove time off Mar 6, 2026')
  await press('Wednesday working', 'switch')
  await screen.findByText('Mar 9, 2026')
  // The list shows the colleague's day as soon as the first of the two changes is saved.
  await waitFor(() =>
    expect(updateScheduling.mock.lastCall?.[1]).toMatchObject({
      blocked_dates: ['2026-03-09'],
      weekly_hours: [MONDAY, tuesday, { ...MONDAY, day: 3, start_time: '09:00', end_time: '17:00' }],
    }),
  )
})

const WAITING = ['Ana', 'Ben', 'Cleo'].map(
  (id) => ({ id, client_name: id, line_id: 'front', status: 'waiting' }) as WaitlistEntry,
)

test('two people removed in quick succession both stay removed', async () => {
  const answers: (() => void)[] = []
  const removeWaitlist = () => new Promise<void>((done) => answers.push(done))
  open({ openWaitlist: true }, { schedule: { waitlist: async () => WAITING, removeWaitlist } })
  for (const remove of (await screen.findAllByRole('button', { name: 'Remove' })).slice(0, 2)) fireEvent.click(remove)
  await act(async () => answers.forEach((done) => done()))
  await waitFor(() => expect(screen.getAllByRole('listitem')).toHaveLength(1))
})

test.each([
  { pref: 'none', action: 'Send text' },
  { pref: 'no_texts', action: 'Mark as offered' },
] as const)('whoever waits, with the wish "$pref", is offered a time by "$action"', async ({ pref, action }) => {
  const waiting = { ...WAITING[0], client_phone: '+15035550142', can_text: true } as WaitlistEntry
  open(
    { openWaitlist: true },
    {
      schedule: { waitlist: async () => [waiting] },
      lines: { list: async () => [], checkRecipients: async () => ({ opted_out: [], blocked: [] }) },
      people: { channelPrefs: async () => ({ '+15035550142': pref }) },
    },
  )
  await press('Offer a time')
  await screen.findByRole('button', { name: action })
  await waitFor(() => expect(screen.queryByText('This client asked for no texts.') !== null).toBe(pref === 'no_texts'))
})

test('an offer can be sent only with the preview of exactly its choices, and says if its text waits too long', async () => {
  const texts_wait_until = new Date(march(4, 8)).toISOString()
  const preview = { offered: 1, results: [], preview: {}, texts_wait_until } as unknown as OfferOpeningResult
  const offerOpening: KivoBridge['schedule']['offerOpening'] = ({ who }) =>
    who === 'first' ? Promise.resolve(preview) : new Promise(() => {})
  open({ openWaitlist: true }, { schedule: { waitlist: async () => WAITING, offerOpening } })
  await press('Offer this time')
  const send = await screen.findByRole<HTMLButtonElement>('button', { name: 'Offer to 1 person' })
  await waitFor(() => expect(send.disabled).toBe(false))
  await press('Everyone waiting', 'radio')
  expect([send.textContent, send.disabled]).toEqual(['Offer to 3 people', true])

  await press('The first person', 'radio')
  await press(/^A time/, 'radio')
  fireEvent.change(screen.getByLabelText(/^Time that opened up/), { target: { value: '2026-03-04T08:00' } })
  await screen.findByText('This text may reach them too late. Call them.')
})

test('an offer waits while its text would reach a stranger, and goes by no email that is paused', async () => {
  const phone = '+15035550142'
  const [ana] = WAITING.map((entry) => ({
    ...entry,
    client_phone: phone,
    client_email: 'ana@example.com',
    created_at: '2026-03-01T17:00:00Z',
  }))
  const results = [{ id: 'Ana', position: 1, sms: { status: 'ready' }, email: { status: 'not_requested' } }]
  const preview = { offered: 1, results, preview: {} } as unknown as OfferOpeningResult
  const offerOpening = vi.fn<KivoBridge['schedule']['offerOpening']>(async () => preview)
  open(
    { openWaitlist: true },
    {
      schedule: { waitlist: async () => [ana as never], offerOpening },
      emailSettings: { get: async () => ({ state: 'ok', settings: { sending_paused: true } }) as never },
      people: {
        pastOwners: async () => [
          { phone, until: Date.parse('2026-03-02'), personId: 'ana', name: 'Ana', phoneNow: '', shared: false },
        ],
      },
    },
  )
  await press('Offer this time')
  await screen.findByText(/^The text to Ana would go to a number that isn’t theirs/)
  expect(screen.getByRole<HTMLButtonElement>('button', { name: 'Offer to 1 person' }).disabled).toBe(true)
  await screen.findByText('Email is paused')
  await waitFor(() => expect(offerOpening.mock.lastCall?.[0].channels).toEqual({ sms: true, email: false }))
})

test('who books a video visit on a line that can’t text reads that the client gets no link', async () => {
  const ana = testContact({ first_name: 'Ana', last_name: 'Diaz', phones: ['+15035550142'] })
  const data = { ...CALENDAR.data, video_link: 'https://meet.example/dana' }
  open(
    { spine: true, lines: LINES.slice(0, 1) },
    {
      lines: { getScheduling: async () => ({ ...CALENDAR, data }) },
      people: {
        state: async () => 'ready',
        changes: async () => ({ fromStart: true, contacts: [ana], removed: [], cursor: '1', more: false }),
      },
      schedule: { openTimes: async () => ({ closed: false, slots: [] }) },
    },
  )
  await screen.findAllByRole('button', { name: /^Book/ })
  fireEvent.click(within(screen.getByRole('complementary')).getByRole('button', { name: 'Book a visit' }))
  fireEvent.mouseDown(await screen.findByRole('combobox', { name: 'Client' }))
  fireEvent.click(await screen.findByTitle(/^Ana Diaz/))
  await press('Video', 'radio')
  expect(await screen.findByText(/gets no text with this link, so send it yourself/)).toBeTruthy()
})

test.each([
  { offer: 'Offer this time', send: 'Offer to 1 person', disabled: true },
  // A time may have opened up later.
  { offer: 'Offer a time', send: 'Send text', disabled: false },
])('“$offer” says so in a week without open times', async ({ offer, send, disabled }) => {
  const openTimes = async () => ({ closed: true, slots: [] })
  const waitlist = async () => WAITING.slice(0, 1).map((entry) => ({ ...entry, client_phone: null, can_text: true }))
  open({ openWaitlist: true }, { schedule: { waitlist, openTimes }, lines: { list: async () => LINES } })
  await press(offer)
  await screen.findByText('No time is open within a week.')
  expect(screen.getByRole<HTMLButtonElement>('button', { name: send }).disabled).toBe(disabled)
})

test.each([
  { practice_role: 'member', may: true },
  { practice_role: 'admin', may: false },
])('on a line that isn’t listed, a time may be offered by a $practice_role: $may', async ({ practice_role, may }) => {
  playKivo({ lines: { list: async () => [] }, auth: { getSession: async () => ({ practice_role }) as never } })
  expect(await isOfferOpen({ line_id: 'hidden' }, null)).toBe(may)
})

test('an offer stops if a colleague has offered a time meanwhile, and one that nobody was told of isn’t just closed', async () => {
  const texts = ['needs_device_offer', 'not_requested']
  let list = WAITING.slice(0, 2)
  const offered: boolean[] = []
  const offerOpening: KivoBridge['schedule']['offerOpening'] = async ({ dry_run = false }) => {
    offered.push(dry_run)
    const results = list.map(({ id }, place) => ({
      id,
      position: place + 1,
      sms: { status: texts[place] },
      email: { status: 'skipped' },
    }))
    return { dry_run, offered: list.length, results, preview: {} } as unknown as OfferOpeningResult
  }
  const slot = { start: new Date(march(4, 9)).toISOString(), end: '', time: '', available: true }
  const openTimes = async () => ({ closed: false, slots: [slot] })
  open(
    { openWaitlist: true },
    { schedule: { waitlist: async () => list, offerOpening, openTimes }, lines: { list: async () => LINES } },
  )
  await press('Offer this time')
  const send = await screen.findByRole<HTMLButtonElement>('button', { name: 'Offer to 1 person' })
  await waitFor(() => expect(send.disabled).toBe(false))
  list = WAITING.slice(0, 2).map((entry) => ({ ...entry, offered_at: '2026-03-03T17:00:00Z' }))
  fireEvent.click(send)
  await screen.findByText(/^The waitlist has changed/)
  expect(offered).not.toContain(false)

  await waitFor(() => expect(send.disabled).toBe(false))
  fireEvent.click(send)
  await screen.findByText('2 people still to be told')
  await press('Done')
  await screen.findByText('Close without telling Ana and Ben?')
})
