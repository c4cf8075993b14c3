import { expect, test, vi } from 'vitest'

import { currentVersion, keyOf } from '#standin/keyRecords.ts'
import { lineRecords } from '#standin/lines.ts'
import { textFromClient } from '#standin/messages.ts'
import { practiceDetailsOf } from '#standin/practice/practiceDetails.ts'

import { readFeeds } from './support/atTheDesk.ts'
import { launchKivo } from './support/launch.ts'
import { PASSWORD } from './support/portal.ts'
import { signIn } from './support/signIn.ts'
import { button, go, serve, soon } from './support/steps.ts'

const NORA = { email: 'nora@example.com' }

test('a new practice gets from its sign-in to its first readable text, across a restart and a lost answer', async () => {
  const service = await serve()
  const { world } = service
  const kivo = await launchKivo({ service, build: 'line-only' })
  await signIn(kivo, NORA)
  await (await kivo.screen()).getByRole('heading', { name: 'Welcome, Juniper Therapy' }).waitFor()
  await kivo.killApplication()
  await kivo.startAgain()

  const page = await kivo.screen()
  await page.getByPlaceholder('Password').fill(PASSWORD)
  await page.keyboard.press('Enter')
  await page.getByRole('heading', { name: 'Welcome, Juniper Therapy' }).waitFor()
  await page.getByLabel('Entity type').click()
  await page.getByTitle('PLLC').click()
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
  await panel.waitFor({ state: 'detached' })

  service.router.fail('POST /lines', { kind: 'lost-answer' })
  await button(page, 'Provision Number').click()
  await page.getByText('Number Provisioned!').waitFor()

  await button(page, 'Set Up: Call Routing').click()
  await button(page, 'Save Routing').click()
  await page.getByText('1 of 6 configured').waitFor()
  await button(page, 'Finish Setup').click()
  await page.getByRole('button', { name: 'Nora Quist' }).waitFor()

  const [line, ...others] = lineRecords(world).filter(({ practiceId }) => practiceId === 'juniper')
  expect(others).toEqual([])
  expect(line).toMatchObject({ number: '+15415550130', displayName: 'Main Office', members: ['kivo:nora'] })
  expect(line?.fields?.forwarding_rule).toMatchObject({ ring_targets: 'desktop', default_mode: 'voicemail' })
  expect(practiceDetailsOf(world, 'juniper').business).toMatchObject({ entity_type: 'pllc', ein_last4: '6789' })
  const scope_id = line?.id ?? ''
  await vi.waitFor(() => expect(currentVersion(keyOf(world, { scope_type: 'line', scope_id }))).toBeDefined(), soon)
  textFromClient(world, scope_id, { from: '+15415550177', body: 'Are you taking new clients?' })
  await readFeeds(page)
  await go(page, '/messages')
  await page.getByText('Are you taking new clients?').first().waitFor()
})
