import { act, cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'

import { playKivo } from '#renderer/data/testBridge.ts'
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
const CLOSED = { from: '2026-03-05', to: '2026-03-05' }
const PREVIEW = { sendable: 3, daily_limit: 2000, skipped: {}, quiet_hours: null, sample: null } as BulkTextPreview

const groupText = (sent = 0) =>
  ({
    id: 'g1',
    created_at: '2026-03-04T00:00:00Z',
    counts: { total: 3, sent, delivered: 0, failed: 0, skipped: 0 },
    replies: 0,
    remaining: 0,
    cancelled_appointments: { count: 0, items: [] as object[] },
  }) as BulkText

const wait = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms))
async function press(name: string | RegExp) {
  fireEvent.click(screen.getByRole('button', { name }))
  await wait(0)
}

/** A composer that Schedule opened for tomorrow's closure, late in the evening. */
async function openComposer(counts: Partial<BulkTextPreview> = {}, played: Parameters<typeof playKivo>[0] = {}) {
  vi.useFakeTimers({ now: new Date(2026, 2, 4, 23, 0) })
  const counted: BulkTextAudience[] = []
  const create = vi.fn<() => Promise<BulkCreateAnswer>>(async () => ({
    ok: true,
    bulk_text: groupText(),
    queued_for_quiet_hours: false,
    undo_until: '2026-03-04T00:00:30Z',
  }))
  const cancel = vi.fn<() => Promise<BulkTextAnswer>>()
  const onSent = vi.fn<(item: BulkText) => void>()
  const preview = async (_line: string, audience: BulkTextAudience) => {
    counted.push(audience)
    return { ok: true, ...PREVIEW, ...counts } as const
  }
  playKivo({ bulkTexts: { preview, create, cancel }, ...played })
  openGroupText({ moment: 'office_closed', audience: { kind: 'appointments', ...CLOSED } })
  render(<GroupTextComposer lines={[LINE]} prefill={takeGroupText()} onClose={() => {}} onSent={onSent} />, {
    wrapper: KivoThemeProvider,
  })
  await wait(500)
  return { counted, create, cancel, onSent }
}

afterEach(() => void vi.useRealTimers())

test('left open overnight, it keeps to the day that was closed and refuses a send time that has passed', async () => {
  const { counted, create } = await openComposer()
  create.mockResolvedValueOnce({
    ok: false,
    error: 'Quiet hours.',
    next_allowed_at: new Date(2026, 2, 5, 8).toISOString(),
  })
  await press('Send to 3 people')
  await press('Use Thu, Mar 5 at 8:00 am')

  vi.setSystemTime(new Date(2026, 2, 5, 9))
  fireEvent.focus(window)
  await wait(500)
  expect(counted.filter((audience) => !('from' in audience && audience.from === CLOSED.from))).toEqual([])
  screen.getByText('Thu, Mar 5')
  await press('Send to 3 people')
  screen.getByText(/^That time has passed/)
  expect(create).toHaveBeenCalledTimes(1)

  vi.setSystemTime(new Date(2026, 2, 6, 9))
  fireEvent.focus(window)
  await wait(500)
  screen.getByText('These days are over. Choose the days again.')
})

test.each<{ why: string; answer: BulkTextAnswer; says: string; handedOn: number }>([
  { why: 'in time', answer: { ok: true, bulk_text: groupText() }, says: 'Undone. Nothing was sent.', handedOn: 0 },
  { why: 'too late', answer: { ok: true, bulk_text: groupText(2) }, says: 'sending had already started', handedOn: 1 },
  { why: 'refused', answer: { ok: false, error: 'No.' }, says: 'Couldn’t undo: No.', handedOn: 1 },
])('an undo that is answered after the deadline and was $why says so', async ({ answer, says, handedOn }) => {
  const { cancel, onSent } = await openComposer()
  cancel.mockImplementation(() => new Promise((done) => setTimeout(() => done(answer), 3000)))
  await press('Send to 3 people')
  await wait(9000)
  screen.getByText('Sending to 3 people in 1s')
  await press('Undo')
  await wait(3000)
  await wait(100)
  expect([document.body.textContent, onSent.mock.calls.length]).toEqual([expect.stringContaining(says), handedOn])
})

test('a day is closed before its appointments are cancelled, and opens again with "Undo"', async () => {
  let hours: PracticeHours = { timezone: '', weekly: {}, closed_days: [{ date: '2026-12-25' }] }
  const happened: string[] = []
  const { create, cancel } = await openComposer(
    { cancel_allowed: true, would_cancel: 3 },
    {
      lines: {
        list: async () => [LINE],
        getScheduling: async () => ({ data: null, enabled: false, notify_line_id: null }),
        listSendableLinks: async () => [{ id: 'page', has_scheduling: true }],
      },
      forms: {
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
          happened.push(hours.closed_days.map(({ date }) => date).join())
          return { hours }
        },
      },
    },
  )
  create.mockImplementationOnce(async () => {
    happened.push('sent')
    return { ok: true, bulk_text: groupText(), queued_for_quiet_hours: false, undo_until: '2026-03-04T00:00:30Z' }
  })
  cancel.mockResolvedValue({ ok: true, bulk_text: groupText() })
  screen.getByText('First choose what happens to their appointments.')
  expect(screen.getByRole<HTMLButtonElement>('button', { name: 'Send to 3 people' }).disabled).toBe(true)
  fireEvent.click(screen.getByRole('radio', { name: /^Cancel these 3 appointments/ }))
  await wait(500)
  screen.getByRole('checkbox', { name: 'Close Your practice on Thu, Mar 5', checked: true })
  await press('Send to 3 people')
  await press('Undo')
  screen.getByText('Undone. Nothing was sent.')
  expect(happened.slice(0, 3)).toEqual(['2026-03-05,2026-12-25', 'page closed', 'sent'])
  expect(happened.slice(3).toSorted()).toEqual(['2026-12-25', 'page open'])
})

test.each([
  { hours: { timezone: '', weekly: {}, closed_days: [] }, closesLines: true },
  { hours: null, closesLines: false },
])('a closed day is said to close the lines only where the practice has hours', async ({ hours, closesLines }) => {
  await openComposer({ cancel_allowed: true, would_cancel: 3 }, { lineControls: { hours: async () => ({ hours }) } })
  fireEvent.click(screen.getByRole('radio', { name: /^Cancel these 3 appointments/ }))
  await wait(500)
  expect(screen.getByText(/^Nobody can book then/).textContent.includes('Lines')).toBe(closesLines)
})

const visit = (id: string, caller_name: string, caller_number: string | null, more = {}) =>
  ({
    id,
    caller_name,
    caller_number,
    starts_at: '2026-03-05T10:00:00Z',
    ends_at: '2026-03-05T11:00:00Z',
    ...more,
  }) as unknown as LineAppointment

const list = async (name: RegExp) =>
  [...(await screen.findByRole('list', { name })).children].map(({ textContent }) => textContent)

test('everybody who is booked that day and doesn’t get the text, or reads another hour, is named to be called', async () => {
  vi.useFakeTimers({ now: new Date(2026, 2, 4, 12, 0), toFake: ['Date'] })
  const booking = { hold_id: 'page', slot_start: '2026-03-05T13:00:00Z', slot_end: '2026-03-05T14:00:00Z' }
  playKivo({
    bulkTexts: {
      preview: async () => ({
        ok: true,
        ...PREVIEW,
        cancel_allowed: true,
        skipped: { opted_out: 2, no_number: 1 } as never,
        quiet_now: true,
        next_allowed_at: '2026-03-05T09:15:00Z',
      }),
    },
    lines: {
      getScheduling: async () => ({ form_id: 'form', data: { timezone: 'UTC' }, enabled: true, notify_line_id: null }),
      getSchedulingAppointments: async () => [
        visit('1', 'Ana', '+15035550101'),
        visit('2', 'Ben', '+15035550102'),
        visit('3', 'Cleo', null),
        visit('4', 'Dev', '+15035550104'),
        visit('5', 'Eva', '+15035550102', { status: 'cancelled' }),
        visit('6', 'Ana’s daughter', '+15035550101', { starts_at: '2026-03-05T10:30:00Z' }),
        visit('7', 'Gus', '+15035550107', { created_at: '2026-03-01T10:00:00Z' }),
        visit('8', 'Ida', '+15035550109', { starts_at: '2026-02-05T10:00:00Z', created_at: '2026-02-01T10:00:00Z' }),
      ],
      checkRecipients: async () => ({ opted_out: ['+15035550102'], blocked: [] }),
    },
    schedule: {
      formsBookings: async () => [
        { ...booking, status: 'confirmed', client_name: 'Finn', client_phone: '+15035550106' } as never,
      ],
    },
    people: {
      channelPrefs: async () => ({ '+15035550104': 'secure_only' }),
      pastOwners: async () => [
        {
          phone: '+15035550107',
          until: Date.parse('2026-03-02T10:00:00Z'),
          personId: 'gus',
          name: 'Gus',
          phoneNow: '+15035550108',
          shared: false,
        },
        // Ida's contact was deleted, and somebody else has her number.
        {
          phone: '+15035550109',
          until: Date.parse('2026-03-02T10:00:00Z'),
          personId: 'before:hal',
          name: '',
          phoneNow: '+15035550109',
          shared: false,
        },
      ],
    },
    contacts: { batchLookupNames: async () => ({}) },
    users: { list: async () => [{ user_id: 'ben', email: 'ben@example.com', role: 'scheduler' }] },
    settings: { getSnapshot: async () => ({ practice: { timezone: 'UTC' } }) as never },
  })
  openGroupText({ moment: 'office_closed', audience: { kind: 'appointments', ...CLOSED } })
  render(<GroupTextComposer lines={[LINE]} prefill={takeGroupText()} onClose={() => {}} onSent={() => {}} />, {
    wrapper: KivoThemeProvider,
  })
  expect(await list(/don’t get this text/)).toEqual([
    'Ben · Thu Mar 5, 10:00 am · (503) 555-0102',
    'Cleo · Thu Mar 5, 10:00 am · no phone number',
    'Dev · Thu Mar 5, 10:00 am · (503) 555-0104',
    'Gus · Thu Mar 5, 10:00 am · (503) 555-0108',
    'Finn · Thu Mar 5, 1:00 pm · (503) 555-0106',
  ])
  expect(await list(/too late/)).toEqual(['Ana · Thu Mar 5, 10:00 am · (503) 555-0101'])
  // The front desk makes the calls, and may not see group texts.
  screen.getByText(/tell whoever is to call them/)
  expect(await list(/Tell them the other/)).toEqual([
    'Ana (Thu Mar 5, 10:00 am) and Ana’s daughter (Thu Mar 5, 10:30 am) · (503) 555-0101',
  ])
  fireEvent.click(screen.getByRole('radio', { name: /^Cancel/ }))
  expect(await list(/Cancel them in Schedule/)).toEqual(['Finn · Thu Mar 5, 1:00 pm · (503) 555-0106'])

  // In quiet hours, whoever has a new room reads it as late.
  cleanup()
  openGroupText({ moment: 'session_update', audience: { kind: 'appointment_ids', ids: ['1'], ...CLOSED } })
  render(<GroupTextComposer lines={[LINE]} prefill={takeGroupText()} onClose={() => {}} onSent={() => {}} />, {
    wrapper: KivoThemeProvider,
  })
  expect(await list(/too late/)).toEqual(['Ana · Thu Mar 5, 10:00 am · (503) 555-0101'])

  // The practice's own words may thank them for coming.
  cleanup()
  openGroupText({ moment: 'other', audience: { kind: 'appointments', ...CLOSED } })
  render(<GroupTextComposer lines={[LINE]} prefill={takeGroupText()} onClose={() => {}} onSent={() => {}} />, {
    wrapper: KivoThemeProvider,
  })
  await list(/don’t get this text/)
  await screen.findByText(/will get this text/)
  expect(screen.queryByRole('list', { name: /too late/ })).toBeNull()

  // News for everybody goes to the number that they booked with, too.
  cleanup()
  openGroupText({ moment: 'practice_update', audience: { kind: 'active_clients', months: 12 } })
  render(<GroupTextComposer lines={[LINE]} prefill={takeGroupText()} onClose={() => {}} onSent={() => {}} />, {
    wrapper: KivoThemeProvider,
  })
  const missed = await list(/don’t get this text/)
  expect(missed).toContain('Gus · (503) 555-0108')
  expect(missed).not.toContain('Ida · (503) 555-0109')
})

test('where nobody can tell whom the text leaves out, it says so', async () => {
  await openComposer({}, { lines: { getSchedulingAppointments: async () => Promise.reject(new Error('UNKNOWN')) } })
  expect(document.body.textContent).toContain('Some calendars couldn’t be read.')
})

test.each([11_000, 1000])(
  'a group text keeps whom it leaves out, or that they aren’t known, if somebody leaves %s ms after sending it, and names nobody once it is undone',
  async (ms) => {
    const late = () => new Promise<never>((_done, fail) => setTimeout(() => fail(new Error('UNKNOWN')), 3000))
    await openComposer({}, { lines: { getSchedulingAppointments: late } })
    await press('Send to 3 people')
    await wait(ms)
    cleanup()

    const rest = { audience: null, failure_reasons: {}, skipped_reasons: {}, cancel: { requested: true } }
    for (const status of ['done', 'cancelled'] as const) {
      const item = { ...groupText(), ...rest, status } as BulkText
      const props = { item, lines: [LINE], replyRows: [], onOpenConversation() {}, onChanged() {}, onClose() {} }
      const { container, unmount } = render(<GroupTextDetail {...props} />, { wrapper: KivoThemeProvider })
      expect(container.textContent.includes('Some calendars couldn’t be read.')).toBe(status === 'done')
      unmount()
    }
  },
)

/** On the calendar of both clinicians, and on one of Dana's own. */
function playVisits(visits: Record<string, LineAppointment[]>, timezone?: string, isListed = true): void {
  playKivo({
    bulkTexts: { preview: async () => ({ ok: true, ...PREVIEW }) },
    lines: {
      checkRecipients: async () => ({ opted_out: [], blocked: [] }),
      listSendableLinks: async () => [],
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

test.each([true, false])(
  'when a clinician is out, whoever may be on their way is named, a family with another visit at that hour, and visits that may be theirs (team is listed: %s)',
  async (isListed) => {
    vi.useFakeTimers({ now: Date.parse('2026-03-05T09:15:00Z'), toFake: ['Date'] })
    const visits: Record<string, LineAppointment[]> = {
      l1: [visit('1', 'Ana', '+15035550101', { clinician_sub: 'elena' }), visit('2', 'Ben', '+15035550102')],
      danas: [
        visit('3', 'Cleo', '+15035550103'),
        visit('4', 'Dora', '+15035550104', { clinician_sub: 'dana' }),
        visit('5', 'Eli', '+15035550105', { clinician_sub: 'has-left' }),
        visit('6', 'Ana’s brother', '+15035550101', { clinician_sub: 'dana' }),
      ],
    }
    playVisits(visits, undefined, isListed)
    openGroupText({ moment: 'clinician_out', audience: { kind: 'clinician_day', clinician_sub: 'elena', ...CLOSED } })
    const lines = [LINE, { ...LINE, id: 'danas' }]
    render(<GroupTextComposer lines={lines} prefill={takeGroupText()} onClose={() => {}} onSent={() => {}} />, {
      wrapper: KivoThemeProvider,
    })
    expect(await list(/too late/)).toEqual([expect.stringMatching(/^Ana · /)])
    // His visit stands, though the text to their phone names its hour.
    expect(await list(/Tell them the other/)).toEqual([expect.stringMatching(/^Ana .* and Ana’s brother /)])
    const perhaps = isListed ? [/^Ben · /, /^Eli · /] : [/^Ben · /]
    expect(await list(/names no clinician/)).toEqual(perhaps.map((row) => expect.stringMatching(row)))
  },
)

test('when a clinician is out, those whom the practice booked on their own calendar get the text, too', async () => {
  vi.useFakeTimers({ now: Date.parse('2026-03-04T09:15:00Z'), toFake: ['Date'] })
  const danas = [
    visit('1', 'Ana', '+15035550101', { clinician_sub: 'dana' }),
    visit('2', 'Ben', '+15035550102'),
    visit('3', 'Cleo', '+15035550103', { clinician_sub: 'elena' }),
  ]
  playVisits({ danas })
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
  const getIt = (...ids: string[]) =>
    waitFor(() => expect(preview.mock.lastCall).toContainEqual({ kind: 'appointment_ids', ids, ...CLOSED }))
  await getIt('1', '2')
  danas.push(visit('4', 'Dora', '+15035550104'))
  fireEvent.focus(window)
  await getIt('1', '2', '4')
  fireEvent.click(await screen.findByRole('radio', { name: /^Cancel these 2/ }))
  const closes = await screen.findByRole<HTMLInputElement>('checkbox', { name: /^Close the calendar of/ })
  expect(closes.checked).toBe(true)
})

test('for a clinician who is out on a day abroad, nobody is named whom they see on other days there', async () => {
  const at = (starts_at: string) => ({ starts_at, ends_at: starts_at, clinician_sub: 'elena' })
  vi.useFakeTimers({ now: Date.parse('2026-03-04T09:00:00Z'), toFake: ['Date'] })
  // At the practice, both are on March 5.
  const l1 = [visit('1', 'Ana', null, at('2026-03-04T12:00:00Z')), visit('2', 'Ben', null, at('2026-03-05T09:00:00Z'))]
  playVisits({ l1 }, 'Pacific/Kiritimati')
  const concerned = { kind: 'clinician_day', clinician_sub: 'elena', ...CLOSED } as const
  openGroupText({ moment: 'clinician_out', audience: { kind: 'appointment_ids', ids: ['2'], ...CLOSED }, concerned })
  render(<GroupTextComposer lines={[LINE]} prefill={takeGroupText()} onClose={() => {}} onSent={() => {}} />, {
    wrapper: KivoThemeProvider,
  })
  expect(await list(/don’t get this text/)).toEqual([expect.stringMatching(/^Ben · /)])
})

test.each([
  ['from an empty calendar', { kind: 'clinician_day', clinician_sub: '', ...CLOSED } as const],
  ['from the menu', undefined],
])('opened %s, nobody is out before somebody says who', async (_where, audience) => {
  playVisits({})
  openGroupText({ moment: 'clinician_out', ...(audience && { audience }) })
  render(<GroupTextComposer lines={[LINE]} prefill={takeGroupText()} onClose={() => {}} onSent={() => {}} />, {
    wrapper: KivoThemeProvider,
  })
  fireEvent.mouseDown(await screen.findByRole('combobox', { name: 'Clinician' }))
  // Both are offered, and none is chosen.
  await screen.findByTitle('elena@example.com')
  expect(screen.getAllByTitle('dana@example.com')).toHaveLength(1)
})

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
  const days = { from: '2126-03-05', to: '2126-03-08' }
  openGroupText({ moment: 'clinician_out', audience: { kind: 'appointments', line_id: LINE.id, ...days } })
  render(<GroupTextComposer lines={[LINE]} prefill={takeGroupText()} onClose={() => {}} onSent={() => {}} />, {
    wrapper: KivoThemeProvider,
  })
  fireEvent.click(await screen.findByRole('radio', { name: /^Cancel these 3/ }))
  expect(await screen.findAllByText(/^Front desk: Only Elena reads this line’s texts/)).toHaveLength(1)
})
