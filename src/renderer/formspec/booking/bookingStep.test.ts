/*
 * Drives the booking step through a whole rendered form, as a client would, with fake timers and a
 * host made of mocks. Holds stay pending until a test grants or refuses them, which makes races
 * between picks repeatable. The first group runs in both looks, and the tests after it cover
 * linked calendars, hidden steps and previews. Checks compare what the page shows with the answer
 * that would be sent and with the calls that the host received.
 */
import { fireEvent } from '@testing-library/react'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'

import type { RenderFormOptions } from '#renderer/formspec/page/renderForm.ts'
import { showForm, specOf } from '#renderer/formspec/page/testForm.ts'
import { buildElement } from '#shared/formspec/elementTypes.ts'
import type { SchedulingConfig } from '#shared/schedule/booking.ts'

import type { BookingCallbacks, SlotHold } from './bookingValue.ts'

// A Monday; the first bookable day is Tuesday, March 3.
beforeEach(() => void vi.useFakeTimers({ now: new Date(2026, 2, 2, 8) }))
afterEach(() => void vi.useRealTimers())

/**
 * Advancing by zero lets pending promises and due timers run, without coming closer to the
 * 30-second refresh.
 */
const settle = () => vi.advanceTimersByTimeAsync(0)
/**
 * The times carry no offset, so they mean the same local hour on any machine that runs the tests.
 */
const slotsOn = (day: string) =>
  ['09', '10'].map((hour) => ({ start: `${day}T${hour}:00:00`, end: `${day}T${hour}:45:00`, available: true }))

// The line's calendar is open on a Saturday, and on a day beyond the first month.
const CALENDAR_DAYS = ['2026-03-07', '2026-04-01']

/**
 * Renders a required step that disappears once the `skip` checkbox is ticked. Its zone is set to
 * that of the machine, so no clock note appears unless a test passes another zone in `config`.
 */
async function showStep(options: Partial<RenderFormOptions>, config: Partial<SchedulingConfig> = {}) {
  const step = buildElement('scheduling', {
    id: 'b',
    required: true,
    visibility: { when: { field: 'skip', op: 'empty' } },
  })
  const { timeZone: timezone } = Intl.DateTimeFormat().resolvedOptions()
  Object.assign(step.scheduling_config, {
    timezone,
    waitlist_enabled: true,
    clinician_subs: ['dana', 'sam'],
    ...config,
  })
  const holds: { grant: () => void; refuse: (error: Error) => void }[] = []
  // A request for one day finds two times on whatever day it names, while a longer range finds
  // just the calendar days inside it. A client in another zone asks for three days at once, so
  // tests of that case bring their own mock.
  const host = {
    fetchSlots: vi.fn<NonNullable<BookingCallbacks['fetchSlots']>>(async (_id, { from, to }) =>
      from === to ? slotsOn(from) : CALENDAR_DAYS.filter((day) => day >= from && day <= to).flatMap(slotsOn),
    ),
    releaseSlot: vi.fn<(holdId: string) => Promise<void>>(async () => {}),
    fetchClinicians: async () => ['Dana', 'Sam'].map((name) => ({ sub: name.toLowerCase(), name })),
    // Each call leaves its promise open and stores the two ways to end it. The id is taken before
    // the push, so `holds[0]` always grants "hold0" and the order of the calls can be read from
    // the ids.
    holdSlot: () =>
      new Promise<SlotHold>((resolve, refuse) => {
        const hold_id = `hold${holds.length}`
        holds.push({ grant: () => resolve({ hold_id, expires_at: '' }), refuse })
      }),
  }
  // The options come last, so a test can replace a host function or remove it with undefined. The
  // mocks returned below remain the default ones, even then.
  const form = showForm([buildElement('checkbox', { id: 'skip' }), step], { ...host, ...options })
  await settle()
  async function press(name: string | RegExp, role = 'radio') {
    // The classic look offers providers in a select, which needs a change event with the
    // provider's id instead of a click.
    if (name === 'Sam' && options.look === 'default')
      fireEvent.change(form.page.getByRole('combobox'), { target: { value: 'sam' } })
    else fireEvent.click(form.page.getByRole(role, { name }))
    await settle()
  }
  // Times end in "am" or "pm", which tells the chosen one from the checked day.
  const marked = () => form.page.queryByRole('radio', { name: /m$/, checked: true })?.textContent
  return { ...form, ...host, element: step, holds, press, marked }
}

describe.each(['client-v2', 'default'] as const)('in the %s look', (look) => {
  test('of two quick picks the time shown is the time sent, also after a redraw, and the other hold is released', async () => {
    const { press, holds, values, releaseSlot, fetchSlots, marked, draw } = await showStep({ look })
    await press(/Wednesday, Mar 4/)
    await press('9:00 am')
    await press('10:00 am')
    // The newer hold is granted first, so the older one arrives late. It must be given back and
    // must not replace the answer.
    for (const hold of holds.toReversed()) hold.grant()
    await settle()
    expect(values().b).toMatchObject({ slot_start: '2026-03-04T10:00:00', hold_id: 'hold1' })
    expect(releaseSlot.mock.calls).toEqual([['hold0']])

    // The source now offers nothing, as it would when the client's own hold makes the time look
    // taken. The chosen time has to stay in the list all the same.
    fetchSlots.mockResolvedValue([])
    draw()
    await settle()
    expect(marked()).toBe('10:00 am')
  })

  test('a form sent while its time is being held waits for the hold, and is not sent when the time was taken', async () => {
    const { press, holds, onSubmit } = await showStep({ look })
    // The first round refuses the hold and the second grants it. The check before the second grant
    // also proves that the refused round sent nothing.
    for (const [index, taken] of [true, false].entries()) {
      await press('9:00 am')
      await press('Submit', 'button')
      expect(onSubmit).not.toHaveBeenCalled()
      if (taken) holds[index]?.refuse(new Error('SLOT_TAKEN'))
      else holds[index]?.grant()
      await settle()
    }
    expect(onSubmit.mock.calls).toEqual([
      [expect.objectContaining({ b: expect.objectContaining({ hold_id: 'hold1' }) })],
    ])
  })

  test('a client in another time zone sees the times of their own day, and whose clock they are on', async () => {
    const timezone = 'Pacific/Kiritimati'
    // This mock ignores the range and returns three days with two times each. On the practice's
    // own clock all six are shown, but in another zone the step filters them to the client's day,
    // which leaves two.
    const fetchSlots = vi.fn<NonNullable<BookingCallbacks['fetchSlots']>>(async () =>
      ['2026-03-02', '2026-03-03', '2026-03-04'].flatMap(slotsOn),
    )
    const seen: unknown[] = []
    for (const config of [{}, { timezone }, { timezone, calendar_line_id: 'front' }]) {
      const { container } = await showStep({ look, fetchSlots }, config)
      const times = [...container.querySelectorAll('[role=radio]')].filter((one) => one.textContent.endsWith(':00 am'))
      const note = /Times are in your time zone(: 9:00 am is .* at the practice|, [\w+-]+)\./.exec(
        container.textContent,
      )
      // Two characters are enough to tell the notes apart: a colon introduces the practice's time,
      // and a comma the name of the client's zone for a linked calendar.
      seen.push([times.length, note?.[1]?.slice(0, 2)])
    }
    expect(seen).toEqual([
      [6, undefined],
      [2, ': '],
      [2, ', '],
    ])
  })

  test('a time that another answer hides is let go, and held again when it shows', async () => {
    const { press, holds, values, releaseSlot } = await showStep({ look })
    await press('9:00 am')
    holds[0]?.grant()
    await settle()
    await press(/Checkbox/, 'checkbox')
    // Hiding the step releases the hold and asks for no new one, hence still one entry in `holds`.
    // The second press shows the step again and requests "hold1" for the same time.
    expect([releaseSlot.mock.calls, holds.length]).toEqual([[['hold0']], 1])
    await press(/Checkbox/, 'checkbox')
    holds[1]?.grant()
    await settle()
    expect(values().b).toMatchObject({ slot_start: '2026-03-03T09:00:00', hold_id: 'hold1' })
  })

  test('a step that only offers video visits books one, and gives the client the link', async () => {
    const video: Partial<SchedulingConfig> = { modality_options: ['virtual'], video_link: 'https://video.example/dana' }
    // Without `holdSlot` the pick is final at once. The single visit type is never asked about,
    // but it must be in the answer, or the booked view would have no reason to show the link.
    const { press, values, draw, page, element } = await showStep({ look, holdSlot: undefined }, video)
    await press('9:00 am')
    expect(values().b).toMatchObject({ modality: 'virtual' })
    const formSpec = specOf(element)
    formSpec.states.success.message = 'Test your camera first.'
    formSpec.states.success.actions = [{ type: 'link', label: 'Test it here', href: 'https://video.example/test' }]
    draw({ state: 'success', formSpec })
    // Both the message and the label of the link begin with "Test", so two matches mean that the
    // practice's own content is shown. For the waitlist neither may appear.
    expect(page.getAllByText(/^Test /)).toHaveLength(2)
    expect(page.getByRole('link', { name: 'Join the video visit' }).getAttribute('href')).toBe(video.video_link)

    // Whoever only waits isn't told how to come.
    draw({ state: 'success', formSpec, values: { b: { waitlist: true } } })
    expect(page.getByRole('heading').textContent).toBe('You’re on the waitlist')
    expect(page.queryByText(/^Test /)).toBeNull()
  })

  // Joining the waitlist outdates the pending hold, and picking a provider afterwards keeps the
  // waitlist place and adds the provider to it. The late grant can then only be released.
  test('a late hold overwrites neither the waitlist nor a new provider', async () => {
    const { press, holds, values, releaseSlot } = await showStep({ look })
    await press('9:00 am')
    await press('Join the waitlist', 'button')
    await press('Sam')
    holds[0]?.grant()
    await settle()
    expect(values().b).toEqual({ waitlist: true, waitlist_date: '2026-03-03', clinician_sub: 'sam' })
    expect(releaseSlot.mock.calls).toEqual([['hold0']])
  })

  // The last case has the digits 429 inside "14290", yet it must not be read as too many tries.
  // Any failure that isn't recognised keeps the time chosen, since the time may still be free.
  test.each([
    { error: 'HTTP 429', says: /Too many tries/, time: undefined },
    { error: 'SLOT_TAKEN', says: /just taken|no longer available/, time: undefined },
    { error: 'HTTP 500 at 14290', says: /9:00 am/, time: '9:00 am' },
  ])('a hold that fails with $error leaves $time chosen', async ({ error, says, time }) => {
    const { press, holds, container, marked } = await showStep({ look })
    await press('9:00 am')
    holds[0]?.refuse(new Error(error))
    await settle()
    expect([container.textContent, marked()]).toEqual([expect.stringMatching(says), time])
  })

  test('a failed load offers no times; the refresh mends it, keeps them in view, and stops with the step', async () => {
    const { press, fetchSlots, page, container } = await showStep({ look })
    fetchSlots.mockRejectedValueOnce(new Error('offline'))
    await press(/Thursday, Mar 5/)
    expect([page.queryByText(/Times couldn’t load/) !== null, page.queryByText('9:00 am')]).toEqual([true, null])
    // Exactly one refresh interval passes, so the times come back without another press.
    await vi.advanceTimersByTimeAsync(30_000)
    expect(page.queryByText('9:00 am')).not.toBeNull()
    // One refresh fails and the next never settles. Both load quietly, so the times already in
    // view have to survive them.
    fetchSlots.mockRejectedValueOnce(new Error('offline')).mockReturnValueOnce(new Promise(() => {}))
    for (const _refresh of ['that fails', 'that is under way']) {
      await vi.advanceTimersByTimeAsync(30_000)
      expect(page.queryByText('9:00 am')).not.toBeNull()
    }
    // The interval stops itself at its next tick, when it finds the step out of the page. The mock
    // is cleared first, so that earlier refreshes don't count.
    container.remove()
    fetchSlots.mockClear()
    await vi.advanceTimersByTimeAsync(30_000)
    expect(fetchSlots).not.toHaveBeenCalled()
  })
})

test('a step with a line’s calendar offers the days that the service does, not its copy of the hours', async () => {
  const { page, element } = await showStep({}, { calendar_line_id: 'front' })
  // The step's own hours have no Saturday, so the Saturday below can only have come from the host.
  expect(element.scheduling_config.weekly_hours.some(({ day }) => day === 6)).toBe(false)
  const days = page.getByRole('radiogroup', { name: 'Day' })
  expect(days.textContent).toBe('Sat7Wed1')
  expect(page.getByRole('radio', { name: /^Saturday/, checked: true })).toBeTruthy()
  expect(page.queryByText('9:00 am')).not.toBeNull()
})

test.each([
  { skip: false, title: 'You’re booked' },
  { skip: true, title: 'Thank you' },
])('a chosen time whose step is hidden ($skip) ends in "$title"', async ({ skip, title }) => {
  // Both cases hold the same stored time. Ticking `skip` hides the step, and a hidden step must
  // not turn the ending into a booking.
  const { page } = await showStep({ state: 'success', values: { skip, b: { slot_start: '2026-03-03T09:00:00' } } })
  expect(page.getByRole('heading').textContent).toBe(title)
})

test('a classic preview without a host shows the times of the weekly hours', async () => {
  // With no source of slots, the classic look works the times out from the weekly hours, from 9:00
  // am up to a last start at 4:00 pm.
  const { page } = await showStep({ look: 'default', fetchSlots: undefined })
  expect(page.getByRole('radiogroup', { name: /^Times/ }).textContent).toMatch(/^9:00 am10:00 am.*4:00 pm$/)
})
