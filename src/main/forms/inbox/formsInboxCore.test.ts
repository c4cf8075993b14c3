/*
 * Runs the inbox that `createTestInbox` builds against a simulated service. The tests steer that
 * service through `world`: its clock, envelopes, keys, session epoch, and an `intercept` that can
 * replace an answer. Envelopes arrive, a sync or retry takes them in, and the tests then compare
 * lists, statuses, failures, acknowledgements or the requests that were made. A change to `world`
 * has to come before the call that is meant to meet it.
 */
import { afterEach, expect, test, vi } from 'vitest'

import type { ApiResponse } from '#main/core/api/makeClient.ts'
import { gives, refuses } from '#main/core/api/testRequest.ts'
import { HOUR_MS } from '#shared/time/day.ts'

import type { InboxDeps } from './inboxContext.ts'
import { createTestInbox } from './testInbox.ts'

const ANA = { name: 'Ana Ruiz', email: 'ana@example.com', phone: '+15035550171' }

// Fake timers replace the global `setTimeout`. Left on, they would stall the waits of the tests
// that follow.
afterEach(() => void vi.useRealTimers())

function setUp() {
  const made = createTestInbox()
  const { inbox, world, arrive } = made
  return {
    ...made,
    // Ids count up from zero, in order of arrival: `arriveMany(2)` gives `s0` and `s1`.
    arriveMany: (count: number, prefix = 's') => Array.from({ length: count }, (_, at) => arrive(`${prefix}${at}`)),
    // Goes through `list()`, so a submission that the list leaves out is missing here too.
    statuses: async () => Object.fromEntries((await inbox.list()).map((row) => [row.submission_id, row.status])),
    /** Syncs, and gives the number of inbox pages that it took. */
    pagesOfSync: async () => {
      // Emptied in place, so that only the requests of this sync are counted.
      world.requests.length = 0
      await inbox.sync()
      return world.requests.filter((path) => path.startsWith('/envelopes/inbox')).length
    },
  }
}

test('crafted envelopes are recorded as failures, unacknowledged, and stop no other', async () => {
  const { inbox, world, arrive, pagesOfSync } = setUp()
  // Given as text because `JSON.parse` makes `__proto__` an ordinary key of its own, whereas an
  // object literal would set the prototype. The labels expected below, "Constructor" and "Proto",
  // show that the names are read as plain field names and not looked up among inherited members.
  arrive('odd', '{"fields":{"constructor":"toString","__proto__":"x"}}', {
    created_at: 'never',
    meta: { form_snapshot: { field_options: {} } },
  })
  // Valid JSON, 5000 arrays deep. It has to end as a `bad_payload` of its own and not break the
  // pass for the other envelopes.
  arrive('deep', `{"fields":{"a":${'['.repeat(5000)}${']'.repeat(5000)}}}`)
  arrive('list', '{"fields":[]}')
  arrive('not json', 'hello')
  arrive('torn', {}, { ciphertext_b64: 'AAAA', key_version: 1 })
  arrive('other kind', {}, { content_type: 'receipt' })
  arrive('fine', { email: 'a@b.co' }, { content_type: 'inquiry.v2' })

  expect(await inbox.sync()).toMatchObject({ newCount: 2, failures: 4, unopened: 1 })
  // Seven envelopes arrived, `e0` to `e6`. Only `fine` (`e6`) and `odd` (`e0`) were stored, and
  // only those are acknowledged, the newer one first. `other kind` counts neither as new nor as a
  // failure.
  expect(world.acknowledged).toEqual(['e6', 'e0'])
  expect((await inbox.failures()).map(({ reason }) => reason)).toEqual([
    'cannot_open',
    'bad_payload',
    'bad_payload',
    'bad_payload',
  ])
  expect((await inbox.get('odd'))?.answers.map(({ label, text }) => [label, text])).toEqual([
    ['Constructor', 'toString'],
    ['Proto', 'x'],
  ])
  // A second sync acknowledges nothing more: the stored two are not told twice, and the failed
  // ones stay unacknowledged.
  await pagesOfSync()
  expect(world.acknowledged).toHaveLength(2)
})

test('an envelope for a key that comes later opens on retry, without a download', async () => {
  const { inbox, world, arrive } = setUp()
  world.holdsKey = false
  arrive('s', { full_name: { first: 'Ana', last: 'Ruiz' } }, { key_version: 2 })
  await inbox.sync()
  // The sync was the first attempt and this retry is the second, hence `attempts: 2` below. The
  // form's title can be shown although the envelope itself is still shut.
  expect(await inbox.retry()).toEqual({ opened: 0, still: 1 })
  expect(await inbox.failures()).toMatchObject([{ reason: 'key_missing', attempts: 2, form_title: 'Intake' }])

  // With the service's envelopes gone, the next retry can only succeed from the copy that the
  // failure kept here. The acknowledgement follows once it has been opened.
  Object.assign(world, { holdsKey: true, envelopes: [] })
  expect(await inbox.retry()).toEqual({ opened: 1, still: 0 })
  expect([await inbox.list(), await inbox.failures(), world.acknowledged]).toMatchObject([
    [{ name: 'Ana Ruiz' }],
    [],
    ['e0'],
  ])
})

test('a form that asks for no name comes from the client it was sent to, and is looked up once', async () => {
  const asked = vi.fn<InboxDeps['recipientsOf']>(
    async () =>
      new Map([
        ['sent', ANA],
        ['hers', ANA],
        ['his', ANA],
      ]),
  )
  const { inbox, arrive, world } = createTestInbox(undefined, { recipientsOf: asked })
  arrive('sent', { mood: 'Low' })
  arrive('hers', { full_name: { first: 'Ana', last: 'Ruiz-Bell' }, phone: '+1 503 555 0142' })
  arrive('his', { full_name: { first: 'Leo', last: 'Ruiz' } })
  arrive('public', { idea: 'More plants' })
  await inbox.sync()
  world.now += HOUR_MS
  for (let times = 0; times < 3; times++) await inbox.sync()
  // Four syncs ran, one of them before the clock moved on an hour, and they asked twice in all.
  // `public` has no recipient, yet it doesn't cause a question at every sync.
  expect(asked).toHaveBeenCalledTimes(2)
  // Newest first. `public` went to nobody known. `his` names Leo, so Ana's address and number must
  // not be put beside his name. `hers` still counts as Ana despite the longer surname: it gets her
  // email but keeps the phone number that was typed in. `sent` has no contact of its own and takes
  // all three.
  expect((await inbox.list()).map(({ name, email, phone }) => [name, email, phone])).toEqual([
    [null, null, null],
    ['Leo Ruiz', null, null],
    ['Ana Ruiz-Bell', ANA.email, '+1 503 555 0142'],
    [ANA.name, ANA.email, ANA.phone],
  ])
})

test('a deleted submission stays gone, and statuses outlive a sign-out for the same person only', async () => {
  const { inbox, world, arrive, database, statuses } = setUp()
  // `twice` comes in two envelopes with one submission id. Removing it counts as one deletion, and
  // `unknown` adds nothing to the count.
  for (const id of ['twice', 'done', 'twice', 'new']) arrive(id)
  await inbox.sync()
  await inbox.setStatus(['done'], 'done')
  expect(await inbox.remove(['twice', 'unknown'])).toEqual({ deleted: 1 })

  // Empties the local data but leaves the service's envelopes, so the next sync downloads them all
  // again, for whichever person `sub` names.
  const signInAgain = (sub: string) => {
    database.purgeLineData({ keepDeviceKeys: true })
    database.openPracticeWrites()
    world.owner.sub = sub
    return inbox.sync().then(statuses)
  }
  expect(await inbox.sync().then(statuses)).toEqual({ done: 'done', new: 'new' })
  expect(await signInAgain('dana')).toEqual({ done: 'done', new: 'new' })
  // Sam is another person in the same practice, so neither Dana's deletion nor her "done" applies
  // to him.
  expect(await signInAgain('sam')).toEqual({ twice: 'new', done: 'new', new: 'new' })
})

test('on a new computer, what came more than two weeks ago counts as dealt with, and later nothing does by itself', async () => {
  const { inbox, world, arrive, statuses } = setUp()
  const daysAgo = (days: number) => ({ created_at: new Date(world.now - days * 24 * HOUR_MS).toISOString() })
  // One day to either side of the two-week limit: 15 days gives "done", 13 days gives "new".
  arrive('old', {}, daysAgo(15))
  arrive('recent', {}, daysAgo(13))
  expect(await inbox.sync().then(statuses)).toEqual({ old: 'done', recent: 'new' })
  arrive('late', {}, daysAgo(1))
  // `late` is 31 days old when this computer first sees it. It's new all the same, because the
  // two-week rule holds only for the first filling of the inbox.
  world.now += 30 * 24 * HOUR_MS
  expect(await inbox.sync().then(statuses)).toEqual({ old: 'done', recent: 'new', late: 'new' })
  world.holdsKey = false
  arrive('shut')
  await inbox.sync()
  // `shut` has waited 20 days for its key by now and must still be counted as unopened.
  world.now += 20 * 24 * HOUR_MS
  expect(await inbox.state()).toMatchObject({ unopened: 1 })
})

test('the first form of all is new, also if it came during a holiday of three weeks', async () => {
  const { inbox, world, arrive, statuses } = setUp()
  // This sync finds nothing, but it makes the computer one that already knows its inbox. Without
  // it, the sync after 21 days would be the first, and the form would fall under the two-week
  // rule.
  await inbox.sync()
  arrive('first')
  world.now += 21 * 24 * HOUR_MS
  expect(await inbox.sync().then(statuses)).toEqual({ first: 'new' })
})

test('an inbox beyond the page limit arrives in two passes, routine syncs cost one page, and old new ones stay listed', async () => {
  const { inbox, arrive, arriveMany, pagesOfSync, statuses } = setUp()
  arriveMany(5200)
  // With fifty envelopes to a page, 5200 make 104 pages. The first sync stops at 100, the second
  // reads the newest page and the four that were left, and the third finds nothing new on its
  // single page.
  expect([await pagesOfSync(), await pagesOfSync(), await pagesOfSync()]).toEqual([100, 5, 1])
  arrive('latest')
  expect([await pagesOfSync(), (await inbox.state()).newCount]).toEqual([1, 5201])

  // Marks `latest` and `s1` to `s5199` as done. What stays new is `s0`, the oldest of 5201, which
  // a list cut by age alone would drop first.
  await inbox.setStatus(['latest', ...Array.from({ length: 5199 }, (_, at) => `s${at + 1}`)], 'done')
  expect(await statuses()).toMatchObject({ s0: 'new', latest: 'done' })
})

test.each([
  { why: 'the second page fails', fault: 'page' },
  { why: 'the database refuses a page', fault: 'disk' },
])('the next sync closes the gap when $why', async ({ fault }) => {
  const { inbox, world, deps, arriveMany } = setUp()
  // An empty first sync, so that the fault hits a routine sync and not the first filling of the
  // inbox.
  await inbox.sync()
  arriveMany(120)
  // Only requests for a following page carry a cursor, so the first page still gets through.
  if (fault === 'page') world.intercept = (path) => (path.includes('cursor') ? refuses(503) : undefined)
  else
    vi.spyOn(deps.submissions, 'insert').mockImplementationOnce(() => {
      throw new Error('SQLITE_FULL')
    })
  const { newCount, failures } = await inbox.sync()
  // Only what was stored may be acknowledged, so both counts must agree. A fault of the network or
  // the disk is no failure of an envelope, hence the zero.
  expect([newCount < 120, failures, world.acknowledged.length]).toEqual([true, 0, newCount])
  world.intercept = () => undefined
  expect((await inbox.sync()).newCount).toBe(120)
})

test('a page that arrives after a practice switch is dropped, and the new practice does not wait for it', async () => {
  const { inbox, world, arrive, database } = setUp()
  arrive('old')
  // Built before the switch, so it still holds the old practice's envelope when it's delivered at
  // the end.
  const oldPage = gives({ items: world.envelopes })
  let answerOld = () => {}
  world.intercept = () => new Promise((resolve) => (answerOld = () => resolve(oldPage)))
  const oldSync = inbox.sync()
  // `answerOld` does nothing until the request has been made, so the test must not go on before
  // that.
  await vi.waitUntil(() => world.requests.length > 0, 15_000)

  Object.assign(world, {
    epoch: 1,
    owner: { practiceId: 'harbor', sub: 'dana' },
    envelopes: [],
    intercept: () => undefined,
  })
  arrive('new', {}, { envelope_id: 'other' })
  // Resolves while the old sync still hangs on its answer, which shows that the two sessions don't
  // share a queue.
  expect((await inbox.sync()).newCount).toBe(1)
  answerOld()
  await oldSync
  // Asks the table itself, because `list()` shows only the current practice and would hide a row
  // stored for the old one.
  expect(database.getDb().prepare('SELECT submission_id FROM forms_submissions').pluck().all()).toEqual(['new'])
})

test('an unlinked computer says so until a page arrives', async () => {
  const { inbox, world } = setUp()
  // The state "not_linked" takes precedence over that of the keys, and it goes away with the first
  // page that is answered.
  world.intercept = () => refuses(403, 'DEVICE_NOT_LINKED')
  expect(await inbox.sync()).toMatchObject({ keys: 'not_linked', unreachable: true, lastSyncedAt: null })
  world.intercept = () => undefined
  expect(await inbox.sync()).toMatchObject({ keys: 'ready', unreachable: false })
})

test('automations set tags and statuses, also ahead of the submission, but never over a person’s later choice', async () => {
  const { inbox, world, arrive, statuses } = setUp()
  for (const id of ['closed', 'spam', 'mine', 'undated']) arrive(id)
  await inbox.sync()
  await inbox.setStatus(['spam'], 'done')
  // Both were new already. Choosing "new" still counts as a person's decision with a time of its
  // own, and that is what the automations are compared with.
  await inbox.setStatus(['mine', 'undated'], 'new')
  // The person's choices were made at `world.now`. `spam` is one millisecond later and wins;
  // `mine` has the same time and loses; `undated` has no time and loses to any choice. `closed`
  // was never touched by a person, so it needs no time. `later` hasn't arrived yet, and its status
  // has to wait for it. Of the tags, one "vip" remains: they are trimmed, compared without regard
  // to case, and the number is dropped.
  const items = [
    { submission_id: 'closed', status: 'closed', tags: [' vip ', 'VIP', 7] },
    { submission_id: 'spam', status: 'spam', status_updated_at: new Date(world.now + 1).toISOString() },
    { submission_id: 'mine', status: 'spam', status_updated_at: world.now },
    { submission_id: 'undated', status: 'closed' },
    { submission_id: 'later', status: 'spam' },
  ]
  world.intercept = (path) => {
    // Refuses the mark that the sync before was given. The inbox then has to ask again without
    // one, as the last two requests show.
    if (path.includes('status?since')) return refuses(400, 'INVALID_SINCE')
    return path.includes('status') ? gives({ items, next_since: 'a b' }) : undefined
  }
  await inbox.sync()
  arrive('later')
  await inbox.sync()

  expect(await statuses()).toEqual({ closed: 'done', spam: 'spam', mine: 'new', undated: 'new', later: 'spam' })
  expect((await inbox.get('closed'))?.tags).toEqual(['vip'])
  expect(world.requests.slice(-2)).toEqual(['/forms/submission-status?since=a%20b', '/forms/submission-status'])
})

test('the client journey hears of "done" only if it was not undone, and at once when the person signs out', async () => {
  const { inbox, world, arriveMany } = setUp()
  arriveMany(2)
  await inbox.sync()
  // Only `setTimeout` is faked, so the rest of the asynchronous work runs as usual.
  vi.useFakeTimers({ toFake: ['setTimeout'] })
  await inbox.setStatus(['s0', 's1'], 'done')
  await vi.advanceTimersByTimeAsync(6000)
  // Undone after six seconds, before the notice goes out within the seventh, so only `s1` is told.
  await inbox.setStatus(['s0'], 'new')
  await vi.advanceTimersByTimeAsync(1000)
  expect(world.journeysTold).toEqual(['s1'])

  await inbox.setStatus(['s0'], 'done')
  // The session is over, yet `s0` still has to be told: the notice belongs to the person who made
  // the change.
  world.epoch += 1
  await inbox.tellJourneysNow()
  expect(world.journeysTold).toEqual(['s1', 's0'])
})

test('a client journey that couldn’t hear of "done" hears of it after a restart, unless it is new again', async () => {
  const { inbox, world, arriveMany, database } = setUp()
  arriveMany(3)
  await inbox.sync()
  vi.useFakeTimers({ toFake: ['setTimeout'] })
  // One submission gets through at a time: `s2` is told, while `s0` and `s1` have to be told
  // again.
  world.journeysAtOnce = 1
  await inbox.setStatus(['s2', 's0', 's1'], 'done')
  await vi.advanceTimersByTimeAsync(7000)
  await inbox.setStatus(['s0'], 'new')
  world.epoch += 1

  // A second inbox on the same database stands for the restart. Its world is its own, so
  // `journeysTold` starts empty, and two syncs must tell `s1` just once.
  const later = createTestInbox(database)
  later.world.now += HOUR_MS
  await later.inbox.sync()
  await later.inbox.sync()
  expect(later.world.journeysTold).toEqual(['s1'])
})

test('submissions without words keep those that their form had, on arrival or at the first opening that could read it', async () => {
  const { inbox, world, arrive } = setUp()
  const answer = async (id: string) => (await inbox.get(id))?.answers.map(({ label, text }) => [label, text])
  const formGives = (config: ApiResponse) => {
    world.now += HOUR_MS
    world.intercept = (path) => (path.includes('/config') ? config : undefined)
  }
  const formSays = (label: string) => {
    const elements = [{ id: 'pick', label: 'Fruit', options: [{ value: 'a', label }] }]
    formGives(gives({ data: { form_spec: { elements } } }))
  }

  formGives(refuses(503))
  arrive('early', { pick: 'a' }, { meta: { form_id: 'f' } })
  await inbox.sync()
  // Without the form's words, the label comes from the field's id and the answer stays the raw
  // value.
  expect(await answer('early')).toEqual([['Pick', 'a']])
  // An answer without a form in it must not be stored as the form's words, or the next opening
  // couldn't find the real ones.
  formGives(gives({}))
  expect(await answer('early')).toEqual([['Pick', 'a']])
  formSays('Apple')
  arrive('late', { pick: 'a' }, { meta: { form_id: 'f' } })
  await inbox.sync()
  // The result isn't needed: this opening is the one that reads the words and stores them with the
  // submission.
  await answer('early')
  formSays('Pear')
  // Both keep "Apple" although the form now says "Pear": `late` got its words on arrival, `early`
  // when it was opened.
  expect([await answer('early'), await answer('late')]).toEqual([[['Fruit', 'Apple']], [['Fruit', 'Apple']]])
})

test('a stored submission with a changed byte is fetched again, and stays done', async () => {
  const { inbox, arrive, database } = setUp()
  arrive('first', { name: 'Maya' })
  arrive('second', { name: 'Theo' })
  await inbox.sync()
  await inbox.setStatus(['first'], 'done')
  const answer = async () => (await inbox.get('first'))?.answers.map(({ text }) => text)
  const before = await answer()
  // Cuts the encrypted answers to 20 bytes and adds a zero byte, so they can no longer be
  // decrypted.
  database.getDb().exec(`UPDATE forms_submissions SET payload_enc = CAST(substr(payload_enc, 1, 20) || x'00' AS BLOB)
    WHERE submission_id = 'first'`)
  // This reading finds the damage and starts the repair without waiting for it. It therefore has
  // no answers yet, and the next line asks until they are back.
  expect(await answer()).toBeUndefined()
  await vi.waitFor(async () => expect(await answer()).toEqual(before))
  expect((await inbox.list()).map(({ submission_id, status }) => [submission_id, status])).toEqual([
    ['second', 'new'],
    ['first', 'done'],
  ])
})

test.each(['forms_submissions', 'forms_inbox_sync_state'])(
  'a submission that arrived while %s couldn’t be written is still to be read',
  async (table) => {
    const { inbox, arrive, database, statuses } = setUp()
    arrive('only')
    // The trigger makes each insert into the table fail, as a full disk would. `read()` must then
    // give false, so that whoever called it tries again.
    database.getDb().exec(`CREATE TEMP TRIGGER full BEFORE INSERT ON ${table} BEGIN SELECT RAISE(ABORT, 'full'); END`)
    expect(await inbox.read()).toBe(false)
    database.getDb().exec('DROP TRIGGER full')
    expect(await inbox.read()).toBe(true)
    expect(await statuses()).toEqual({ only: 'new' })
  },
)
