import type { Page } from 'playwright-core'
import { expect, test, vi } from 'vitest'

import { logCall } from '#standin/calls/history/callLogs.ts'
import { addEnvelope } from '#standin/envelopes.ts'
import { keyRecords } from '#standin/keyRecords.ts'
import { lineRecords } from '#standin/lines.ts'
import { textFromClient } from '#standin/messages.ts'
import { refusing } from '#standin/router.ts'

import { atTheDesk, readFeeds } from './support/atTheDesk.ts'
import { accessibilityFaults } from './support/axe.ts'
import { launchKivo, launchMainProcess } from './support/launch.ts'
import { confirm } from './support/settled.ts'
import { signIn } from './support/signIn.ts'
import { button, go, run, serve, soon } from './support/steps.ts'

const LINE = 'willow-front'
const CALLER = '+15035550142'

/**
 * The page shows the number formatted, so this has to stay in step with CALLER.
 */
const callerOf = (page: Page) => page.getByRole('listitem').filter({ hasText: '(503) 555-0142' })
const missedCall = (page: Page) => callerOf(page).getByText(/^Missed call · no voicemail/)
/** Something that waits since yesterday. */
const waiting = (page: Page) => page.getByText(/See you at the new place!/)

/**
 * Signs Sam in on a second computer and approves it from the desk. The request id is read from the
 * service's records, as the first request there, so no other request may be open. Sam's computer
 * collects its approval only after the desk shows "Remove computer", the sign that the approval
 * went through.
 */
async function approveSam({ page, service }: Awaited<ReturnType<typeof atTheDesk>>) {
  const sams = await signIn(await launchKivo({ service }), { email: 'sam@example.com' })
  const { request_id } = await vi.waitUntil(() => keyRecords(service.world).requests[0], soon)
  await button(page, 'Review').click()
  await page.getByText(/^Ask Sam to read the code/).waitFor()
  expect(await accessibilityFaults(page)).toEqual([])
  await button(page, 'Approve').click()
  await button(page, 'Remove computer').waitFor()
  await run(sams, `deviceLinks.pollOwn('${request_id}')`)
  return sams
}

test('a Done reaches a colleague, and hides nothing that the same caller does later', async () => {
  const desk = await atTheDesk()
  const { page, service } = desk
  const sams = await approveSam(desk)
  logCall(service.world, LINE, { phone: CALLER, outcome: 'missed' })
  await readFeeds(sams)
  // Sam has to see the call first, or the later wait for it to disappear would pass without
  // anything having reached him.
  await missedCall(sams).waitFor()

  await callerOf(page).getByRole('checkbox', { name: 'Done' }).click()
  await missedCall(sams).waitFor({ state: 'detached' })

  // The same number as the call just marked Done, so a Done that applied to the caller instead of
  // the call would hide this one.
  logCall(service.world, LINE, { phone: CALLER, outcome: 'crisis_escalated' })
  const crisis = page.getByRole('heading', { name: /555-0142 may be in crisis/ })
  await crisis.waitFor()
  expect(await accessibilityFaults(page)).toEqual([])
  await button(page, 'Mark handled').click()
  await page.getByRole('menuitem', { name: 'Reached another way' }).click()
  await crisis.waitFor({ state: 'detached' })
})

test('a colleague on no line gets the practice key from here', async () => {
  const desk = await atTheDesk()
  // Done before Sam signs in, so his computer can't get the key by way of a line.
  for (const line of lineRecords(desk.service.world)) line.members = line.members.filter((sub) => sub !== 'kivo:sam')
  const sams = await approveSam(desk)
  await vi.waitFor(async () => expect(await run(sams, 'people.state()')).toBe('ready'), soon)
})

// The same computer signs in and asks twice, with a removal in between. What the first approval
// left behind must not keep the second from handing over the keys for forms and contacts.
test('an own computer that is removed right after its approval gets forms and contacts once it is approved again', async () => {
  const { page, service } = await atTheDesk()
  const kivo = await launchMainProcess({ service })
  // Limited to the main region, because the confirmation goes by the same name.
  const remove = page.getByRole('main').getByRole('button', { name: 'Remove computer' })
  async function approve() {
    const other = await signIn(kivo)
    const { request_id } = await run<{ request_id: string }>(other, 'deviceLinks.requestOwn()')
    await button(page, 'Review').click()
    await button(page, 'Approve').click()
    await remove.waitFor()
    await run(other, `deviceLinks.pollOwn('${request_id}')`)
    return other
  }
  await approve()
  await remove.click()
  await confirm(page, 'Remove computer')
  // The second approval waits for this button to appear, so the old one has to be gone first or
  // that wait would end too early.
  await remove.waitFor({ state: 'detached' })

  const other = await approve()
  await vi.waitFor(async () => {
    expect(await run(other, 'formsInbox.sync()')).toMatchObject({ keys: 'ready' })
    expect(await run(other, 'people.state()')).toBe('ready')
  }, soon)
})

test.each([
  { what: 'a feed', route: 'GET /lines/:id/envelopes' },
  { what: 'the list of lines', route: 'GET /lines' },
])('$what that can’t be read at the start is not taken for a quiet night', async ({ route }) => {
  const service = await serve()
  // Infinity keeps the route failing through any retries the app makes by itself, until heal is
  // called.
  service.router.fail(route, refusing(503, 'UNAVAILABLE'), Infinity)
  const page = await signIn(await launchKivo({ service }))
  await page.getByText('Your day didn’t load', { exact: true }).waitFor()
  expect(await page.getByText('Nothing needs you').count()).toBe(0)
  service.router.heal()
  await button(page, 'Try again').click()
  await waiting(page).waitFor()
})

test('the day never claims to be caught up or current when it can’t know', async () => {
  const service = await serve()
  service.router.fail('GET /secure-chat/sessions', { kind: 'silent' }, Infinity)
  const page = await signIn(await launchKivo({ service }))
  await vi.waitUntil(service.hasPast, soon)
  await readFeeds(page)
  logCall(service.world, LINE, { phone: CALLER, outcome: 'missed' })
  await missedCall(page).waitFor()
  await page.getByText('Part of your day didn’t load').waitFor()
  service.router.heal()
  // It may have tried again by itself.
  await button(page, 'Try again')
    .click({ timeout: 5000 })
    .catch(() => {})
  await page.getByText('Part of your day didn’t load').waitFor({ state: 'detached' })

  await page.context().setOffline(true)
  const note = page.getByText(/^Showing your day as of/)
  const asOf = await note.innerText()
  // Moves the page's clock five minutes ahead. A note that took its time from the clock instead of
  // the last successful load would now read differently. The braces keep "now" from becoming a
  // global of the page.
  await page.evaluate('{ const { now } = Date; Date.now = () => now() + 5 * 60_000 }')
  // Leaving and coming back builds the dashboard anew, so the time has to survive that as well as
  // a retry without a connection.
  await go(page, '/help')
  await go(page, '/dashboard')
  await button(page, 'Retry').click()
  await run(page, 'calls.listAll()')
  expect(await note.innerText()).toBe(asOf)
  await missedCall(page).waitFor()
})

test('while a new computer reads its history, the day doesn’t say that nobody waits', async () => {
  const service = await serve({ tidy: true })
  // A thousand entries of a type the app doesn't know make a long history that adds nothing to the
  // day. With each answer 500 ms late, the reading lasts long enough to be seen, and the day still
  // ends up empty.
  for (let count = 0; count < 1000; count += 1) addEnvelope(service.world, LINE, { type: 'of_a_newer_service' })
  service.router.fail('GET /lines/:id/envelopes', { kind: 'late', ms: 500 }, Infinity)
  const page = await signIn(await launchKivo({ service }))
  await page.getByText('Kivo is still bringing older calls and texts to this computer.').waitFor()
  expect(await page.getByText('Nothing needs you').count()).toBe(0)
  service.router.heal()
  await page.getByText('Nothing needs you').waitFor()
})

test('a day on which a text was read and not answered doesn’t say that all texts are handled', async () => {
  const service = await serve({ tidy: true })
  const page = await signIn(await launchKivo({ service, build: 'line-only' }))
  // The day has to start out as caught up, so that the text is the one thing that can change it.
  await page.getByText('All caught up.').waitFor()
  textFromClient(service.world, LINE, { from: CALLER, body: 'I can’t do this anymore' })
  await button(page, 'Reply').click()
  // Waiting for the text field makes sure the conversation was really opened, and the text thereby
  // read, before going back without an answer.
  await page.getByRole('textbox', { name: /^Text / }).waitFor()
  await go(page, '/dashboard')
  await page.getByText(/^Text · read, not settled yet/).waitFor()
  expect(await page.getByText(/All caught up|Nothing needs you/).count()).toBe(0)
})

test('an empty day of somebody on no line doesn’t say that all calls are handled', async () => {
  const service = await serve({ tidy: true })
  // Sam leaves every line before he signs in, so his day is empty because he sees no calls, not
  // because they were handled.
  for (const line of lineRecords(service.world)) line.members = line.members.filter((sub) => sub !== 'kivo:sam')
  const page = await signIn(await launchKivo({ service }), { email: 'sam@example.com' })
  await page.getByText('You’re not on a line yet').waitFor()
  expect(await page.getByText(/All caught up|Nothing needs you/).count()).toBe(0)
})
