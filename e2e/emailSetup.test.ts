import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'

import { approveAtDnsHost, findRecord } from '#standin/email/emailDomains.ts'
import { emailOf } from '#standin/email/emailRecords.ts'
import { ok } from '#standin/router.ts'

import { atTheDesk } from './support/atTheDesk.ts'
import { accessibilityFaults } from './support/axe.ts'
import { PASSWORD } from './support/portal.ts'
import { soon } from './support/steps.ts'

const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click()

/** Today has a "Set up email" of its own, and stays until the settings have loaded. */
async function openSettings(page: Page) {
  await page.evaluate(`location.hash = '/settings?tab=email'`)
  await page.getByText('Where your emails come from').waitFor()
}

/**
 * `email` is the service's own record and not a copy from the screen, so tests can both change it
 * and check it. The setup has to be offered before the settings open, and the checkbox ticked
 * before “Continue”.
 */
async function startedSetup() {
  const desk = await atTheDesk()
  const email = emailOf(desk.service.world, 'willow')
  email.offered = true
  await openSettings(desk.page)
  await press(desk.page, 'Set up email')
  await desk.page.getByRole('checkbox').check()
  await press(desk.page, 'Continue')
  return { ...desk, email }
}

test('a lost answer makes no second address, and the settings show the first at once', async () => {
  const { service, page, email } = await startedSetup()
  // The service does the work but its answer never arrives, so Kivo can't know the outcome.
  // Pressing again must lead to the address made the first time, which the single sender at the
  // end proves.
  service.router.fail('POST /email/setup', { kind: 'lost-answer' })
  await press(page, 'Use the Kivo address for now')
  await page.getByText('Kivo can’t tell whether that worked.').waitFor()
  await press(page, 'Use the Kivo address for now')
  await page.getByText('Your emails now come from willowcounseling@').waitFor()
  expect(await accessibilityFaults(page)).toEqual([])
  await press(page, 'Done')
  await page.getByText('willowcounseling@mail.kivo.example').first().waitFor()
  expect(email.senders).toHaveLength(1)
})

test('a domain connects at its DNS host only, and then has the chosen address', async () => {
  const { service, kivo, page, email } = await startedSetup()
  await page.getByLabel('Your address', { exact: true }).fill('hello')
  // A whole web address is typed on purpose. Kivo has to reduce it to `willow.example`, as the
  // name of the next button shows.
  await page.getByLabel('Your domain').fill('https://www.willow.example/contact')
  await press(page, 'Connect willow.example')

  // Points to a host other than the practice's DNS host, so Kivo must refuse to open it.
  const elsewhere = { url: 'https://evil.example/connect', expires_at: '2099-01-01T00:00:00Z' }
  service.router.fail('POST /email/domains/:id/connect-url', { kind: 'answer', answer: ok(elsewhere) })
  await press(page, 'Sign in to GoDaddy')
  await page.getByText('Kivo couldn’t open your DNS host’s page safely.').waitFor()
  await page.getByText('Connect automatically').click()
  await press(page, 'Sign in to GoDaddy')
  await page.getByText('Checking willow.example…').waitFor()
  const { opened } = await kivo.desk.recorded()
  // The exact list shows that the foreign page was never opened, and that the second try opened
  // the right one once.
  expect(opened.filter((url) => url.includes('/connect'))).toEqual([
    'https://dns-host.example/connect?domain=willow.example&template=sending',
  ])

  // Plays the approval that a person would give on the DNS host's page, for which Kivo is waiting.
  for (const domain of email.domains) approveAtDnsHost(domain)
  await page.getByText('Your emails now come from hello@willow.example').waitFor()
  await press(page, 'Send me a test')
  await page.getByText('Sent to your email.').waitFor()
  expect(email.sent).toMatchObject([{ to: 'dana@example.com', from: 'hello@willow.example' }])
})

test('settings added by hand are found one by one, also after a restart', async () => {
  const { kivo, page, email } = await startedSetup()
  // Without a `connectHost` there is no page to approve on, so the settings have to be copied one
  // at a time.
  email.dnsHost = { key: 'namecheap', name: 'Namecheap', connectHost: null }
  await page.getByLabel('Your domain').fill('willow.example')
  await press(page, 'Connect willow.example')
  await press(page, 'Show me the first setting')
  await press(page, 'Copy Value')
  const [domain] = email.domains
  const [first, second, third] = domain?.records ?? []
  if (!domain || !first || !second || !third) throw new Error('The domain has no records.')
  // The clipboard is filled some time after the press, hence the polling.
  await expect.poll(async () => (await kivo.desk.recorded()).clipboard, soon).toBe(first.expected)
  expect(await accessibilityFaults(page)).toEqual([])
  findRecord(domain, first)
  await page.getByText('✓ Found it').waitFor()

  await kivo.killApplication()
  await kivo.startAgain()
  const again = await kivo.screen()
  await again.getByPlaceholder('Password').fill(PASSWORD)
  await again.keyboard.press('Enter')
  await again.getByRole('complementary', { name: 'Main' }).waitFor()
  await openSettings(again)
  await press(again, 'Continue')
  await press(again, 'Show me the first setting')
  // The first setting was found before the kill, so the setup goes on at the second and does not
  // start over.
  await again.getByText('Change setting 2 of 4').waitFor()
  // Three of the four settings are found now, and Kivo already calls that every setting it needs:
  // the fourth doesn't hold up the setup.
  findRecord(domain, second)
  findRecord(domain, third)
  await again.getByText('Kivo found every setting it needs.').waitFor()
  await press(again, 'I’ve added them all')
  // No address was typed in this test, so `frontdesk` is the one Kivo proposes.
  await again.getByText('Your emails now come from frontdesk@willow.example').waitFor()
})
