/*
 * Publishes new versions of the legal texts and checks that Kivo holds work back until they are
 * accepted, then goes on. In the first test they fall due in the middle of work, in the second
 * while the application isn't running, so that they meet the locked start. In both,
 * `lines.refresh()` serves as the probe for whether the service lets the computer work.
 */
import { readFileSync } from 'node:fs'

import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'

import { publishTerms } from '#standin/terms.ts'

import { launchKivo } from './support/launch.ts'
import { PASSWORD } from './support/portal.ts'
import { settled } from './support/settled.ts'
import { signIn } from './support/signIn.ts'
import { serve } from './support/steps.ts'

test('updated terms hold Kivo until they are read and accepted; then work goes on where it stopped', async () => {
  const service = await serve()
  const kivo = await launchKivo({ service })
  const page = await signIn(kivo)
  await page.getByRole('button', { name: 'Help' }).click()
  await page.getByRole('heading', { name: 'Get answers' }).waitFor()

  publishTerms(service.world, ['terms', 'baa'])
  // Turns success and failure alike into a string, so that the same call can be expected to fail
  // before the acceptance and to work after it.
  const refresh = 'kivo.lines.refresh().then(() => "works", (error) => error.message)'
  expect(await page.evaluate(refresh)).toContain('428')
  const dialog = page.getByRole('dialog', { name: 'updated our terms' })
  await dialog.waitFor()
  // While it opens, it would move away under the press.
  await settled(page)
  await dialog.getByRole('button', { name: 'Read the full Terms of Service' }).click()
  await dialog.getByRole('button', { name: 'Read the full Business Associate Agreement' }).click()
  // Both come after the portal's address.
  await expect.poll(async () => (await kivo.desk.recorded()).opened.at(-2)).toBe('https://kivo.example/terms')
  // The terms open as a web address, but the agreement as a file on the disk. Reading it as latin1
  // maps each byte to one character, so the search works whatever other bytes the file holds.
  const agreement = (await kivo.desk.recorded()).opened.at(-1) ?? ''
  expect(readFileSync(agreement, 'latin1')).toContain('Business Associate Agreement, version 2')

  await page.keyboard.press('Escape')
  await dialog.getByRole('checkbox').check()
  await dialog.getByRole('button', { name: 'Accept and continue' }).click()
  await dialog.waitFor({ state: 'hidden' })
  expect(await page.evaluate(refresh)).toBe('works')
  // The page from before is still open: the dialog lay over it and didn't replace it.
  await page.getByRole('heading', { name: 'Get answers' }).waitFor()
})

test('terms that are due at the start don’t keep anyone out', async () => {
  const service = await serve()
  const kivo = await launchKivo({ service })
  const pages = (page: Page) => page.getByRole('navigation', { name: 'Pages' })
  // The sign-in has to be finished before the application is killed, or the next start would not
  // ask for the password of a known account.
  await pages(await signIn(kivo)).waitFor()
  await kivo.killApplication()
  publishTerms(service.world, ['privacy'])
  await kivo.startAgain()

  const page = await kivo.screen()
  const dialog = page.getByRole('dialog', { name: 'updated our terms' })
  await dialog.getByRole('checkbox').check()
  // The check that follows the acceptance then falls into the typing.
  service.router.fail('POST /session/upgrade', { kind: 'late', ms: 300 })
  await dialog.getByRole('button', { name: 'Accept and continue' }).click()
  await dialog.waitFor({ state: 'hidden' })
  await expect.poll(() => page.evaluate('document.activeElement.type')).toBe('password')
  // The pauses of 50 ms stretch the typing, so that the answer delayed by 300 ms can come between
  // two keys. If the field lost its focus or its content then, the password would be incomplete.
  await page.keyboard.type(PASSWORD, { delay: 50 })
  await page.keyboard.press('Enter')
  await pages(page).waitFor()
  expect(await page.evaluate('kivo.lines.refresh().then(() => "works", String)')).toBe('works')
})
