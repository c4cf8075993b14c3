import { expect, onTestFinished, test, vi } from 'vitest'

import type { FormSpec } from '#shared/formspec/formSpec.ts'
import { bookingSettingsIn } from '#shared/schedule/bookingStep.ts'
import type { OpenSlot, OpenTimes } from '#shared/schedule/schedule.ts'
import { addDay, dayOf } from '#shared/time/day.ts'
import { savePerson } from '#standin/contacts/people.ts'
import { contactOf } from '#standin/demo/contactsDemo.ts'
import { CLIENTS, DEMO } from '#standin/demo/demoPractice.ts'
import { hostedForms } from '#standin/forms/formRecords.ts'
import { keyOf } from '#standin/keyRecords.ts'
import { controlRecords } from '#standin/lineControls.ts'
import { setFields } from '#standin/lines.ts'
import { enableBooking } from '#standin/schedule/calendars.ts'
import { momentIn } from '#standin/schedule/openTimes.ts'
import { book, lineById } from '#standin/schedule/records.ts'
import { timestamp } from '#standin/world.ts'

import { atTheDesk } from './support/atTheDesk.ts'
import { button, go, run, soon } from './support/steps.ts'

const PORTLAND = 'America/Los_Angeles'
const { theo } = CLIENTS

test('in New York, hours, visits and what is entered are the practice’s, and say so', async () => {
  vi.stubEnv('TZ', 'America/New_York')
  onTestFinished(() => void vi.unstubAllEnvs())
  const { service, page } = await atTheDesk()
  const { world } = service
  const line = lineById(world, DEMO.frontDesk)
  if (!line) throw new Error('The stand-in has no front desk.')
  // Open nearly around the clock, so the line usually reads "until …"; in the last half hour
  // before midnight it reads "opens …", which the pattern below accepts as well.
  const ranges = [{ start: '00:00', end: '23:30' }]
  const weekly = Object.fromEntries(['mon', 'tue', 'wed', 'thu', 'fri', 'sat', 'sun'].map((day) => [day, ranges]))
  controlRecords(world).hours[DEMO.practiceId] = { timezone: PORTLAND, weekly, closed_days: [] }
  line.fields = { ...line.fields, forwarding_rule: { hours: 'practice', open_mode: 'ring', closed_mode: 'voicemail' } }
  enableBooking(line, { timezone: PORTLAND })
  const tomorrow = addDay(dayOf(Date.now(), PORTLAND))
  // From midnight on, Portland's tomorrow is today in New York, where the story then lists the visit once more.
  book(world, DEMO.frontDesk, new Date(momentIn(PORTLAND, addDay(tomorrow), '10:00')).toISOString(), {
    from_number: theo.phone,
    name: theo.name,
  })
  // The contact is saved once the practice has its key, not before.
  await vi.waitFor(() => expect(keyOf(world, { scope_type: 'practice', scope_id: DEMO.practiceId })).toBeTruthy(), soon)
  savePerson(world, DEMO.practiceId, contactOf(theo, '2026-01-05T17:00:00Z', {}))

  await go(page, `/contacts/${encodeURIComponent(theo.phone)}`)
  await page.getByText(/Visit booked/).waitFor()
  // P[SD]T covers standard and daylight time, so the test holds all year. Shown in New York time,
  // the visit would read 1:00 pm.
  await expect.poll(() => page.getByText(/10:00 am P[SD]T$/).count(), soon).toBe(2)

  await go(page, '/lines')
  await page.getByText('Front desk').first().click()
  await page
    .getByText(/(until|opens) .*P[SD]T/)
    .first()
    .waitFor()
  await button(page, 'Close for a while…').click()
  await page.getByText('Until a set time').click()
  await page.getByLabel('Date').fill(tomorrow)
  // The label names the zone, and what is typed counts there: 17:00 means five o'clock in
  // Portland. Read as New York time, it would end the closure three hours too early.
  await page.getByLabel(/^Time \(P[SD]T\)$/).fill('17:00')
  await button(page, 'Close line').click()
  await page
    .getByText(/until tomorrow 5:00 pm P[SD]T/)
    .first()
    .waitFor()
  expect(line.fields?.closure).toMatchObject({
    until: new Date(momentIn(PORTLAND, tomorrow, '17:00')).toISOString(),
  })
})

test('a booking page from the template offers what the schedule does, and nothing on a closed day', async () => {
  const { service, page } = await atTheDesk({ hasScreens: false }, ({ world }) => {
    // The newest calendar is one person's own.
    const direct = lineById(world, DEMO.ownersLine)
    if (!direct) throw new Error('The stand-in has no direct line.')
    enableBooking(direct)
    // A creation time of now makes this the newest calendar. The template must still pick the
    // front desk, whose open times are compared below.
    setFields(direct, { created_at: timestamp(world), owner: { kind: 'person', person_user_id: DEMO.owner } })
  })
  const { world, origin } = service
  const line = lineById(world, DEMO.frontDesk)
  if (!line) throw new Error('The stand-in has no front desk.')
  const lunch = [
    { start: '08:00', end: '12:00' },
    { start: '13:00', end: '16:00' },
  ]
  const weekly = Object.fromEntries(['mon', 'tue', 'wed', 'thu', 'fri', 'sat', 'sun'].map((day) => [day, lunch]))
  // The next three days in Portland; the empty defaults merely satisfy the types.
  const [tomorrow = '', closed = '', after = ''] = [1, 2, 3].map((days) => addDay(dayOf(Date.now(), PORTLAND), days))
  controlRecords(world).hours[DEMO.practiceId] = { timezone: PORTLAND, weekly, closed_days: [{ date: closed }] }
  // The calendar still has the hours of its own that it began with.
  enableBooking(line)
  // Set after enableBooking, so that the practice's hours count and not those the calendar came
  // with.
  line.fields = { ...line.fields, hours_source: 'practice' }
  book(world, DEMO.frontDesk, new Date(momentIn(PORTLAND, tomorrow, '09:00')).toISOString(), {
    from_number: theo.phone,
  })

  const { form_id } = await run<{ form_id: string }>(page, `forms.create({ templateId: 'appointment-request' })`)
  const form = hostedForms(world).find((one) => one.form_id === form_id)
  // The page has to be live before its slots are fetched.
  if (form) form.is_enabled = true
  const { form_spec } = await run<{ form_spec: FormSpec }>(page, `forms.getConfig('${form_id}')`)
  const step = form_spec.elements.find(({ type }) => type === 'scheduling')?.id
  const zone = encodeURIComponent(PORTLAND)
  // Asks as a client's browser would, over plain HTTP and without a session, for all three days at
  // once.
  const slots = `${origin}/client/${form_id}/steps/${step}/slots?from=${tomorrow}&to=${after}&zone=${zone}`
  const readOffered = async () => (await (await fetch(slots)).json()) as OpenSlot[]
  const offered = await readOffered()
  const open = await Promise.all(
    [tomorrow, closed, after].map((day) => run<OpenTimes>(page, `schedule.openTimes('${DEMO.frontDesk}', '${day}')`)),
  )
  // Taken slots are listed too, with available false, so they are dropped before counting.
  const free = (times: readonly OpenSlot[]) => times.flatMap(({ start, available }) => (available ? start : []))
  // 8 to 12 and 13 to 16 make 4 + 3 = 7 hourly slots. Tomorrow loses the one at 9:00 to the
  // booking, and the closed day has none.
  expect(open.map(({ slots: times }) => free(times).length)).toEqual([6, 0, 7])
  expect(free(offered)).toEqual(free(open.flatMap(({ slots: times }) => times)))

  // With hours of its own, only its own days off close the page.
  delete bookingSettingsIn(form?.config?.form_spec)?.calendar_line_id
  // Both days are passed, but just the later one comes back. Afterwards neither is offered.
  expect(await run(page, `forms.setDaysOff('${form_id}', ['${closed}', '${after}'], true)`)).toEqual([after])
  // Starts are turned into Portland days, and the set folds the slots of a day into one entry.
  const days = free(await readOffered()).map((start) => dayOf(Date.parse(start), PORTLAND))
  expect([...new Set(days)]).toEqual([tomorrow])
})
