/*
 * Covers what a person sees and can do while the keys to their messages are missing. Keys get lost
 * in two ways: a colleague denies a new computer, or the password is reset on the service behind
 * the application's back. They come back from another computer of the same person, from a
 * colleague or with the old password. The helpers bring the computers into these states. A reset
 * has to come before `stolen` and `restarted`, since both type the new password.
 */
import type { Page } from 'playwright-core'
import { expect, test, vi } from 'vitest'

import { textFromClient } from '#standin/messages.ts'

import { atTheDesk } from './support/atTheDesk.ts'
import { launchKivo, launchMainProcess } from './support/launch.ts'
import { PASSWORD } from './support/portal.ts'
import { signIn, type Kivo } from './support/signIn.ts'
import { button, go, run, soon, type Service } from './support/steps.ts'

const FRONT = 'willow-front'
const MAYA = '+15035550142'
const SHUT = 'New texts and calls on Front desk can’t be read here yet'
const TONIGHT = 'I am not safe tonight'
const NEW_PASSWORD = 'reset password'

/** Types the password that the website has reset. */
async function lockedOut(page: Page): Promise<Page> {
  await page.getByPlaceholder(/password/i).fill(NEW_PASSWORD)
  await page.keyboard.press('Enter')
  await page.getByText('Your password changed').waitFor()
  return page
}

/**
 * The application is killed and not closed, so it starts again without having signed out and meets
 * the reset password at once.
 */
async function restarted(kivo: Kivo): Promise<Page> {
  await kivo.killApplication()
  await kivo.startAgain()
  return lockedOut(await kivo.screen())
}

/** Whoever takes a locked computer can often reset the password on it too, and sees nothing even if the service is slow. */
async function stolen({ router }: Service, page: Page): Promise<Page> {
  await go(page, '/messages')
  // The text must be readable before the lock. Otherwise its absence later would show nothing.
  await page.getByText(TONIGHT, { exact: true }).waitFor()
  await run(page, 'session.lockNow()')
  await page.getByText('Kivo is locked').waitFor()
  // Looks at the pages in each animation frame from the lock on. `||=` keeps the first true, so a
  // single uncovered frame is remembered even if the pages are covered again right after it.
  await page.evaluate(`(function look() {
    const pages = document.querySelector('.kivo-overlay-host')
    globalThis.wasUncovered ||= Boolean(pages && !pages.inert)
    requestAnimationFrame(look)
  })()`)
  // Makes the next five answers about the key backup a second late, which stretches the moment in
  // which the pages might show.
  router.fail('GET /me/key-backup', { kind: 'late', ms: 1000 }, 5)
  await lockedOut(page)
  expect(await page.evaluate('wasUncovered')).toBe(false)
  return page
}

/**
 * Changes only the service's record of Dana. Her open computers are not told.
 */
function resetPassword({ world }: Service) {
  for (const person of world.records.people) if (person.sub === 'kivo:dana') person.password = NEW_PASSWORD
}

/** Two computers of one person, each with every key. */
async function twoComputers() {
  const { service, kivo: first, page: one } = await atTheDesk()
  const second = await launchKivo({ service })
  const two = await signIn(second)
  await two.getByText('Waiting for approval…').waitFor()
  // The first computer finds the request of the second and gives it the keys of both lines. The
  // page of the first is not returned, because `restarted` makes a new one.
  const [asking] = await run<{ request_id: string }[]>(one, 'deviceLinks.listPending()')
  await run(one, `deviceLinks.approve('${asking?.request_id}', ['willow-front', 'willow-dana'])`)
  await button(two, 'Search Ctrl+K').waitFor()
  return { service, first, two }
}

test('a line whose key is still missing is never taken for a quiet one', async () => {
  const { service, page } = await atTheDesk()
  const sams = await signIn(await launchKivo({ service }), { email: 'sam@example.com' })
  await sams.getByText('A colleague must approve this computer').waitFor()
  textFromClient(service.world, FRONT, { from: MAYA, body: TONIGHT })

  const asking = await run<{ request_id: string }[]>(page, 'deviceLinks.listPending()')
  // The text came in while the requests were pending. Denying them all leaves Sam signed in
  // without the key to read it.
  for (const { request_id } of asking) await run(page, `deviceLinks.deny('${request_id}')`)
  await sams.getByText(SHUT).waitFor()
  await sams.getByText(/A colleague has to approve this computer.*ask Dana what came in/).waitFor()
  await go(sams, '/messages')
  await sams.getByText('Kivo can’t open messages here yet').waitFor()
  await go(sams, '/dashboard')
  await sams.getByRole('complementary', { name: 'Now, this week and lines' }).waitFor()
  // Counted only after the side column is there, because on a page that is still empty the count
  // would be 0 as well.
  expect(await sams.getByText(/All caught up|Nothing needs you/).count()).toBe(0)
})

test('after a reset password, calls work at once and two computers that are shut open each other', async () => {
  const { service, first, two } = await twoComputers()
  textFromClient(service.world, FRONT, { from: MAYA, body: TONIGHT })
  resetPassword(service)
  // One computer stays running behind its lock and the other starts afresh, so both ways into the
  // locked state are covered.
  await stolen(service, two)
  const one = await restarted(first)
  await button(one, 'Sign out').click()
  await one.getByText('Signing out deletes keys that may be the last ones to open older messages.').waitFor()
  await button(one, 'Stay signed in').click()

  await button(two, 'Start without them').click()
  await button(two, 'Continue without them').click()
  await go(two, '/messages')
  await two.getByText('Locked until your keys are back', { exact: true }).waitFor()
  // The call starts while the messages are still locked, so calling doesn't wait for the keys.
  expect(await run(two, `callManager.startOutbound('${FRONT}', '${MAYA}')`)).toMatchObject({ status: 'dialing' })
  await run(two, 'callManager.end()')

  await button(two, 'Bring them back').first().click()
  await button(two, 'Send keys from another computer').click()
  // The code is read from the computer that asks and must appear on the one that gives. Only then
  // is it confirmed there.
  const code = await two.getByRole('img', { name: /^Code/ }).innerText()
  await one.getByRole('region', { name: 'Your other computer asks for its keys' }).getByText(code).waitFor()
  await button(one, 'It shows this code').click()
  // Both are checked, because the computer that gave its keys was shut as well and must open too.
  for (const page of [two, one]) {
    await button(page, 'Search Ctrl+K').waitFor()
    await vi.waitFor(async () => expect(await run(page, 'formsInbox.state()')).toMatchObject({ keys: 'ready' }), soon)
  }
})

test('whoever gets keys back from a colleague after a sign-out hears that their own line’s texts are still locked', async () => {
  const { service, kivo, page } = await atTheDesk()
  const sam = await signIn(await launchMainProcess({ service }), { email: 'sam@example.com' })
  const { request_id } = await run<{ request_id: string }>(sam, 'deviceLinks.requestOwn()')
  // Sam gets the key of the front desk only. Later he can therefore give back that one, but not
  // the key of Dana's own line.
  await run(page, `deviceLinks.approve('${request_id}', ['${FRONT}'])`)
  await run(sam, `deviceLinks.pollOwn('${request_id}')`)

  await run(page, 'auth.logout()')
  resetPassword(service)
  // Arrives on Dana's own line after she has signed out, so it is the text that Sam's key can't
  // open.
  textFromClient(service.world, 'willow-dana', { from: MAYA, body: TONIGHT })
  await kivo.killApplication()
  await kivo.startAgain()
  const dana = await signIn(kivo, { password: NEW_PASSWORD })
  await button(dana, 'Send keys from another computer').click()
  const asking = () => run<{ request_id: string }[]>(sam, 'deviceLinks.listPending()')
  // An empty list counts as null and keeps the waiting going. Once there is a request, the list is
  // read again and its first entry taken.
  const [asked] = await vi.waitUntil(async () => ((await asking()).length > 0 ? asking() : null), soon)
  await run(sam, `deviceLinks.approve('${asked?.request_id}', ['${FRONT}'])`)
  await dana.getByText(/are still locked. “Older messages” in Settings/).waitFor()
  // The old password still opens the older keys, although signing in already takes the new one.
  expect(await run(dana, `lineKeys.openOlder('${PASSWORD}')`)).toMatchObject({ ok: true })
  await go(dana, '/messages')
  await dana.getByText(TONIGHT, { exact: true }).waitFor()
})
