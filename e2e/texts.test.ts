/*
 * Sends and receives clients' texts while connections, answers, clocks, the disk or the
 * application itself fail. Most tests call the bridge directly through `run`, without screens, and
 * break a single route of the service by `router.fail`. Each then compares two sides: the thread
 * as the computer shows it, and `sentTexts`, which lists what the service really took. Between
 * them they show whether a text was lost, sent twice or given a wrong status. What happens by
 * itself is waited for with `soon`.
 */
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'

import Sqlite from 'better-sqlite3'
import type { Page } from 'playwright-core'
import { expect, test, vi } from 'vitest'

import type { OwnLinkRequest } from '#shared/account/deviceLinks.ts'
import type { ConversationRecord, DecryptedMessage, SentMessage } from '#shared/messages/messages.ts'
import { DAY_MS } from '#shared/time/day.ts'
import { sentTexts, textFromClient } from '#standin/messages.ts'

import { atTheDesk, readFeeds } from './support/atTheDesk.ts'
import { filesWith } from './support/filesWith.ts'
import { launchMainProcess } from './support/launch.ts'
import { PASSWORD } from './support/portal.ts'
import { rowsOf } from './support/rowsOf.ts'
import { signIn } from './support/signIn.ts'
import { run, soon } from './support/steps.ts'

const FRONT = 'willow-front'
const MAYA = '+15035550142'
const WITH_MAYA = `${FRONT}::${MAYA}`
/** The carrier reports a second later that a text has arrived. */
const WENT_OUT = expect.stringMatching(/^(sent|delivered)$/) as string

/**
 * Conversations of other lines are left out, so that the counts below concern the front line
 * alone.
 */
const conversations = async (page: Page) =>
  (await run<ConversationRecord[]>(page, 'conversations.listAll()')).filter(({ line_id }) => line_id === FRONT)
const thread = (page: Page, id = WITH_MAYA) => run<DecryptedMessage[]>(page, `messages.listDecrypted('${id}')`)

test('what clients texted while the computer was off is there after the unlock, and unreadable on the disk', async () => {
  const { service, kivo } = await atTheDesk()
  const earlier = rowsOf(kivo, 'messages')
  await kivo.killApplication()
  // 180 texts from 60 numbers, three from each: the number that ends in 2059 sends the texts 59,
  // 119 and 179, which are expected in this order below.
  for (let at = 0; at < 180; at += 1)
    textFromClient(service.world, FRONT, {
      from: `+1503555${2000 + (at % 60)}`,
      body: `Quetzalcoatl asks for visit ${at}`,
    })

  await kivo.startAgain()
  const page = await kivo.screen()
  // The computer listens to the service again although it is still locked. The next text is sent
  // after that, so it arrives as a live one and not with the backlog.
  await vi.waitFor(() => expect(service.signal.listening()).toBe(1), soon)
  // One more arrives before the password is typed: it is stored but not shown.
  textFromClient(service.world, FRONT, { from: MAYA, body: 'Quetzalcoatl is late' })
  await vi.waitFor(() => expect(rowsOf(kivo, 'messages')).toBe(earlier + 181), soon)
  for (const call of [
    'conversations.listAll()',
    'conversations.changes(null)',
    `messages.listDecrypted('${WITH_MAYA}')`,
  ])
    expect(await page.evaluate(`kivo.${call}.catch((error) => error.message)`)).toContain('VAULT_LOCKED')

  // Unlocks the computer, after which the texts stored in the meantime can be decrypted.
  await run(page, `lineKeys.initialize('${PASSWORD}')`)
  await readFeeds(page)
  const all = await conversations(page)
  // 60 numbers and Maya make 61 conversations, and 180 texts and hers make 181 unread.
  expect([all.length, all.reduce((sum, one) => sum + one.unread_count, 0)]).toEqual([61, 181])
  expect(await thread(page, `${FRONT}::+15035552059`)).toMatchObject(
    [59, 119, 179].map((at) => ({ body: `Quetzalcoatl asks for visit ${at}`, status: 'new' })),
  )
  const { notices } = await kivo.desk.recorded()
  // A notice for each text would make 181, so a backlog has to be announced in a few.
  expect(notices.length).toBeLessThan(5)
  expect(filesWith('Quetzalcoatl', kivo.userData())).toEqual([])
})

test('a web page in place of an answer doesn’t make a text count as sent, and it goes out afterwards', async () => {
  const { service, page } = await atTheDesk({ hasScreens: false })
  // The status says success, but the body isn't an answer of the service. Going by the status
  // alone would mark a text as sent that the service never saw.
  const welcome = { status: 200, body: '<html>Welcome to our Wi-Fi</html>' }
  service.router.fail('POST /lines/:id/sms/send', { kind: 'answer', answer: welcome }, 2)
  const text = `messages.send('${FRONT}', '${MAYA}', 'Your session is moved to 4 pm')`
  expect(await run<SentMessage>(page, text)).toMatchObject({ status: 'failed', error_code: 'UNKNOWN' })
  // Nothing calls `send` again: the failed text has to go out by itself, and once.
  await vi.waitFor(() => expect(sentTexts(service.world)).toHaveLength(1), soon)
})

test('whichever response is lost, a text is sent once and never reported as unsent', async () => {
  const { service, page } = await atTheDesk({ hasScreens: false })
  const lose = (route: string, times = 1) => service.router.fail(route, { kind: 'lost-answer' }, times)
  const send = (body: string, more = '') =>
    run<SentMessage>(page, `messages.send('${FRONT}', '${MAYA}', '${body}'${more})`)
  // "Delivered" counts as "sent" here, because the carrier's report may or may not have come by
  // the time of the comparison.
  const standings = async () =>
    (await thread(page)).map(({ body, status }) => `${body}: ${status === 'delivered' ? 'sent' : status}`)

  const picture = await run<string>(page, "messages.keepFile('aGk=', 'image/png', 'a.png')")
  lose('POST /lines/:id/sms/send')
  expect(await send('one', `, [], undefined, ['${picture}']`)).toMatchObject({ status: 'sent', error_message: null })
  const tomorrow = new Date(Date.now() + DAY_MS).toISOString()
  lose('POST /lines/:id/sms/send')
  const later = await send('two', `, [], '${tomorrow}'`)
  expect(later).toMatchObject({ status: 'scheduled' })
  lose('DELETE /lines/:id/sms/scheduled/:text')
  // The id for that comes with the text's copy on the feed.
  const cancel = () => run(page, `messages.cancelScheduled('${later.id}')`)
  // The first calls may fail for want of that id, hence the repetition. The cancellation that gets
  // through loses its answer as well and must still end in `ok`.
  await vi.waitFor(async () => expect(await cancel()).toEqual({ ok: true }), soon)

  // Retries lose their responses too, so only the copies on the feed can settle it.
  lose('POST /lines/:id/sms/send', 4)
  await send('three')
  await send('four', `, [], '${tomorrow}'`)
  // "two" is missing because it was cancelled. The others settle on the status they really have,
  // though every answer about "three" was lost.
  await vi.waitFor(async () => expect(await standings()).toEqual(['one: sent', 'three: sent', 'four: scheduled']), soon)
  // Zero means that no text is left marked as failed, so a user who presses retry can't send
  // anything twice.
  expect(await run(page, 'messages.retryFailed()')).toBe(0)
  // One entry for each of the four texts, in the order of sending. The match also checks the
  // length of the list, so a doubled text would fail here.
  expect(sentTexts(service.world)).toMatchObject([
    { media: 1 },
    { cancelled: true },
    { sendAt: null },
    { cancelled: false },
  ])

  // The service takes note of the reading but its answer is lost, and the conversation must count
  // as read on the computer all the same.
  lose('POST /lines/:id/messages/mark-read')
  textFromClient(service.world, FRONT, { from: MAYA, body: 'five' })
  await vi.waitFor(async () => expect(await standings()).toContain('five: new'), soon)
  await run(page, `conversations.markRead('${WITH_MAYA}')`)
  expect(await conversations(page)).toMatchObject([{ unread_count: 0 }])
})

test.each([-600_000, 600_000])(
  'with the service’s clock %i ms off, lost answers text nobody twice and threads keep their order',
  async (clockOffsetMs) => {
    const { service, page } = await atTheDesk({ clockOffsetMs, wholeSeconds: true, hasScreens: false })
    const { router, world } = service
    const broadcast = () =>
      run(page, `lines.sendBroadcast('${FRONT}', ['+15035550101', '+15035550102'], 'Closed today')`)

    router.fail('POST /lines/:id/sms/broadcast', { kind: 'lost-answer' })
    // The feed fails until `heal()`, so the computer can't learn from it that the broadcast went
    // out. Each of the three presses therefore ends with an unknown result.
    router.fail('GET /lines/:id/envelopes', { kind: 'answer', answer: { status: 503 } }, Infinity)
    for (let press = 0; press < 3; press += 1) expect(await broadcast()).toMatchObject({ error_code: 'UNKNOWN' })
    router.heal()
    // The fourth press is told that 2 were sent, and the service has 2 texts in all, one for each
    // recipient: none of the presses made a new broadcast.
    expect(await broadcast()).toMatchObject({ ok: true, sent: 2 })
    expect(sentTexts(world)).toHaveLength(2)

    // More than a page, most of them within one second.
    const parts = Array.from({ length: 70 }, (_, at) => `part ${at}`)
    for (const body of parts) textFromClient(world, FRONT, { from: MAYA, body })
    await vi.waitFor(async () => expect(await thread(page)).toHaveLength(70), soon)
    // The pauses put the parts, the reply and the thanks into different seconds. The reply is
    // written on the computer and the others come from the service, whose clock is ten minutes
    // off, so comparing the two clocks as they stand would put the reply in the wrong place.
    await wait(1000)
    await run(page, `messages.send('${FRONT}', '${MAYA}', 'Got it')`)
    await wait(2000)
    textFromClient(world, FRONT, { from: MAYA, body: 'Thanks' })
    const bodies = async () => (await thread(page)).map(({ body }) => body)
    await vi.waitFor(async () => expect(await bodies()).toEqual([...parts, 'Got it', 'Thanks']), soon)
  },
)

test('a text that is damaged on the disk is fetched again', async () => {
  const { service, kivo, page } = await atTheDesk({ hasScreens: false })
  const earlier = rowsOf(kivo, 'messages')
  textFromClient(service.world, FRONT, { from: MAYA, body: 'Can we talk?' })
  // The 160 texts from another number put Maya's far back in the feed, so fetching the latest few
  // again would not bring it back.
  for (let at = 0; at < 160; at += 1) textFromClient(service.world, FRONT, { from: '+15035550101', body: 'Hello' })
  await vi.waitFor(() => expect(rowsOf(kivo, 'messages')).toBe(earlier + 161), soon)
  // A second connection to the database of the running application. The row stays and just its
  // encrypted body is replaced by a single byte, so the text is there but can't be read.
  const db = new Sqlite(join(kivo.userData(), 'kivo-line.db'))
  db.prepare(`UPDATE messages SET body_enc = x'00' WHERE conversation_id = ?`).run(WITH_MAYA)
  db.close()
  await vi.waitFor(async () => expect(await thread(page)).toMatchObject([{ body: 'Can we talk?' }]), soon)
})

test('a text written without a connection goes out by itself once there is one', async () => {
  const { service, page } = await atTheDesk({ hasScreens: false })
  const busy = { kind: 'answer', answer: { status: 429 } } as const
  service.router.fail('POST /lines/:id/sms/send', busy)
  expect(await run(page, `messages.send('${FRONT}', '${MAYA}', 'On my way')`)).toMatchObject({ status: 'failed' })
  // The dropped socket connects again, and that has to be enough to send the waiting text.
  service.signal.drop()
  await vi.waitFor(async () => expect(await thread(page)).toMatchObject([{ status: WENT_OUT }]), soon)
  expect(sentTexts(service.world)).toHaveLength(1)

  // The signal socket outlasts a short outage.
  service.router.reachOnly((path) => !path.endsWith('/sms/send'))
  // Just the route for sending is out of reach, so no new connection of the socket can set off the
  // next attempt. The text has to go out by another way once the route is back.
  expect(await run(page, `messages.send('${FRONT}', '${MAYA}', 'Nearly there')`)).toMatchObject({ status: 'failed' })
  service.router.reachOnly(() => true)
  await vi.waitFor(async () => expect((await thread(page)).at(-1)).toMatchObject({ status: WENT_OUT }), soon)
  expect(sentTexts(service.world)).toHaveLength(2)
})

test('a text goes out once though the application ends while it is on its way', async () => {
  const { service, kivo, page } = await atTheDesk({ hasScreens: false })
  // Killing the application breaks off the calls that are still open. Their errors are swallowed
  // here, as an unhandled one would fail the test.
  const send = (body: string) => void run(page, `messages.send('${FRONT}', '${MAYA}', '${body}')`).catch(() => {})
  // One request arrives but its response is lost; the other never arrives.
  service.router.fail('POST /lines/:id/sms/send', { kind: 'late', ms: 60_000 })
  send('one')
  // "one" has to be at the service before the next failure is set up, so that each of the two
  // texts meets the failure meant for it.
  await vi.waitFor(() => expect(sentTexts(service.world)).toHaveLength(1), soon)
  service.router.fail('POST /lines/:id/sms/send', { kind: 'silent' })
  send('two')
  await vi.waitFor(
    () => expect(service.router.seen.filter(({ path }) => path.endsWith('/sms/send'))).toHaveLength(2),
    soon,
  )
  await kivo.killApplication()

  await kivo.startAgain()
  const next = await kivo.screen()
  await run(next, `lineKeys.initialize('${PASSWORD}')`)
  await vi.waitFor(
    async () => expect((await thread(next)).map(({ status }) => status)).toEqual([WENT_OUT, WENT_OUT]),
    soon,
  )
  // Before the kill the service had one of the two. It must not get "one" again, and "two" reaches
  // it after the restart.
  expect(sentTexts(service.world)).toHaveLength(2)
})

test('what one computer sends, another shows with its picture, and both know what a client wrote', async () => {
  const { service, page } = await atTheDesk({ hasScreens: false })
  const other = await launchMainProcess({ service })
  const two = await signIn(other)
  // The new computer asks, the first one approves for both lines, and the new one collects the
  // keys. It can't read the feeds before that.
  const own = await run<OwnLinkRequest>(two, 'deviceLinks.requestOwn()')
  await run(page, `deviceLinks.approve('${own.request_id}', ['willow-front', 'willow-dana'])`)
  await run(two, `deviceLinks.pollOwn('${own.request_id}')`)
  await readFeeds(two)

  const picture = await run<string>(page, "messages.keepFile('aGk=', 'image/png', 'a.png')")
  await run(page, `messages.send('${FRONT}', '${MAYA}', 'The way in', [], undefined, ['${picture}'])`)
  await vi.waitFor(async () => expect(await thread(two)).toHaveLength(1), soon)
  // The four base64 characters, one of them padding, stand for 2 bytes, which is the size
  // expected.
  const attachments = [{ mime: 'image/png', size: 2, data_b64: 'aGk=', filename: 'a.png' }]
  expect(await thread(two)).toMatchObject([{ body: 'The way in', status: WENT_OUT, attachments }])
  textFromClient(service.world, FRONT, { from: MAYA, body: 'Thanks' })
  for (const screen of [page, two])
    await vi.waitFor(async () => expect((await thread(screen)).at(-1)?.body).toBe('Thanks'), soon)
})

test('a practice that is left while its texts are read leaves no row behind', async () => {
  const { service, kivo, page } = await atTheDesk({ hasScreens: false })
  const earlier = rowsOf(kivo, 'messages')
  textFromClient(service.world, FRONT, { from: MAYA, body: 'first' })
  await vi.waitFor(() => expect(rowsOf(kivo, 'messages')).toBe(earlier + 1), soon)

  // Holds the answer of the feed, so that the practice is left at a moment when a read has begun
  // but not ended.
  const answer = service.router.hold('GET /lines/:id/envelopes')
  // The listener is in place before the held request is made, because it sees just the requests
  // that come after it. The promise resolves when the service has sent an answer in full.
  const answered = new Promise<void>((done) => {
    service.router.server.on('request', ({ url = '' }, response) => {
      if (url.includes('/willow-front/envelopes')) response.on('finish', done)
    })
  })
  const reads = () => service.router.seen.filter((call) => call.path.includes('/willow-front/envelopes')).length
  const before = reads()
  textFromClient(service.world, FRONT, { from: MAYA, body: 'second' })
  // Leaving the practice any earlier could come before the read, and then there would be nothing
  // in flight to write a late row.
  await vi.waitFor(() => expect(reads()).toBeGreaterThan(before), soon)
  await run(page, `auth.switchPractice('harbor')`)
  const rows = () => ['messages', 'conversations', 'line_sync_state'].map((table) => rowsOf(kivo, table))
  // The rows are gone while the answer is still held. The same check after it shows whether the
  // late answer wrote any back.
  expect(rows()).toEqual([0, 0, 0])
  answer()
  await answered
  // No event tells that nothing was written, so the computer gets a fixed time to process the
  // answer before the rows are counted again.
  await wait(500)
  expect(rows()).toEqual([0, 0, 0])
})
