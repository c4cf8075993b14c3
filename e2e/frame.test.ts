/*
 * Checks how the app's frame handles what lies on top of a page: a tray click that changes the
 * page, a lock while a dialog is open, and the dialer over an open sheet. Keyboard focus is the
 * measure in both tests.
 */
import { expect, test } from 'vitest'

import { launchKivo } from './support/launch.ts'
import { PASSWORD } from './support/portal.ts'
import { signIn } from './support/signIn.ts'
import { button, go, run, serve } from './support/steps.ts'

test('the tray opens pages, and a lock covers open dialogs until the password is right', async () => {
  const service = await serve()
  const kivo = await launchKivo({ service })
  const page = await signIn(kivo)
  const pages = page.getByRole('complementary', { name: 'Main' })
  await pages.waitFor()
  await kivo.desk.clickTray('Settings')
  await page.waitForURL(/#\/settings$/)

  await pages.getByRole('button', { name: 'Help' }).click()
  await page.getByRole('button', { name: 'Write email' }).click()
  const dialog = page.getByRole('dialog', { name: 'Contact support' })
  await dialog.waitFor()
  await run(page, 'session.lockNow()')
  const password = page.getByPlaceholder('Enter your password')
  await password.waitFor()
  const reached = new Set<boolean>()
  // Tab goes round more than once if it has to. The set collects both outcomes, so a single stop
  // inside the overlay host would add true and fail the test.
  for (let press = 0; press < 25; press += 1) {
    await page.keyboard.press('Tab')
    reached.add(await page.evaluate<boolean>('Boolean(document.activeElement?.closest(".kivo-overlay-host"))'))
  }
  expect([...reached]).toEqual([false])

  await password.fill(PASSWORD)
  await page.keyboard.press('Enter')
  await password.waitFor({ state: 'detached' })
  await page.getByRole('heading', { name: 'Get answers' }).waitFor()
  // isVisible doesn't wait, so the heading of the page must be back first.
  expect(await dialog.isVisible()).toBe(false)
})

test('with a sheet open, 911 can be typed right after the shortcut of the dialer', async () => {
  const page = await signIn(await launchKivo({ service: await serve() }))
  await go(page, '/contacts')
  await button(page, 'New contact').click()
  // The shortcut has to come from inside the sheet, so its first field must hold the focus.
  await page.getByLabel('First name').and(page.locator(':focus')).waitFor()
  await page.keyboard.press('Control+d')
  await page.getByRole('dialog', { name: 'Make a Call' }).waitFor()
  // Typed without a click: the digits land wherever the focus is.
  await page.keyboard.type('911')
  expect(await page.getByRole('textbox', { name: 'Phone number' }).inputValue()).toBe('911')
})
