import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'

import { noticesDemo } from '#standin/demo/noticesDemo.ts'
import { emergencyRecords } from '#standin/emergencyAddresses.ts'
import { lineRecords } from '#standin/lines.ts'

import { atTheDesk } from './support/atTheDesk.ts'
import { accessibilityFaults } from './support/axe.ts'
import { launchKivo } from './support/launch.ts'
import { PASSWORD } from './support/portal.ts'
import { signIn } from './support/signIn.ts'
import { go, run, serve, soon, type Service } from './support/steps.ts'

const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true })
const palette = (page: Page) => page.getByRole('dialog', { name: 'Search and actions' })
/**
 * Fires the event that returning to the window causes, for changes at the service that an open
 * page should pick up.
 */
const comeBack = (page: Page) => page.evaluate("dispatchEvent(new Event('focus'))")

/** Presses a button of the stand-in's page. */
async function play(service: Service, label: string, values: Record<string, string> = {}) {
  const action = noticesDemo(service)
    .actions?.()
    .find((one) => one.label === label)
  if (!action) throw new Error(`The stand-in has no button "${label}"`)
  // The passed values come after the default line, so they can replace it.
  await action.run({ line: 'willow-front', ...values })
}

/**
 * Stops with the palette open, so that a following Enter takes the first result. Results can lag
 * behind the typing, and an Enter pressed too early might take another one; hence the poll on the
 * first option.
 */
async function search(page: Page, query: string, first: string) {
  await page.keyboard.press('Control+k')
  await palette(page).waitFor()
  await page.keyboard.type(query)
  await expect
    .poll(
      () =>
        palette(page)
          .getByRole('option')
          .allInnerTexts()
          .then(([text]) => text),
      soon,
    )
    .toContain(first)
}

test('the palette finds an emergency call, a client, a conversation, a setting and a page, and a lock closes it', async () => {
  const { service, page } = await atTheDesk({ livedIn: true })
  // The conversations have to be loaded before the search for Maya, or their group would be absent
  // from the results.
  await expect.poll(() => run<unknown[]>(page, 'conversations.listAll()'), soon).not.toEqual([])

  await search(page, 'call 911', 'Call 911')
  await page.keyboard.press('Enter')
  // Enter puts 911 into the focused field and goes no further; the empty dialled list shows that
  // no call has gone out.
  await expect.poll(() => page.evaluate('document.activeElement.value'), soon).toBe('911')
  expect(service.telephony.dialled).toEqual([])
  await page.keyboard.press('Escape')

  await search(page, '+44 20 7946 0958', 'Call +44')
  await page.keyboard.press('Enter')
  await page.getByText('Calls outside the US are off').waitFor()
  await page.keyboard.press('Escape')

  await search(page, 'maya', 'Maya Chen')
  await palette(page).getByRole('group', { name: 'Conversations' }).waitFor()
  expect(await accessibilityFaults(page)).toEqual([])
  await palette(page).getByRole('group', { name: 'Conversations' }).getByRole('option').first().click()
  await page.getByRole('log').waitFor()

  // His second number.
  await search(page, '555-0140', 'Tomas Weller')
  await page.keyboard.press('Escape')

  // Typed without the umlaut, so accents must not matter in matching.
  await search(page, 'bergstrom', 'Noah Bergström')
  await page.keyboard.press('Enter')
  await page.getByRole('heading', { name: 'Noah Bergström' }).waitFor()

  await search(page, 'security', 'Security')
  await page.keyboard.press('Enter')
  await page.getByRole('heading', { name: 'Security', exact: true }).waitFor()

  await play(service, 'Set the state of Payments', { state: 'on' })
  await comeBack(page)
  // Payments was switched on while the page was open, and is found here by a related word instead
  // of its name.
  await search(page, 'refunds', 'Payments')
  await page.keyboard.press('Enter')
  await expect.poll(() => page.url()).toContain('#/payments')

  // With nothing typed, the palette still offers actions, so there is an open one for the lock to
  // take away.
  await search(page, '', 'Start a call')
  await run(page, 'session.lockNow()')
  await palette(page).waitFor({ state: 'detached' })
  await page.keyboard.press('Control+k')
  expect(await page.locator('.kivo-search').count()).toBe(0)
})

test('an admin sets up 911, and the shell tells of a 911 call, an incident, a closed line and a closed practice', async () => {
  const service = await serve()
  await play(service, 'Forget the practice’s 911 setup')
  const kivo = await launchKivo({ service, e911Prompts: true })
  const page = await signIn(kivo)
  // A function, so that each look reads the record as it stands at that moment.
  const frontDesk = () => lineRecords(service.world).find(({ id }) => id === 'willow-front')?.fields

  await button(page, 'Change').waitFor()
  await button(page, 'Change').click()
  await page.getByLabel('Street address').fill('88 Alder Street')
  await button(page, 'Check and use').click()
  // The check returns the address in its corrected form, with St for Street and the postcode
  // filled in. Once taken over, it has to pass the check again before the form closes.
  await page.getByText('88 Alder St, Portland, OR 97205').waitFor()
  await button(page, 'Use this address').click()
  await button(page, 'Check and use').click()
  await page.getByLabel('Street address').waitFor({ state: 'detached' })
  await page.getByRole('checkbox', { name: 'I’ve read the E911 advisory.' }).check()
  expect(await accessibilityFaults(page)).toEqual([])
  await button(page, 'Save and continue').click()
  await expect.poll(() => page.url(), soon).toContain('#/lines')
  // [{}] matches a list of exactly one address with any fields, so checking twice must not have
  // stored two.
  expect(emergencyRecords(service.world, 'willow')).toMatchObject({ acknowledged: true, addresses: [{}] })
  expect(frontDesk()).toMatchObject({ emergency_status: 'active' })

  // A page whose own controls neither repeat the notices nor lie under their cards.
  await go(page, '/calls')
  // The emergency notice comes over the live connection, so this computer has to be listening
  // before Sam dials.
  await expect.poll(() => service.signal.listening(), soon).toBe(1)
  await play(service, 'Sam dials an emergency number', { code: '911' })
  await page.getByRole('alert').getByText('Sam Okafor on Front desk called 911').waitFor()
  await play(service, 'Report an incident')
  await comeBack(page)
  await page.getByText(/Calls work as usual\. Started \d+:\d\d [ap]m\./).waitFor()
  await play(service, 'Dana closed a line two hours ago')
  await page.getByText('Front desk is still closed').waitFor()
  await page.getByText('If you call 911 from this computer, Kivo sends 88 Alder St, Portland.').waitFor()
  expect(await accessibilityFaults(page)).toEqual([])

  // Neither card covers the other, nor the alert.
  await button(page, 'Open line').click()
  await expect.poll(() => frontDesk()?.closure, soon).toBeNull()
  // Playwright presses a button once the pointer can reach it, so a covered one would time out
  // here.
  await button(page, 'Dismiss').click()
  await button(page, 'I’m somewhere else').click()
  await page.getByText('Confirm your 911 location.').waitFor()

  await play(service, 'Close the practice')
  await run(page, 'session.lockNow()')
  await page.locator('input[type=password]').fill(PASSWORD)
  await page.keyboard.press('Enter')
  await button(page, 'Export my data').click()
  // The desk records what the program opens, so the mail draft can be read back from its link; %20
  // is an encoded space.
  await expect.poll(async () => (await kivo.desk.recorded()).opened.at(-1)).toMatch(/^mailto:.*Export%20for%20Willow/)
  expect(await page.getByRole('complementary').count()).toBe(0)
})
