import { expect, test } from 'vitest'

import { launchKivo } from './support/launch.ts'
import { PASSWORD } from './support/portal.ts'
import { signIn } from './support/signIn.ts'
import { run, serve } from './support/steps.ts'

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
  for (let press = 0; press < 25; press += 1) {
    await page.keyboard.press('Tab')
    reached.add(await page.evaluate<boolean>('Boolean(document.activeElement?.closest(".kivo-overlay-host"))'))
  }
  expect([...reached]).toEqual([false])

  await password.fill(PASSWORD)
  await page.keyboard.press('Enter')
  await password.waitFor({ state: 'detached' })
  await page.getByRole('heading', { name: 'Get answers' }).waitFor()
  expect(await dialog.isVisible()).toBe(false)
})
