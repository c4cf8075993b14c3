/*
 * Sets several contact stores against one simulated service and checks that they agree after
 * edits, deletions, lost answers, damaged rows, key changes and the end of a session. Each call to
 * computer() adds a store, and passing it the database of an earlier one stands for a restart.
 * Failures are scripted through practice.fail and the stores' state, before the service's contacts
 * are compared with what the stores find.
 */
import { expect, onTestFinished, test, vi } from 'vitest'

import { newPayload } from './contactPayload.ts'
import { createTestPractice } from './testPractice.ts'

const ANA = '+15125550143'
const BEN = '+15125550187'
const client = (first_name: string, phone: string, notes = '') => newPayload({ first_name, phones: [phone], notes })
const named = (first_name: string) => (person: object) => ({ ...person, first_name }) as never

async function twoComputers() {
  const { practice, computer } = createTestPractice()
  const [one, two] = [computer(), computer()]
  await Promise.all([one.sync(), two.sync()])
  return { practice, computer, one, two }
}

test('two computers stay in sync, also after a restart and when both edit one contact', async () => {
  const { practice, computer, one, two } = await twoComputers()
  const ana = await one.create(client('Ana', ANA))
  for (const name of ['Ben', 'Cleo', 'Dov']) await one.create(newPayload({ first_name: name }))
  expect(await two.sync()).toEqual({ count: 4, isDone: true })
  await one.update(ana.person_id, named('Anna'))
  // The second computer still holds the revision from before the rename, so its write is refused
  // and the change runs again on the newer copy. That is why the name and the note both survive.
  expect((await two.update(ana.person_id, (person) => ({ ...person, notes: 'late' })))?.contact).toMatchObject({
    first_name: 'Anna',
    notes: 'late',
  })
  await expect(two.create(client('Ana again', ANA))).rejects.toMatchObject({
    message: 'contact_exists',
    existing: { first_name: 'Anna' },
  })
  const again = computer({ database: two.database })
  // Revision 3 counts the creation, the rename and the note. The number, though written
  // differently, matches by its last ten digits.
  expect(await again.findByPhone('(512) 555-0143')).toMatchObject({ first_name: 'Anna', rev: 3 })
  await again.remove(ana.person_id)
  // This computer hasn't synced since the deletion. The refusal itself makes it drop its copy, as
  // the next lookup shows.
  await expect(one.update(ana.person_id, named('A'))).rejects.toThrow('contact_deleted')
  expect(await one.findByPhone(ANA)).toBeNull()
  expect(practice.people()).toHaveLength(3)
})

type Store = Awaited<ReturnType<typeof twoComputers>>['one']

test.each<{ method: string; work: (store: Store, id: string) => Promise<unknown>; left: string[] }>([
  { method: 'POST', work: (store) => store.create(newPayload({ first_name: 'Ben' })), left: ['Ana', 'Ben'] },
  { method: 'PUT', work: (store, id) => store.update(id, named('Anna')), left: ['Anna'] },
  { method: 'DELETE', work: (store, id) => store.remove(id), left: [] },
])(
  'a lost or empty response to $method neither repeats the change nor reports it as failed',
  async ({ method, work, left }) => {
    // After an unknown outcome, create looks for a contact equal to its own among fresh news,
    // while update and remove repeat the request with the same revision.
    for (const outcome of ['unknown', 'done'] as const) {
      const { practice, one } = await twoComputers()
      const ana = await one.create(client('Ana', ANA))
      practice.fail.push({ method, outcome })
      await work(one, ana.person_id)
      expect(practice.people().map((person) => person.first_name)).toEqual(left)
      expect((await one.list()).map((person) => person.first_name)).toEqual(left)
    }
  },
)

test('neither a full disk nor a damaged row costs a contact', async () => {
  const { computer, one, two } = await twoComputers()
  two.state.diskFull = true
  const cleo = await two.create(newPayload({ first_name: 'Cleo' }))
  await one.create(client('Ana', ANA))
  expect(await two.sync()).toMatchObject({ isDone: false })
  expect(await two.findByPhone(ANA), 'usable, though it isn’t stored').toMatchObject({ first_name: 'Ana' })
  two.state.diskFull = false
  expect(await two.sync()).toMatchObject({ isDone: true })

  // Nothing is synced here, so both contacts must come from the stored rows, even Cleo, who was
  // created while the disk was full.
  const again = computer({ database: two.database })
  expect(await again.list()).toMatchObject([{ first_name: 'Cleo' }, { first_name: 'Ana' }])
  two.database.getDb().prepare(`UPDATE people SET payload_enc = 'x' WHERE person_id = ?`).run(cleo.person_id)
  const damaged = computer({ database: two.database })
  // The damaged row can't be read, so the sync has to fetch Cleo again for the list to reach two.
  await damaged.sync()
  expect(await damaged.list()).toHaveLength(2)
})

test('a deleted contact stays deleted, whatever old events say, on every computer', async () => {
  const { practice, computer, one, two } = await twoComputers()
  const called = { kind: 'missed_call', at: new Date(practice.now).toISOString() } as const
  expect(await one.applyEvent({ phone: ANA }, called)).toBe('created')
  await two.sync()
  const [ana] = await two.list()
  await two.remove(ana?.person_id ?? '')
  await one.sync()
  const late = computer()
  // Old calls that are read before the contacts have synced are queued.
  expect(await late.applyEvent({ phone: ANA }, called)).toBe('queued')
  // The sync brings the deletion first and works off the queued call afterwards, so the call can't
  // bring Ana back.
  await late.sync()
  for (const each of [one, two, late, computer({ database: one.database })])
    expect(await each.applyEvent({ phone: ANA }, called)).toBe('unchanged')
  expect(practice.people()).toEqual([])
  const calledAgain = { ...called, at: new Date(practice.now + 60_000).toISOString() }
  expect(await late.applyEvent({ phone: ANA, name: ' Ana  Maria Ruiz ' }, calledAgain)).toBe('created')
  expect(practice.people()).toMatchObject([{ first_name: 'Ana', last_name: 'Maria Ruiz' }])
})

test('a phone that a family shared stays one after a relative’s contact is deleted, for the calls before that', async () => {
  const { practice, computer, one, two } = await twoComputers()
  const created_at = new Date(practice.now).toISOString()
  const ana = await one.create({ ...client('Ana', ANA), created_at })
  const ben = await one.create({ ...client('Ben', BEN), created_at })
  await one.update(ben.person_id, (person) => ({ ...person, phones: [ANA] }))
  await two.sync()
  const before = practice.now
  practice.now += 1000
  await one.remove(ana.person_id)
  await two.sync()
  for (const each of [one, two, computer({ database: two.database })]) {
    const clientAt = await each.clients()
    // Ana is deleted a second after `before`. The moments are a second before it, `before` itself
    // and the deletion; only at the middle one did both contacts hold the number.
    const isShared = [practice.now - 2000, before, practice.now].map((at) => clientAt(ANA, at).isShared)
    expect(isShared).toEqual([false, true, false])
  }
})

test('a client’s YES and a new caller are noted once the service answers again, the YES after a restart too', async () => {
  // With setTimeout faked, a delayed retry can't run between the steps below. Further down,
  // vi.waitFor advances the faked clock between its checks and so lets the retry for Ben run.
  vi.useFakeTimers({ toFake: ['setTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
  const { practice, computer, one } = await twoComputers()
  await one.create(client('Ana', ANA))
  const date = new Date(practice.now).toISOString()
  const yes = { v: 1, number: ANA, kind: 'recorded_consent', wording_version: 'w1', source: 'yes_reply', date } as const
  const called = { kind: 'missed_call', at: date } as const
  practice.fail.push({ method: 'PUT', outcome: 'notSent' }, { method: 'POST', outcome: 'notSent' })
  expect(await one.applyConsent({ ...yes, source_ref: 'e1' })).toBe('queued')
  expect(await one.applyEvent({ phone: BEN }, called)).toBe('queued')

  // Ends the first store's session, so that its own retries can't settle what the restarted store
  // should find. Ben's call waited in that store's memory only, which is why it is given again
  // later.
  Object.assign(one.state, { current: false, ready: false })
  // Her stored contact is damaged, and can't be read anew at first.
  one.database.getDb().exec(`UPDATE people SET payload_enc = 'x'`)
  const again = computer({ database: one.database })
  practice.fail.push({ method: 'GET', outcome: 'notSent' })
  await again.sync()
  // While Ana's row is unreadable her number isn't found, and queueing keeps the call from
  // creating a second Ana.
  expect(await again.applyEvent({ phone: ANA }, called)).toBe('queued')
  await again.sync()
  expect(practice.people()).toHaveLength(1)
  expect(await again.findByPhone(ANA)).toMatchObject({ texting_consent: { [ANA]: { source_ref: 'e1' } } })
  practice.fail.push({ method: 'POST', outcome: 'notSent' })
  expect(await again.applyEvent({ phone: BEN }, called)).toBe('queued')
  await vi.waitFor(async () => expect(await again.findByPhone(BEN)).not.toBeNull())
  const asked = practice.asked.length
  await again.sync()
  // A lone GET shows that nothing was left to write: the consent is settled and the queue is
  // empty.
  expect(practice.asked.slice(asked)).toEqual(['GET /people'])
})

test('events move contacts forward only, and wait for the keys', async () => {
  const { practice, one } = await twoComputers()
  const start = practice.now
  const at = (minutes: number) => new Date(start + minutes * 60_000).toISOString()
  // A text sent to an unknown number creates no contact, while a missed call at the same minute
  // does, below.
  expect(await one.applyEvent({ phone: ANA }, { kind: 'text_sent', at: at(1) })).toBe('unchanged')
  expect(await one.applyEvent({ phone: ANA }, { kind: 'missed_call', at: '2024-01-01T00:00:00Z' })).toBe('unchanged')
  expect(await one.applyEvent({ phone: '911' }, { kind: 'missed_call', at: at(1) })).toBe('unchanged')
  await one.applyEvent({ phone: ANA }, { kind: 'missed_call', at: at(1) })
  one.state.ready = false
  // One more than the 500 that are kept; the last is answered with queued all the same. The
  // minutes run from 2 to 502.
  for (let count = 0; count < 501; count += 1)
    expect(await one.applyEvent({ phone: ANA }, { kind: 'call_connected', at: at(count + 2) })).toBe('queued')
  const before = practice.asked.length
  expect(await one.sync()).toMatchObject({ count: 0 })
  expect(practice.asked).toHaveLength(before)
  one.state.ready = true
  await one.sync()
  // The first connected call, at minute 2, sets the status. The 499 others that were kept change
  // nothing, so update sends no request for them and a single PUT remains.
  expect(await one.findByPhone(ANA)).toMatchObject({ status: 'contacted', status_changed_at: at(2) })
  expect(practice.asked.filter((call) => call.startsWith('PUT'))).toHaveLength(1)
})

test('contacts under a newer key wait for it; those under a lost key don’t block the rest', async () => {
  const { practice, computer } = createTestPractice()
  const writer = computer({ versions: [1, 2, 3] })
  await writer.sync()
  for (const version of [1, 2, 3]) {
    practice.keyVersion = version
    await writer.create(newPayload({ first_name: `v${version}` }))
  }
  const reader = computer({ versions: [2] })
  const names = async () => (await reader.list()).map((person) => person.first_name)
  practice.keyVersion = 2
  // Two are counted though only one can be read, so a contact whose key is lacking doesn't stop
  // the pass.
  expect(await reader.sync()).toMatchObject({ count: 2 })
  expect(await names()).toEqual(['v2'])
  expect(practice.asked.at(-1)).toBe('key')
  practice.keyVersion = 3
  reader.state.versions = [2, 3]
  await reader.sync()
  expect(await names()).toEqual(['v2', 'v3'])
  // The contact under key 1 becomes readable once that key is there, although earlier passes went
  // by it. The names are sorted because it comes in last.
  reader.state.versions = [1, 2, 3]
  await reader.sync()
  expect((await names()).toSorted()).toEqual(['v1', 'v2', 'v3'])
})

test('once the session has ended nothing is written any more', async () => {
  const { practice, computer, one, two } = await twoComputers()
  await two.create(client('Ana', ANA))
  const rows = () => ['people', 'meta'].map((table) => one.database.getDb().prepare(`SELECT * FROM ${table}`).all())
  const before = rows()
  // Neither call is awaited, so the session ends while both are under way. Either may reject,
  // hence allSettled.
  const underWay = [one.sync(), one.create(client('Ben', BEN))]
  Object.assign(one.state, { current: false, ready: false })
  await Promise.allSettled(underWay)
  expect(rows()).toEqual(before)
  const again = computer({ database: one.database })
  await again.sync()
  // Whether Ben's creation still reached the service isn't fixed here, so the list is compared
  // with what the service holds.
  expect(await again.list()).toHaveLength(practice.people().length)
})
