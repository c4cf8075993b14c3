/*
 * Plays a practice's team chat between Dana, whose screen most tests begin with, and her colleague
 * Sam. Sam is either a mere record that posts straight into the service's world, or a second
 * running Kivo set up by `samsComputer`. The tests act through the screens and then compare them
 * with the records in that world, which `newIn` narrows to what was added during the test. Held,
 * failed and dropped connections create the moments at which a message could be lost, doubled or
 * left behind as a draft.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

import type { Page } from 'playwright-core'
import sharp from 'sharp'
import { expect, onTestFinished, test, vi } from 'vitest'

import { MAX_FILE_BYTES } from '#shared/team/teamChat.ts'
import { HOUR_MS } from '#shared/time/day.ts'
import { keyRecords } from '#standin/keyRecords.ts'
import { createTeamChannel, postTeamMessage, teamRecords } from '#standin/teamChat.ts'

import { atTheDesk, readFeeds } from './support/atTheDesk.ts'
import { accessibilityFaults } from './support/axe.ts'
import { filesWith } from './support/filesWith.ts'
import { launchKivo } from './support/launch.ts'
import { confirm, settled } from './support/settled.ts'
import { signIn } from './support/signIn.ts'
import { button, go, newIn, run, serve, soon, type Service } from './support/steps.ts'

const DANA = { id: 'kivo:dana', name: 'Dana Reyes' }
const SAM = { id: 'kivo:sam', name: 'Sam Okafor' }

/**
 * Creates the channel directly in the service's world, past the screens, and returns just its id.
 * Calls that need the name, such as `log` and `field`, have to be given the same one.
 */
const openChannel = ({ world }: Service, name = 'general') =>
  createTeamChannel(world, 'willow', { name, visibility: 'general', created_by: DANA.id, members: [] }).id

/**
 * The removal is tied to the test that is running, so this has to be called from within a test.
 */
function ownFolder(): string {
  const folder = mkdtempSync(join(tmpdir(), 'kivo-team-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  return folder
}

const log = (page: Page, name = 'general') => page.getByRole('log', { name: `Messages in ${name}` })
const field = (page: Page, name = 'general') => page.getByRole('textbox', { name: `Message #${name}` })
const row = (page: Page, name: string | RegExp) =>
  page.getByRole('navigation', { name: 'Conversations' }).getByRole('button', { name })

/** Dana's team chat, with one message from Sam in "general". */
async function inTeamChat() {
  const desk = await atTheDesk()
  const general = openChannel(desk.service)
  // The snapshot is taken before Sam's greeting is posted, so `messages()` counts that greeting as
  // its first entry. Every expected length below includes it: 2 means the greeting and one more.
  const messages = newIn(() => teamRecords(desk.service.world).messages)
  postTeamMessage(desk.service.world, 'willow', SAM, { channelId: general }, { body: 'Good morning' })
  await go(desk.page, '/team-chat')
  await log(desk.page).getByText('Good morning').waitFor()
  return { ...desk, general, messages }
}

/**
 * Starts a second Kivo for Sam and gets it its keys: signing in leaves a key request at the
 * service, Dana's page approves it, and Sam's page then collects the approval. The steps can't
 * change places. The first request in the list is taken for Sam's, so no other may be waiting
 * there beforehand.
 */
async function samsComputer(
  { service, page }: Pick<Awaited<ReturnType<typeof atTheDesk>>, 'service' | 'page'>,
  build?: 'line-only',
) {
  const kivo = await launchKivo({ service, ...(build && { build }) })
  const sams = await signIn(kivo, { email: 'sam@example.com' })
  const { request_id } = await vi.waitUntil(() => keyRecords(service.world).requests[0], soon)
  // The approval names the front line alone, so that is the line whose key Sam's computer is given
  // here.
  await run(page, `deviceLinks.approve('${request_id}', ['willow-front'])`)
  await run(sams, `deviceLinks.pollOwn('${request_id}')`)
  return { kivo, sams }
}

test('two colleagues exchange a mention, a picture and a contact card, which nobody else can read', async () => {
  const desk = await inTeamChat()
  const { kivo, page, service } = desk
  const { kivo: samsKivo, sams } = await samsComputer(desk)
  await vi.waitFor(async () => expect(await run(sams, 'people.state()')).toBe('ready'), soon)
  // Both people get the same phone number and Adam comes first, so opening Maya's card by its
  // number alone could end at him.
  for (const first_name of ['Adam', 'Maya'])
    await run(page, `people.create({ first_name: '${first_name}', last_name: 'Chen', phones: ['+15035550142'] }, true)`)
  const picture = join(ownFolder(), 'floor plan.png')
  await sharp({ create: { width: 60, height: 40, channels: 3, background: 'teal' } }).toFile(picture)

  await kivo.desk.answer('files', [picture])
  await button(page, 'File or photo').click()
  await button(page, 'Remove floor plan.png').waitFor()
  await button(page, 'Contact').click()
  await page.getByRole('option', { name: 'Maya Chen · (503) 555-0142' }).click()
  await field(page).fill('The new room, @sa')
  await page.getByRole('option', { name: 'Sam Okafor' }).click()
  await field(page).press('Enter')
  await log(page).getByRole('img', { name: 'floor plan.png' }).waitFor()
  // The names to mention are still fading away.
  await settled(page)
  expect(await accessibilityFaults(page)).toEqual([])

  // Thirty more channels make the list longer than the window is high. Waiting for the last one,
  // room-29, makes sure that they are listed before the height is measured.
  for (let index = 0; index < 30; index++) openChannel(service, `room-${index}`)
  await row(page, /room-29/).waitFor()
  // The list of conversations scrolls, and never the whole window.
  expect(await page.evaluate<number>('document.documentElement.scrollHeight - innerHeight')).toBe(0)

  await go(sams, '/team-chat')
  await log(sams).getByRole('img', { name: 'floor plan.png' }).waitFor()
  await log(sams).getByText('Maya Chen').waitFor()
  expect(await log(sams).getByText('@Sam').count()).toBe(1)
  // Her brother shares the phone.
  await log(sams).getByRole('button', { name: 'Open', exact: true }).click()
  await sams.getByRole('heading', { name: 'Maya Chen' }).waitFor()
  await go(sams, '/team-chat')

  // The same words are looked for in two places: in everything the service has recorded, and in
  // the files of Sam's computer, which has just shown them. Neither may hold them in readable
  // form.
  const stored = JSON.stringify(service.world.records)
  for (const word of ['The new room', 'floor plan', 'Good morning']) {
    expect(stored).not.toContain(word)
    expect(filesWith(word, samsKivo.userData())).toEqual([])
  }

  // Deleted by Dana, it leaves Sam's screen too.
  await log(page).getByText('The new room').hover()
  await button(page, 'Message actions').last().click()
  await page.getByRole('menuitem', { name: 'Delete for everyone…' }).click()
  await confirm(page, 'Delete')
  await row(page, /Sam Okafor/).click()
  await log(sams).getByText('Maya Chen').waitFor({ state: 'detached' })
})

test('a message from a gap of the socket is announced once, and stays unread while the window is closed', async () => {
  const { kivo, page, service, general } = await inTeamChat()
  const { messages, read } = teamRecords(service.world)
  // Read afresh at each call, because the mark moves while the test runs. It is undefined as long
  // as Dana has read nothing in the channel.
  const readUpTo = () => read[DANA.id]?.[`channel:${general}`]
  // The time of Sam's greeting, the newest message so far. It is taken before the next one is
  // posted, so that the end of the test can tell whether the mark has moved past it.
  const before = messages.at(-1)?.created_at
  // Somebody looks at it.
  await page.mouse.move(600, 400)
  await vi.waitFor(() => expect(readUpTo()).toBe(before), soon)
  // Closing merely hides the window: the desktop still lists it, as not visible, and the page goes
  // on running and is used again below.
  void page.close({ runBeforeUnload: true })
  await vi.waitFor(async () => expect(await kivo.desk.windows()).toMatchObject([{ visible: false }]), soon)
  // Where there is no desktop, a hidden window keeps the focus.
  await page.evaluate('void (document.hasFocus = () => false)')

  // Handshakes are refused before the socket is dropped. The other way round, it could be back
  // before the message is posted, and the message would then arrive in the ordinary way instead of
  // falling into the gap.
  service.signal.answerHandshakes(false)
  service.signal.drop()
  const news = { body: 'The elevator is out', mentions: [DANA.id] }
  postTeamMessage(service.world, 'willow', SAM, { channelId: general }, news)
  service.signal.answerHandshakes(true)
  // Filtering by the text leaves other notices out of the count. The text itself gives away
  // neither the writer nor the content.
  const announced = async () =>
    (await kivo.desk.recorded()).notices.filter(({ body }) => body === 'New message in Team chat')
  await vi.waitFor(async () => expect(await announced()).toHaveLength(1), soon)
  // The message has to be in the log first. Compared any earlier, the mark would be unchanged
  // simply because nothing had arrived yet.
  await log(page).getByText(news.body).waitFor()
  expect(readUpTo()).toBe(before)
})

test('another conversation’s draft survives a message that is still uploading its file', async () => {
  const { kivo, page, service, messages } = await inTeamChat()
  openChannel(service, 'billing')
  const folder = ownFolder()
  const [picture, scan] = [join(folder, 'form.png'), join(folder, 'scan.pdf')]
  await sharp({ create: { width: 9, height: 9, channels: 3, background: 'teal' } }).toFile(picture)
  // One byte over the limit, which is the smallest file that has to be turned down. The picture
  // beside it is tiny, so just one of the two chosen files is at fault.
  writeFileSync(scan, Buffer.alloc(MAX_FILE_BYTES + 1))
  await kivo.desk.answer('files', [picture, scan])
  await button(page, 'File or photo').click()
  await field(page).fill('The signed form')
  // This first Enter sends nothing, because the large file is still attached. It brings up the
  // message about the size, and the real attempt follows once the file has been removed.
  await field(page).press('Enter')
  await page.getByText('scan.pdf is over 25 MB').waitFor()
  await button(page, 'Remove scan.pdf').click()
  // The upload stands still until `answer()` is called, which leaves time to open the other
  // conversation and type there. After that the message does reach the service, but its answer is
  // lost, so the screen reports a failure for something that has been stored.
  const answer = service.router.hold('POST /team/attachments/upload-url')
  service.router.fail('POST /team/messages', { kind: 'lost-answer' })
  await field(page).press('Enter')
  await page.evaluate("dispatchEvent(new Event('focus'))")
  await row(page, 'billing').click()
  await field(page, 'billing').fill('Invoices go out on Friday')
  answer()
  await page.getByText('Couldn’t send. Try again.').waitFor()
  expect(await field(page, 'billing').inputValue()).toBe('Invoices go out on Friday')

  // The failed message waits as a draft in its own conversation and is sent again from there. The
  // service has it already, so the count must stay at 2: Sam's greeting and this one message.
  await row(page, /^general, draft/).click()
  await field(page).press('Enter')
  await vi.waitFor(async () => expect(await field(page).inputValue()).toBe(''), soon)
  expect(await log(page).getByText('The signed form').count()).toBe(1)
  expect(messages()).toHaveLength(2)
  await row(page, 'billing, draft').waitFor()
})

test('a notice leads to its message, and a message sent from a page that was left leaves no draft to send again', async () => {
  const { page, service, general, messages } = await inTeamChat()
  await row(page, 'Sam Okafor').click()
  await page.getByText('No messages yet').waitFor()
  await row(page, 'general').click()
  const { world } = service
  const { message_id, thread } = postTeamMessage(world, 'willow', SAM, { recipientId: DANA.id }, { body: 'Call me' })
  await row(page, 'Sam Okafor, 1 unread').waitFor()
  await go(page, `/team-chat?thread=${encodeURIComponent(thread)}&message=${message_id}`)
  await page.locator('.kivo-team-message--flash', { hasText: 'Call me' }).waitFor()

  // The thread of a channel contains a colon, so it is encoded before it becomes part of the
  // address.
  await go(page, `/team-chat?thread=${encodeURIComponent(`channel:${general}`)}`)
  // The answer is held until the text field is gone from the screen. It then comes back to a page
  // that no longer exists, and the draft has to be cleared all the same.
  const answer = service.router.hold('POST /team/messages')
  await field(page).fill('On my way')
  await field(page).press('Enter')
  await go(page, '/contacts')
  await field(page).waitFor({ state: 'detached' })
  answer()
  await go(page, '/team-chat')
  await vi.waitFor(async () => expect(await field(page).inputValue()).toBe(''), soon)
  // Sam's greeting, his "Call me" and Dana's "On my way": a draft that had been sent again would
  // make it 4.
  expect(messages()).toHaveLength(3)
})

test('whoever has the line-only build reads what colleagues write to them and in channels, and their answer counts as one to that person', async () => {
  const desk = await inTeamChat()
  const { page, service, messages } = desk
  const records = teamRecords(service.world)
  for (const message of messages()) message.created_at = new Date(Date.now() - HOUR_MS).toISOString()
  const { sams } = await samsComputer(desk, 'line-only')
  await readFeeds(sams)
  await go(sams, '/team-chat')
  await sams.getByRole('log').getByText('Good morning').waitFor()
  // Deleted while nobody’s computer could hear of it.
  records.messages = records.messages.filter((message) => !messages().includes(message))
  // The message was taken out of the records without any event about it. Dropping the socket makes
  // the computer connect again, and the message has to leave the screen after that.
  service.signal.drop()
  await sams.getByRole('log').getByText('Good morning').waitFor({ state: 'detached' })

  // The message consists of a card and has no body. The number is stored as +15035550142 and shown
  // as (503) 555-0142.
  const cards = [{ type: 'contact', person_id: 'p', name: 'Maya Chen', line: '+15035550142', phone: '+15035550142' }]
  postTeamMessage(service.world, 'willow', DANA, { recipientId: SAM.id }, { extras: { cards } })
  await sams
    .getByRole('region', { name: 'Direct Messages' })
    .getByRole('button', { name: /Dana Reyes/ })
    .click()
  await sams.getByText('Maya Chen · (503) 555-0142').waitFor()
  await sams.getByRole('textbox', { name: 'Message Dana Reyes...' }).fill('I’ll call her now')
  await sams.keyboard.press('Enter')
  // Dana's page runs the full build, so this also shows that an answer written in the line-only
  // build is counted there as meant for her alone.
  await vi.waitFor(async () => expect(await run(page, 'teamChat.counts()')).toMatchObject({ forYou: 1 }), soon)
})

test('in the line-only build, a direct message reaches the colleague, a lost answer makes one channel and one message, and a private channel reaches whom it invites', async () => {
  const service = await serve()
  const page = await signIn(await launchKivo({ service, build: 'line-only' }))
  // The service's past has to be complete before `newIn` takes its snapshot. Messages added to it
  // later would be counted as sent by this test.
  await vi.waitUntil(service.hasPast, soon)
  const sent = newIn(() => teamRecords(service.world).messages)
  await readFeeds(page)
  const { sams } = await samsComputer({ service, page }, 'line-only')
  await go(page, '/team-chat')
  await button(page, 'New DM').click()
  await page.getByRole('textbox', { name: 'Message Sam Okafor...' }).fill('Are you in?')
  await page.keyboard.press('Enter')
  await readFeeds(sams)
  await go(sams, '/team-chat')
  await sams.getByRole('region', { name: 'Direct Messages' }).getByRole('button', { name: 'Dana Reyes' }).click()
  await sams.getByRole('textbox', { name: 'Message Dana Reyes...' }).fill('Until five')
  await sams.keyboard.press('Enter')
  const messages = page.getByRole('log')
  await messages.getByText('Until five').waitFor()
  expect(await messages.getByText('Are you in?').count()).toBe(1)

  // Both requests take effect at the service, and just their answers are lost. What the screens
  // then repeat must find the channel and the message that exist already instead of adding new
  // ones.
  for (const route of ['POST /team/channels', 'POST /lines/:id/team/send'])
    service.router.fail(route, { kind: 'lost-answer' })
  await button(page, 'New channel').click()
  await page.getByPlaceholder(/^e\.g\. Billing/).fill('Billing')
  await confirm(page, 'Create')
  const message = page.getByRole('textbox', { name: 'Message #Billing...' })
  await message.fill('Invoices go out on Friday')
  await message.press('Enter')
  await page.getByText('Failed to send').waitFor()
  await message.press('Enter')
  // `waitFor` fails when more than one element matches, so a message shown twice would end the
  // test here.
  await messages.getByText('Invoices go out on Friday').waitFor()
  // A channel’s message travels on each line of its writer.
  await vi.waitFor(() => expect(sent()).toHaveLength(4), soon)

  await button(page, 'New channel').click()
  await page.getByPlaceholder(/^e\.g\. Billing/).fill('Peers')
  await page.getByText('Only invited members can see and post').click()
  await page.getByRole('combobox', { name: 'Members' }).click()
  await page.keyboard.type('Sam')
  await page.keyboard.press('Enter')
  await page.getByText('Create a channel for your team').click()
  await button(page, 'Create').click()
  // Sam does nothing for this: the channel has to turn up on his open page because he was invited.
  await sams.getByRole('button', { name: 'Peers' }).waitFor(soon)
})
