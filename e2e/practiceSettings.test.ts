import type { Page } from 'playwright-core'
import { expect, test, vi } from 'vitest'

import { emailOf } from '#standin/email/emailRecords.ts'
import { emergencyRecords } from '#standin/emergencyAddresses.ts'
import { currentVersion, keyOf, keyRecords } from '#standin/keyRecords.ts'
import { controlRecords } from '#standin/lineControls.ts'
import { lineRecords, setFields } from '#standin/lines.ts'
import { messagingSettingsOf } from '#standin/practice/messagingSettings.ts'
import { practiceDetailsOf } from '#standin/practice/practiceDetails.ts'
import { refusing } from '#standin/router.ts'

import { arriving, sender } from './support/addresses.ts'
import { atTheDesk } from './support/atTheDesk.ts'
import { launchKivo } from './support/launch.ts'
import { choose, settled } from './support/settled.ts'
import { signIn } from './support/signIn.ts'
import { button, go, run, serve, soon, type Service } from './support/steps.ts'

const sees = (page: Page, text: string | RegExp) => page.getByText(text).first().waitFor(soon)
const toggle = (page: Page, name: string) => page.getByRole('switch', { name, exact: true }).click(soon)
const isOn = (page: Page, name: string) =>
  page.getByRole('switch', { name, exact: true }).getAttribute('aria-checked', soon)

const gone = (page: Page, text: string) => expect.poll(() => page.getByText(text).count(), soon).toBe(0)

const requestsTo = ({ router }: Service, path: string) => router.seen.filter((call) => call.path.startsWith(path))

test('a new 911 address reaches the lines that follow it, names one that was refused, and leaves a line’s own alone', async () => {
  const { service, page } = await atTheDesk()
  const { world, router } = service
  const fieldsOf = (lineId: string) => lineRecords(world).find(({ id }) => id === lineId)?.fields ?? {}
  emergencyRecords(world, 'willow').addresses.push({ id: 'branch', text: '9 Branch Rd, Salem, OR 97301' })
  for (const line of lineRecords(world))
    if (line.id === 'willow-dana') setFields(line, { emergency_address_id: 'branch' })

  await go(page, '/settings?tab=calling')
  await button(page, 'Change the 911 address').click(soon)
  await page.getByLabel('Street address').fill('77 NE Oak Ave')
  await page.getByLabel('City').fill('Portland')
  await page.getByRole('combobox', { name: 'State' }).fill('OR')
  await page.keyboard.press('Enter')
  await page.getByLabel('ZIP code').fill('97232')
  router.fail('PUT /lines/:id/emergency-address', refusing(503, 'DOWN'), 2)
  await button(page, 'Check and use').click()
  await sees(page, 'The old address is still registered for Front desk.')
  expect(fieldsOf('willow-front').emergency_updated_at).toBeUndefined()

  await button(page, 'Try again').click()
  await expect.poll(() => fieldsOf('willow-front').emergency_updated_at, soon).toBeTruthy()
  await gone(page, 'The old address')
  expect(fieldsOf('willow-dana').emergency_address_id).toBe('branch')
  await sees(page, '77 NE Oak Ave')

  // Cut to ten digits, it would be a stranger's number.
  await page.getByLabel('Phone number to block').fill('+44 20 7946 0958')
  await page.keyboard.press('Enter')
  await sees(page, 'Enter a 10-digit US number.')
  expect(requestsTo(service, '/practice/blocked-numbers').filter(({ method }) => method === 'POST')).toEqual([])
})

test('after two quick changes and a refused third, the screen and the service agree', async () => {
  const { service, page } = await atTheDesk()
  const route = 'PUT /practice/messaging-settings'
  await go(page, '/settings?tab=messaging')
  await page.getByRole('switch', { name: 'Quiet hours' }).waitFor(soon)
  service.router.fail(route, { kind: 'late', ms: 500 }, 2)
  service.router.fail(route, refusing(403, 'ADMIN_REQUIRED'))
  for (const name of ['Link previews', 'Quiet hours', 'Appointment reminders']) await toggle(page, name)
  await sees(page, 'Only the practice owner or an admin can change this.')
  expect([await isOn(page, 'Link previews'), await isOn(page, 'Quiet hours')]).toEqual(['false', 'false'])
  expect(await isOn(page, 'Appointment reminders')).toBe('true')
  expect(messagingSettingsOf(service.world, 'willow')).toMatchObject({
    link_previews: { enabled: false },
    quiet_hours: { enabled: false },
    reminders: { enabled: true },
  })
})

test('hours changed just before leaving are saved beside a colleague’s; a logo reaches the storage only if it may', async () => {
  const { service, page } = await atTheDesk()
  const { world } = service
  const ranges = [
    { start: '09:00', end: '12:00' },
    { start: '13:00', end: '17:00' },
  ]
  const hoursOf = () => controlRecords(world).hours.willow
  const hours = { timezone: 'America/Los_Angeles', weekly: { mon: ranges, tue: ranges }, closed_days: [] }
  controlRecords(world).hours.willow = hours

  await go(page, '/settings?tab=practice-details')
  await page.getByRole('combobox', { name: 'Tue closes again' }).waitFor(soon)
  controlRecords(world).hours.willow = { ...hours, closed_days: [{ date: '2031-11-27', reason: 'Thanksgiving' }] }
  await toggle(page, 'Open on Mon')
  await choose(page, 'Tue closes', '11:00 am')
  await go(page, '/settings?tab=brand')
  await expect.poll(hoursOf, soon).toMatchObject({
    weekly: { mon: [], tue: [{ start: '09:00', end: '11:00' }, ranges[1]] },
    closed_days: [{ date: '2031-11-27' }],
  })

  const picker = page.locator('input[type=file]')
  const png = (size: number) => Buffer.concat([Buffer.from([0x89, 0x50, 0x4e, 0x47]), Buffer.alloc(size - 4)])
  const pick = (size: number) => picker.setInputFiles({ name: 'logo.png', mimeType: 'image/png', buffer: png(size) })
  await pick(2 * 1024 * 1024 + 1)
  await sees(page, 'Logos can be up to 2 MB.')
  expect(requestsTo(service, '/uploads')).toEqual([])
  await pick(2 * 1024 * 1024)
  await button(page, 'Remove the logo').waitFor(soon)
  expect(requestsTo(service, '/storage').map(({ headers }) => headers.authorization)).toEqual([undefined])

  await page.getByLabel('Brand colour code').fill('#ffee00')
  await sees(page, 'Too light for white text. Choose a darker colour.')
  await page.getByLabel('Brand colour code').fill('#2f6db5')
  await expect.poll(() => practiceDetailsOf(world, 'willow').brand_color, soon).toBe('#2F6DB5')
})

test('a member without admin rights finds no control that would be refused', async () => {
  const service = await serve()
  const page = await signIn(await launchKivo({ service }), { email: 'sam@example.com' })
  await page.getByRole('complementary', { name: 'Main' }).waitFor(soon)
  const SECTIONS = {
    'practice-details': 'Only the practice owner or an admin can change these.',
    brand: 'Only the practice owner or an admin can change these.',
    team: 'Only owners and admins manage the team',
    calling: 'Only owners and admins can block or unblock numbers.',
    messaging: 'Only the practice owner or an admin can change these.',
  }
  const found: Record<string, number> = {}
  for (const [tab, text] of Object.entries(SECTIONS)) {
    await go(page, `/settings?tab=${tab}`)
    await sees(page, text)
    await gone(page, 'Loading…')
    await page
      .locator('.kivo-settings__body [aria-busy=true]')
      .first()
      .waitFor({ state: 'hidden', ...soon })
    const controls = page.locator('.kivo-settings__body').locator('button, input, textarea, [role=switch]')
    found[tab] = await controls.and(page.locator(':enabled')).count()
  }
  expect(found).toEqual({ 'practice-details': 0, brand: 0, team: 0, calling: 0, messaging: 0 })
})

test('whoever is removed hands their mail over and gets no key of what comes later; a lost answer invites nobody twice', async () => {
  const address = sender('sam', { kind: 'personal', owner_sub: 'kivo:sam' })
  const { service, kivo, page } = await atTheDesk({}, (prepared) => {
    const email = emailOf(prepared.world, 'willow')
    Object.assign(email, { offered: true, address: 'hello@mail.kivo.example', senders: [address] })
    for (const one of prepared.world.records.memberships) if (one.sub === 'kivo:sam') one.role = 'clinician'
  })
  const { world, router } = service
  const versions = () =>
    [
      { scope_type: 'line', scope_id: 'willow-front' },
      { scope_type: 'practice', scope_id: 'willow' },
    ].map((scope) => currentVersion(keyOf(world, scope))?.key_version)

  const sams = await signIn(await launchKivo({ service }), { email: 'sam@example.com' })
  const { request_id } = await run<{ request_id: string }>(sams, 'deviceLinks.requestOwn()')
  await run(page, `deviceLinks.approve('${request_id}', ['willow-front'])`)
  await run(sams, `deviceLinks.pollOwn('${request_id}')`)
  const samsDevice = world.records.devices.find(({ sub }) => sub === 'kivo:sam')?.deviceId
  const handedToSam = () => keyRecords(world).updates.filter(({ deviceId }) => deviceId === samsDevice)
  const opened = () => handedToSam().map(({ scope_id }) => scope_id)
  await vi.waitFor(() => expect(opened()).toEqual(expect.arrayContaining(['willow', 'willow-front'])), soon)
  const past = await vi.waitFor(() => arriving(service, address, 'From before'), soon)
  const readers = { op: 'set', sender_id: address.id, readers: ['kivo:dana'], added: ['kivo:dana'] }
  await vi.waitFor(
    async () => expect(await run(sams, `emailSenders.readers(${JSON.stringify(readers)})`)).toMatchObject({ ok: true }),
    soon,
  )

  await go(page, '/settings?tab=team')
  await button(page, 'More for Sam Okafor').click(soon)
  await page.getByRole('menuitem', { name: 'Remove from practice…' }).click(soon)
  await choose(page, 'Who gets sam@', 'Dana Reyes')
  await button(page, 'Continue').click()
  await sees(page, 'Sam stops getting calls and texts from Front desk line.')
  // The dialog is still opening, and would move away under the press.
  await settled(page)
  const before = handedToSam()
  await button(page, 'Remove Sam').click()
  await gone(page, 'Sam Okafor')
  await expect.poll(versions, soon).toEqual([2, 2])
  expect(handedToSam()).toEqual(before)
  await vi.waitFor(async () => expect(await kivo.desk.openMail(...past)).toEqual({ text: 'From before' }), soon)

  await button(page, 'Invite').click()
  await page.getByLabel('Email').fill(' lee@example.com ')
  router.fail('POST /practice/invites', { kind: 'lost-answer' })
  await page.keyboard.press('Enter')
  await sees(page, 'Check before you try again.')
  await page.getByRole('row', { name: /^lee@example.com Invite sent/, includeHidden: true }).waitFor(soon)
  expect(requestsTo(service, '/practice/invites').filter(({ method }) => method === 'POST')).toHaveLength(1)
})
