import type { Page } from 'playwright-core'
import { expect, test, vi } from 'vitest'

import { profileOf } from '#standin/account/profile.ts'
import { playPhone } from '#standin/playPhone.ts'
import { refusing } from '#standin/router.ts'

import { atTheDesk } from './support/atTheDesk.ts'
import { accessibilityFaults } from './support/axe.ts'
import { launchKivo } from './support/launch.ts'
import { atARingingDesk, outsidePhones } from './support/liveCalls.ts'
import { onPortal, PASSWORD } from './support/portal.ts'
import { confirm } from './support/settled.ts'
import { signIn } from './support/signIn.ts'
import { run, serve, soon } from './support/steps.ts'

const PIXEL = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mP8z8BQDwAEhQGAhKmMIQAAAABJRU5ErkJggg==',
  'base64',
)

const button = (within: Pick<Page, 'getByRole'>, name: string) => within.getByRole('button', { name, exact: true })
const dialogOf = (page: Page) => page.getByRole('dialog')
const rowOf = (page: Page, label: string) =>
  page.locator('.kivo-settings-row', { has: page.getByText(label, { exact: true }) })

async function openSection(page: Page, group: string, section?: string) {
  await page.getByRole('complementary', { name: 'Main' }).getByRole('button', { name: 'Settings' }).click()
  const nav = page.getByRole('navigation', { name: 'Settings' })
  await button(nav, group).first().click()
  if (section) await button(nav.getByRole('list', { name: group }), section).click()
}

test('a second computer is linked by clicks alone, with the same code on both screens, and removed again', async () => {
  const { service, page: first } = await atTheDesk()
  const second = await signIn(await launchKivo({ service }))
  const code = await second.getByRole('img', { name: /\d \d \d \d \d \d/ }).innerText()

  await openSection(first, 'Security')
  await button(first, 'Approve').click()
  expect(await dialogOf(first).getByRole('img', { name: /^Code/ }).innerText()).toBe(code)
  await confirm(first, 'Approve')
  await second.getByRole('complementary', { name: 'Main' }).waitFor()
  expect(await run(second, 'lineKeys.hasLines()')).toBe(true)

  await button(first, 'Remove all other devices').click()
  await confirm(first, 'Remove 1 device')
  await button(first, 'Remove').waitFor({ state: 'detached' })
  await run(second, 'lines.refresh()').catch(() => {})
  await second.getByText('This computer was removed from your practice.').waitFor()
  // No page stays behind the lock screen.
  await expect.poll(() => second.locator('.kivo-shell').count(), soon).toBe(0)
  expect(await run(first, 'lines.refresh()')).toHaveLength(2)
})

test('an admin hands the practice key to a colleague, refuses a stranger and resets two-step sign-in', async () => {
  const { service, page } = await atTheDesk()
  const sam = service.world.records.people.find(({ sub }) => sub === 'kivo:sam')
  Object.assign(sam ?? {}, { secondFactor: true })
  const phone = playPhone(service, 'kivo:sam')
  const request = await phone.ask('practice')
  await playPhone(service, 'kivo:dana').ask()

  await openSection(page, 'Security', 'Security')
  await button(page.getByRole('group', { name: /^Sam Okafor wants/ }), 'Approve').click()
  await page.getByText('Dana Reyes approved Sam Okafor’s Phone').waitFor()
  expect(await phone.approvedWith(request)).toEqual({ willow: [1] })
  await button(page.getByRole('group', { name: /^Dana Reyes wants/ }), 'Not them').click()
  await page.getByText('Waiting for you').waitFor({ state: 'detached' })

  await button(page, 'Reset…').click()
  await confirm(page, 'Reset two-step')
  await page.getByText('Dana Reyes reset Sam Okafor’s two-step sign-in').waitFor()
  expect(sam?.secondFactor).toBe(false)
})

test('a new colleague’s computer asks by itself, and once approved it opens the line and the contacts', async () => {
  const { service, page } = await atTheDesk()
  await expect.poll(() => run(page, 'people.state()'), soon).toBe('ready')
  await run(page, `people.create({ first_name: 'Maya', phones: ['+15035550142'] })`)
  const sams = await signIn(await launchKivo({ service }), { email: 'sam@example.com' })
  await button(sams, 'Contacts').click()
  await sams.getByText('Contacts are on their way').waitFor()

  await openSection(page, 'Security', 'Security')
  await button(page.getByRole('group', { name: /^Sam Okafor wants/ }), 'Approve').click()
  // The request is polled every half minute, and the practice key every two.
  await sams.getByRole('button', { name: /^Maya, / }).waitFor({ timeout: 120_000 + soon.timeout })
  expect(await run(sams, 'lineKeys.hasLines()')).toBe(true)
})

test('coming back from the two-step set-up during a call leaves the call alive', async () => {
  const { service, kivo, page, onCard, callIs, hears } = await atARingingDesk()
  const client = await (await outsidePhones(service))('+15035550142', 600)
  await client.call()
  await onCard('Answer')
  await hears(600)

  await openSection(page, 'Security')
  await button(page, 'Set up').click()
  const portal = await vi.waitUntil(
    async () => (await kivo.desk.recorded()).opened.find((url) => url.includes('mfa_enroll')),
    soon,
  )
  await onPortal(portal, { email: 'dana@example.com', password: PASSWORD })
  await page.evaluate(`dispatchEvent(new Event('focus'))`)
  await page.getByText('Authenticator app').waitFor()
  await expect.poll(() => service.router.seen.map(({ path }) => path), soon).toContain('/session/upgrade')
  await callIs({ status: 'active' })
  await hears(600)
})

test('a changed password opens the keys after a restart', async () => {
  const { kivo, page } = await atTheDesk()
  await openSection(page, 'Security')
  await button(rowOf(page, 'Password'), 'Change').click()
  await page.getByLabel('Current password').fill('not my password')
  await page.getByLabel('New password', { exact: true }).fill('a better password')
  await page.getByLabel('New password again').fill('a better password')
  await page.keyboard.press('Enter')
  await page.getByText('Current password is wrong.').waitFor()
  expect(await accessibilityFaults(page)).toEqual([])
  await page.getByLabel('Current password').fill(PASSWORD)
  await page.keyboard.press('Enter')
  await page.getByText('Saved', { exact: true }).waitFor()

  await kivo.killApplication()
  await kivo.startAgain()
  const again = await kivo.screen()
  await again.getByPlaceholder('Password').fill('a better password')
  await again.keyboard.press('Enter')
  await again.getByRole('complementary', { name: 'Main' }).waitFor()
  expect(await run(again, 'lineKeys.hasLines()')).toBe(true)
})

test('a member keeps their profile: no editing before it is read, bad input sends nothing, a lost answer is settled', async () => {
  const service = await serve()
  // Before the sign-in, because Today reads the time zone from it.
  service.router.fail('GET /settings/snapshot', refusing(503, 'DOWN'), 99)
  const page = await signIn(await launchKivo({ service }), { email: 'sam@example.com' })
  const sent = (path: string) => service.router.seen.filter((call) => call.path.startsWith(path))
  await openSection(page, 'General')
  await page.getByText('Couldn’t load profile details').waitFor()
  expect(await page.getByLabel('First name').count()).toBe(0)
  service.router.heal()
  await button(page, 'Try again').click()
  await page.getByLabel('First name').fill(' Samuel ')
  await page.getByRole('button', { name: /^Samuel Okafor,/ }).waitFor()

  const picker = page.locator('input[type=file]')
  await picker.setInputFiles({ name: 'me.gif', mimeType: 'image/gif', buffer: PIXEL })
  await page.getByText('Use a PNG, JPG or WEBP photo.').waitFor()
  await picker.setInputFiles({ name: 'me.png', mimeType: 'image/png', buffer: Buffer.alloc(2 * 1024 * 1024 + 1) })
  await page.getByText('Photos can be up to 2 MB.').waitFor()
  expect(sent('/me/avatar')).toEqual([])
  await picker.setInputFiles({ name: 'me.png', mimeType: 'image/png', buffer: PIXEL })
  await rowOf(page, 'Profile photo').locator('img').waitFor()

  await button(page, 'Add').click()
  await page.getByLabel('Mobile number').fill('+44 20 7946 0958')
  await page.keyboard.press('Enter')
  await page.getByText('Use a US mobile number.').waitFor()
  await page.getByLabel('Mobile number').fill('1 512 555 0148')
  await page.keyboard.press('Enter')
  await page.getByText('We texted a 6-digit code to (512) 555-0148.').waitFor()
  expect(sent('/me/mobile/send-code').map(({ body }) => body)).toEqual([{ phone: '+15125550148' }])
  await page.keyboard.type(profileOf(service.world, 'kivo:sam').textedCode?.code ?? '')
  await page.keyboard.press('Enter')
  await page.getByText('Confirmed', { exact: true }).waitFor()

  service.router.fail('POST /account/delete-request', { kind: 'lost-answer' })
  await button(page, 'Delete…').click()
  await page.getByLabel('Type DELETE to confirm').fill('DELETE')
  await page.keyboard.press('Enter')
  await page.getByText(/^Requested on/).waitFor()
})

test('an owner is led from deleting the account to closing the practice, and erases this computer', async () => {
  const { service, page } = await atTheDesk()
  await openSection(page, 'General')
  await button(page, 'Delete…').click()
  await confirm(page, 'Close the practice…')
  await page.getByLabel('Type the practice name to confirm').fill(' willow  counseling')
  await button(dialogOf(page), 'Close practice').click()
  await page.getByText(/^Close requested on/).waitFor()
  await page.getByText('Signed by Dana Reyes').waitFor()

  service.router.fail('POST /devices/:id/revoke', refusing(500, 'DOWN'), 9)
  await button(page, 'Erase Kivo data on this computer…').click()
  await confirm(page, 'Erase')
  await page.getByText('couldn’t be removed from your account').waitFor()
  await button(dialogOf(page), 'OK').click()
  await page.getByText('Get started with Kivo').waitFor()
  expect(await run(page, 'auth.getSession()')).toBeNull()
  expect(await page.evaluate('location.hash')).toBe('#/')
})
