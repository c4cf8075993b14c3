import { join } from 'node:path'

import Sqlite from 'better-sqlite3'
import type { Page } from 'playwright-core'
import { expect, test, vi } from 'vitest'

import type { ConversationRecord, DecryptedMessage, SentMessage } from '#shared/messages.ts'
import { sentTexts, textFromClient } from '#standin/messages.ts'

import { atTheDesk, readFeeds } from './atTheDesk.ts'
import { filesWith } from './filesWith.ts'
import { PASSWORD, type Kivo } from './signIn.ts'

const soon = { timeout: 15_000, interval: 50 }
const FRONT = 'willow-front'
const MAYA = '+15035550142'
const WITH_MAYA = `${FRONT}::${MAYA}`

const run = <T>(page: Page, call: string): Promise<T> => page.evaluate<T>(`kivo.${call}`)
const conversations = (page: Page) => run<ConversationRecord[]>(page, 'conversations.listAll()')
const thread = (page: Page, id = WITH_MAYA) => run<DecryptedMessage[]>(page, `messages.listDecrypted('${id}')`)

/** Counts the rows of a table while the application runs, locked or not. */
function rowsOf(kivo: Kivo, table: string): number {
  const db = new Sqlite(join(kivo.userData(), 'kivo-line.db'), { readonly: true })
  try {
    return db.prepare<[], number>(`SELECT COUNT(*) FROM ${table}`).pluck().get() ?? 0
  } finally {
    db.close()
  }
}

test('what clients texted while the computer was off is there after the unlock, and unreadable on the disk', async () => {
  const { service, kivo } = await atTheDesk()
  await kivo.killApplication()
  for (let at = 0; at < 180; at += 1)
    textFromClient(service.world, FRONT, {
      from: `+1503555${2000 + (at % 60)}`,
      body: `Quetzalcoatl asks for visit ${at}`,
    })

  await kivo.startAgain()
  const page = await kivo.screen()
  await vi.waitFor(() => expect(service.signal.listening()).toBe(1), soon)
  // One more comes while the password isn't typed: it is kept, and nobody sees it.
  textFromClient(service.world, FRONT, { from: MAYA, body: 'Quetzalcoatl is late' })
  await vi.waitFor(() => expect(rowsOf(kivo, 'messages')).toBe(181), soon)
  for (const call of ['conversations.listAll()', 'conversations.previews()', `messages.listDecrypted('${WITH_MAYA}')`])
    expect(await page.evaluate(`kivo.${call}.catch((error) => error.message)`)).toContain('VAULT_LOCKED')

  await run(page, `lineKeys.initialize('${PASSWORD}')`)
  await readFeeds(page)
  const all = await conversations(page)
  expect([all.length, all.reduce((sum, one) => sum + one.unread_count, 0)]).toEqual([61, 181])
  expect(await thread(page, `${FRONT}::+15035552059`)).toMatchObject(
    [59, 119, 179].map((at) => ({ body: `Quetzalcoatl asks for visit ${at}`, status: 'new' })),
  )
  const { notices } = await kivo.desk.recorded()
  expect(notices.length).toBeLessThan(5)
  expect(filesWith('Quetzalcoatl', kivo.userData())).toEqual([])
}, 90_000)

test('whatever answer gets lost, a text goes out once and isn’t called unsent', async () => {
  const { service, page } = await atTheDesk()
  const lose = (route: string, times = 1) => service.router.fail(route, { kind: 'lost-answer' }, times)
  const send = (body: string, more = '') =>
    run<SentMessage>(page, `messages.send('${FRONT}', '${MAYA}', '${body}'${more})`)
  const standings = async () => (await thread(page)).map(({ body, status }) => `${body}: ${status}`)

  const picture = await run<{ media_url: string }>(
    page,
    `messages.uploadMedia('${FRONT}', 'aGk=', 'image/png', 'a.png')`,
  )
  lose('POST /lines/:id/sms/send')
  expect(await send('one', `, ['${picture.media_url}']`)).toMatchObject({ status: 'sent', error_message: null })
  const tomorrow = new Date(Date.now() + 86_400_000).toISOString()
  lose('POST /lines/:id/sms/send')
  const later = await send('two', `, [], '${tomorrow}'`)
  expect(later).toMatchObject({ status: 'scheduled' })
  lose('DELETE /lines/:id/sms/scheduled/:text')
  expect(await run(page, `messages.cancelScheduled('${later.id}')`)).toEqual({ ok: true })

  // Asking again doesn't help either: the copies on the feed tell.
  lose('POST /lines/:id/sms/send', 4)
  await send('three')
  await send('four', `, [], '${tomorrow}'`)
  await vi.waitFor(async () => expect(await standings()).toEqual(['one: sent', 'three: sent', 'four: scheduled']), soon)
  expect(await run(page, 'messages.retryFailed()')).toBe(0)
  expect(sentTexts(service.world)).toMatchObject([
    { media: 1 },
    { cancelled: true },
    { sendAt: null },
    { cancelled: false },
  ])

  lose('POST /lines/:id/messages/mark-read')
  textFromClient(service.world, FRONT, { from: MAYA, body: 'five' })
  await vi.waitFor(async () => expect(await standings()).toContain('five: new'), soon)
  await run(page, `conversations.markRead('${WITH_MAYA}')`)
  expect(await conversations(page)).toMatchObject([{ unread_count: 0 }])
})

test('a text written without a connection goes out by itself once there is one', async () => {
  const { service, page } = await atTheDesk()
  const busy = { kind: 'answer', answer: { status: 429 } } as const
  service.router.fail('POST /lines/:id/sms/send', busy)
  expect(await run(page, `messages.send('${FRONT}', '${MAYA}', 'On my way')`)).toMatchObject({ status: 'failed' })
  service.signal.drop()
  await vi.waitFor(async () => expect(await thread(page)).toMatchObject([{ status: 'sent' }]), soon)
  expect(sentTexts(service.world)).toHaveLength(1)
})

test('a practice that is left while its texts are read leaves no row behind', async () => {
  const { service, kivo, page } = await atTheDesk()
  for (let at = 0; at < 180; at += 1)
    textFromClient(service.world, FRONT, { from: MAYA, body: `${at}`, envelope_id: `m${at}` })
  await vi.waitFor(() => expect(rowsOf(kivo, 'messages')).toBe(180), soon)
  textFromClient(service.world, FRONT, { from: '+15035550199', body: 'last' })
  service.router.fail('GET /lines/:id/envelopes', { kind: 'late', ms: 1500 }, 3)
  const reading = run(page, `lineSync.sync('${FRONT}')`)
  await run(page, `auth.switchPractice('harbor')`)
  await reading.catch(() => {})
  expect(['messages', 'conversations', 'line_sync_state'].map((table) => rowsOf(kivo, table))).toEqual([0, 0, 0])
})
