import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'

import { expect, test, vi } from 'vitest'

import { textFromClient } from '#standin/messages.ts'
import { refuse } from '#standin/router.ts'

import { readFeeds } from './support/atTheDesk.ts'
import { filesWith } from './support/filesWith.ts'
import { signIn } from './support/signIn.ts'
import { run, soon } from './support/steps.ts'
import { expectNothingOfThePractice, FRONT, MAYA, NOAH, withClients } from './support/withClients.ts'

test('after a sign-out no client’s number is left, even when a late response contains it', async () => {
  const { service, kivo, page } = await withClients()
  // Held before the text goes in, so the read that the text sets off stays unanswered until
  // `answer()` is called, after the sign-out.
  const answer = service.router.hold('GET /lines/:id/envelopes')
  const reads = () => service.router.seen.filter(({ path }) => path.includes('/envelopes')).length
  // Earlier reads of envelopes are in `seen` too, so only a rise above this count shows that the
  // new one is under way.
  const before = reads()
  textFromClient(service.world, FRONT, { from: `+1${NOAH}`, body: 'I’m late' })
  await vi.waitFor(() => expect(reads()).toBeGreaterThan(before), soon)
  await run(page, 'auth.logout()')
  answer()
  // A late write needs time to happen; checked at once, the folder could look empty too early.
  await wait(500)
  await expectNothingOfThePractice(kivo)
  expect(await run(page, 'auth.getSession()')).toBeNull()

  // The same person finds everything again.
  const again = await signIn(kivo)
  await vi.waitFor(async () => {
    await readFeeds(again)
    expect(filesWith(MAYA, kivo.userData())).not.toEqual([])
  }, soon)
})

test('a sign-out interrupted by a kill is finished by the next start', async () => {
  const { service, kivo, page } = await withClients()
  service.router.fail('POST /devices/me/release', { kind: 'silent' })
  // The kill cuts this call off. Its rejection is swallowed here, as an unhandled one would fail
  // the test run.
  void run(page, 'auth.logout()').catch(() => {})
  await vi.waitFor(() => expect(service.router.seen.map(({ path }) => path)).toContain('/devices/me/release'), soon)
  await kivo.killApplication()
  await kivo.startAgain()
  expect(await (await kivo.screen()).evaluate('kivo.auth.getSession()')).toBeNull()
  await expectNothingOfThePractice(kivo)
})

// Fractions of the time that an undisturbed run takes, from a seeded sequence.
const moments = (seed: number) =>
  Array.from({ length: 4 }, () => (seed = (seed * 48_271) % 2_147_483_647) / 2_147_483_647)

test.each([
  { what: 'sign-out', call: 'auth.logout()', seed: 20_240_117 },
  { what: 'practice switch', call: "auth.switchPractice('harbor')", seed: 19_770_905 },
])('a $what that is killed at any moment either never began or ends clean', async ({ call, seed }) => {
  const { kivo, page } = await withClients()
  const started = Date.now()
  // One undisturbed run gives the time scale. For the seed 20240117 the first moment is 2053111969
  // / 2147483647, about 0.956, so a run of 2000 ms is killed after some 1912 ms.
  await run(page, call)
  const durationMs = Date.now() - started

  for (const moment of moments(seed)) {
    const again = await signIn(kivo)
    await vi.waitFor(async () => {
      await readFeeds(again)
      // Each round needs the number on disk again, or the empty result below would say nothing
      // about this kill.
      expect(filesWith(MAYA, kivo.userData())).not.toEqual([])
    }, soon)
    void run(again, call).catch(() => {})
    await wait(moment * durationMs)
    await kivo.killApplication()
    await kivo.startAgain()
    const session = await run<{ practice_id: string } | null>(await kivo.screen(), 'auth.getSession()')
    // Still signed in to the old practice counts as never begun, and its data may stay. No
    // session, or one of another practice, must leave neither numbers nor keys of willow.
    if (session?.practice_id === 'willow') continue
    expect([MAYA, NOAH].flatMap((number) => filesWith(number, kivo.userData()))).toEqual([])
    expect((await kivo.desk.secretNames()).filter((name) => /(master|scope)_key::willow/.test(name))).toEqual([])
  }
})

test('a computer that was removed while Kivo was off shows its window at once, and no client in it', async () => {
  const { service, kivo } = await withClients()
  await kivo.killApplication()
  const refusal = refuse(401, 'SESSION_REVOKED', { reason: 'device_revoked', practice_id: 'willow' })
  const answer = service.router.hold('GET /me', refusal)
  await kivo.startAgain()
  const conversations = run(await kivo.screen(), 'conversations.listAll()')
  // The timer wins the race only while the list is still pending, so no clients are handed out
  // before the service has answered.
  expect(await Promise.race([conversations, wait(500, 'no answer yet')])).toBe('no answer yet')
  answer()
  expect(await conversations).toEqual([])
  await vi.waitFor(() => expectNothingOfThePractice(kivo), soon)
})

test('an erased computer is empty, off the account, and free for the next person', async () => {
  const { service, kivo, page } = await withClients()
  // A request still in flight learns that the computer was removed, which must not start a second wipe.
  const refusal = refuse(401, 'SESSION_REVOKED', { reason: 'device_revoked', practice_id: 'willow' })
  const answer = service.router.hold('GET /lines', refusal)
  const earlier = service.router.seen.length
  void run(page, 'lines.refresh()').catch(() => {})
  // Matches `/lines` and `/lines?…` but not `/lines/…/envelopes`, so the erase begins only once
  // the held request is in flight.
  await expect.poll(() => service.router.seen.slice(earlier).some(({ path }) => /^\/lines(\?|$)/.test(path))).toBe(true)
  expect(await run(page, 'settings.eraseLocalData()')).toEqual({ removedFromAccount: true })
  answer()
  expect(await kivo.desk.secretNames()).toEqual([])
  await expectNothingOfThePractice(kivo)
  await page.evaluate(`localStorage.setItem('kivo.late', 'stored by a read that was under way')`)
  await wait(2000)
  expect(await kivo.desk.secretNames()).toEqual([])
  expect(existsSync(join(kivo.userData(), 'revoke-pending.json'))).toBe(false)
  expect(await run(page, 'session.endReason()')).toEqual({ reason: null })
  expect(service.world.records.devices).toMatchObject([{ removed: true }])

  await signIn(kivo, { email: 'sam@example.com' })
  // Starting afresh gives any leftover of the erase its chance to run; the new person's session
  // must survive it.
  await kivo.killApplication()
  await kivo.startAgain()
  expect(await (await kivo.screen()).evaluate('kivo.auth.getSession()')).toMatchObject({
    user_email: 'sam@example.com',
  })
})
