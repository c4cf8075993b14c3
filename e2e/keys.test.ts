import { execFileSync } from 'node:child_process'
import { hkdfSync } from 'node:crypto'
import { closeSync, openSync, readFileSync, readSync } from 'node:fs'
import { setTimeout as wait } from 'node:timers/promises'

import type { Page } from 'playwright-core'
import { expect, test, vi } from 'vitest'

import type { OwnLinkRequest, PendingLinkRequest } from '#shared/account/deviceLinks.ts'
import { keyRecords, linkOf } from '#standin/keyRecords.ts'
import { endMembership } from '#standin/keys.ts'
import { playPhone } from '#standin/playPhone.ts'

import { launchKivo, launchMainProcess } from './support/launch.ts'
import { lineIdsOf } from './support/lineIdsOf.ts'
import { PASSWORD } from './support/portal.ts'
import { signIn, type Kivo } from './support/signIn.ts'
import { run, serve, soon, type Service } from './support/steps.ts'

/** The error message of a refused call. */
const refusalOf = (page: Page, call: string) =>
  page.evaluate<string>(`kivo.${call}.then(() => 'not refused', (error) => error.message)`)

/** The scopes whose keys a person's computer holds, as the service knows. */
const linkedScopes = (service: Service, deviceId: string) =>
  keyRecords(service.world)
    .links.filter((one) => one.deviceId === deviceId && !one.revoked)
    .map((one) => one.scope_id)
    .toSorted()

/** The computer that registered last holds every key. */
async function holdsAll(service: Service): Promise<void> {
  const deviceId = service.world.records.devices.at(-1)?.deviceId ?? ''
  // Besides the line ids, the person and the practice are scopes with keys of their own. Both
  // lists are sorted, so the comparison ignores order but still fails on a missing or an extra
  // scope.
  const all = ['kivo:dana', 'willow', ...lineIdsOf(service)].toSorted()
  // Links can reach the service after sign-in has returned, so the list is read again until it
  // matches.
  await vi.waitFor(() => expect(linkedScopes(service, deviceId)).toEqual(all), soon)
}

/**
 * Waiting here matters when another device signs in next, because holdsAll looks only at the
 * device registered last.
 */
async function signInFirst(service: Service, kivo: Kivo): Promise<Page> {
  const page = await signIn(kivo)
  await holdsAll(service)
  return page
}

test('a second computer gets every key once the first approves it, and so does one whose links were revoked', async () => {
  const service = await serve()
  const [first, second] = await Promise.all([launchMainProcess({ service }), launchMainProcess({ service })])
  const one = await signInFirst(service, first)
  // Taken while only the first computer has signed in. Its device id is needed further down to
  // revoke that computer's links.
  const [computer] = service.world.records.devices
  const two = await signIn(second)
  expect(await run(two, 'deviceLinks.approvalStatus()')).toMatchObject({ required: true, reason: 'other_device' })
  expect(await run(two, 'lineKeys.hasLines()')).toBe(false)

  const own = await run<OwnLinkRequest>(two, 'deviceLinks.requestOwn()')
  const poll = () => run(two, `deviceLinks.pollOwn('${own.request_id}')`)
  const waiting = await run<PendingLinkRequest[]>(one, 'deviceLinks.listPending()')
  const pending = waiting.find((request) => request.request_id === own.request_id)
  expect(pending).toMatchObject({ requester_name: 'Dana Reyes', verification_code: own.verification_code })
  // The requester isn't shown its own request, so it can't approve itself.
  expect(await run(two, 'deviceLinks.listPending()')).toEqual([])
  expect(await poll()).toMatchObject({ status: 'waiting', imported: 0 })
  await run(one, `deviceLinks.approve('${own.request_id}', ['willow-front', 'willow-dana'])`)
  expect(await poll()).toMatchObject({ status: 'consumed', imported: 2 })
  expect(await run(two, 'deviceLinks.approvalStatus()')).toMatchObject({ required: false })
  // The approval named two lines, yet the practice and personal scopes must arrive as well. The
  // second computer must still be the last registered device here, so this comes before any phone
  // is set up.
  await holdsAll(service)

  const stranger = playPhone(service, 'kivo:dana')
  const denied = await stranger.ask()
  await run(one, `deviceLinks.deny('${denied}')`)
  // A denial is final: approving the same request afterwards is refused, and nothing is handed
  // over.
  expect(await refusalOf(one, `deviceLinks.approve('${denied}', ['willow-front'])`)).toContain('no longer pending')
  expect(await stranger.approvedWith(denied)).toEqual({})

  // An administrator revokes the first computer's line and practice links, so it can no longer share those keys.
  for (const link of keyRecords(service.world).links)
    if (link.deviceId === computer?.deviceId && ['willow-front', 'willow'].includes(link.scope_id))
      link.revoked = 'removed_by_admin'
  const phone = playPhone(service, 'kivo:dana')
  // Both requests stay open through the refusals below. The second computer later approves the
  // practice one, and the first computer approves the line one after getting its key back.
  const [line, practice] = [await phone.ask(), await phone.ask('practice')]
  const approveLine = `deviceLinks.approve('${line}', ['willow-front'])`
  const approvePractice = `deviceLinks.approve('${practice}', [])`
  const isClosed = async (on: Page) => {
    expect(await refusalOf(on, approveLine)).toContain('does not hold the key')
    expect(await refusalOf(on, approvePractice)).toContain('does not hold the practice key')
  }
  await run(one, `lineKeys.initialize('${PASSWORD}')`)
  // Unlocking may return before the revocations have taken effect, so the refusals are awaited.
  await vi.waitFor(() => isClosed(one), soon)
  const removals = async () =>
    (await first.desk.recorded()).notices.filter(({ title }) => title === 'Removed from this device')
  // Two links were revoked, line and practice, and two notices are expected.
  expect(await removals()).toHaveLength(2)

  await first.killApplication()
  await first.startAgain()
  const again = await first.screen()
  await run(again, 'auth.getSession()')
  await run(again, `lineKeys.initialize('${PASSWORD}')`)
  // There is no waiting this time: the removal must have survived the kill, so the keys are
  // refused as soon as unlocking returns.
  await isClosed(again)
  // The removals must not be announced again after the restart.
  expect(await removals()).toEqual([])

  // The second computer has all keys, and approves the first one again.
  await run(two, approvePractice)
  expect(await phone.approvedWith(practice)).toEqual({ willow: [1] })
  const { request_id: back } = await run<OwnLinkRequest>(again, 'deviceLinks.requestOwn()')
  await run(two, `deviceLinks.approve('${back}', ['willow-front'])`)
  expect(await run(again, `deviceLinks.pollOwn('${back}')`)).toMatchObject({ status: 'consumed', imported: 1 })
  // This is the same call that was refused before. It works now because the computer has just
  // imported the key of willow-front again.
  await run(again, approveLine)
  expect(await phone.approvedWith(line)).toEqual({ 'willow-front': [1] })
})

test('a changed password opens every key, even if the response was lost or Kivo was killed half way', async () => {
  const service = await serve()
  const [kivo, other] = await Promise.all([launchMainProcess({ service }), launchMainProcess({ service })])
  const page = await signInFirst(service, kivo)
  // A function, not a value, so that each use reads the ciphertext the service holds at that
  // moment.
  const root = () => keyRecords(service.world).roots['kivo:dana']?.wrapped_private.ciphertext
  // Without this wait the value before the change could be undefined, and the later check that it
  // differs would prove nothing.
  await vi.waitFor(() => expect(root()).toBeTruthy(), soon)
  const change = (from: string, to: string) => `profile.changePassword('${from}', '${to}')`
  await run(page, 'lines.refresh()')
  expect(await refusalOf(page, change('wrong', 'second password'))).toContain('Current password is wrong.')

  const before = root()
  service.router.fail('POST /me/password', { kind: 'lost-answer' })
  // The service carries out this change but its answer never arrives. The application must still
  // find out that the new password counts and rewrap the keys, which the changed ciphertext
  // confirms.
  expect(await run(page, change(PASSWORD, 'second password'))).toEqual({ keysRewrapped: true })
  expect(root()).not.toBe(before)

  // The service has the new password, and the computer is killed before the signing root is rewrapped.
  const second = root()
  service.router.fail('POST /users/me/signing-root', { kind: 'silent' })
  // Remembers how many calls came before, so that those of the previous password change don't
  // satisfy the wait below.
  const seenBefore = service.router.seen.length
  // This call can't finish, as the process is killed under it. The empty catch keeps its rejection
  // from failing the run.
  void run(page, change('second password', 'third password')).catch(() => {})
  await vi.waitFor(() => {
    const sent = service.router.seen.slice(seenBefore).map((call) => call.path)
    // Only calls from the password change onwards count. With signing-root sent first and
    // /me/password second, the slice starts at index 1 and holds one path, so the wait goes on
    // until signing-root is sent again. Before /me/password is sent, indexOf gives -1 and the
    // slice holds at most the last path, which can't match either.
    expect(sent.slice(sent.indexOf('/me/password'))).toEqual(
      expect.arrayContaining(['/me/password', '/users/me/signing-root']),
    )
  }, soon)
  await kivo.killApplication()
  // Confirms the half-way state: the service knows the third password, while the root is still
  // wrapped as it was under the second.
  expect(root()).toBe(second)
  await kivo.startAgain()
  const again = await kivo.screen()
  // The lines can be listed before the keys are unlocked, whereas calls that need keys are refused
  // with VAULT_LOCKED.
  expect(await run(again, 'lines.list()')).toHaveLength(2)
  expect(await refusalOf(again, 'deviceLinks.listPending()')).toContain('VAULT_LOCKED')
  // The second password must not unlock anything, although the root is still wrapped under it. The
  // third does, and the interrupted rewrapping is then completed.
  expect(await refusalOf(again, `lineKeys.initialize('second password')`)).toContain('INVALID_PASSWORD')
  expect(await run(again, `lineKeys.initialize('third password')`)).toBe(lineIdsOf(service).length)
  await vi.waitFor(() => expect(root()).not.toBe(second), soon)

  const two = await signIn(other, { password: 'third password' })
  const own = await run<OwnLinkRequest>(two, 'deviceLinks.requestOwn()')
  await run(again, `deviceLinks.approve('${own.request_id}', ['willow-front'])`)
  // One line came with the approval, the other opens from its copy under the new password.
  expect(await run(two, `deviceLinks.pollOwn('${own.request_id}')`)).toMatchObject({ imported: 1 })
  const phone = playPhone(service, 'kivo:dana')
  const asked = await phone.ask()
  // Approving both lines shows that this computer can open both keys, though only willow-front was
  // handed to it.
  await run(two, `deviceLinks.approve('${asked}', ['willow-front', 'willow-dana'])`)
  expect(await phone.approvedWith(asked)).toEqual({ 'willow-front': [1], 'willow-dana': [1] })
})

test('after a forgotten password the recovery code brings every key back, also to a new computer', async () => {
  const service = await serve()
  const [kivo, other] = await Promise.all([launchMainProcess({ service }), launchMainProcess({ service })])
  const page = await signInFirst(service, kivo)
  const made = await run<{ codes: string[]; backed_up: boolean }>(page, 'recoveryCodes.regenerate()')
  const [code = ''] = made.codes
  expect(made).toMatchObject({ backed_up: true })
  expect(await run(page, 'recoveryCodes.backupStatus()')).toMatchObject({ state: 'on', onlyInBackup: [] })

  // Pending rotations and earlier hand-overs must not count as proof of the old password.
  const phone = playPhone(service, 'kivo:dana')
  await run(page, `deviceLinks.approve('${await phone.ask()}', ['willow-front'])`)
  await run(page, `deviceLinks.rotateLineKey('willow-front')`)
  for (const key of keyRecords(service.world).keys) key.rotationRequired = true

  // The portal resets only the password: every key copy stays wrapped under the old one.
  const [dana] = service.world.records.people
  const [computer] = service.world.records.devices
  if (!dana || !computer) throw new Error('Nobody is there')
  // Changes the password in the service's records alone, then restarts and unlocks with it.
  // Unlocking doesn't fail here: it leaves the application in a state where recovery is needed and
  // a backup is known to exist. The returned page belongs to the restarted application.
  const resetPassword = async (password: string) => {
    dana.password = password
    await kivo.killApplication()
    await kivo.startAgain()
    const reset = await kivo.screen()
    await run(reset, `lineKeys.initialize('${password}')`)
    expect(await run(reset, 'lineKeys.recoveryState()')).toEqual({ needed: true, backup: 'yes' })
    return reset
  }
  const first = await resetPassword('forgotten password')
  await signIn(kivo, { password: 'forgotten password' })
  // Signing in with the new password proves who the person is but doesn't open the keys.
  expect(await refusalOf(first, 'deviceLinks.listPending()')).toContain('VAULT_LOCKED')
  // Looks five times, 200 ms apart, because background work during that second must not end the
  // recovery state by mistake.
  for (let looks = 0; looks < 5; looks += 1) {
    expect(await run(first, 'lineKeys.recheckRecovery()')).toEqual({ needed: true })
    await wait(200)
  }
  service.router.fail('*', { kind: 'answer', answer: { status: 503 } }, 100)
  // A failing service is no evidence that the keys are open, so the answer must stay the same.
  expect(await run(first, 'lineKeys.recheckRecovery()')).toEqual({ needed: true })
  service.router.heal()
  const wrong = 'ABCD-EFGH-JKMN-PQRS'
  expect(await run(first, `recoveryCodes.restoreKeys('${wrong}')`)).toEqual({ ok: false, reason: 'wrong_code' })
  // The wrong code just before must not spoil the right one. Versions are counted, not lines, and
  // willow-front has been rotated, so the number is higher than that of the lines.
  expect(await run(first, `recoveryCodes.restoreKeys('${code}')`)).toEqual({
    ok: true,
    versions: lineIdsOf(service).length + 2,
  })
  expect(await run(first, 'lineKeys.recoveryState()')).toMatchObject({ needed: false })

  // Another of the person's devices can do the same, if someone approves there. Rotations hand keys to a stolen computer too.
  const lineCopies = () => keyRecords(service.world).copies.filter(({ scope_type }) => scope_type === 'line')
  // Keeps the ciphertexts from before the second reset, to recognise later which copies haven't
  // been rewrapped yet.
  const forgotten = lineCopies().map(({ ciphertext }) => ciphertext)
  const handedTo = await resetPassword('new password')
  expect(await run(handedTo, 'lineKeys.recheckRecovery()')).toEqual({ needed: true })
  // Merely being handed a key doesn't end recovery. The approved request that follows does, once
  // its result has been polled.
  await phone.handOn('willow-front', computer)
  expect(await run(handedTo, 'lineKeys.recheckRecovery()')).toEqual({ needed: true })
  const { request_id: asked } = await run<OwnLinkRequest>(handedTo, 'deviceLinks.requestOwn()')
  await phone.approve(asked, 'willow-front', computer)
  await run(handedTo, `deviceLinks.pollOwn('${asked}')`)
  expect(await run(handedTo, 'lineKeys.recheckRecovery()')).toEqual({ needed: false })
  // Killed before it has rewrapped every copy, this computer would be the only holder of some keys.
  await vi.waitFor(() => expect(lineCopies().filter((copy) => forgotten.includes(copy.ciphertext))).toEqual([]), soon)
  // The first computer stays off while the second renews the backup, so it meets the change only
  // when it starts again.
  await kivo.killApplication()

  const second = await signIn(other, { password: 'new password' })
  expect(await run(second, `deviceLinks.recover('${wrong}')`)).toMatchObject({ ok: false, code: 'wrong_code' })
  // The code made before both resets still opens the backup, as it doesn't depend on the password.
  expect(await run(second, `deviceLinks.recover('${code}')`)).toMatchObject({ ok: true, removed: 0 })
  await holdsAll(service)

  // The backup was renewed here, so the first computer trusts it only after seeing the new code.
  const [renewed = ''] = (await run<{ codes: string[] }>(second, 'recoveryCodes.regenerate()')).codes
  await kivo.startAgain()
  const again = await kivo.screen()
  await run(again, `lineKeys.initialize('new password')`)
  expect(await run(again, 'recoveryCodes.backupStatus()')).toMatchObject({ state: 'changed' })
  // The old code is refused once the backup has been renewed, and only the renewed one brings the
  // state back to on.
  expect(await run(again, `recoveryCodes.confirmBackup('${code}')`)).toEqual({ ok: false, reason: 'wrong_code' })
  expect(await run(again, `recoveryCodes.confirmBackup('${renewed}')`)).toMatchObject({ ok: true })
  expect(await run(again, 'recoveryCodes.backupStatus()')).toMatchObject({ state: 'on' })
})

test('a new line key reaches every good device, and none whose key is broken or was swapped', async () => {
  const service = await serve()
  const [kivo, colleague] = await Promise.all([launchMainProcess({ service }), launchMainProcess({ service })])
  const page = await signInFirst(service, kivo)
  const sams = await signIn(colleague, { email: 'sam@example.com' })
  const own = await run<OwnLinkRequest>(sams, 'deviceLinks.requestOwn()')
  const [line] = await run<{ id: string }[]>(page, `deviceLinks.linesForRequester('kivo:sam')`)
  expect(line).toEqual({ id: 'willow-front', name: 'Front desk' })
  await run(page, `deviceLinks.approve('${own.request_id}', ['willow-front'])`)
  expect(await run(sams, `deviceLinks.pollOwn('${own.request_id}')`)).toMatchObject({ imported: 1 })
  const { devices } = service.world.records
  const computer = devices.find((one) => one.sub === 'kivo:sam')
  if (!computer) throw new Error('Sam has no computer')
  // Sam's approval has to be on record before the key of this computer is swapped.
  await vi.waitFor(() => expect(keyRecords(service.world).approvals).toHaveProperty(computer.deviceId), soon)

  const phoneOfDana = () => playPhone(service, 'kivo:dana')
  // The third phone never asks for approval. It only lends its public key, which is put in place
  // of Sam's.
  const [good, broken, thief] = [phoneOfDana(), phoneOfDana(), phoneOfDana()]
  for (const phone of [good, broken]) await run(page, `deviceLinks.approve('${await phone.ask()}', ['willow-front'])`)
  await run(page, 'lineSync.syncAll()')
  // The broken phone must hold version 1 before its key is damaged, because it hands that version
  // on later.
  await vi.waitFor(() => expect(broken.handed('willow-front')).toEqual([1]), soon)
  const keyOfThief = devices.find((one) => one.deviceId === thief.deviceId)?.publicKey ?? ''
  const keyOfSam = computer.publicKey
  computer.publicKey = keyOfThief
  for (const one of devices) if (one.deviceId === broken.deviceId) one.publicKey = 'broken'
  // Two unusable device keys must not stop the rotation for the others.
  expect(await run(page, `deviceLinks.rotateLineKey('willow-front')`)).toMatchObject({ keyVersion: 2 })
  // A device that didn't get the new key may still be handing over the older one. The newest follows it.
  for (const one of devices) if (one.deviceId === good.deviceId) await broken.handOn('willow-front', one)
  // Versions are listed newest first, so [2, 1] means that the late hand-over of version 1 didn't
  // displace version 2.
  await vi.waitFor(() => expect(good.handed('willow-front')).toEqual([2, 1]), soon)
  const got = () => keyRecords(service.world).updates.filter((one) => one.scope_id === 'willow-front')
  // Sam's link must stay below version 2, as sealing to the swapped key would have given the new
  // line key to the phone that owns it.
  expect(
    linkOf(service.world, computer.deviceId, { scope_type: 'line', scope_id: 'willow-front' })?.version,
  ).toBeLessThan(2)

  computer.publicKey = keyOfSam
  // With the right key back in place this makes version 3, and Sam's computer must also catch up
  // on version 2, which it missed.
  await run(page, `deviceLinks.rotateLineKey('willow-front')`)
  await run(sams, `lineKeys.initialize('${PASSWORD}')`)
  const phone = playPhone(service, 'kivo:sam')
  await vi.waitFor(async () => {
    // Each try makes a new request, because an approval covers only the versions Sam's computer
    // holds at that time.
    const asked = await phone.ask()
    await run(sams, `deviceLinks.approve('${asked}', ['willow-front'])`)
    expect(await phone.approvedWith(asked)).toEqual({ 'willow-front': [3, 2, 1] })
  }, soon)

  // Sam leaves the line: what clients write from now on is sealed to a key that only the others have.
  const handedToSam = () => got().find((one) => one.deviceId === computer.deviceId)?.ciphertext_b64
  const before = handedToSam()
  // Without this check, two missing records would compare as equal at the end.
  expect(before).toBeTruthy()
  endMembership(service.world, 'kivo:sam', { scope_type: 'line', scope_id: 'willow-front' })
  await run(page, 'lineSync.syncAll()')
  // The sync itself must have rotated to version 4 by the time it returns. Sam's record keeps its
  // old ciphertext, so that version never went to his computer.
  expect(good.handed('willow-front')).toEqual([4, 3, 2, 1])
  expect(handedToSam()).toBe(before)
})

test('after a practice switch no copy of its private keys is left in memory, and the next person gets none', async () => {
  const service = await serve()
  const kivo = await launchKivo({ service })
  const page = await signInFirst(service, kivo)
  const phone = playPhone(service, 'kivo:dana')
  // The steps from here to the password change use the private keys in different ways: sharing,
  // rotating and rewrapping. Each could leave copies behind.
  await run(page, `deviceLinks.approve('${await phone.ask()}', ['willow-front'])`)
  await run(page, `deviceLinks.approve('${await phone.ask('practice')}', [])`)
  await run(page, `deviceLinks.rotateLineKey('willow-front')`)
  await run(page, `profile.changePassword('${PASSWORD}', 'second password')`)
  // Each key is searched for in two forms, as its base64 text and as the decoded bytes.
  const secrets: Buffer[] = phone.privateKeys().flatMap((key) => [Buffer.from(key), Buffer.from(key, 'base64')])
  // A sync of all lines may have shared more keys by now.
  expect(secrets.length).toBeGreaterThanOrEqual(6)
  // Proves that the search can find keys while they are in use. Otherwise a count of zero after
  // the switch would mean nothing.
  expect(foundIn(kivo.applicationProcess(), secrets)).toBeGreaterThan(0)
  // With either of these, the keychain's sealed entries that are still in memory would give the private keys again.
  const master = masterKeyOf(kivo.applicationProcess())
  const unsealing = [master, Buffer.from(hkdfSync('sha256', master, 'brisk-orb-willow', 'scope_keys', 32))]
  expect(foundIn(kivo.applicationProcess(), unsealing)).toBeGreaterThanOrEqual(2)
  // Added only now, so that the count above concerned the private keys alone.
  secrets.push(...unsealing)

  await run(page, `auth.switchPractice('harbor')`)
  // There is no waiting: the memory must already be clear of them when the switch returns.
  expect(foundIn(kivo.applicationProcess(), secrets)).toBe(0)
  await run(page, 'auth.logout()')
  expect(foundIn(kivo.applicationProcess(), secrets)).toBe(0)
  await signIn(kivo, { email: 'sam@example.com' })
  expect(await run(page, 'lineKeys.hasLines()')).toBe(false)
})

/** Read by another process in the application's desktop session, so that looking leaves no copy in the application. */
function masterKeyOf(pid: number): Buffer {
  // Linux separates the variables in this file with NUL characters.
  const variables = readFileSync(`/proc/${pid}/environ`, 'utf8').split('\0')
  // Strips only the leading name, since the value can contain equals signs itself.
  const bus = variables.find((one) => one.startsWith('DBUS_SESSION_BUS_ADDRESS='))?.replace(/^\w+=/, '')
  const read = `new (require('@napi-rs/keyring').Entry)('ZivoRiri', 'kivo_line_db_master_key::willow').getPassword()`
  const env = { ...process.env, DBUS_SESSION_BUS_ADDRESS: bus }
  // The child process prints the entry with a line break at the end, which base64 decoding
  // ignores.
  return Buffer.from(execFileSync(process.execPath, ['-p', read], { env, encoding: 'utf8' }), 'base64')
}

/** How many places in a process's memory hold one of the secrets. */
function foundIn(pid: number, secrets: Buffer[]): number {
  const memory = openSync(`/proc/${pid}/mem`, 'r')
  let found = 0
  for (const line of readFileSync(`/proc/${pid}/maps`, 'utf8').split('\n')) {
    // Only regions that are readable and writable match. A line with 1000-3000 rw-p gives from
    // 1000 and to 3000, so 0x2000 or 8192 bytes are read. Other lines, and the empty one at the
    // end, leave from empty and are skipped.
    const [, from = '', to = ''] = /^(\w+)-(\w+) rw/.exec(line) ?? []
    if (!from) continue
    // A bigint keeps a 64-bit address exact, and readSync accepts one as the position.
    const start = BigInt(`0x${from}`)
    // The buffer starts out filled with zeros, so whatever a failed or short read leaves unfilled
    // holds no stale data from this process.
    const region = Buffer.alloc(Number(BigInt(`0x${to}`) - start))
    try {
      readSync(memory, region, 0, region.length, start)
    } catch {
      // Some regions belong to devices and can't be read.
    }
    // Each search resumes one byte after the previous hit, so overlapping copies count too. A
    // secret found twice adds 2 to the total.
    for (const secret of secrets)
      for (let at = region.indexOf(secret); at >= 0; at = region.indexOf(secret, at + 1)) found += 1
  }
  closeSync(memory)
  return found
}
