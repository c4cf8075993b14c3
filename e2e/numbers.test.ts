/*
 * Checks the screens of the practice's phone lines: their settings, a number moving away, 911,
 * calendars and broadcasts. atTheNumbers starts a service, lets the test prepare it, and only then
 * launches the app, signs in and opens the lines. From there a test works the page through its
 * menus and dialogs, and compares the outcome with the records of the world or with the requests
 * that the router has seen.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'

import { changeLine, lineRecords, setFields } from '#standin/lines.ts'
import { agreeToCalendar } from '#standin/lineSettings.ts'
import { numbersOf, requestPortOut } from '#standin/porting/portOuts.ts'
import { refusing } from '#standin/router.ts'

import { launchKivo } from './support/launch.ts'
import { press, sees } from './support/liveCalls.ts'
import { confirm } from './support/settled.ts'
import { signIn } from './support/signIn.ts'
import { button, go, serve, soon, type Service } from './support/steps.ts'

/**
 * Runs prepare before the launch, so that a failure set there already meets the app's first
 * requests. Failures that should come later are set on the returned service.
 */
async function atTheNumbers(prepare?: (service: Service) => void) {
  const service = await serve()
  prepare?.(service)
  // The order counts: the tests take the first record for "Front desk" and the second for "Dana"
  // when they open dialogs by name.
  const [front, dana] = lineRecords(service.world)
  if (!front || !dana) throw new Error('The demo practice lacks lines')
  const page = await signIn(await launchKivo({ service, build: 'line-only' }))
  await go(page, '/lines')
  return { service, front, dana, page }
}

async function openDialog(page: Page, line: string, entry: string) {
  await press(page, `Settings of ${line}`)
  await page.getByRole('menuitem', { name: entry, exact: true }).click(soon)
}

/**
 * Waits until the dialog has left the document, since the next step could otherwise find the old
 * dialog instead of the one it opens.
 */
async function cancel(page: Page) {
  await press(page, 'Cancel')
  await page.getByRole('dialog').waitFor({ ...soon, state: 'detached' })
}

test('members that couldn’t be read show later, and settings that couldn’t be read can’t be saved', async () => {
  const { service, front, page } = await atTheNumbers(({ router }) =>
    router.fail('GET /practice/users', { kind: 'lost-answer' }, Infinity),
  )
  await sees(page, 'Couldn’t refresh lines')
  service.router.heal()
  // Nothing is pressed after the heal, so the app has to fetch the members again by itself. The
  // pattern fits both "1 member" and "3 members".
  await button(page, /^\d members?$/)
    .first()
    .waitFor(soon)

  // A recognisable value for each dialog. The same object is compared at the end, which shows that
  // failing, reading and cancelling changed nothing.
  const stored = {
    voicemail_greeting: 'Call the crisis line.',
    forwarding_rule: { default_mode: 'forward', default_forward_to: '+15552234567' },
    missed_call_text: { enabled: true, message: 'Back at noon.', cooldown_minutes: 30 },
    calendar_config: { enabled: true, provider: 'none', scheduling_link: 'https://book.example' },
  }
  setFields(front, stored)
  const down = refusing(503, 'DOWN')
  // The menu entry, the route that its dialog reads, and a text that must appear once the route
  // works. The number stored as +15552234567 is expected as (555) 223-4567.
  const dialogs = [
    ['Voicemail', 'GET /lines/:id', 'Call the crisis line.'],
    ['Call Routing', 'GET /lines/:id/forwarding', '(555) 223-4567'],
    ['Missed-Call Text', 'GET /lines/:id/missed-call-text', 'Back at noon.'],
    ['Calendar', 'GET /lines/:id/calendar', 'https://book.example'],
  ] as const
  for (const [entry, route, shown] of dialogs) {
    service.router.fail(route, down, Infinity)
    await openDialog(page, 'Front desk', entry)
    const again = button(page, 'Try again')
    await again.waitFor(soon)
    // Without the stored settings the dialog has nothing true to show, and saving could put its
    // blanks in their place.
    expect(await button(page, 'Save').isDisabled()).toBe(true)
    service.router.heal()
    await confirm(page, 'Try again')
    const field = page.getByRole('dialog').getByRole('textbox')
    // Joins the values of all text fields, as the expected text may be in any of them, and looks
    // the fields up again at each poll, as they may appear late.
    const values = async () => Promise.all((await field.all()).map((one) => one.inputValue()))
    await expect.poll(async () => (await values()).join(), soon).toContain(shown)
    await cancel(page)
  }
  expect(front.fields).toMatchObject(stored)
})

test('a request to move a number away is answered from its card, which then leads to what the new provider needs', async () => {
  const { service, page } = await atTheNumbers()
  // Asks for the first number only. The returned record is the one that the service fills in, so
  // the answer given on the page can be read from it below.
  const request = requestPortOut(service.world, 'willow', numbersOf(service.world, 'willow').slice(0, 1))
  await press(page, 'Answer')
  await press(page, 'This was me')
  await press(page, 'What to give them')
  await sees(page, 'Billing telephone number')
  expect(request.answer).toMatchObject({ value: 'mine' })
  await press(page, 'Line')
  await sees(page, 'Moving to another provider')
})

test('Today’s reminder of a line without 911 leads to the button that turns it on', async () => {
  const { service, front, page } = await atTheNumbers()
  await go(page, '/dashboard')
  // The message of the change is lost.
  service.signal.drop()
  // With the signal dropped beforehand, the reminder can't depend on being told of this change.
  changeLine(service.world, front, { emergency_status: 'disabled' })
  await press(page, 'Fix 911')
  await sees(page, '911 is off for this line')
  await press(page, 'Turn on 911')
  await page.getByText('911 is off for this line').waitFor({ ...soon, state: 'detached' })
  expect(front.fields).toMatchObject({ emergency_status: 'active' })
}, 120_000)

test('a calendar that is connected for one line leaves the line opened meanwhile alone', async () => {
  const { service, front, dana, page } = await atTheNumbers()
  const { world } = service
  // The switch is flipped and not set, so this suits a line whose scheduling is still off.
  const choose = async (line: string) => {
    await openDialog(page, line, 'Calendar')
    await page.getByRole('switch', { name: 'Calendar Scheduling' }).click(soon)
    await page.getByRole('radio', { name: /^Google Calendar/ }).press('Enter', soon)
  }
  await choose('Front desk')
  await press(page, 'Connect')
  await sees(page, 'Complete sign-in in your browser.')
  await cancel(page)
  await choose('Dana')
  // Plays the consent in the browser, which returns the line that had asked: Front desk, although
  // its dialog was cancelled and Dana's is now open.
  expect(agreeToCalendar(world)).toBe(front)
  await press(page, 'Save')
  await sees(page, 'Calendar settings saved')
  // toEqual permits no further fields, so anything of Front desk's connection that had slipped in
  // here would show.
  expect(dana.fields?.calendar_config).toEqual({ provider: 'google', enabled: true })

  // Another account: the first one stays stored until the dialog is saved, and isn't taken for the new one.
  await choose('Front desk')
  await press(page, 'Disconnect')
  await press(page, 'Connect')
  await page.getByRole('textbox', { name: /^Booking link/ }).fill('https://book.example', soon)
  // Polled, because no text was awaited after Connect and the request may still be on its way.
  await expect.poll(() => agreeToCalendar(world)).toBe(front)
  await sees(page, 'Calendar connected!')
  // What the sign-in has stored. Saving must keep it and add the dialog's own fields.
  const connected = front.fields?.calendar_config
  await press(page, 'Save')
  await page.getByRole('dialog').waitFor({ ...soon, state: 'detached' })
  expect(front.fields?.calendar_config).toEqual({
    ...(connected as object),
    provider: 'google',
    enabled: true,
    scheduling_link: 'https://book.example',
  })
})

test('a broadcast whose answer is lost goes out once, to the numbers that could be read, and the others are named', async () => {
  const { service, page } = await atTheNumbers()
  await press(page, 'Broadcast')
  // Two US numbers in different spellings and a foreign one. The first two are later sent as
  // +15552234567 and +15552234568; the third is named as unusable.
  await page.getByRole('textbox', { name: 'Number' }).fill('(555) 223-4567, +1 555 223 4568, +44 20 7946 0958', soon)
  await page.keyboard.press('Enter')
  await sees(page, 'Not a US number: +44 20 7946 0958')
  // Nothing is sent while the field still holds somebody.
  await page.getByRole('textbox', { name: 'Number' }).fill('')
  await page.getByRole('textbox', { name: 'Message' }).fill('We are closed on Friday.')
  service.router.fail('POST /lines/:id/sms/broadcast', { kind: 'lost-answer' })
  await press(page, 'Send Broadcast')
  await sees(page, 'Broadcast complete: 2 sent, 0 failed')
  const sent = service.router.seen.filter(({ path }) => path.endsWith('/sms/broadcast')).map(({ body }) => body)
  // Arrays must also agree in length here, so a second request to this route would fail the test.
  expect(sent).toMatchObject([{ recipients: ['+15552234567', '+15552234568'], body: 'We are closed on Friday.' }])
})
