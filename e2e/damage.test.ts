import { readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'

import Sqlite from 'better-sqlite3'
import { expect, test, vi } from 'vitest'

import type { PersonRecord } from '#shared/clients/contacts.ts'
import { DAY_MS } from '#shared/time/day.ts'
import { sentTexts } from '#standin/messages.ts'

import { readFeeds } from './support/atTheDesk.ts'
import { launchKivo, launchMainProcess } from './support/launch.ts'
import { PASSWORD } from './support/portal.ts'
import { type Kivo, signIn, unlock } from './support/signIn.ts'
import { run, serve, soon } from './support/steps.ts'
import { expectNothingOfThePractice, FRONT, MAYA, withClients } from './support/withClients.ts'

/** Stops the application, damages its database file, and starts it again. */
async function damaged(
  damage: (bytes: Buffer, tableAt: number) => Buffer,
  { table = 'messages', before = async (_at: Awaited<ReturnType<typeof withClients>>) => {} } = {},
) {
  // `before` runs while the application is still up, so it can leave work behind for the damaged
  // database to meet.
  const computer = await withClients()
  const { kivo, service } = computer
  await before(computer)
  // The names are compared after the restart, so they are read only once the scope key has been
  // stored. Read earlier, the list would lack it and its loss would go unnoticed.
  await vi.waitUntil(async () => (await kivo.desk.secretNames()).some((name) => name.includes('scope_key')), soon)
  const secrets = await kivo.desk.secretNames()
  // The application must be dead before the file is touched, or it could write over the damage.
  await kivo.killApplication()
  const file = join(kivo.userData(), 'kivo-line.db')
  const db = new Sqlite(file)
  // SQLite counts pages from 1, so with pages of 4096 bytes a table whose root is page 5 starts at
  // byte 16384. Closing the last connection also moves what is in the write-ahead log into the
  // file, so the bytes read below are complete.
  const page = db.prepare<[string], number>('SELECT rootpage FROM sqlite_schema WHERE name = ?').pluck().get(table) ?? 0
  db.close()
  writeFileSync(file, damage(readFileSync(file), (page - 1) * 4096))
  // A log left beside the file could be played back over the damaged pages and undo the damage.
  rmSync(`${file}-wal`, { force: true })
  await kivo.startAgain()
  return { kivo, service, secrets, page: await kivo.screen() }
}

/**
 * The first byte of a page tells SQLite what kind of page it is, and 0xff is no valid kind. The
 * file still opens, and the fault shows only when this table is read.
 */
const badPage = (bytes: Buffer, tableAt: number) => bytes.fill(0xff, tableAt, tableAt + 1)

async function expectTextsBack(kivo: Kivo) {
  const page = await kivo.screen()
  // The feeds are read anew in each attempt, as one reading may come before the texts can be
  // fetched.
  await vi.waitFor(async () => {
    await readFeeds(page)
    expect(JSON.stringify(await run(page, 'conversations.listAll()'))).toContain(MAYA)
  }, soon)
}

// 9000 bytes leave two whole pages and part of a third. The first 16 bytes are the signature by
// which SQLite knows its files. An empty file is no error to SQLite, which takes it for a new
// database, so Kivo has to notice that case by itself.
test.each([
  { why: 'cut short', damage: (bytes: Buffer) => bytes.subarray(0, 9000) },
  { why: 'cut to a third', damage: (bytes: Buffer) => bytes.subarray(0, Math.floor(bytes.length / 3)) },
  { why: 'changed in its header', damage: (bytes: Buffer) => bytes.fill(0, 0, 16) },
  { why: 'empty', damage: () => Buffer.alloc(0) },
])('a database that is $why is named, costs no key, and is fetched again', async ({ damage }) => {
  const { kivo, service, secrets, page } = await damaged(damage)
  await page.getByText('Kivo’s data on this computer was damaged').waitFor()
  await signIn(kivo)
  await expectTextsBack(kivo)
  // Every earlier key must still be there, while the new sign-in may have added others.
  expect(await kivo.desk.secretNames()).toEqual(expect.arrayContaining(secrets))
  expect(service.world.records.devices, 'still the same computer').toHaveLength(1)

  await run(page, 'auth.logout()')
  await expectNothingOfThePractice(kivo)
})

// Without the database Kivo has no record there of who was signed in, yet Dana's keys must be gone
// from the keychain once Sam is in.
test('after a lost database, the next person to sign in does not inherit the last one’s keys', async () => {
  const { kivo } = await damaged(() => Buffer.alloc(0))
  await signIn(kivo, { email: 'sam@example.com' })
  expect((await kivo.desk.secretNames()).filter((name) => name.includes('willow-dana'))).toEqual([])
})

test('a damaged page of texts is repaired without a new sign-in', async () => {
  const { kivo, page } = await damaged(badPage)
  await unlock(page)
  await page.getByRole('navigation').first().waitFor()
  // Reading the damaged table is what brings up “Repair”. The read may be rejected, and that must
  // not end the test.
  await run(page, 'conversations.changes(null)').catch(() => {})
  await page.getByRole('button', { name: 'Repair' }).click()
  await page.getByText('Kivo’s data on this computer was damaged').waitFor()
  await expectTextsBack(kivo)
})

test('a text that waits to go out survives a repair, with its picture', async () => {
  // The calls are damaged and not the messages, so the waiting text itself is still readable when
  // the repair begins.
  const { kivo, service, page } = await damaged(badPage, {
    table: 'calls',
    before: async ({ service, page }) => {
      // With the paths for texts and media cut off, the send fails and the text stays on the
      // computer.
      service.router.reachOnly((path) => !/\/(sms|media)\//.test(path))
      const picture = await run<string>(page, "messages.keepFile('aGk=', 'image/png', 'a.png')")
      const text = `messages.send('${FRONT}', '+1${MAYA}', 'The way in', [], undefined, ['${picture}'])`
      expect(await run(page, text)).toMatchObject({ status: 'failed' })
    },
  })
  await unlock(page)
  await page.getByRole('navigation').first().waitFor()
  // Until Kivo has tried in vain, and waits.
  await wait(10_000)
  await run(page, 'calls.listAll()').catch(() => {})
  await page.getByRole('button', { name: 'Repair' }).click()
  await page.getByText('Kivo started afresh and kept your keys').waitFor()
  service.router.reachOnly(() => true)
  // The array must match in length too: one text with one picture, so a text sent twice fails
  // here.
  await vi.waitFor(() => expect(sentTexts(service.world)).toMatchObject([{ media: 1 }]), soon)
  await expectTextsBack(kivo)
})

test('damaged contacts come back, though their service or that of their key is away at the unlock', async () => {
  const service = await serve()
  const kivo = await launchMainProcess({ service })
  // Asks for the screen on each call, since every restart replaces it.
  const ids = async () =>
    (await run<PersonRecord[]>(await kivo.screen(), 'people.list()')).map(({ person_id }) => person_id)
  const startScreens = async () => run(await kivo.screen(), 'auth.getSession()')
  await signIn(kivo)
  await startScreens()
  await readFeeds(await kivo.screen())
  await vi.waitUntil(async () => (await ids()).length > 0, soon)
  for (const away of ['/people', '/practice-key']) {
    const before = await ids()
    await kivo.killApplication()
    const db = new Sqlite(join(kivo.userData(), 'kivo-line.db'))
    // Overwrites the encrypted contents and leaves the database itself sound, so the damage
    // appears only on decryption and not as a broken file.
    db.exec('UPDATE people SET payload_enc = zeroblob(99)')
    db.close()
    service.router.reachOnly((path) => !path.startsWith(away))
    await kivo.startAgain()
    await startScreens()
    await run(await kivo.screen(), `lineKeys.initialize('${PASSWORD}')`)
    // Gives the unlock time to try and fail while the service is away. Were it reachable at once,
    // the case would not be tested.
    await wait(1000)
    service.router.reachOnly(() => true)
    const areBack = async () => expect(await ids()).toEqual(expect.arrayContaining(before))
    await vi.waitFor(areBack, { timeout: 30_000, interval: 200 })
  }
})

// The damaged root page hinders deleting rows from the table, so the sign-out can't depend on that
// alone.
test('a sign-out leaves nothing even where a damaged page can’t be deleted', async () => {
  const { kivo, page } = await damaged(badPage)
  await run(page, 'auth.logout()')
  await expectNothingOfThePractice(kivo)
  await signIn(kivo)
  await expectTextsBack(kivo)
})

test('a missing master key is named and not replaced, and a new sign-in leads on', async () => {
  const { kivo } = await withClients()
  await kivo.desk.removeSecret('kivo_line_db_master_key::willow')
  await kivo.killApplication()
  await kivo.startAgain()
  const page = await kivo.screen()
  await page.getByRole('heading', { name: 'A key is missing from this computer’s keychain' }).waitFor()
  // A newly made key could not read what the lost one had encrypted, so Kivo must not quietly put
  // one in its place.
  expect(await kivo.desk.secretNames()).not.toContain('kivo_line_db_master_key::willow')
  await page.getByRole('button', { name: 'Sign out' }).click()
  await page.getByRole('heading', { name: 'Get started with Kivo' }).waitFor()
  await signIn(kivo)
  await expectTextsBack(kivo)
})

test('a clock that is a year ahead is named after the sign-in', async () => {
  // Sets the service back by a year, which makes this computer's clock a year ahead without
  // touching it.
  const service = await serve({ clockOffsetMs: -365 * DAY_MS })
  const page = await signIn(await launchKivo({ service }))
  await vi.waitFor(
    async () => expect(await page.getByRole('heading').allInnerTexts()).toEqual(['This computer’s clock is wrong']),
    soon,
  )
})
