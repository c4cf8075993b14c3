/*
 * Opens the rows of five pages one after another, in a practice with odd records added, and
 * collects faults instead of stopping at the first. OPENERS tells for each path what to click.
 * Errors thrown in the page and nonsense found in its settled text go into one array, which must
 * be empty at the end.
 */
import type { Locator, Page } from 'playwright-core'
import { expect, test } from 'vitest'

import { addOddRecords } from '#standin/past/oddRecords.ts'

import { atTheDesk, readFeeds } from './support/atTheDesk.ts'
import { nonsenseIn, settled } from './support/settled.ts'
import { unlock } from './support/signIn.ts'
import { button, go, run, soon } from './support/steps.ts'

/** What opens the rows of a page, each in the pane beside them. */
const OPENERS: Record<string, (page: Page) => Locator> = {
  '/calls': firstButtons,
  '/messages': firstButtons,
  '/contacts': firstButtons,
  '/forms/inbox': firstButtons,
  '/payments/requests': (page) => page.getByRole('row').locator('strong'),
}

function firstButtons(page: Page): Locator {
  const rows = page.getByRole('main').getByRole('list').first().getByRole('listitem')
  // Counts buttons alone, so other elements before the button don't matter, and a row's further
  // buttons are left out.
  return rows.locator('button:nth-child(1 of button)')
}

test('each call, conversation, client, submission and payment opens, whatever has become of it', async () => {
  const { service, page } = await atTheDesk({ livedIn: true })
  addOddRecords(service.world)
  // The screens read payments before the practice had any.
  await run(page, 'session.lockNow()')
  await unlock(page)
  await button(page, 'Payments').waitFor(soon)
  await readFeeds(page)
  const faults: string[] = []
  page.on('pageerror', ({ message }) => faults.push(message))

  for (const [path, opens] of Object.entries(OPENERS)) {
    await go(page, path)
    await settled(page)
    if (path.startsWith('/payments')) {
      await page.getByRole('radio', { name: 'Paid' }).click()
      await opens(page).first().waitFor(soon)
    }
    const openers = opens(page)
    // An empty or nearly empty list would otherwise pass without a fault.
    expect(await openers.count()).toBeGreaterThan(5)
    // Counted anew each round, as opening a row may change the list.
    for (let place = 0; place < (await openers.count()); place += 1) {
      const opener = openers.nth(place)
      const name = await opener.innerText()
      await opener.click()
      faults.push(...nonsenseIn(await settled(page)).map((line) => `${path}, ${name}: ${line}`))
    }
  }
  expect(faults).toEqual([])
})
