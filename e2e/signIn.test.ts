import { existsSync, watch } from 'node:fs'
import { join } from 'node:path'

import { expect, test, vi } from 'vitest'

import { revokeComputer } from '#standin/account/account.ts'
import { refuse } from '#standin/router.ts'
import { endSessions } from '#standin/world.ts'

import { filesWith } from './support/filesWith.ts'
import { launchKivo, launchMainProcess } from './support/launch.ts'
import { PASSWORD } from './support/portal.ts'
import { signIn } from './support/signIn.ts'
import { run, serve, soon } from './support/steps.ts'

async function start() {
  const service = await serve()
  const kivo = await launchKivo({ service })
  return { service, kivo }
}

test('a sign-in through the portal leaves no secret on the disk, and the next start needs no browser', async () => {
  const { service, kivo } = await start()
  const page = await signIn(kivo)
  expect(await run(page, 'auth.getSession()')).toMatchObject({
    user_email: 'dana@example.com',
    practice_id: 'willow',
    practice_role: 'owner',
  })
  const { token = '' } = service.world.records.sessions.at(-1) ?? {}
  const polled = service.router.seen.find((call) => call.path === '/device/poll')?.body as { device_code: string }
  for (const secret of [token, PASSWORD, polled.device_code]) {
    expect(secret.length).toBeGreaterThan(10)
    expect(filesWith(secret, kivo.userData())).toEqual([])
  }
  expect(filesWith('dana@example.com', kivo.userData())).not.toEqual([])

  await kivo.killApplication()
  await kivo.startAgain()
  expect(await (await kivo.screen()).evaluate('kivo.auth.getSession()')).toMatchObject({ practice_id: 'willow' })
  expect((await kivo.desk.recorded()).opened).toEqual([])
})

test('five wrong passwords lock every unlock method, also after a restart; an outage is not counted', async () => {
  const { service, kivo } = await start()
  const page = await signIn(kivo)
  const verify = (password: string) => `kivo.auth.verifyPassword(${JSON.stringify(password)}).catch((e) => e.message)`
  service.router.fail('POST /v1/accounts:signInWithPassword', { kind: 'answer', answer: { status: 503 } }, 6)
  for (let tries = 0; tries < 6; tries += 1)
    expect(await page.evaluate(verify(PASSWORD))).toContain('PASSWORD_CHECK_UNREACHABLE')
  expect(await run(page, 'session.unlockAttempts()')).toMatchObject({ failures: 0 })

  for (let tries = 0; tries < 5; tries += 1)
    expect(await page.evaluate(verify('wrong'))).toContain('INVALID_CREDENTIALS')
  expect(await page.evaluate(verify(PASSWORD))).toContain('UNLOCK_LOCKED_OUT')
  await kivo.killApplication()
  await kivo.startAgain()
  const again = await kivo.screen()
  expect(await again.evaluate(verify(PASSWORD))).toContain('UNLOCK_LOCKED_OUT')
  expect(await again.evaluate('kivo.session.unlock().catch((e) => e.message)')).toContain('UNLOCK_LOCKED_OUT')
})

test('a new password at the lock asks for a sign-in if the reset has ended the last one', async () => {
  const service = await serve()
  const page = await signIn(await launchMainProcess({ service }))
  for (const person of service.world.records.people) person.password = 'reset password'
  endSessions(service.world, () => true, 'AUTH_EXPIRED')
  await expect(run(page, `auth.verifyPassword('reset password')`)).rejects.toThrow('No active session')
})

test('a practice switch killed half way ends in the new practice, with nothing of the old one', async () => {
  const { service, kivo } = await start()
  const page = await signIn(kivo)
  await run(page, 'auth.getSession()')
  // Releasing the old session never gets a response, so the switch is stuck between two practices.
  service.router.fail('POST /devices/me/release', { kind: 'silent' })
  void run(page, `auth.switchPractice('harbor')`).catch(() => {})
  await vi.waitFor(() => expect(service.router.seen.map((call) => call.path)).toContain('/devices/me/release'), soon)
  await kivo.killApplication()
  await kivo.startAgain()
  expect(await (await kivo.screen()).evaluate('kivo.auth.getSession()')).toMatchObject({ practice_id: 'harbor' })
  const secrets = (await kivo.desk.secretNames()).filter((name) => name.includes('::willow'))
  expect(secrets).toEqual([expect.stringContaining('kivo_line_device_private_key::')])
})

test('a late refusal of a replaced session leaves the new one alone', async () => {
  const { service, kivo } = await start()
  const page = await signIn(kivo)
  // A request of the old session is refused, and the refusal arrives only after the switch.
  const refusal = refuse(401, 'SESSION_REVOKED', { reason: 'device_revoked', practice_id: 'willow' })
  const answer = service.router.hold('GET /session/me', refusal)
  const before = service.router.seen.length
  const asked = run(page, 'auth.getSession()')
  const paths = () => service.router.seen.slice(before).map((call) => call.path)
  await vi.waitFor(() => expect(paths()).toContain('/session/me'), soon)
  await run(page, `auth.switchPractice('harbor')`)
  answer()
  await asked
  expect(await run(page, 'auth.getSession()')).toMatchObject({ practice_id: 'harbor' })
  expect(await run(page, 'session.endReason()')).toEqual({ reason: null })
})

test('a removed computer erases itself, killed meanwhile or not, and takes nothing from the next person', async () => {
  const { service, kivo } = await start()
  const page = await signIn(kivo)
  await run(page, 'auth.getSession()')
  const [device] = service.world.records.devices
  const pending = join(kivo.userData(), 'revoke-pending.json')
  // The file may come and go while this process waits for its turn.
  let isErasing = false
  const watcher = watch(kivo.userData(), (_event, name) => void (isErasing ||= name === 'revoke-pending.json'))
  revokeComputer(service.world, device?.deviceId ?? '')
  run(page, 'auth.getSession()').catch(() => null)
  await vi.waitFor(() => expect(isErasing).toBe(true), { ...soon, interval: 1 })
  watcher.close()
  await kivo.killApplication()

  await kivo.startAgain()
  expect(existsSync(pending)).toBe(false)
  const again = await kivo.screen()
  expect(await again.evaluate('kivo.session.endReason()')).toEqual({ reason: 'device_erased' })
  expect(await again.evaluate('kivo.auth.getSession()')).toBeNull()
  expect(filesWith('dana@example.com', kivo.userData())).toEqual([])

  await signIn(kivo, { email: 'sam@example.com' })
  await kivo.killApplication()
  await kivo.startAgain()
  expect(await (await kivo.screen()).evaluate('kivo.auth.getSession()')).toMatchObject({
    user_email: 'sam@example.com',
  })
})

test('only the PIN that was set passes the lock screen’s check, and a wrong one counts as a try', async () => {
  const page = await signIn(await launchKivo({ service: await serve() }))
  await run(page, "pin.set('2468')")
  await expect(run(page, "pin.verify('1357')")).rejects.toThrow('incorrect_pin')
  expect(await run(page, 'session.unlockAttempts()')).toMatchObject({ failures: 1 })
  expect(await run(page, "pin.verify('2468')")).toEqual({ ok: true })
})
