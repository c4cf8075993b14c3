// A practice in Portland, seen by a colleague in New York.
import { expect, onTestFinished, test, vi } from 'vitest'

import { addDay, dayOf } from '#shared/day.ts'
import { savePerson } from '#standin/contacts/people.ts'
import { contactOf } from '#standin/demo/contactsDemo.ts'
import { CLIENTS, DEMO } from '#standin/demo/demoPractice.ts'
import { keyOf } from '#standin/keyRecords.ts'
import { controlRecords } from '#standin/lineControls.ts'
import { enableBooking } from '#standin/schedule/calendars.ts'
import { momentIn } from '#standin/schedule/openTimes.ts'
import { book, lineById } from '#standin/schedule/records.ts'

import { atTheDesk } from './support/atTheDesk.ts'
import { button, go, soon } from './support/steps.ts'

const PORTLAND = 'America/Los_Angeles'
const { theo } = CLIENTS

test('in New York, hours, visits and what is entered are the practice’s, and say so', async () => {
  vi.stubEnv('TZ', 'America/New_York')
  onTestFinished(() => void vi.unstubAllEnvs())
  const { service, page } = await atTheDesk()
  const { world } = service
  const line = lineById(world, DEMO.frontDesk)
  if (!line) throw new Error('The stand-in has no front desk.')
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
  await vi.waitFor(() => expect(keyOf(world, { scope_type: 'practice', scope_id: DEMO.practiceId })).toBeTruthy(), soon)
  savePerson(world, DEMO.practiceId, contactOf(theo, '2026-01-05T17:00:00Z', {}))

  await go(page, `/contacts/${encodeURIComponent(theo.phone)}`)
  await page.getByText(/Visit booked/).waitFor()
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
