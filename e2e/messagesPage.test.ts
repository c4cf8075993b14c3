/*
 * Works Kivo's messages page as a person would and compares what it shows with what the service
 * really recorded. Clients' texts come in through textFromClient(), and sentTexts() holds what
 * went out, so a text that only looks sent, or went out twice, is noticed. Slow, lost and refused
 * answers are staged on the service's router before the action that should meet them. Many tests
 * start from withThread(), which leaves a conversation open with the text field focused, so they
 * can type at once. Every test opens its own desk and shares nothing with the others.
 */
import type { Page } from 'playwright-core'
import sharp from 'sharp'
import { expect, test, vi } from 'vitest'

import { unreachable } from '#standin/contacts/reach.ts'
import { changeLine, lineRecords } from '#standin/lines.ts'
import { limitReached, sentTexts, textFromClient } from '#standin/messages.ts'
import { refusing } from '#standin/router.ts'

import { atTheDesk } from './support/atTheDesk.ts'
import { accessibilityFaults } from './support/axe.ts'
import { launchKivo } from './support/launch.ts'
import { confirm } from './support/settled.ts'
import { signIn } from './support/signIn.ts'
import { button, go, run, soon } from './support/steps.ts'

const FRONT = 'willow-front'
const SEND = 'POST /lines/:id/sms/send'
/**
 * One number in two forms: the first is how the service stores it, the second how the page labels
 * the thread and its field.
 */
const [CLIENT, CLIENT_SHOWN] = ['+15035550142', '(503) 555-0142']

const listIn = (page: Page) => page.getByRole('list', { name: 'Conversations, newest first' })
/**
 * Playwright matches a name given as a string anywhere in the accessible name, so a few words from
 * the middle of a row are enough to find it.
 */
const rowOf = (page: Page, words: string) => listIn(page).getByRole('button', { name: words })

/** The page with the thread of a client who has just texted. */
async function withThread() {
  const desk = await atTheDesk()
  const { service, page } = desk
  await go(page, '/messages')
  await listIn(page).waitFor()
  // The text is sent only when the list is on screen, so it arrives at an open page.
  textFromClient(service.world, FRONT, { from: CLIENT, body: 'Can I come at 4?' })
  await rowOf(page, 'unread. Can I come at 4?').click()
  await rowOf(page, 'Front desk. Can I come at 4?').waitFor()
  const field = page.getByRole('textbox', { name: `Text ${CLIENT_SHOWN}` })
  return { ...desk, field, log: page.getByRole('log', { name: `Texts with ${CLIENT_SHOWN}` }) }
}

test('a reply shows at once, and arrives once however often it is sent again after a lost answer', async () => {
  const { service, page, field, log } = await withThread()
  // Without the feed, nothing tells this computer that a text went out.
  const stopFeed = () => service.router.fail('GET /lines/:id/envelopes', refusing(503, 'UNAVAILABLE'), Infinity)
  stopFeed()
  // A lost answer means that the service took the text but the page never hears of it. Four of
  // them outlast the first send and the press of "Send again", which therefore reports a failure.
  service.router.fail(SEND, { kind: 'lost-answer' }, 4)
  await page.keyboard.type('4 works\n')
  await button(page, 'Send again').click()
  await page.getByText('Couldn’t send it again. Try again.').waitFor()
  await page.evaluate("dispatchEvent(new Event('focus'))")
  await button(page, 'Send again').waitFor({ state: 'detached' })
  // Several requests carried the same text, yet the service may keep only one and the thread may
  // show only one.
  expect([sentTexts(service.world).length, await log.getByText('4 works').count()]).toEqual([1, 1])

  // What is typed while a slow send runs is neither sent nor wiped, even if the pane is left meanwhile.
  service.router.heal()
  // heal() also removes the failure that stopped the feed, so it is put back.
  stopFeed()
  // hold() keeps the send waiting until the returned function is called, which gives the test time
  // to type, leave the thread and come back while the text is still "Sending".
  const answer = service.router.hold(SEND)
  await field.fill('See you')
  await field.press('Enter')
  await log.getByText('Sending').waitFor()
  // The line break presses Enter during the running send. It must neither send the second text nor
  // add a line to it.
  await page.keyboard.type('One more thing\n')
  await go(page, '/messages/%2B15035550199')
  await rowOf(page, 'Draft: One more thing').click()
  await log.getByText('Sending').waitFor()
  answer()
  await log.getByText('Sending').waitFor({ state: 'detached' })
  // The two texts are "4 works" and "See you". The words typed in between are still in the field
  // as a draft.
  expect([sentTexts(service.world).length, await field.inputValue()]).toEqual([2, 'One more thing'])
  expect(await log.getByText('See you').count()).toBe(1)
})

test('a text waits until its picture is uploaded, and then shows it in the thread', async () => {
  const { service, page, log } = await withThread()
  // A real picture is drawn, so the page has something it can decode and show.
  const buffer = await sharp({ create: { width: 64, height: 48, channels: 3, background: 'teal' } })
    .png()
    .toBuffer()
  await page.locator('input[type=file]').setInputFiles({ name: 'map.png', mimeType: 'image/png', buffer })
  service.router.fail('POST /lines/:id/media/upload', refusing(503, 'UNAVAILABLE'))
  await button(page, 'Send').click()
  await log.getByText('Not sent yet.').waitFor()
  await log.getByRole('button', { name: 'Open photo map.png' }).click()
  await page.getByRole('dialog').getByRole('img', { name: 'map.png' }).waitFor()
  // Exactly one text, with its picture attached, may have gone out. Had the words left before the
  // upload succeeded, the record would show no media or there would be two.
  expect(sentTexts(service.world)).toMatchObject([{ media: 1 }])
})

test('200 texts that arrive during typing move neither the draft, the caret, the focus nor what is being read', async () => {
  const { service, page, field, log } = await withThread()
  const text = (from: string, body: string) => textFromClient(service.world, FRONT, { from, body })
  // Sixty other conversations and sixty texts in the open one make both the list and the thread
  // long enough to scroll away from their newest end.
  for (let at = 0; at < 60; at += 1) text(`+1503555${1000 + at}`, `Waiting ${at}.`)
  for (let at = 0; at < 60; at += 1) text(CLIENT, `Earlier ${at}.`)
  await log.getByText('Earlier 59.').waitFor()
  await field.fill('Dear , see you')
  // Position 5 lies right after "Dear ", so the letters have to land between it and the comma. A
  // caret that jumps would scatter them.
  await page.evaluate('document.activeElement.setSelectionRange(5, 5)')
  // One text in the thread and one row in the list stand for what is being read. Their heights on
  // screen are compared before and after, rounded to whole pixels.
  const beingRead = [log.getByText('Earlier 10.'), rowOf(page, 'Waiting 40.')]
  for (const one of beingRead) await one.evaluate((element) => element.scrollIntoView({ block: 'center' }))
  const places = () => Promise.all(beingRead.map(async (one) => Math.round((await one.boundingBox())?.y ?? Number.NaN)))
  const before = await places()

  const typed = 'Maya Chen and family'
  // The name has 20 characters and each brings ten texts, which makes 200. The fourth letter, at
  // index 3, brings texts 30 to 39. Odd ones go to the open thread and even ones start new
  // conversations, so both views grow while the letter is typed.
  for (const [letterAt, letter] of Array.from(typed).entries()) {
    for (let at = letterAt * 10; at < letterAt * 10 + 10; at += 1)
      text(at % 2 ? CLIENT : `+1503555${2000 + at}`, `Later ${at}.`)
    await page.keyboard.type(letter, { delay: 60 })
  }
  // Number 199 is odd, so the last text belongs to the open thread and can be awaited there. The
  // exclamation mark typed after it proves that focus and caret survived them all.
  await log.getByText('Later 199.').waitFor()
  await page.keyboard.type('!')
  expect(await field.inputValue()).toBe(`Dear ${typed}!, see you`)
  expect(await places()).toEqual(before)

  await button(page, 'New messages').click()
  // A hostile text doesn't stall the page, and the view follows it to its end.
  text(CLIENT, `https://a.org/${')'.repeat(50_000)}x ${'W'.repeat(1_000_000)} ${'[b.org] '.repeat(5000)}<b>end</b>`)
  await log.getByText('<b>end</b>').waitFor()
  // A scrollTop of 0 is the newest end of this log and not its top, as in a box that is laid out
  // in reverse.
  expect(await log.evaluate((element) => element.scrollTop)).toBe(0)
})

test('a conversation opens at the first unread text if they don’t all fit, and an answer leads to its end', async () => {
  const { service, page } = await atTheDesk()
  await go(page, '/messages')
  for (let at = 0; at < 40; at += 1) textFromClient(service.world, FRONT, { from: CLIENT, body: `Tonight ${at}.` })
  await rowOf(page, 'unread. Tonight 39.').click()
  const log = page.getByRole('log', { name: `Texts with ${CLIENT_SHOWN}` })
  // Gives the distance in pixels from the top edge of the log to a text. If either of them has no
  // box the result is null, which the number comparisons reject.
  const placeOf = async (words: string) => {
    const [box, view] = [await log.getByText(words).boundingBox(), await log.boundingBox()]
    return box && view && box.y - view.y
  }
  await button(page, 'New messages').waitFor()
  // The first of the 40 texts has to lie within the top 60 pixels of the view: not scrolled out
  // above, and not pushed further down.
  expect(await placeOf('Tonight 0.')).toBeGreaterThanOrEqual(0)
  expect(await placeOf('Tonight 0.')).toBeLessThan(60)
  await page.mouse.move(700, 300)
  // Opening the thread must not mark it all as read while the latest texts are still out of view,
  // so the row keeps its "unread."
  await rowOf(page, 'unread. Tonight 39.').hover()

  await page.keyboard.type('I’m calling you now\n')
  await rowOf(page, 'You: I’m calling you now').waitFor()
  await log.getByText('Sending').waitFor({ state: 'detached' })
  expect(await log.evaluate((element) => element.scrollTop)).toBe(0)
})

test('a scheduled text to three names the one who opted out, and cancelling leaves none', async () => {
  const { service, page } = await atTheDesk({ livedIn: true })
  unreachable(service.world, 'willow').optedOut.push('+15035550102')
  // A desk that is lived in already has sent texts. Their number is kept so that the final check
  // looks only at the new ones.
  const earlier = sentTexts(service.world).length
  await go(page, '/messages/%2B15035550101')
  const add = page.getByRole('combobox', { name: 'Add a person by name or number' })
  await add.pressSequentially('maya')
  // Enter has to wait for the suggestion, since it is meant to pick Maya and not the bare letters
  // typed so far.
  await page.getByRole('option', { name: /^Maya Chen, \(/ }).waitFor({ state: 'attached' })
  await add.press('Enter')
  await add.pressSequentially('911\n')
  await page.getByText('Texting 911 isn’t available from Kivo. Call 911 instead.').waitFor()
  await button(page, 'Remove 911').click()
  await button(page, 'Paste a list of numbers').click()
  // The list mixes number formats and separators. Two numbers are taken from it, and the British
  // one has to stay in the box.
  await page.keyboard.type('503.555.0102, (503) 555-0142\n+44 20 7946 0958')
  await button(page, 'Add numbers').click()
  // Nothing of the list is left out unnoticed.
  const unread = page.getByRole('textbox', { name: 'Numbers to add' })
  expect(await unread.inputValue()).toBe('+44 20 7946 0958')
  await unread.clear()
  // The thread's own 0101, Maya, and 0102 make three people. The pasted 0142 is Maya's number
  // again and must not count twice, so without 0102 two are left.
  await page.getByText('(503) 555-0102 asked not to be texted, so they won’t get this. 2 people will.').waitFor()

  await button(page, 'Quick replies').click()
  await page.getByRole('menuitem', { name: 'Confirmed' }).click()
  await button(page, 'Send later').click()
  await page.getByRole('group', { name: 'Send later' }).getByRole('button', { name: 'Set time' }).click()
  await vi.waitFor(async () => expect(await accessibilityFaults(page)).toEqual([]), soon)
  // With a time set, Enter must not send anything yet. It opens a dialog that shows the text and
  // asks for confirmation.
  await page.getByRole('textbox', { name: 'Message' }).press('Enter')
  await page.getByRole('dialog').getByText('You’re all set. See you at your visit.').waitFor()
  await confirm(page, 'Schedule for 2 people')
  await page.getByRole('list', { name: 'Who won’t get this text' }).getByText('(503) 555-0102').waitFor()
  await button(page, 'Cancel these texts').click()
  await confirm(page, 'Cancel texts')
  await page.getByText('Cancelled. Nobody will get it.').waitFor()
  // There is one record per person who could be texted and none for 0102. Cancelling marks the
  // records and doesn't remove them.
  expect(sentTexts(service.world).slice(earlier)).toMatchObject([{ cancelled: true }, { cancelled: true }])
})

test('a text refused for the daily limit stays in its thread, pauses New text, and can be sent again', async () => {
  const { service, page, log } = await withThread()
  limitReached(service.world, 'willow').reached = true
  await page.keyboard.type('4 works\n')
  await log.getByText('Not sent.').waitFor()
  // The text may read so a moment before the page hears why.
  await page.getByText('Your practice has reached today’s texting limit.').waitFor()
  await go(page, '/messages/%2B15035550199')
  await page.getByRole('heading', { name: 'Outgoing texts are paused' }).waitFor()

  // Only the service's side changes here. The page still has to be asked to send the text again.
  limitReached(service.world, 'willow').reached = false
  // slice(2) turns +15035550142 into 5035550142, so the thread is also found by a plain ten-digit
  // number.
  await go(page, `/messages/${CLIENT.slice(2)}`)
  // Two quick clicks may produce only one text. The full sync that follows gives a second copy its
  // chance to turn up before the count.
  await button(page, 'Send again').dblclick()
  await page.getByText('Sent again').waitFor()
  await run(page, 'lineSync.syncAll()')
  expect(sentTexts(service.world)).toHaveLength(1)
})

test('the composer follows when a line loses or gains its approval for texting', async () => {
  const { service, field } = await withThread()
  // The line starts with approval, so it is taken away first. The other way round, the first round
  // would pass without any change.
  for (const sms_enabled of [false, true]) {
    for (const line of lineRecords(service.world)) changeLine(service.world, line, { sms_enabled })
    await vi.waitFor(async () => expect(await field.isVisible()).toBe(sms_enabled), soon)
  }
})

test('a new colleague sees a line’s earlier texts once their computer is approved, and can reply until they leave the line', async () => {
  const { service, page, log } = await withThread()
  // The second Kivo gets the same service, so both computers work on the same lines and texts.
  const sams = await signIn(await launchKivo({ service }), { email: 'sam@example.com' })
  await go(sams, '/messages')
  await sams.getByText('Kivo can’t open messages here yet').waitFor()
  await vi.waitFor(() => expect(service.signal.listening()).toBe(2), soon)
  // The order matters: Sam's computer asks, the first one approves that request for the front
  // desk's line, and Sam's then collects the answer.
  const { request_id } = await run<{ request_id: string }>(sams, 'deviceLinks.requestOwn()')
  await run(page, `deviceLinks.approve('${request_id}', ['${FRONT}'])`)
  await run(sams, `deviceLinks.pollOwn('${request_id}')`)

  await rowOf(sams, 'Can I come at 4?').click()
  await sams.getByRole('textbox', { name: `Text ${CLIENT_SHOWN}` }).pressSequentially('4 works\n')
  // This log belongs to the first computer, so Sam's reply has travelled through the service to a
  // colleague.
  await log.getByText('4 works').waitFor()

  await run(page, `lines.removeMember('${FRONT}', 'kivo:sam')`)
  // The focus event gives Sam's page an occasion to notice that the membership is gone.
  await sams.evaluate(`dispatchEvent(new Event('focus'))`)
  await sams.getByText('You can’t text from this line any more').waitFor()
})

test('without room for both, the list and the thread take turns, and a text can be written', async () => {
  const { service, page, field } = await withThread()
  // The smallest window at 200 % zoom.
  await page.setViewportSize({ width: 512, height: 384 })
  expect((await field.boundingBox())?.width).toBeGreaterThan(200)
  await field.fill('4 works')
  await button(page, 'Send').click()
  await vi.waitFor(() => expect(sentTexts(service.world)).toHaveLength(1), soon)
  // The exact name within the main area is needed because "Messages" would otherwise also match a
  // button such as "New messages".
  await page.getByRole('main').getByRole('button', { name: 'Messages', exact: true }).click()
  await rowOf(page, '4 works').click()
  await field.waitFor()
})
