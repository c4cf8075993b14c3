/*
 * Takes a new practice from its first sign-in to a phone line that can receive a readable text.
 * One test clicks through the whole setup; the other orders the number through the app's own
 * interface and cuts the app off from the result. Both lose the answer to the order after the
 * service has made the line, then check the service's records for a single line with the right
 * owner. Both end in clientWritesTo, which needs that line's id and a page that is past setup.
 */
import type { Page } from 'playwright-core'
import { expect, test, vi } from 'vitest'

import { emergencyRecords } from '#standin/emergencyAddresses.ts'
import { currentVersion, keyOf } from '#standin/keyRecords.ts'
import { lineRecords } from '#standin/lines.ts'
import { textFromClient } from '#standin/messages.ts'
import { practiceDetailsOf } from '#standin/practice/practiceDetails.ts'
import { refusing } from '#standin/router.ts'

import { readFeeds } from './support/atTheDesk.ts'
import { launchKivo } from './support/launch.ts'
import { signIn, unlock } from './support/signIn.ts'
import { button, go, run, serve, soon, type Service } from './support/steps.ts'

const NORA = { email: 'nora@example.com' }

/** Writes once the line has a key, and waits until the text can be read. */
async function clientWritesTo({ world }: Service, page: Page, scope_id: string) {
  // The key is made some time after the line, and a text sent before it exists couldn't be
  // encrypted for the line.
  await vi.waitFor(() => expect(currentVersion(keyOf(world, { scope_type: 'line', scope_id }))).toBeDefined(), soon)
  textFromClient(world, scope_id, { from: '+15415550177', body: 'Are you taking new clients?' })
  await readFeeds(page)
  await go(page, '/messages')
  await page.getByText('Are you taking new clients?').first().waitFor()
}

/**
 * The world holds lines of other practices as well, which would spoil the count.
 */
const linesOf = ({ world }: Service) => lineRecords(world).filter(({ practiceId }) => practiceId === 'juniper')

test('a new practice gets from its sign-in to its first readable text, across a restart and a lost answer', async () => {
  const service = await serve()
  const { world } = service
  const kivo = await launchKivo({ service, build: 'line-only' })
  await signIn(kivo, NORA)
  await (await kivo.screen()).getByRole('heading', { name: 'Welcome, Juniper Therapy' }).waitFor()
  // The application is killed as soon as the welcome is shown, so what the next start needs must
  // have been stored by then. Afterwards unlocking is enough, without a new sign-in.
  await kivo.killApplication()
  await kivo.startAgain()

  const page = await kivo.screen()
  await unlock(page)
  await page.getByRole('heading', { name: 'Welcome, Juniper Therapy' }).waitFor()
  await page.getByLabel('Entity type').click()
  await page.getByTitle('PLLC').click()
  // Only the last four digits are looked for in the practice's details below, as 6789.
  await page.getByLabel('EIN').fill('123456789')
  await button(page, 'Continue').click()

  await page.getByPlaceholder('Area code').fill('541')
  await page.keyboard.press('Enter')
  await page.getByText('(541) 555-0130').click()
  await page.getByLabel('Line display name').fill('Main Office')
  await button(page, 'Continue').click()

  await page.getByLabel('Line owner').click()
  await page.getByTitle('Nora Quist').click()
  await button(page, 'Review').click()

  // The first press opens the 911 panel instead of ordering. The number is ordered by the second
  // press, once an address is saved and the notice acknowledged.
  await button(page, 'Provision Number').click()
  const panel = page.getByRole('dialog')
  await panel.getByText('How 911 works in Kivo').waitFor()
  await panel.getByRole('button', { name: 'Add' }).click()
  await page.getByLabel('Street address').fill('9 Oak St')
  await page.getByLabel('City').fill('Eugene')
  await page.getByLabel('State').fill('OR')
  await page.keyboard.press('Enter')
  await page.getByLabel('ZIP code').fill('97401')
  await button(page, 'Check and use').click()
  await page.getByRole('checkbox').last().check()
  await button(page, 'Save and continue').click()
  // The panel has to be gone before the button behind it is pressed again.
  await panel.waitFor({ state: 'detached' })

  // Set just before the order, so that the line is made but the app doesn't hear of it.
  service.router.fail('POST /lines', { kind: 'lost-answer' })
  await button(page, 'Provision Number').click()
  await page.getByText('Number Provisioned!').waitFor()

  await button(page, 'Set Up: Call Routing').click()
  await button(page, 'Save Routing').click()
  // Saving the routing without changing it stores the defaults that are checked below.
  await page.getByText('1 of 6 configured').waitFor()
  await button(page, 'Skip: Practice Information').waitFor()
  await button(page, 'Finish Setup').click()
  await page.getByRole('button', { name: 'Nora Quist' }).waitFor()

  // A repeated order would leave a second line in others.
  const [line, ...others] = linesOf(service)
  expect(others).toEqual([])
  expect(line).toMatchObject({ number: '+15415550130', displayName: 'Main Office', members: ['kivo:nora'] })
  expect(line?.fields?.forwarding_rule).toMatchObject({ ring_targets: 'both', default_mode: 'voicemail' })
  expect(practiceDetailsOf(world, 'juniper').business).toMatchObject({ entity_type: 'pllc', ein_last4: '6789' })
  await clientWritesTo(service, page, line?.id ?? '')
})

test('a number that was bought without Kivo hearing of it is its owner’s after the next start', async () => {
  const service = await serve()
  const kivo = await launchKivo({ service, build: 'line-only' })
  const first = await signIn(kivo, NORA)
  await first.getByRole('heading', { name: 'Welcome, Juniper Therapy' }).waitFor()
  // The order below skips the screens, so the emergency address and its acknowledgement are
  // written straight into the records.
  const office = { id: 'office', text: '9 Oak St, Eugene, OR 97401' }
  const emergency = { addresses: [office], default_id: office.id, acknowledged: true }
  Object.assign(emergencyRecords(service.world, 'juniper'), emergency)
  service.router.fail('POST /lines', { kind: 'lost-answer' })
  // With the list failing as well, for as long as heal isn't called, the app can't look up whether
  // the number was bought. The order therefore ends as UNKNOWN.
  service.router.fail('GET /lines', refusing(503, 'DOWN'), Infinity)
  const people = '{ assignedMembers: [{ userId: "kivo:nora", role: "owner" }] }'
  await expect(run(first, `lines.provision('+15415550130', 'Main Office', ${people})`)).rejects.toThrow('UNKNOWN')
  // The line exists at this point, but nobody is a member of it yet.
  expect(linesOf(service)).toMatchObject([{ members: [] }])
  await kivo.killApplication()
  // The service must be well again before the start, which is when the app finds the line and
  // gives it to its owner.
  service.router.heal()
  await kivo.startAgain()

  const page = await kivo.screen()
  await unlock(page)
  await page.getByRole('button', { name: 'Nora Quist' }).waitFor()
  const [line] = linesOf(service)
  expect(line?.members).toEqual(['kivo:nora'])
  await clientWritesTo(service, page, line?.id ?? '')
})
