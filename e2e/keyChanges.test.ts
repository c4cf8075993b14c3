import { setTimeout as wait } from 'node:timers/promises'

import type { Page } from 'playwright-core'
import { expect, test, vi } from 'vitest'

import type { OwnLinkRequest } from '#shared/account/deviceLinks.ts'
import { recordOf } from '#shared/values/read.ts'
import { revokeComputer } from '#standin/account/account.ts'
import { CLIENTS } from '#standin/demo/demoPractice.ts'
import { currentVersion, keyOf, keyRecords, linkOf, type Scope } from '#standin/keyRecords.ts'
import { lineRecords } from '#standin/lines.ts'
import { textFromClient } from '#standin/messages.ts'
import { playSecureChat } from '#standin/messages/secureClient.ts'
import { playPhone } from '#standin/playPhone.ts'
import { postTeamMessage } from '#standin/teamChat.ts'
import { publishTerms } from '#standin/terms.ts'

import { atTheDesk, readFeeds } from './support/atTheDesk.ts'
import { launchKivo, launchMainProcess } from './support/launch.ts'
import { lineIdsOf } from './support/lineIdsOf.ts'
import { PASSWORD } from './support/portal.ts'
import { signIn, type Kivo } from './support/signIn.ts'
import { run, serve, soon, type Service } from './support/steps.ts'

const FRONT: Scope = { scope_type: 'line', scope_id: 'willow-front' }
const PRACTICE: Scope = { scope_type: 'practice', scope_id: 'willow' }

/**
 * 0 stands for a key that doesn't exist yet, so waiting for 1 means waiting for the first key.
 */
const versionOf = ({ world }: Service, scope: Scope) => currentVersion(keyOf(world, scope))?.key_version ?? 0
/**
 * upTo(3) is [1, 2, 3]: what a computer holds when it lacks no version.
 */
const upTo = (last: number) => Array.from({ length: last }, (_, at) => at + 1)

/** The versions of a key in a computer's keychain. */
async function heldBy(kivo: Kivo, { scope_type, scope_id }: Scope): Promise<number[]> {
  // The separators on both sides keep an id from matching a longer one that contains it. The
  // version is the last part of the name.
  const names = (await kivo.desk.secretNames()).filter((name) => name.includes(`::${scope_type}::${scope_id}::`))
  // Sorted as numbers, since the default order would put 10 before 2.
  return names.map((name) => Number(name.split('::').at(-1))).toSorted((one, other) => one - other)
}

/**
 * Links the requester's computer in three steps that depend on each other: it asks, the approver
 * answers with the request's id, and the requester picks up the result. The approval names the
 * front desk alone, so keys of other lines have to arrive some other way.
 */
async function approve(approver: Page, requester: Page): Promise<void> {
  const { request_id } = await run<OwnLinkRequest>(requester, 'deviceLinks.requestOwn()')
  await run(approver, `deviceLinks.approve('${request_id}', ['willow-front'])`)
  await run(requester, `deviceLinks.pollOwn('${request_id}')`)
}

test('after a password change on another computer, removing a member asks for the new password and then rotates', async () => {
  const { service, page } = await atTheDesk()
  const other = await signIn(await launchKivo({ service }))
  await approve(page, other)
  // From here on the first computer still works with a password that is no longer the current one.
  await run(other, `profile.changePassword('${PASSWORD}', 'second password')`)

  // The member goes at once, but the key can't be rotated with the old password. Rather than
  // failing, the app keeps asking for the new one.
  expect(await run(page, `lines.removeMember('willow-front', 'kivo:sam')`)).toEqual({ keyRotated: false })
  await page.getByRole('button', { name: 'Enter password' }).click()
  const field = page.getByRole('dialog').getByLabel('Password', { exact: true })
  // The old password must be turned down, and the dialog must stay open for a second try.
  await field.fill(PASSWORD)
  await field.press('Enter')
  await page.getByRole('alert').getByText('That password isn’t right.').waitFor()
  await field.fill('second password')
  await field.press('Enter')
  await page.getByRole('button', { name: 'Enter password' }).waitFor({ state: 'detached' })
  // The rotation that was put off follows by itself; nobody removes the member again.
  await vi.waitFor(() => expect(versionOf(service, FRONT)).toBe(2), soon)
})

test('a new code asks before it drops another practice’s keys, and the code opens that practice after a password change', async () => {
  const { service, page } = await atTheDesk()
  const [code] = (await run<{ codes: string[] }>(page, 'recoveryCodes.regenerate()')).codes
  // The order matters: the practice is switched, then the session is read for it, and then its
  // keys are opened with the password.
  const switchTo = async (practice: string, password: string) => {
    await run(page, `auth.switchPractice('${practice}')`)
    await run(page, 'auth.getSession()')
    await run(page, `lineKeys.initialize('${password}')`)
  }
  await switchTo('harbor', PASSWORD)
  // At this point the code made at willow is what still leads to that practice's keys, so a new
  // code must not replace it without asking.
  await expect(run(page, 'recoveryCodes.regenerate()')).rejects.toThrow('keys_only_in_backup')
  // The password change comes after the backup has reached the service.
  await vi.waitFor(() => expect(keyRecords(service.world).roots).toHaveProperty('kivo:dana'), soon)
  await run(page, `profile.changePassword('${PASSWORD}', 'second password')`)

  await switchTo('willow', 'second password')
  // The new password alone doesn't open willow's keys here, but a backup exists, and the code made
  // before the change must still fit it.
  expect(await run(page, 'lineKeys.recoveryState()')).toEqual({ needed: true, backup: 'yes' })
  expect(await run(page, 'lineKeys.recheckRecovery()')).toEqual({ needed: true })
  expect(await run(page, `recoveryCodes.restoreKeys('${code}')`)).toMatchObject({ ok: true })
  expect(await run(page, 'lineKeys.recoveryState()')).toMatchObject({ needed: false })
  // initialize returns how many lines it opened; after the recovery that must be all of them.
  expect(await run(page, `lineKeys.initialize('second password')`)).toBe(lineIdsOf(service).length)
})

test('after a password change in one practice, the old password still opens the keys of another', async () => {
  const { page } = await atTheDesk({ hasScreens: false })
  const switchTo = async (practice: string, password: string) => {
    await run(page, `auth.switchPractice('${practice}')`)
    await run(page, 'auth.getSession()')
    await run(page, `lineKeys.initialize('${password}')`)
  }
  await switchTo('harbor', PASSWORD)
  // Changed while harbor is open, so willow's keys are still locked with the old password.
  await run(page, `profile.changePassword('${PASSWORD}', 'second password')`)
  await switchTo('willow', 'second password')
  // Takes the old password for the older keys without making it the current one again.
  expect(await run(page, `lineKeys.openOlder('${PASSWORD}')`)).toMatchObject({ ok: true })
  expect(await run(page, 'lineKeys.olderAreShut()')).toBe(false)
})

test('a key that was made right before a quit reaches other computers while this one is still locked', async () => {
  const { service, kivo, page } = await atTheDesk()
  const { router } = service
  const second = await launchMainProcess({ service })
  const other = await signIn(second)
  await approve(page, other)
  // True once the service has been sent version 2 for other computers, whether or not it answered.
  const isHandedOver = () =>
    router.seen.some(({ path, body }) => path.endsWith('/key-updates') && recordOf(body).key_version === 2)
  // The service never answers these uploads, so the computer can't know whether version 2 was
  // handed over.
  router.fail('POST /lines/:id/key-updates', { kind: 'silent' }, Infinity)
  // Not awaited, because no answer will come. The catch keeps the call from surfacing as an
  // unhandled rejection when the app is killed.
  void run(page, `deviceLinks.rotateLineKey('willow-front')`).catch(() => {})
  // Looks every 5 ms, so that the quit follows the upload as closely as possible.
  await vi.waitUntil(isHandedOver, { ...soon, interval: 5 })
  await kivo.desk.quit()
  await kivo.killApplication()
  router.heal()

  // Nobody enters a password after this start; the computer has to repeat the handover while
  // locked.
  await kivo.startAgain()
  await vi.waitFor(
    async () => {
      // The other computer fetches in each pass until it holds both versions.
      await run(other, 'lineSync.syncAll()')
      expect(await heldBy(second, FRONT)).toEqual([1, 2])
    },
    { ...soon, interval: 500 },
  )
})

test.each(['practice', 'line-only'] as const)(
  'right after a line’s key was changed, a colleague with the %s build reads its team’s words and a new secure chat',
  async (build) => {
    const { service, page } = await atTheDesk({ hasScreens: false })
    const sam = await signIn(await launchMainProcess({ service, build }), { email: 'sam@example.com' })
    await approve(page, sam)
    await readFeeds(sam)
    // Sam has read everything with version 1 by now, so what follows needs a version that his
    // computer must first fetch.
    await run(page, `deviceLinks.rotateLineKey('willow-front')`)

    const chat = await run<{ invite_url: string }>(page, `secureChat.createSession('willow-front', '+15035550177')`)
    playSecureChat(service.world, chat.invite_url).write('I’m not safe at home')
    const dana = { id: 'kivo:dana', name: 'Dana Reyes' }
    postTeamMessage(service.world, 'willow', dana, { lineId: 'willow-front' }, { body: 'Please call her' })
    // The two builds reach the team's messages through different calls; the expected result is the
    // same.
    const team =
      build === 'practice' ? `teamChat.messages('line:willow-front', 1)` : `teamMessages.list('willow-front')`
    // The new key may still be on its way, so both reads are repeated until they succeed together.
    await vi.waitFor(async () => {
      expect(await run(sam, team)).toMatchObject([{ body: 'Please call her' }])
      expect(await run(sam, `secureChat.listSessions('willow-front')`)).toMatchObject([{ unread_count: 1 }])
    }, soon)
  },
)

test('once the only person with a line’s key has left it, its next texts can be read', async () => {
  const { service, page } = await atTheDesk({ hasScreens: false })
  const { world } = service
  const sam = await signIn(await launchMainProcess({ service }), { email: 'sam@example.com' })
  await approve(page, sam)
  const line = { id: 'willow-sam', practiceId: 'willow', displayName: 'Sam', number: '+15035550115' }
  // Brings the list up to date before the line exists, so the next refresh is the one that
  // discovers it and makes its key.
  await run(sam, 'lines.refresh()')
  lineRecords(world).push({ ...line, members: ['kivo:sam'] })
  // Every few minutes, and before anybody unlocks Kivo again.
  await run(sam, 'lines.refresh()')
  await vi.waitFor(() => expect(versionOf(service, { scope_type: 'line', scope_id: line.id })).toBe(1), soon)

  await run(page, 'lines.refresh()')
  // Somebody who isn't on the line gets no copies of its keys, not even of one that they made.
  service.router.fail('POST /lines/:id/keypair', { kind: 'lost-answer' })
  // Sam was the line's sole member, so his removal leaves nobody with its key. Dana's computer
  // makes the next one, even though the answer to that request is lost.
  expect(await run(page, `lines.removeMember('${line.id}', 'kivo:sam')`)).toEqual({ keyRotated: true })
  // Sent after the rotation and so sealed with the new key, which Dana's computer must be able to
  // open.
  textFromClient(world, line.id, { from: CLIENTS.maya.phone, body: 'Is Sam still there?' })
  const texts = () => run(page, `messages.listDecrypted('${line.id}::${CLIENTS.maya.phone}')`)
  await vi.waitFor(async () => expect(await texts()).toMatchObject([{ body: 'Is Sam still there?' }]), soon)
})

test('a new computer makes no keys while the old ones wait for the recovery code', async () => {
  const { service, kivo, page } = await atTheDesk({ hasScreens: false })
  const { world } = service
  const [code] = (await run<{ codes: string[] }>(page, 'recoveryCodes.regenerate()')).codes
  // Read before anyone else signs in, while the newest device is still this computer.
  const lost = world.records.devices.at(-1)?.deviceId ?? ''
  await kivo.killApplication()
  revokeComputer(world, lost)
  for (const link of keyRecords(world).links) if (link.deviceId === lost) link.revoked = 'device_removed'
  // The service now asks for new keys, which is just what the next computer must not do before the
  // old ones are recovered.
  for (const key of keyRecords(world).keys) key.rotationRequired = true
  for (const person of world.records.people) person.password = 'reset password'

  const next = await signIn(await launchMainProcess({ service }), { password: 'reset password' })
  // Gives the new computer an occasion to make keys. Had it done so here, the version at the end
  // would be higher than 2.
  await run(next, 'lineSync.syncAll()')
  expect(await run(next, 'lineKeys.recheckRecovery()')).toEqual({ needed: true })
  expect(await run(next, `recoveryCodes.restoreKeys('${code}')`)).toMatchObject({ ok: true })
  // With the old keys back, the rotation that is due takes place, once: from 1 to 2.
  await run(next, 'lineSync.syncAll()')
  expect(versionOf(service, FRONT)).toBe(2)
})

/** Dana's phone has sealed the front desk's keys to her computer, and the service goes on serving that. */
async function afterPhoneHandedKeys() {
  const desk = await atTheDesk({ hasScreens: false })
  const { service, page } = desk
  // Taken before the phone exists, so the first device is Dana's computer.
  const [computer] = service.world.records.devices
  if (!computer) throw new Error('There is no computer')
  const phone = playPhone(service, 'kivo:dana')
  await run(page, `deviceLinks.approve('${await phone.ask()}', ['willow-front'])`)
  await run(page, `deviceLinks.rotateLineKey('willow-front')`)
  // Waits until the phone has both versions, the newest first, because it can't hand on what it
  // hasn't got.
  await vi.waitFor(() => expect(phone.handed('willow-front')).toEqual([2, 1]), soon)
  await phone.handOn('willow-front', computer)
  return { ...desk, phone }
}

test('whoever merely reset the password opens no key of before by signing out and in, under updated terms or with a new line', async () => {
  const { service, kivo, page } = await afterPhoneHandedKeys()
  const { world } = service
  textFromClient(world, 'willow-front', { from: CLIENTS.maya.phone, body: 'Only for Dana' })

  await run(page, 'auth.logout()')
  // Changes what the service accepts for signing in, but not the password that the keys were
  // locked with. The tests below use this to play a forgotten password.
  for (const person of world.records.people) person.password = 'reset password'
  publishTerms(world, ['terms'])
  await signIn(kivo, { password: 'reset password' })
  await run(page, `legal.accept(['terms'])`)
  // A refused read counts as nothing read, so the checks below hold whether the app returns an
  // empty list or an error.
  const readNow = async () => {
    await readFeeds(page).catch(() => {})
    return run(page, `messages.listDecrypted('willow-front::${CLIENTS.maya.phone}')`).catch(() => [])
  }
  expect(await readNow()).toEqual([])
  await run(page, `lineKeys.initialize('reset password')`)
  await run(page, 'lines.refresh()')
  // A new line needs a key, which gives the app a reason to make or fetch some; that must not open
  // the text from before.
  const line = { id: 'willow-new', practiceId: 'willow', displayName: 'New', number: '+15035550115' }
  lineRecords(world).push({ ...line, members: ['kivo:dana'] })
  expect(await readNow()).toEqual([])
  expect(await run(page, 'lineKeys.recheckRecovery()')).toEqual({ needed: true })

  const restart = async () => {
    await kivo.killApplication()
    await kivo.startAgain()
    return kivo.screen()
  }
  // Nor after a restart, before any password.
  const locked = await restart()
  // Two passes, so that something the first one merely prepared would show its effect in the
  // second.
  for (let pass = 0; pass < 2; pass += 1) await run(locked, 'lineSync.syncAll()').catch(() => {})
  await kivo.desk.quit()
  const again = await restart()
  // Checked after a proper quit and another start, so keys kept for later would have had their
  // chance to reach the keychain.
  expect(await heldBy(kivo, FRONT)).toEqual([])

  // Whoever remembers the old password after all gets everything back.
  await run(again, `lineKeys.initialize('${PASSWORD}')`)
  await readFeeds(again)
  const texts = await run(again, `messages.listDecrypted('willow-front::${CLIENTS.maya.phone}')`)
  expect(texts).toMatchObject([{ body: 'Only for Dana' }])
})

test('with every key lost, new ones open what comes from now on, and only the old password opens the rest', async () => {
  const { service, kivo, page, phone } = await afterPhoneHandedKeys()
  const { world } = service
  // A copy, since the service's list goes on changing. It is put back further down.
  const handedBefore = [...keyRecords(world).updates]
  const write = (body: string) => textFromClient(world, 'willow-front', { from: CLIENTS.maya.phone, body })
  write('Before')
  const names = async (on: Page) =>
    (await run<{ first_name: string }[]>(on, 'people.list()')).map((one) => one.first_name)
  const before = await names(page)

  await run(page, 'auth.logout()')
  for (const person of world.records.people) person.password = 'reset password'
  await signIn(kivo, { password: 'reset password' })
  // The phone still has the keys, so starting anew is refused until it is signed out.
  expect(await run(page, 'lineKeys.beginAnew()')).toEqual({ ok: false, reason: 'others_have_keys' })
  await run(page, `profile.signOutDevice('${phone.deviceId}')`)
  // The first attempt is refused, the next one succeeds without the app hearing of it, and the
  // same happens to the practice's key. beginAnew has to cope with all three and still make just
  // one new version.
  service.router.fail('POST /lines/:id/keypair', { kind: 'answer', answer: { status: 503 } })
  service.router.fail('POST /lines/:id/keypair', { kind: 'lost-answer' })
  service.router.fail('POST /practice-key/rotate', { kind: 'lost-answer' })
  expect(await run(page, 'lineKeys.beginAnew()')).toMatchObject({ ok: true })
  // 1 at first, 2 through the rotation in afterPhoneHandedKeys, 3 through the fresh start.
  await vi.waitFor(() => expect(versionOf(service, FRONT)).toBe(3), soon)
  write('After')
  await run(page, `people.create({ first_name: 'Zoe', phones: ['+15035550177'] })`)

  // The service may go on serving what it had for this computer.
  keyRecords(world).updates.push(...handedBefore)
  await kivo.killApplication()
  await kivo.startAgain()
  const again = await kivo.screen()
  await run(again, `lineKeys.initialize('reset password')`)
  // Both lists must match exactly: a missing entry fails, and so does one that shouldn't be
  // readable yet. Texts keep their order, names are compared sorted.
  const opens = (bodies: string[], people: string[]) =>
    vi.waitFor(async () => {
      await readFeeds(again)
      const texts = await run<{ body: string }[]>(
        again,
        `messages.listDecrypted('willow-front::${CLIENTS.maya.phone}')`,
      )
      expect(texts.map((one) => one.body)).toEqual(bodies)
      expect((await names(again)).toSorted()).toEqual(people.toSorted())
    }, soon)
  await opens(['After'], ['Zoe'])
  // The old keys must stay reachable through their own password, even after yet another change.
  await run(again, `profile.changePassword('reset password', 'third password')`)
  // While the practice's key can't be fetched, the password can't be tested. The call must then
  // fail outright instead of calling a right password wrong.
  service.router.fail('GET /practice-key', { kind: 'answer', answer: { status: 503 } }, Infinity)
  await expect(run(again, `lineKeys.openOlder('${PASSWORD}')`)).rejects.toThrow('KEY_SALT_UNAVAILABLE')
  service.router.heal()
  expect(await run(again, `lineKeys.openOlder('wrong password')`)).toEqual({ ok: false, reason: 'wrong_password' })
  expect(await run(again, `lineKeys.openOlder('${PASSWORD}')`)).toMatchObject({ ok: true })
  // Old and new stand side by side: opening the older keys must not push out the newer ones.
  await opens(['Before', 'After'], [...before, 'Zoe'])
  expect(await run(again, 'formsInbox.sync()')).toMatchObject({ keys: 'ready' })
})

test.each([
  { colleague: 'on the same line', scopes: [FRONT, PRACTICE], texts: 1 },
  { colleague: 'on no common line', scopes: [PRACTICE], texts: 0 },
])(
  'a colleague $colleague, who still has keys from before a fresh start, only brings them back with an approval',
  async ({ scopes, texts }) => {
    const { service, kivo, page } = await atTheDesk({ hasScreens: false })
    const { records } = service.world
    const other = await launchMainProcess({ service })
    await approve(page, await signIn(other, { email: 'sam@example.com' }))
    // The practice's key comes a moment after the approval.
    for (const scope of scopes) await vi.waitFor(async () => expect(await heldBy(other, scope)).toEqual([1]), soon)
    // In the second case Sam shares no line with Dana, so his computer can hold the practice's key
    // but not the front desk's.
    for (const line of lineRecords(service.world))
      if (!scopes.includes(FRONT)) line.members = line.members.filter((one) => one !== 'kivo:sam')
    textFromClient(service.world, 'willow-front', { from: CLIENTS.maya.phone, body: 'Only for Dana' })
    // Counts texts and contacts, because they depend on different keys: the line's and the
    // practice's.
    const readable = async () => {
      await readFeeds(page)
      const found = await run<unknown[]>(page, `messages.listDecrypted('willow-front::${CLIENTS.maya.phone}')`)
      return [found.length, (await run<unknown[]>(page, 'people.list()')).length]
    }
    const [, contacts] = await readable()

    // Whoever stole Dana's computer can reset her password, and remove Sam's computer.
    await run(page, 'auth.logout()')
    for (const person of records.people) if (person.email === 'dana@example.com') person.password = 'reset password'
    await signIn(kivo, { password: 'reset password' })
    const sams = records.devices.find(({ sub }) => sub === 'kivo:sam')?.deviceId
    await run(page, `team.removeMemberDevice('kivo:sam', '${sams}')`)
    for (const link of keyRecords(service.world).links) if (link.deviceId === sams) link.revoked = 'device_removed'
    expect(await run(page, 'lineKeys.beginAnew()')).toMatchObject({ ok: true })
    // The fresh start put version 2 in place of 1, which Dana's computer no longer has.
    await vi.waitFor(() => expect(versionOf(service, FRONT)).toBe(2), soon)

    const sam = await signIn(other, { email: 'sam@example.com' })
    // Both computers unlock in each pass, since one may have to hand over what the other then
    // picks up.
    const holds = (one: Kivo, versions: number[]) =>
      vi.waitFor(
        async () => {
          await run(sam, `lineKeys.initialize('${PASSWORD}')`)
          await run(page, `lineKeys.initialize('reset password')`)
          for (const scope of scopes) expect(await heldBy(one, scope)).toEqual(versions)
        },
        { ...soon, interval: 500 },
      )
    await holds(other, [1, 2])
    // Has the keys rotated once more, so that Sam's computer also takes part in handing over a
    // newer version.
    for (const scope of scopes) Object.assign(keyOf(service.world, scope) ?? {}, { rotationRequired: true })
    await readFeeds(sam)
    // Dana's computer gets 3 but not 1, although Sam's has all of them: older versions don't
    // travel without an approval.
    await holds(kivo, [2, 3])
    expect(await readable()).toEqual([0, 0])

    await approve(sam, page)
    await holds(kivo, [1, 2, 3])
    // After the approval the contacts are back in both cases. The text comes back in the first
    // alone, as Sam's computer never had that line's key in the second.
    await vi.waitFor(async () => expect(await readable()).toEqual([texts, contacts]), soon)
  },
)

test('the first line of a new practice gets a key although its password was reset', async () => {
  const service = await serve()
  const { world } = service
  const kivo = await launchMainProcess({ service, build: 'line-only' })
  const page = await signIn(kivo, { email: 'nora@example.com' })
  // The practice's key exists before the reset, so the sign-in that follows meets a key locked
  // with a password it doesn't know.
  await vi.waitFor(() => expect(versionOf(service, { scope_type: 'practice', scope_id: 'juniper' })).toBe(1), soon)
  await run(page, 'auth.logout()')
  for (const person of world.records.people) person.password = 'reset password'
  await signIn(kivo, { email: 'nora@example.com', password: 'reset password' })
  const line = { id: 'juniper-first', practiceId: 'juniper', displayName: 'Main', number: '+15415550130' }
  lineRecords(world).push({ ...line, members: ['kivo:nora'] })
  // Nothing on this line is sealed yet, so no old key has to be recovered before its first one can
  // be made.
  await vi.waitFor(() => expect(versionOf(service, { scope_type: 'line', scope_id: line.id })).toBe(1), soon)
})

test('after a forgotten password and a sign-out, a colleague’s approval brings texts and contacts back', async () => {
  const { service, kivo, page } = await atTheDesk({ hasScreens: false })
  const sam = await signIn(await launchMainProcess({ service }), { email: 'sam@example.com' })
  await approve(page, sam)
  const contacts = async (on: Page) => (await run<unknown[]>(on, 'people.list()')).length
  await vi.waitFor(async () => expect(await contacts(sam)).toBeGreaterThan(0), soon)
  textFromClient(service.world, 'willow-front', { from: CLIENTS.maya.phone, body: 'See you on Monday' })

  await run(page, 'auth.logout()')
  for (const person of service.world.records.people) person.password = 'reset password'
  await signIn(kivo, { password: 'reset password' })
  expect(await run(page, 'lineKeys.recoveryState()')).toMatchObject({ needed: true })
  // The first upload of the practice's key is refused, so the contacts below depend on a later
  // attempt.
  service.router.fail('POST /practice-key/key-updates', { kind: 'answer', answer: { status: 503 } })
  const { request_id } = await run<OwnLinkRequest>(page, 'deviceLinks.requestOwn()')
  // The service records the approval although Sam's app reports an error; the requester must find
  // it by polling all the same.
  service.router.fail('POST /link-requests/:id/approve', { kind: 'lost-answer' })
  await expect(run(sam, `deviceLinks.approve('${request_id}', ['willow-front'])`)).rejects.toThrow('approve')
  await run(page, `deviceLinks.pollOwn('${request_id}')`)
  // Compared with what Sam sees, so the test doesn't depend on the number of demo contacts.
  await vi.waitFor(async () => expect(await contacts(page)).toBe(await contacts(sam)), soon)
  await readFeeds(page)
  const texts = await run(page, `messages.listDecrypted('willow-front::${CLIENTS.maya.phone}')`)
  expect(texts).toMatchObject([{ body: 'See you on Monday' }])
})

test('a line whose key went with a lost computer gets a new one at the next unlock after that computer was removed', async () => {
  const { service, kivo, page } = await atTheDesk({ hasScreens: false })
  const sam = await signIn(await launchMainProcess({ service }), { email: 'sam@example.com' })
  await approve(page, sam)
  const lost = service.world.records.devices.find(({ sub }) => sub === 'kivo:dana')?.deviceId
  await kivo.killApplication()
  for (const person of service.world.records.people) person.password = 'reset password'
  const next = await signIn(await launchMainProcess({ service }), { password: 'reset password' })
  // Marks the end of the requests so far, so that the wait below counts just those made after the
  // approval.
  const before = service.router.seen.length
  await approve(sam, next)
  // It has found that another computer has the key.
  await vi.waitUntil(() => service.router.seen.slice(before).some(({ path }) => path === '/devices'), soon)

  // Until this, the lost computer counts as one that still has the key of willow-dana, so no new
  // key is due.
  await run(next, `profile.signOutDevice('${lost}')`)
  // Locks, checks the password and unlocks, as a person would. The unlock is the occasion on which
  // the missing key is replaced.
  await run(next, 'session.lockNow()')
  await run(next, `auth.verifyPassword('reset password')`)
  await run(next, 'session.unlock()')
  // Version 1 left with the lost computer; 2 is the replacement, and the text below is sealed with
  // it.
  await vi.waitFor(() => expect(versionOf(service, { scope_type: 'line', scope_id: 'willow-dana' })).toBe(2), soon)
  textFromClient(service.world, 'willow-dana', { from: CLIENTS.maya.phone, body: 'Are you there?' })
  await vi.waitFor(async () => {
    await readFeeds(next)
    const texts = await run(next, `messages.listDecrypted('willow-dana::${CLIENTS.maya.phone}')`)
    expect(texts).toMatchObject([{ body: 'Are you there?' }])
  }, soon)
})

test('a newcomer whom a colleague lets in also gets their own line’s key from the only computer that has it', async () => {
  const { service, page } = await atTheDesk({ hasScreens: false })
  const { world } = service
  for (const sub of ['kivo:nora', 'kivo:lee'])
    world.records.memberships.push({ sub, practiceId: 'willow', role: 'member' })
  // Nora joins the front desk alone and Lee both lines, so Nora's phone can't supply the key of
  // willow-dana.
  for (const { id, members } of lineRecords(world))
    if (id === 'willow-front') members.push('kivo:nora', 'kivo:lee')
    else if (id === 'willow-dana') members.push('kivo:lee')
  const colleague = playPhone(service, 'kivo:nora')
  await run(page, `deviceLinks.approve('${await colleague.ask()}', ['willow-front'])`)
  await vi.waitFor(() => expect(colleague.handed('willow-front')).toEqual([1]), soon)

  const newcomer = playPhone(service, 'kivo:lee')
  const device = world.records.devices.at(-1)
  if (!device) throw new Error('There is no phone')
  // Nora's phone approves Lee for the front desk. The key of willow-dana must then come from
  // Dana's computer, without an approval there.
  await colleague.approve(await newcomer.ask(), 'willow-front', device)
  await vi.waitFor(() => expect(newcomer.handed('willow-dana')).toEqual([1]), soon)
})

test('any colleague can help somebody without a line who forgets their password, before they were let in or later', async () => {
  const { service, page } = await atTheDesk({ hasScreens: false })
  for (const line of lineRecords(service.world)) line.members = line.members.filter((sub) => sub !== 'kivo:sam')
  const kivo = await launchMainProcess({ service })
  await signIn(kivo, { email: 'sam@example.com' })
  // In the first round Sam's computer has never been let in; in the second it has keys from the
  // first approval, locked with a password that is reset again.
  for (const password of ['reset password', 'second reset']) {
    for (const person of service.world.records.people) person.password = password
    await kivo.killApplication()
    await kivo.startAgain()
    const sam = await kivo.screen()
    await run(sam, `lineKeys.initialize('${password}')`)
    const { request_id } = await run<OwnLinkRequest>(sam, 'deviceLinks.requestOwn()')
    // An empty list of lines: the approval is about the practice's key, which opens contacts and
    // the forms inbox.
    await run(page, `deviceLinks.approve('${request_id}', [])`)
    await run(sam, `deviceLinks.pollOwn('${request_id}')`)
    await vi.waitFor(async () => {
      expect(await run(sam, 'people.list()')).toHaveLength((await run<unknown[]>(page, 'people.list()')).length)
      expect(await run(sam, 'formsInbox.sync()')).toMatchObject({ keys: 'ready' })
    }, soon)
  }
})

/** More seeds: KEY_SEEDS=3,4,5 */
const SEEDS = (process.env.KEY_SEEDS ?? '1,2').split(',').map(Number)
/**
 * Entries that appear twice happen twice as often. The test takes the whole list two times, so a
 * run has 20 events, 4 of them plain rotations.
 */
const EVENTS = [
  'rotate',
  'rotate',
  'rotateAtOnce',
  'rotateAndDie',
  'rotatePractice',
  'changePassword',
  'kill',
  'revoke',
  'approve',
  'approve',
] as const

test.each(SEEDS)(
  'in any order of events, entitled computers end with every version and others with no new one: seed %i',
  async (seed) => {
    let state = seed * 7919
    // The same seed gives the same draws, so a failing order can be repeated. Seed 1 starts at
    // 7919 and first draws 382,258,049. The products stay far below 2^53 and are therefore exact.
    // Seed 0 would yield nothing but zeros.
    const random = () => (state = (state * 48_271) % 2_147_483_647)
    const pick = <T>(list: T[]) => list[random() % list.length] as T

    const { service, ...desk } = await atTheDesk({ hasScreens: false })
    const { world, router } = service
    const passwords = { dana: PASSWORD, sam: PASSWORD }
    // Takes the newest device as this computer's, so it must be called right after that computer
    // signed in and before another one does.
    const computer = (person: 'dana' | 'sam', kivo: Kivo, page: Page) => ({
      person,
      kivo,
      page,
      deviceId: world.records.devices.at(-1)?.deviceId ?? '',
      /** The line's version when its link was revoked. */
      shutOutAt: null as number | null,
    })
    type Computer = ReturnType<typeof computer>
    const first = computer('dana', desk.kivo, desk.page)
    const all = [first]
    for (const person of ['dana', 'sam'] as const) {
      const kivo = await launchMainProcess({ service })
      all.push(computer(person, kivo, await signIn(kivo, { email: `${person}@example.com` })))
      await approve(first.page, (all.at(-1) as Computer).page)
    }
    // Never empty: revoke leaves out the first computer, so pick has something to choose from.
    const entitled = () => all.filter((one) => one.shutOutAt === null)

    const unlock = (one: Computer) => run(one.page, `lineKeys.initialize('${passwords[one.person]}')`)
    // Unlocks first, with the password that is current for this person, and then fetches what
    // other computers have handed over.
    const catchUp = (one: Computer) => unlock(one).then(() => run(one.page, 'lineSync.syncAll()'))
    // Refusing is always safe: a computer may lack the current version or the current password, or be revoked.
    const rotate = (one: Computer) => run(one.page, `deviceLinks.rotateLineKey('willow-front')`).catch(() => {})
    async function kill(one: Computer) {
      await one.kivo.killApplication()
      // Faults end before the restart; a silent one that no request has used up yet would
      // otherwise stall the app again. The page is replaced as well, since the old one died with
      // the process.
      router.heal()
      await one.kivo.startAgain()
      one.page = await one.kivo.screen()
      await unlock(one)
    }
    const events: Record<(typeof EVENTS)[number], () => Promise<unknown>> = {
      rotate: () => rotate(pick(all)),
      rotateAtOnce: () => Promise.all(all.map(rotate)),
      async rotateAndDie() {
        const one = pick(entitled())
        router.fail('POST /lines/:id/key-updates', { kind: 'silent' })
        // The upload gets no answer, so the rotation may never finish. After a second at most the
        // computer is killed in the middle of it.
        await Promise.race([rotate(one), wait(1000)])
        await kill(one)
      },
      rotatePractice() {
        // The mark asks for a rotation, which is left to whichever computer unlocks next.
        Object.assign(keyOf(world, PRACTICE) ?? {}, { rotationRequired: true })
        return unlock(pick(all))
      },
      async changePassword() {
        const one = pick(entitled())
        const next = `password ${random()}`
        // The password may have been changed on the person's other computer, so this one first
        // unlocks with the current one. The new one is noted after the change has succeeded.
        await unlock(one)
        await run(one.page, `profile.changePassword('${passwords[one.person]}', '${next}')`)
        passwords[one.person] = next
      },
      kill: () => kill(pick(all)),
      async revoke() {
        const one = pick(all.slice(1))
        // A version that only this computer has would leave with it.
        await catchUp(one)
        await run(first.page, `deviceLinks.revoke('${linkOf(world, one.deviceId, FRONT)?.id}')`)
        // A computer that is revoked twice keeps the first number: shut out at 3 and revoked again
        // at 5, it may still hold nothing above 3.
        one.shutOutAt ??= versionOf(service, FRONT)
      },
      async approve() {
        const one = all.find((other) => other.shutOutAt !== null)
        // Skips about half of its turns, so that some computers stay shut out until the end. One
        // that is approved again counts as entitled and must then catch up on every version.
        if (!one || random() % 2 === 0) return
        await approve(first.page, one.page)
        one.shutOutAt = null
      },
    }

    // Shuffles by giving each entry a random rank. The events run one after another, as some of
    // them draw numbers or change passwords that later ones rely on.
    const order = [...EVENTS, ...EVENTS].map((name) => ({ name, rank: random() }))
    for (const { name } of order.toSorted((one, other) => one.rank - other.rank)) await events[name]()
    for (const one of all) await catchUp(one)
    // One more rotation when all have caught up: entitled computers must receive it, and computers
    // that are still shut out must not.
    await run(first.page, `deviceLinks.rotateLineKey('willow-front')`)

    await vi.waitFor(
      async () => {
        for (const one of all) await catchUp(one)
        for (const one of entitled()) expect(await heldBy(one.kivo, FRONT)).toEqual(upTo(versionOf(service, FRONT)))
        // Revoking concerns the line alone, so each computer must have all versions of the
        // practice's key.
        for (const one of all) expect(await heldBy(one.kivo, PRACTICE)).toEqual(upTo(versionOf(service, PRACTICE)))
      },
      { ...soon, interval: 500 },
    )
    // The 0 covers a computer without any key of the line, for which the maximum would be minus
    // infinity. Entitled ones have no upper bound.
    for (const { kivo, shutOutAt } of all)
      expect(Math.max(0, ...(await heldBy(kivo, FRONT)))).toBeLessThanOrEqual(shutOutAt ?? Infinity)
    // Guards against a run in which the rotations all came to nothing and the checks above proved
    // little.
    expect(versionOf(service, FRONT)).toBeGreaterThan(4)
  },
)
