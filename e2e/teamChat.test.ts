import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

import type { Page } from 'playwright-core'
import sharp from 'sharp'
import { expect, test, vi } from 'vitest'

import { keyRecords } from '#standin/keyRecords.ts'
import { createTeamChannel, postTeamMessage, teamRecords } from '#standin/team/teamChat.ts'

import { atTheDesk } from './support/atTheDesk.ts'
import { accessibilityFaults } from './support/axe.ts'
import { filesWith } from './support/filesWith.ts'
import { launchKivo } from './support/launch.ts'
import { signIn } from './support/signIn.ts'
import { button, go, run, soon, type Service } from './support/steps.ts'

const DANA = { id: 'kivo:dana', name: 'Dana Reyes' }
const SAM = { id: 'kivo:sam', name: 'Sam Okafor' }

const openChannel = ({ world }: Service, name = 'general') =>
  createTeamChannel(world, 'willow', { name, visibility: 'general', created_by: DANA.id, members: [] }).id

const log = (page: Page, name = 'general') => page.getByRole('log', { name: `Messages in ${name}` })
const field = (page: Page, name = 'general') => page.getByRole('textbox', { name: `Message #${name}` })
const row = (page: Page, name: string | RegExp) =>
  page.getByRole('navigation', { name: 'Conversations' }).getByRole('button', { name })

/** Dana's team chat, with one message from Sam in "general". */
async function inTeamChat() {
  const desk = await atTheDesk()
  const general = openChannel(desk.service)
  postTeamMessage(desk.service.world, 'willow', SAM, { channelId: general }, { body: 'Good morning' })
  await go(desk.page, '/team-chat')
  await log(desk.page).getByText('Good morning').waitFor()
  return { ...desk, general }
}

async function samsComputer({ service, page }: Awaited<ReturnType<typeof atTheDesk>>) {
  const kivo = await launchKivo({ service })
  const sams = await signIn(kivo, { email: 'sam@example.com' })
  const { request_id } = await vi.waitUntil(() => keyRecords(service.world).requests[0], { ...soon, timeout: 30_000 })
  await run(page, `deviceLinks.approve('${request_id}', ['willow-front'])`)
  await run(sams, `deviceLinks.pollOwn('${request_id}')`)
  await vi.waitFor(async () => expect(await run(sams, 'people.state()')).toBe('ready'), soon)
  return { kivo, sams }
}

test('two colleagues exchange a mention, a picture and a contact card, which nobody else can read', async () => {
  const desk = await inTeamChat()
  const { kivo, page, service } = desk
  const { kivo: samsKivo, sams } = await samsComputer(desk)
  await run(page, `people.create({ first_name: 'Maya', last_name: 'Chen', phones: ['+15035550142'] })`)
  const picture = join(mkdtempSync(join(tmpdir(), 'kivo-team-')), 'floor plan.png')
  await sharp({ create: { width: 60, height: 40, channels: 3, background: 'teal' } }).toFile(picture)

  await kivo.desk.answer('files', [picture])
  await button(page, 'File or photo').click()
  await button(page, 'Remove floor plan.png').waitFor()
  await button(page, 'Contact').click()
  await page.getByRole('option', { name: 'Maya Chen' }).click()
  await field(page).fill('The new room, @sa')
  await page.getByRole('option', { name: 'Sam Okafor' }).click()
  await field(page).press('Enter')
  await log(page).getByRole('img', { name: 'floor plan.png' }).waitFor()
  expect(await accessibilityFaults(page)).toEqual([])

  await go(sams, '/team-chat')
  await log(sams).getByRole('img', { name: 'floor plan.png' }).waitFor()
  await log(sams).getByText('Maya Chen').waitFor()
  expect(await log(sams).getByText('@Sam').count()).toBe(1)

  const stored = JSON.stringify(service.world.records)
  for (const word of ['The new room', 'floor plan', 'Good morning']) {
    expect(stored).not.toContain(word)
    expect(filesWith(word, samsKivo.userData())).toEqual([])
  }

  // Deleted by Dana, it leaves Sam's screen too.
  await log(page).getByText('The new room').hover()
  await button(page, 'Message actions').last().click()
  await page.getByRole('menuitem', { name: 'Delete for everyone…' }).click()
  await button(page, 'Delete').click()
  await row(page, /Sam Okafor/).click()
  await log(sams).getByText('Maya Chen').waitFor({ state: 'detached' })
})

test('a message from a gap of the socket is announced once, and stays unread while the window is closed', async () => {
  const { kivo, page, service, general } = await inTeamChat()
  const readUpTo = () => teamRecords(service.world).read[DANA.id]?.[`channel:${general}`]
  await vi.waitFor(() => expect(readUpTo()).toBeTruthy(), soon)
  const before = readUpTo()
  void page.close({ runBeforeUnload: true })
  await vi.waitFor(async () => expect(await kivo.desk.windows()).toMatchObject([{ visible: false }]), soon)

  service.signal.answerHandshakes(false)
  service.signal.drop()
  const news = { body: 'The elevator is out', mentions: [DANA.id] }
  postTeamMessage(service.world, 'willow', SAM, { channelId: general }, news)
  service.signal.answerHandshakes(true)
  const announced = async () =>
    (await kivo.desk.recorded()).notices.filter(({ body }) => body === 'New message in Team chat')
  await vi.waitFor(async () => expect(await announced()).toHaveLength(1), { timeout: 60_000, interval: 100 })
  expect(readUpTo()).toBe(before)
})

test('another conversation’s draft survives a message that is still uploading its file', async () => {
  const { kivo, page, service } = await inTeamChat()
  openChannel(service, 'billing')
  const picture = join(mkdtempSync(join(tmpdir(), 'kivo-team-')), 'form.png')
  await sharp({ create: { width: 9, height: 9, channels: 3, background: 'teal' } }).toFile(picture)
  await kivo.desk.answer('files', [picture])
  await button(page, 'File or photo').click()
  await field(page).fill('The signed form')
  service.router.fail('POST /team/attachments/upload-url', { kind: 'late', ms: 2000 })
  service.router.fail('POST /team/messages', { kind: 'lost-answer' })
  await field(page).press('Enter')
  await page.evaluate("dispatchEvent(new Event('focus'))")
  await row(page, 'billing').click()
  await field(page, 'billing').fill('Invoices go out on Friday')
  await page.getByText('Couldn’t send. Try again.').waitFor()
  expect(await field(page, 'billing').inputValue()).toBe('Invoices go out on Friday')

  await row(page, /^general, draft/).click()
  await field(page).press('Enter')
  await vi.waitFor(async () => expect(await field(page).inputValue()).toBe(''), soon)
  expect(await log(page).getByText('The signed form').count()).toBe(1)
  expect(teamRecords(service.world).messages).toHaveLength(2)
  await row(page, 'billing, draft').waitFor()
})
