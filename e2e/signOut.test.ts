import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'

import { expect, test, vi } from 'vitest'

import { addEnvelope } from '#standin/envelopes.ts'
import { textFromClient } from '#standin/messages.ts'
import { refuse } from '#standin/router.ts'

import { atTheDesk, readFeeds } from './support/atTheDesk.ts'
import { filesWith } from './support/filesWith.ts'
import { signIn, type Kivo } from './support/signIn.ts'
import { run, soon } from './support/steps.ts'

const FRONT = 'willow-front'
const MAYA = '5035550142'
const NOAH = '5035550177'

/** A computer that has stored what clients texted, and whom they called. */
async function withClients() {
  const { service, kivo, page } = await atTheDesk()
  textFromClient(service.world, FRONT, { from: `+1${MAYA}`, body: 'Can we meet on Friday?' })
  addEnvelope(service.world, FRONT, {
    type: 'call_log',
    meta: { direction: 'inbound', outcome: 'missed', from_number: `+1${NOAH}` },
  })
  for (const number of [MAYA, NOAH])
    await vi.waitFor(() => expect(filesWith(number, kivo.userData())).not.toEqual([]), soon)
  return { service, kivo, page }
}

async function expectNothingOfThePractice(kivo: Kivo) {
  for (const number of [MAYA, NOAH]) expect(filesWith(number, kivo.userData())).toEqual([])
  const kept = /^(kivo_line_device_private_key::|kivo_string_encryption_key$)/
  expect((await kivo.desk.secretNames()).filter((name) => !kept.test(name))).toEqual([])
}

test('after a sign-out no client’s number is left, though an answer that tells of them comes late', async () => {
  const { service, kivo, page } = await withClients()
  service.router.fail('GET /lines/:id/envelopes', { kind: 'late', ms: 3000 }, 2)
  textFromClient(service.world, FRONT, { from: `+1${NOAH}`, body: 'I’m late' })
  await run(page, 'auth.logout()')
  await wait(3500)
  await expectNothingOfThePractice(kivo)
  expect(await run(page, 'auth.getSession()')).toBeNull()

  // The same person finds everything again.
  const again = await signIn(kivo)
  await vi.waitFor(async () => {
    await readFeeds(again)
    expect(filesWith(MAYA, kivo.userData())).not.toEqual([])
  }, soon)
})

test('a sign-out that Kivo doesn’t live to finish is finished by the next start', async () => {
  const { service, kivo, page } = await withClients()
  service.router.fail('POST /devices/me/release', { kind: 'silent' })
  void run(page, 'auth.logout()').catch(() => {})
  await vi.waitFor(() => expect(service.router.seen.at(-1)?.path).toBe('/devices/me/release'), soon)
  await kivo.killApplication()
  await kivo.startAgain()
  expect(await (await kivo.screen()).evaluate('kivo.auth.getSession()')).toBeNull()
  await expectNothingOfThePractice(kivo)
})

test('an erased computer is empty, off the account, and free for the next person', async () => {
  const { service, kivo, page } = await withClients()
  // A call that is still under way hears that the computer was removed, which is no news.
  const answer = refuse(401, 'SESSION_REVOKED', { reason: 'device_revoked', practice_id: 'willow' })
  service.router.fail('GET /lines', { kind: 'answer', answer, afterMs: 1500 })
  void run(page, 'lines.refresh()').catch(() => {})
  expect(await run(page, 'settings.eraseLocalData()')).toEqual({ removedFromAccount: true })
  expect(await kivo.desk.secretNames()).toEqual([])
  await expectNothingOfThePractice(kivo)
  await wait(2000)
  expect(existsSync(join(kivo.userData(), 'revoke-pending.json'))).toBe(false)
  expect(await run(page, 'session.endReason()')).toEqual({ reason: null })
  expect(service.world.records.devices).toMatchObject([{ removed: true }])

  await signIn(kivo, { email: 'sam@example.com' })
  await kivo.killApplication()
  await kivo.startAgain()
  expect(await (await kivo.screen()).evaluate('kivo.auth.getSession()')).toMatchObject({
    user_email: 'sam@example.com',
  })
})
