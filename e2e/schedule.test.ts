import { existsSync, readFileSync } from 'node:fs'

import ICAL from 'ical.js'
import type { Page } from 'playwright-core'
import { expect, onTestFinished, test, vi } from 'vitest'

import { buildElement } from '#shared/formspec/elementTypes.ts'
import type { OpenOptOut } from '#shared/messages/messages.ts'
import type { SchedulingConfig } from '#shared/schedule/booking.ts'
import { addDay, dayOf, formatDate } from '#shared/time/day.ts'
import { logCall } from '#standin/calls/history/callLogs.ts'
import { savePerson } from '#standin/contacts/people.ts'
import { contactOf } from '#standin/demo/contactsDemo.ts'
import { CLIENTS, DEMO } from '#standin/demo/demoPractice.ts'
import { inboxKeysOf } from '#standin/forms/formRecords.ts'
import { keyOf } from '#standin/keyRecords.ts'
import { sentTexts, textFromClient } from '#standin/messages.ts'
import { messagingSettingsOf } from '#standin/practice/messagingSettings.ts'
import { refusing } from '#standin/router.ts'
import { enableBooking } from '#standin/schedule/calendars.ts'
import { momentIn } from '#standin/schedule/openTimes.ts'
import { appointments, book, joinWaitlist, lineById, pageBookings, settingsOf } from '#standin/schedule/records.ts'
import { openSession } from '#standin/world.ts'

import { atTheDesk, readFeeds } from './support/atTheDesk.ts'
import { accessibilityFaults } from './support/axe.ts'
import { clientBrowser } from './support/clientBrowser.ts'
import { publish } from './support/clientForms.ts'
import { launchMainProcess } from './support/launch.ts'
import { signIn } from './support/signIn.ts'
import { button, go, run, soon } from './support/steps.ts'

const { maya, theo, grace } = CLIENTS
const BOOK = 'POST /lines/:id/scheduling/appointments'
/**
 * Seven open mornings, so tomorrow can be booked on whichever weekday the test runs. The settings
 * test counts these entries down to six.
 */
const EVERY_DAY = [0, 1, 2, 3, 4, 5, 6].map((day) => ({ day, start_time: '09:00', end_time: '12:00' }))

/**
 * Turns a client into the shape that book and joinWaitlist take here. Passing { ...theo, name:
 * 'Leo' } gives a relative on the same phone.
 */
const caller = ({ name, phone }: typeof maya) => ({ name, from_number: phone })

/** A computer in Los Angeles, and a front desk that can be booked every morning. */
async function withCalendar(settings: Partial<SchedulingConfig> = {}) {
  // Stubbed before the desk starts and put back when the test ends, even a failed one, so the zone
  // doesn't leak into the next test.
  vi.stubEnv('TZ', 'America/Los_Angeles')
  onTestFinished(() => void vi.unstubAllEnvs())
  const desk = await atTheDesk()
  const { world } = desk.service
  const line = lineById(world, DEMO.frontDesk)
  if (!line) throw new Error('The stand-in has no front desk.')
  // The passed settings are spread last, so they win over the weekly hours if they name the same
  // key.
  enableBooking(line, { weekly_hours: EVERY_DAY, ...settings })
  // The practice's key turns up some time after the desk is ready, and the contact is saved once
  // it is there.
  await vi.waitFor(() => expect(keyOf(world, { scope_type: 'practice', scope_id: DEMO.practiceId })).toBeTruthy(), soon)
  savePerson(world, DEMO.practiceId, contactOf(maya, '2026-01-05T17:00:00Z', {}))
  return { ...desk, world, line }
}

/**
 * Fills the sheet but leaves Book unpressed, so a test can break the service or take the time away
 * first. The client is searched by number and picked by name, which tells two people on one number
 * apart; whoever is passed as client must therefore have Maya's number.
 */
async function chooseTomorrowAt(page: Page, time: string, client = maya.name) {
  await page.getByRole('complementary').getByRole('button', { name: 'Book a visit' }).click()
  const sheet = page.getByRole('dialog', { name: 'New appointment' })
  // The client field has the focus from the start.
  await sheet.getByRole('combobox', { name: 'Client' }).and(page.locator(':focus')).fill('555-0142')
  await page.getByTitle(`${client} · (503) 555-0142`).click()
  // The days count from 0 for today, so index 1 is tomorrow.
  await sheet.getByRole('radiogroup', { name: 'Day' }).getByRole('radio').nth(1).check()
  // A taken time is labelled “10:00 am, booked”; the exact match keeps it from being chosen in
  // place of a free one.
  await sheet.getByRole('radio', { name: time, exact: true }).check()
  return { sheet, bookButton: sheet.getByRole('button', { name: 'Book', exact: true }) }
}

test('a booking whose answer is lost exists once, and every computer knows which of a family it is for', async () => {
  // With a place to spare, the service would take a second booking.
  const { service, world, page } = await withCalendar({ max_per_slot: 2 })
  // Leo gets Maya's number, so the phone on the appointment can't say which of the two the visit
  // is for. The name has to travel with it.
  await run(page, `people.create({ first_name: 'Leo', last_name: 'Chen', phones: ['${maya.phone}'] }, true)`)
  await go(page, '/schedule')
  const { sheet, bookButton } = await chooseTomorrowAt(page, '10:00 am', 'Leo Chen')
  expect(await accessibilityFaults(page)).toEqual([])
  service.router.fail(BOOK, { kind: 'lost-answer' })
  // The list is refused as well, with no limit, so until the heal the program can't find out
  // whether the booking exists.
  service.router.fail('GET /lines/:id/scheduling/appointments', refusing(503, 'UNAVAILABLE'), Infinity)
  await bookButton.click()
  await sheet.getByText('Kivo can’t tell whether it was booked.').waitFor()
  // A second press could fill the slot's other place, so the button must stay off while the
  // outcome is unknown.
  expect(await bookButton.isDisabled()).toBe(true)

  service.router.heal()
  await sheet.getByRole('button', { name: 'Check' }).click()
  await sheet.waitFor({ state: 'detached' })
  // One booking and one text: the check found the first booking instead of making another.
  expect([appointments(world).length, sentTexts(world).length]).toEqual([1, 1])
  await button(page, 'Send forms').waitFor()
  await button(page, 'Next day').click()
  await page.getByRole('button', { name: /^Leo Chen · 1 of 2/ }).click()
  await button(page, 'Open contact').click()
  await page.getByText('Next visit · tomorrow').waitFor()

  // Sam's computer took no part in the booking. Once linked to the front desk it must still show
  // Leo's name, which can then only have come by way of the service.
  const sam = await signIn(await launchMainProcess({ service }), { email: 'sam@example.com' })
  const { request_id } = await run<{ request_id: string }>(sam, 'deviceLinks.requestOwn()')
  await run(page, `deviceLinks.approve('${request_id}', ['${DEMO.frontDesk}'])`)
  await run(sam, `deviceLinks.pollOwn('${request_id}')`)
  const visits = () => run(sam, `lines.getSchedulingAppointments('${DEMO.frontDesk}')`)
  await vi.waitFor(async () => expect(await visits()).toMatchObject([{ caller_name: 'Leo Chen' }]), soon)
})

test('of two computers that take the last place, one books and the other is told', async () => {
  const { service, world, page } = await withCalendar()
  await go(page, '/schedule')
  const { sheet, bookButton } = await chooseTomorrowAt(page, '10:00 am')
  const zone = 'America/Los_Angeles'
  // 10:00 tomorrow in the calendar's zone, as an exact instant, so that the colleague takes the
  // very slot selected in the sheet.
  const slot_start = new Date(momentIn(zone, addDay(dayOf(Date.now(), zone)), '10:00')).toISOString()
  // Sent straight to the service after the sheet has read the free times, so the sheet still
  // offers 10:00 when Book is pressed.
  await fetch(`${service.origin}/lines/${DEMO.frontDesk}/scheduling/appointments`, {
    method: 'POST',
    headers: { authorization: `Bearer ${openSession(world, DEMO.colleague, DEMO.practiceId).token}` },
    body: JSON.stringify({ slot_start, client_number: theo.phone }),
  })
  await bookButton.click()
  await sheet.getByText('That time was just taken. Pick another.').waitFor()
  await sheet.getByRole('radio', { name: '10:00 am, booked' }).waitFor()
  // The one booking is the colleague's, and the button stays off because the chosen time is no
  // longer available.
  expect([appointments(world).length, await bookButton.isDisabled()]).toEqual([1, true])
})

test('after the computer’s time zone changed, a visit is booked on the day that was chosen', async () => {
  const timezone = 'America/New_York'
  const { world, page } = await withCalendar({ timezone })
  await go(page, '/schedule')
  const travel = await page.context().newCDPSession(page)
  // The override changes the zone of the page, while the test's own TZ stays Los Angeles. At 22:00
  // there it is already 1:00 the next day in New York, so a day named in one zone and read in the
  // other could be a day off.
  await travel.send('Emulation.setTimezoneOverride', { timezoneId: timezone })
  const { sheet, bookButton } = await chooseTomorrowAt(page, '10:00 am')
  await bookButton.click()
  await sheet.waitFor({ state: 'detached' })
  const tomorrow = addDay(dayOf(Date.now(), timezone))
  expect(appointments(world).map(({ starts_at }) => Date.parse(starts_at))).toEqual([
    momentIn(timezone, tomorrow, '10:00'),
  ])
})

test('on the day clocks change, a calendar in New York shows one time everywhere in Los Angeles', async () => {
  const timezone = 'America/New_York'
  // The next clock change can be many months away, so the booking window is widened to take in the
  // day found below.
  const { kivo, world, page } = await withCalendar({ timezone, advance_days_max: 400 })
  // The last three characters of the formatted clock are the zone's short name, EST or EDT. 18:00
  // UTC is early afternoon in New York, hours after the change at night, so the day of the change
  // already carries the new name.
  const zoneOn = (day: string) => formatDate(Date.parse(`${day}T18:00Z`), 'zonedClock', timezone).slice(-3)
  let day = addDay(dayOf(Date.now()), 2)
  // Walks on until a day's zone name differs from that of the day before. EST followed by EDT
  // stops it in spring, EDT followed by EST in autumn.
  while (zoneOn(day) === zoneOn(addDay(day, -1))) day = addDay(day)
  const start = new Date(momentIn(timezone, day, '09:00')).toISOString()
  // The name holds a carriage return and then something that would read as a property of its own
  // in a calendar file. The export has to keep all of it inside the text.
  const { id } = book(world, DEMO.frontDesk, start, {
    from_number: theo.phone,
    name: 'Théo, Jr.\rATTACH:https://evil.example',
  })

  await go(page, `/schedule?appointment=${id}&at=${start}`)
  const detail = page.getByRole('complementary', { name: 'Visit' })
  // 9:00 in New York is 6:00 in Los Angeles on this day too: New York changes at 2:00 its time,
  // Los Angeles three hours later, and both are done before the visit starts.
  await detail.getByText('6:00 – 6:45 am').waitFor()
  await page.getByRole('button', { name: /^Théo.*6:00 – 6:45 am/ }).waitFor()
  await button(page, 'Add to my calendar (.ics)').click()
  const path = await vi.waitUntil(
    async () => (await kivo.desk.recorded()).opened.find((one) => one.endsWith('.ics')),
    soon,
  )
  const event = ICAL.Component.fromString(readFileSync(path, 'utf8')).getFirstSubcomponent('vevent')
  // Parsed with ical.js instead of compared as text, so folded lines and escapes are undone first.
  // An attach property would mean that the name had broken out into a line of its own.
  expect([Date.parse(String(event?.getFirstPropertyValue('dtstart'))), event?.hasProperty('attach')]).toEqual([
    Date.parse(start),
    false,
  ])

  await detail.getByRole('button', { name: 'Close' }).click()
  // The free slot at 10:00 in New York reads 7:00 here. The pattern takes PST and PDT, since the
  // loop may have stopped at either change.
  await page.getByRole('button', { name: /^Book 7:00 am P[SD]T$/ }).waitFor()
  await go(page, `/schedule?appointment=${id}&at=${start}`)
  await detail.getByText('6:00 – 6:45 am').waitFor()
  await kivo.killApplication()
  await kivo.startAgain()
  await kivo.screen()
  // The exported file carries a client's name. Even after a kill, which leaves no time to tidy up,
  // it must be gone once the program has started again.
  expect(existsSync(path)).toBe(false)
})

test('hours changed just before leaving are stored, and a refused switch moves back', async () => {
  const { service, line, page } = await withCalendar()
  await go(page, '/schedule')
  await button(page, 'Booking settings').click()
  const booking = page.getByRole('switch', { name: 'Callers and the AI receptionist can book' })
  service.router.fail('PATCH /lines/:id/scheduling', refusing(403, 'ADMIN_REQUIRED'))
  await booking.click()
  await page.getByText('Couldn’t save.').waitFor()
  // withCalendar switched booking on, so checked is what the service still holds after refusing
  // the change.
  expect(await booking.isChecked()).toBe(true)
  expect(await accessibilityFaults(page)).toEqual([])

  // The link's save is still under way when the record is changed.
  service.router.fail('PATCH /lines/:id/scheduling', { kind: 'late', ms: 1500 })
  await page.getByRole('textbox', { name: 'Video link' }).fill('meet.example/front')
  await page.getByRole('switch', { name: 'Monday working' }).click()
  await page.getByRole('main').getByRole('button', { name: 'Schedule', exact: true }).click()
  await vi.waitFor(() => expect(settingsOf(line)?.weekly_hours).toHaveLength(6), soon)
  expect(settingsOf(line)?.video_link).toBe('https://meet.example/front')

  await button(page, 'Booking settings').click()
  await page.getByRole('option', { name: /^Dana/ }).click()
  await button(page, 'Set up booking').click()
  await page.getByText('Dana’s weekly hours').waitFor()
  await page.getByRole('navigation', { name: 'Pages' }).getByRole('button', { name: 'Schedule' }).click()
  // With the second calendar comes a choice.
  await page.getByRole('combobox', { name: 'Calendars' }).waitFor()
})

test('an opening offered without an answer texts nobody twice; a sealed number is texted from here', async () => {
  const { service, world, page } = await withCalendar()
  // With quiet hours on, what gets texted could depend on the time of day at which the test runs.
  messagingSettingsOf(world, DEMO.practiceId).quiet_hours.enabled = false
  for (const client of [maya, theo])
    joinWaitlist(world, DEMO.frontDesk, caller(client), { source: 'booking_page', client_phone: client.phone })
  // Maya and Theo come with a client_phone the service can text. Grace's entry has none, so her
  // text has to go out from this computer; hence the 2 and the 1 in the message below.
  joinWaitlist(world, DEMO.frontDesk, caller(grace))

  await go(page, '/schedule?view=waitlist')
  await button(page, 'Offer this time').click()
  await page.getByRole('radio', { name: 'The first three' }).check()
  await page.getByText('Text from this computer, after you send').waitFor()
  expect(await accessibilityFaults(page)).toEqual([])
  // The service carries out the offer and its answer is lost. Three texts in total at the end, two
  // from the service and one from here, show that the uncertainty led to no repeat.
  service.router.fail('POST /scheduling/waitlist/offer-opening', { kind: 'lost-answer' })
  await button(page, 'Offer to 3 people').click()
  await page.getByText('3 people offered the time: 2 texts sent, 1 to text from this computer.').waitFor()
  await button(page, 'Text from this computer').click()
  await page.getByText('Text sent from this computer').waitFor()
  expect(sentTexts(world)).toHaveLength(3)
})

test('after a talk, cancelling a visit offers when its client replied “Cancel”, and settles no reply about a brother’s', async () => {
  const { world, page } = await withCalendar()
  const tomorrow = addDay(dayOf(Date.now()))
  // Both brothers use Theo's phone. The index becomes the second digit of the hour, so Leo's visit
  // is at 10:00 and Max's at 11:00, and each “Cancel” is tied to its own visit by appointment_id.
  const [leos, max] = ['Leo', 'Max'].map((name, hour) => {
    const starts_at = new Date(`${tomorrow}T1${hour}:00`).toISOString()
    const { id } = book(world, DEMO.frontDesk, starts_at, caller({ ...theo, name }))
    const opt_out = { keyword: 'cancel', appointment_hint: true, appointment_id: id, starts_at }
    textFromClient(world, DEMO.frontDesk, { from: theo.phone, body: 'Cancel', meta: { opt_out } })
    return { id, starts_at }
  })
  await readFeeds(page)
  await go(page, '/dashboard')
  const asked = page.getByText(/Client replied Cancel/)
  await asked.waitFor()
  // An answered call of five minutes with that number takes the notice off the dashboard. The
  // replies themselves stay on record, and the cancel dialog below still draws on Leo's.
  logCall(world, DEMO.frontDesk, { phone: theo.phone, outcome: 'answered', duration_s: 300 })
  await asked.waitFor({ state: 'detached' })

  await go(page, `/schedule?appointment=${leos?.id}&at=${leos?.starts_at}`)
  await button(page, 'Cancel appointment').click()
  const dialog = page.getByRole('dialog')
  await dialog.getByText('The client', { exact: true }).click()
  await dialog.getByText('From their “Cancel” text.').waitFor()
  await dialog.getByRole('button', { name: 'Cancel appointment' }).click()
  await page.getByRole('button', { name: /^Max.*Replied Cancel/ }).waitFor()
  const replies = () => run<OpenOptOut[]>(page, 'messages.optOutHints()')
  // Cancelling Leo's visit settles his reply alone. Both came from one phone, so matching by
  // number would have dropped Max's as well.
  await vi.waitFor(async () => expect(await replies()).toMatchObject([{ appointment_id: max?.id }]), soon)
})

test('a time booked on a booking page shows without any line calendar, and goes to its waitlist once cancelled', async () => {
  const { service, page } = await atTheDesk()
  const { world } = service
  messagingSettingsOf(world, DEMO.practiceId).quiet_hours.enabled = false
  // The form is published once the practice has an inbox key, which appears some time after the
  // start.
  await vi.waitFor(() => expect(inboxKeysOf(world, DEMO.practiceId)).not.toEqual([]), soon)
  const { hosted } = publish(world, [
    buildElement('phone', { id: 'phone' }),
    buildElement('scheduling', { id: 'visit' }),
  ])
  const client = await clientBrowser(hosted)
  // Without the leading +1, ten digits remain, as a client would type them.
  await client.getByRole('textbox').fill(maya.phone.slice(2))
  // The labels of times end in am or pm, so this finds a free one whatever the page offers today.
  await client.getByRole('radio', { name: /m$/ }).first().click()
  await client.getByText(/^We hold/).waitFor()
  await client.getByRole('button').last().click()
  // The hold's id later takes the place of an appointment id in the link to the schedule.
  const { hold_id, form_id, slot_start } = await vi.waitUntil(() => pageBookings(world)[0], soon)
  // With null for the line, form_id is what ties Theo to the waitlist of this booking page.
  joinWaitlist(world, null, caller(theo), { form_id, source: 'booking_page', client_phone: theo.phone })

  await go(page, `/schedule?appointment=${hold_id}&at=${slot_start}`)
  await page.getByText('Booking pages · Booked on Intake').waitFor()
  await page.getByRole('radio', { name: 'Week' }).click()
  expect(await accessibilityFaults(page)).toEqual([])
  await button(page, 'Cancel appointment').click()
  const dialog = page.getByRole('dialog')
  await dialog.getByText('The practice', { exact: true }).click()
  await dialog.getByRole('button', { name: 'Cancel appointment' }).click()
  await page.getByRole('button', { name: /1 waiting · new/ }).click()
  await button(page, 'Offer this time').click()
  // The time just freed must already be selected when the offer opens, so the next press offers
  // that one.
  await page.getByRole('radio', { name: /^This time: /, checked: true }).waitFor()
  await button(page, 'Offer to 1 person').click()
  await page.getByText('1 person offered the time: 1 text sent.').waitFor()
})
