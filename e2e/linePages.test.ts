import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'

import { DAY_MS } from '#shared/time/day.ts'
import { CLIENTS } from '#standin/demo/demoPractice.ts'
import { DEMO_HOURS } from '#standin/demo/linesDemo.ts'
import { emergencyRecords } from '#standin/emergencyAddresses.ts'
import { controlRecords, forwardingNumbers } from '#standin/lineControls.ts'
import { lineRecords } from '#standin/lines.ts'
import { refusing } from '#standin/router.ts'

import { accessibilityFaults } from './support/axe.ts'
import { atARingingDesk, outsidePhones, press, sees } from './support/liveCalls.ts'
import { choose, confirm, settled } from './support/settled.ts'
import { soon } from './support/steps.ts'

/**
 * Setting the hash moves within the running app without reloading it. JSON.stringify quotes the
 * path so that it can stand inside the evaluated code.
 */
const go = (page: Page, path: string) => page.evaluate(`location.hash = ${JSON.stringify(path)}`)
/**
 * Takes the last exact match in document order, since the same words may also stand earlier on the
 * page.
 */
const click = (page: Page, text: string) => page.getByText(text, { exact: true }).last().click(soon)
const gone = (page: Page) => page.getByRole('dialog').waitFor({ ...soon, state: 'detached' })

test('a number whose answer is lost is bought once, rings here, calls out as itself, and stops ringing when closed', async () => {
  const { service, page, onCard, callIs } = await atARingingDesk()
  const NEW = '+15035550130'
  await go(page, '/lines?add=1')
  await page.getByRole('textbox', { name: 'Name' }).fill('Intake', soon)
  await click(page, 'Forward my number')
  await page.getByRole('textbox', { name: 'Name' }).press('Enter')
  await page.getByRole('textbox', { name: 'Your number' }).fill('5125550196', soon)
  await press(page, 'Continue')
  await sees(page, '1200 SW Willow St')
  await press(page, 'Continue')
  await press(page, 'Add person')
  await page.getByRole('menuitem', { name: 'Sam Okafor' }).click(soon)
  await press(page, 'Continue')
  // The page gets no answer to this request. The test never presses 'Add line' again, so the steps
  // that follow depend on Kivo finding out for itself that the line exists.
  service.router.fail('POST /lines', { kind: 'lost-answer' })
  await press(page, 'Add line')
  await press(page, 'Check forwarding')
  await sees(page, 'Not reaching Kivo yet')
  // Until the number is in this list, the service reports that forwarding doesn't reach Kivo. That
  // is why the first check fails and the second passes.
  forwardingNumbers(service.world).push('+15125550196')
  await press(page, 'Check again')
  await sees(page, 'Forwarding works')
  await press(page, 'Done')
  const added = lineRecords(service.world).filter(({ displayName }) => displayName === 'Intake')
  // An array given to toMatchObject must match in length too, so a second purchase named Intake
  // would fail here.
  expect(added).toMatchObject([{ number: NEW, members: ['kivo:dana', 'kivo:sam'] }])

  // The line has to be online at the desk before Maya calls, or the call would have nothing to
  // ring.
  await expect.poll(() => service.telephony.linesOnline(), soon).toContain(added[0]?.id)
  const maya = await (await outsidePhones(service))(CLIENTS.maya.phone)
  await maya.call(NEW)
  await onCard('Answer')
  await callIs({ status: 'active' })
  await maya.press('Hang up')
  await callIs({ status: 'ended' })

  await page.getByRole('button', { name: /^Intake, .*forwarded from \(512\) 555-0196/ }).click(soon)
  await press(page, 'Call from this line')
  await page.getByRole('textbox', { name: 'Phone number' }).fill(CLIENTS.maya.phone, soon)
  await confirm(page, 'Call')
  await maya.shows(`${NEW} is calling`)
  await maya.press('Answer')
  await maya.press('Hang up')
  await callIs({ status: 'ended' })

  await press(page, 'Close for a while…')
  await confirm(page, 'Close line')
  await sees(page, 'This line is closed')
  await maya.call(NEW)
  // The call that rang the desk before now goes to voicemail.
  await maya.shows('You left a voicemail')

  service.router.fail('POST /lines/:id/reopen', { kind: 'lost-answer' })
  await press(page, 'Open line')
  await sees(page, 'Close for a while…')
  // count() doesn't wait, so it counts only because the page was already seen to show the open
  // line. A lost answer must not leave a doubtful message behind.
  expect(await page.getByText('can’t tell whether').count()).toBe(0)
})

test('a line’s changes reach the service, keep what they don’t touch, and leave the default 911 address alone', async () => {
  const { service, page } = await atARingingDesk(({ world }) => {
    controlRecords(world).hours.willow = DEMO_HOURS
    const line = lineRecords(world).find(({ id }) => id === 'willow-front')
    // The end is reckoned from the service's clock, a day ahead, so the forwarding is still in
    // force when the page opens.
    const temporary_forward = { forward_to: '+15125550142', ends_at: new Date(world.now() + DAY_MS).toISOString() }
    if (line) line.fields = { ...line.fields, forwarding_rule: { default_mode: 'ring', temporary_forward } }
  })
  // Looks the record up again on each call, so every assertion sees what is stored at that moment.
  const fields = () => lineRecords(service.world).find(({ id }) => id === 'willow-front')?.fields
  await go(page, '/lines/willow-front')
  await sees(page, 'The same day and night')
  await sees(page, 'All calls are forwarded to (512) 555-0142')
  expect(await accessibilityFaults(page)).toEqual([])
  await press(page, 'Stop forwarding')
  // Only the temporary part is cleared. default_mode must come through the change as it was.
  await expect.poll(() => fields()?.forwarding_rule, soon).toEqual({ default_mode: 'ring', temporary_forward: null })

  await press(page, 'Change: Hours')
  // Only Friday's opening time is chosen. The break at noon and the 4 pm closing in the summary
  // belong to hours this step must leave alone.
  await choose(page, 'Fri opens', '9:00 am')
  await press(page, 'Save hours')
  await sees(page, 'Fri 9 am–12 pm, 1 pm–4 pm')

  await press(page, 'Change: When you’re closed')
  await click(page, 'Forward to a number')
  // Saved without a number first, which must be refused in the dialog and leave it open for the
  // correction.
  await press(page, 'Save')
  await sees(page, 'Enter a 10-digit number')
  await page.getByLabel('Forward to', { exact: true }).fill('5125550100')
  await press(page, 'Save')
  await sees(page, 'Forward to (512) 555-0100')
  expect(fields()?.forwarding_rule).toMatchObject({ open_mode: 'ring', closed_forward_to: '+15125550100' })

  // The first pass turns voicemail off and the second turns it on again. The record is read once,
  // without polling, so the change must have been stored by the time the dialog is gone.
  for (const enabled of [false, true]) {
    await press(page, 'Change: Voicemail')
    await page.getByRole('switch', { name: 'Take voicemails on this line' }).click(soon)
    await press(page, 'Done')
    await gone(page)
    expect(fields()?.voicemail_enabled).toBe(enabled)
  }

  const down = refusing(503, 'UNAVAILABLE')
  // Fetching the addresses fails until heal() is called. Text and recording settings must still
  // save meanwhile, and the address dialog must show an alert.
  service.router.fail('GET /practice/emergency-addresses', down, Infinity)
  await page.getByRole('tab', { name: 'Texts' }).click()
  await page.getByRole('switch', { name: 'Text back missed calls' }).click(soon)
  await expect.poll(() => fields()?.missed_call_text, soon).toMatchObject({ enabled: true })
  expect(await accessibilityFaults(page)).toEqual([])
  await page.getByRole('tab', { name: 'Details' }).click()
  await page.getByRole('button', { name: /^Call recording/ }).click(soon)
  await page.getByRole('switch', { name: 'Record all calls' }).click(soon)
  await press(page, 'Save')
  await page.getByRole('button', { name: 'Call recording On' }).waitFor(soon)

  await page.getByRole('button', { name: /^911 address/ }).click(soon)
  await confirm(page, 'Another address')
  await page.getByLabel('Street address').fill('9 Branch Rd', soon)
  await page.getByLabel('City').fill('Salem')
  await page.getByRole('combobox', { name: 'State' }).fill('Oregon')
  await page.getByTitle('OR · Oregon').click(soon)
  await page.getByLabel('ZIP code').fill('97301')
  await press(page, 'Check and use')
  await page.getByRole('dialog').getByRole('alert').waitFor(soon)
  service.router.heal()
  // Pressed again without retyping, so the form must have kept the address through the failure.
  await press(page, 'Check and use')
  // The next dialog is still opening, and would move away under the press.
  await settled(page)
  await press(page, 'Save')
  await gone(page)
  const { addresses, default_id } = emergencyRecords(service.world, 'willow')
  // The new address stands second in the list and the line points to it, while the practice's
  // default is still willow-office.
  expect([default_id, fields()?.emergency_address_id]).toEqual(['willow-office', addresses[1]?.id])
})
