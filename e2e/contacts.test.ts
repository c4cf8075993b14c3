/*
 * Calls the application's functions from its pages to check that contacts stay the same on two
 * computers, and after merges, deletions, kills and restarts. Each test creates contacts on one
 * computer and polls the list on another, or on the same one after a restart, since changes arrive
 * in the background. What the service stores and the requests it has seen are checked too, and the
 * user data folders are searched for names and numbers. unlockAgain and signInSecond bring a
 * computer to the point where it can read contacts, so lists are read after them.
 */
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'

import Sqlite from 'better-sqlite3'
import type { Page } from 'playwright-core'
import { expect, test, vi } from 'vitest'

import type { OwnLinkRequest } from '#shared/account/deviceLinks.ts'
import type { PersonRecord } from '#shared/clients/contacts.ts'
import { chatVisitors, sealedPeople } from '#standin/contacts/people.ts'
import { addEnvelope, envelopes } from '#standin/envelopes.ts'
import { timestamp } from '#standin/world.ts'

import { filesWith } from './support/filesWith.ts'
import { launchKivo, launchMainProcess } from './support/launch.ts'
import { PASSWORD } from './support/portal.ts'
import { signIn, type Kivo } from './support/signIn.ts'
import { newIn, run, serve, soon, type Service } from './support/steps.ts'

const MAYA = '+15035550171'
const NOAH = '+15035550177'
const CALLER = '+15035550199'

const create = (page: Page, input: object) =>
  run<{ contact: PersonRecord }>(page, `people.create(${JSON.stringify(input)})`)

/**
 * After signing in or unlocking, contacts take a moment to open. Wait for this before creating or
 * listing them.
 */
const areOpen = (page: Page) => vi.waitFor(async () => expect(await run(page, 'people.state()')).toBe('ready'), soon)

/** Lists the contacts that were added since. */
async function addedTo(service: Service) {
  await vi.waitUntil(service.hasPast, soon)
  // Remembers the ids that exist now, so call addedTo before the test creates its own contacts.
  // Later lists then leave the earlier ones out, and the checks needn't know how many there were.
  const earlier = sealedPeople(service.world).map(({ person_id }) => person_id)
  return async (page: Page) =>
    (await run<PersonRecord[]>(page, 'people.list()')).filter(({ person_id }) => !earlier.includes(person_id))
}

/** What a computer's database has of the practice's contacts. */
function contactRowsOf(kivo: Kivo): number {
  // Opened read-only, so that looking at the database of a running application can't change it.
  const db = new Sqlite(join(kivo.userData(), 'kivo-line.db'), { readonly: true })
  const inMeta = `SELECT key FROM meta WHERE key LIKE 'people%:willow%' OR key LIKE 'contact_deleted%'`
  try {
    // UNION ALL keeps duplicates, so the length is the sum of both tables. Zero means that neither
    // contacts nor the matching notes in meta are left.
    return db.prepare(`SELECT person_id FROM people UNION ALL ${inMeta}`).all().length
  } finally {
    db.close()
  }
}

/** A second computer of the same person, approved by the first. */
async function signInSecond(kivo: Kivo, approver: Page): Promise<Page> {
  const page = await signIn(kivo)
  // The three steps depend on each other: the request gives the id, the first computer approves
  // that id for two lines, and polling then collects the result.
  const own = await run<OwnLinkRequest>(page, 'deviceLinks.requestOwn()')
  await run(approver, `deviceLinks.approve('${own.request_id}', ['willow-front', 'willow-dana'])`)
  await run(page, `deviceLinks.pollOwn('${own.request_id}')`)
  return page
}

async function unlockAgain(kivo: Kivo): Promise<Page> {
  await kivo.startAgain()
  const page = await kivo.screen()
  // After a restart the keys are locked until the password is given, and contacts become ready
  // only after that.
  await run(page, `lineKeys.initialize('${PASSWORD}')`)
  await areOpen(page)
  return page
}

test('one computer merges and deletes contacts, and the other follows, also after a restart', async () => {
  const service = await serve()
  const [first, second] = await Promise.all([launchKivo({ service }), launchKivo({ service })])
  const one = await signIn(first)
  await areOpen(one)
  const list = await addedTo(service)
  const stored = newIn(() => sealedPeople(service.world))
  const maya = await create(one, { first_name: 'Quetzalcoatl', phones: [MAYA], notes: 'Prefers mornings' })
  await create(one, { last_name: 'Ibarrondo', phones: [NOAH], emails: ['noah@example.com'] })

  const two = await signInSecond(second, one)
  await vi.waitFor(async () => expect(await list(two)).toHaveLength(2), soon)
  const keepId = maya.contact.person_id
  // Found by not being Maya, so the order of the list doesn't matter.
  const noah = (await list(two)).find((person) => person.person_id !== keepId)
  await run(two, `people.merge('${keepId}', '${noah?.person_id}')`)
  // Maya had no last name, so the merged contact takes Noah's. Her own note and first name stay,
  // and her number comes before his.
  const merged = { last_name: 'Ibarrondo', phones: [MAYA, NOAH], notes: 'Prefers mornings' }
  await vi.waitFor(async () => expect(await list(one)).toMatchObject([merged]), soon)
  // Asked with Noah's number in its printed form, which must now lead to the merged contact.
  expect(await run(one, `contacts.batchLookupNames(['(503) 555-0177'])`)).toEqual({
    '(503) 555-0177': 'Quetzalcoatl Ibarrondo',
  })

  // A missed call reaches both computers and creates one contact, until someone deletes it.
  const meta = { direction: 'inbound', outcome: 'missed', from_number: CALLER }
  await run(one, 'lines.refresh()')
  await run(one, 'lineSync.syncAll()')
  addEnvelope(service.world, 'willow-front', { type: 'call_log', meta })
  const caller = { phones: [CALLER], status: 'new', source: { kind: 'missed_call' } }
  // Item 1 follows the merged contact. Both computers see the same call, and each must show one
  // new contact for it, not two.
  for (const page of [one, two]) await vi.waitFor(async () => expect((await list(page))[1]).toMatchObject(caller), soon)
  const visit = (phone: string, visitor_name: string) => {
    const created_at = timestamp(service.world)
    chatVisitors(service.world).push({ practiceId: 'willow', phone, email: null, visitor_name, created_at })
  }
  // Eve writes from the caller's number before that contact is removed. Processing her chat must
  // not bring the contact back.
  visit(CALLER, 'Eve')
  await run(one, `people.remove('${(await list(one))[1]?.person_id}')`)
  await vi.waitFor(async () => expect(await list(two)).toHaveLength(1), soon)

  // Chats are processed in order, so the last one appearing proves that the deleted one was skipped.
  await second.killApplication()
  // Arrives while the second computer is off, so it has to catch up after the restart.
  visit('+15035550111', 'Quinn')
  const again = await unlockAgain(second)
  const quinn = { first_name: 'Quinn', source: { kind: 'webchat' } }
  for (const page of [again, one])
    await vi.waitFor(async () => expect(await list(page)).toMatchObject([merged, quinn]), soon)
  // Both computers processed the call and the chats, yet the service has just the merged contact
  // and Quinn, besides records marked as deleted.
  expect(stored().filter((person) => !person.deleted)).toHaveLength(2)

  for (const secret of ['Quetzalcoatl', 'Ibarrondo', 'noah@example.com', 'Prefers mornings', MAYA, NOAH])
    for (const kivo of [first, second]) expect(filesWith(secret, kivo.userData())).toEqual([])
  expect(JSON.stringify(service.router.seen)).not.toContain('Quetzalcoatl')
})

test('a merge interrupted by a kill finishes after the restart, and leaving a practice keeps none', async () => {
  const service = await serve()
  const kivo = await launchMainProcess({ service })
  const page = await signIn(kivo)
  await areOpen(page)
  const list = await addedTo(service)
  const maya = await create(page, { first_name: 'Maya', phones: [MAYA] })
  const noah = await create(page, { first_name: 'Noah', phones: [NOAH], notes: 'Allergic to nuts' })
  service.router.fail('PUT /people/:person', { kind: 'silent' })
  // Requests before this point are cut off below, so the PUT that is found belongs to the merge.
  const seenBefore = service.router.seen.length
  // Not awaited, because the service stays silent and the merge can't finish. The empty catch
  // takes the rejection that follows when the process is killed.
  run(page, `people.merge('${maya.contact.person_id}', '${noah.contact.person_id}')`).catch(() => {})
  await vi.waitFor(
    () => expect(service.router.seen.slice(seenBefore).map(({ method }) => method)).toContain('PUT'),
    soon,
  )
  await kivo.killApplication()

  const again = await unlockAgain(kivo)
  const merged = { first_name: 'Maya', phones: [MAYA, NOAH], notes: 'Allergic to nuts' }
  await vi.waitFor(async () => expect(await list(again)).toMatchObject([merged]), soon)

  // The response to a read arrives after the practice has been left.
  await vi.waitFor(() => expect(service.signal.listening()).toBe(1), soon)
  const reads = () => service.router.seen.filter(({ path }) => path.startsWith('/people?')).length
  const before = reads()
  const [news] = sealedPeople(service.world)
  // A higher revision gives the next read something new to deliver, which could then be written to
  // the database.
  if (news) Object.assign(news, { rev: news.rev + 1, updated_at: timestamp(service.world) })
  // Must be in place before the signal that triggers the read. Calling the returned function lets
  // the response go.
  const answer = service.router.hold('GET /people')
  service.world.signal({ type: 'envelope:new', content_type: 'people' }, { practiceId: 'willow' })
  // The read has to be on its way before the practice is switched, or the late response would not
  // be tested.
  await vi.waitFor(() => expect(reads()).toBeGreaterThan(before), soon)
  await run(again, `auth.switchPractice('harbor')`)
  answer()
  // Nothing visible marks the handling of a late response, so there is nothing to poll for. The
  // pause gives it time to be written, if it were.
  await wait(500)
  expect(contactRowsOf(kivo)).toBe(0)
})

test('in the line-only build, contact cards sync over the line’s feed, also under an older key', async () => {
  const service = await serve()
  const launched = () => launchKivo({ service, build: 'line-only' })
  const [first, second] = await Promise.all([launched(), launched()])
  const one = await signIn(first)
  const refresh = (page: Page) => run<unknown[]>(page, 'lines.refresh()')
  await vi.waitFor(async () => expect(await refresh(one)).toHaveLength(2), soon)
  const card = { phoneNorm: MAYA, displayName: 'Quetzalcoatl', email: 'maya@example.com' }
  await run(one, `contacts.create(${JSON.stringify(card)})`)
  const cards = () => envelopes(service.world).filter(({ type }) => type === 'contact_card')
  // There are two lines, and the one card is stored once for each.
  await vi.waitFor(() => expect(cards()).toHaveLength(2), soon)
  // The card already stored for that line stays sealed under the older key. The second computer
  // joins after the change and must still be able to read it.
  await run(one, `deviceLinks.rotateLineKey('${cards()[0]?.line_id}')`)

  const two = await signInSecond(second, one)
  await refresh(two)
  await run(two, 'lineSync.syncAll()')
  expect(await run(two, `contacts.getByPhone('${MAYA}')`)).toMatchObject({ display_name: 'Quetzalcoatl' })
  // This build has no practice contacts, so the name above came from the line's cards.
  expect(await run(two, 'people.state()')).toBe('unavailable')
  for (const kivo of [first, second])
    for (const secret of ['Quetzalcoatl', 'maya@example.com']) expect(filesWith(secret, kivo.userData())).toEqual([])
})
