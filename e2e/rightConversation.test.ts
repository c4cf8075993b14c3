import type { Page } from 'playwright-core'
import { expect, test, vi } from 'vitest'

import type { OwnLinkRequest } from '#shared/account/deviceLinks.ts'
import type { DecryptedMessage } from '#shared/messages/messages.ts'
import { landlines, sentTexts, textFromClient } from '#standin/messages.ts'

import { atTheDesk, readFeeds } from './support/atTheDesk.ts'
import { launchKivo } from './support/launch.ts'
import { signIn, unlock } from './support/signIn.ts'
import { go, run, soon } from './support/steps.ts'

const FRONT = 'willow-front'
const DANAS = 'willow-dana'
/**
 * One number in two forms: the first goes into conversation ids, the second into the labels on
 * screen.
 */
const [MAYA, MAYA_SHOWN] = ['+15035550142', '(503) 555-0142']
const JORDAN = '+15035550157'

const conversations = (page: Page) => page.getByRole('list', { name: 'Conversations, newest first' })
const textWith = (name: string) => `Text ${name}`

test('every text and every answer go to whom and from where it seems, on both computers', async () => {
  const { service, kivo, page } = await atTheDesk()
  const { world } = service
  const other = await signIn(await launchKivo({ service }))
  // The approval needs the id from this request, and the poll needs the approval, so the three
  // calls can't change places.
  const own = await run<OwnLinkRequest>(other, 'deviceLinks.requestOwn()')
  await run(page, `deviceLinks.approve('${own.request_id}', ['${FRONT}', '${DANAS}'])`)
  await run(other, `deviceLinks.pollOwn('${own.request_id}')`)
  await readFeeds(other)

  // A carrier's refusal comes after the service has taken the text.
  landlines(world).push(JORDAN)
  await run(page, `messages.send('${FRONT}', '${JORDAN}', 'See you at 4')`)
  await go(page, '/messages')
  await conversations(page).getByRole('button', { name: 'Not sent: See you at 4' }).waitFor()
  // Read on the second computer, so a match shows that the state got there too, not just to the
  // sender's screen.
  const newestOn = async (line: string, phone: string) =>
    (await run<DecryptedMessage[]>(other, `messages.listDecrypted('${line}::${phone}')`)).at(-1)
  await vi.waitFor(async () => expect(await newestOn(FRONT, JORDAN)).toMatchObject({ status: 'rejected' }), soon)

  for (const from of ['ana@example.com', 'ben@example.com', 'Maya Chen'])
    textFromClient(world, FRONT, { from, body: `Hello from ${from}` })
  // One number writes to both lines, so the phone alone can't tell these two threads apart.
  for (const line of [DANAS, FRONT]) textFromClient(world, line, { from: MAYA, body: `Hello ${line}` })
  await conversations(page).getByRole('button', { name: 'Sender “Maya Chen”' }).waitFor()
  await conversations(page).getByRole('button', { name: 'Hello from ben@example.com' }).click()
  await page.getByRole('log', { name: 'Texts with ben@example.com' }).getByText('Hello from ben@example.com').waitFor()
  expect(await page.getByRole('log').getByText('Hello from ana@example.com').count()).toBe(0)

  // As a click on the notice does. What is typed meanwhile doesn't reach whoever was open before.
  await page.evaluate(
    `dispatchEvent(new CustomEvent('kivo-navigate', { detail: '/conversations/${DANAS}%3A%3A%2B15035550142' }))`,
  )
  // No field is clicked first. The path decodes to willow-dana::+15035550142, and the keystrokes
  // must end up in that thread's field.
  await page.keyboard.type('On my way')
  const field = page.getByRole('textbox', { name: textWith(MAYA_SHOWN) })
  await vi.waitFor(async () => expect(await field.inputValue()).toBe('On my way'), soon)
  const buffer = Buffer.from(
    'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==',
    'base64',
  )
  await page.locator('input[type=file]').setInputFiles({ name: 'map.png', mimeType: 'image/png', buffer })
  // Held before Enter, so that the kill falls while the picture is still under way.
  service.router.hold('POST /lines/:id/media/upload')
  await page.keyboard.press('Enter')
  const uploads = () => service.router.seen.filter(({ path }) => path.endsWith('/media/upload'))
  await vi.waitFor(() => expect(uploads()).toHaveLength(1), soon)
  await kivo.killApplication()

  service.router.heal()
  await kivo.startAgain()
  await unlock(await kivo.screen())
  const arrived = { body: 'On my way', attachments: [{ filename: 'map.png' }] }
  await vi.waitFor(async () => expect(await newestOn(DANAS, MAYA)).toMatchObject(arrived), soon)
  expect(sentTexts(world).at(-1)).toMatchObject({ lineId: DANAS, media: 1 })
  // One text to Jordan and one to Maya; a third would mean that the restart had sent something
  // again.
  expect(sentTexts(world)).toHaveLength(2)
})
