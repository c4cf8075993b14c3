/*
 * Runs the line functions against a test database and scripted answers, with the clock, the epoch
 * and the token held in variables that a test can change midway. Most tests refresh, swap the
 * answer for a route, refresh again and compare what is listed, stored and logged. Callbacks and
 * log events land in one array, so their order and number can be checked too. The later tests turn
 * to the lines offered for outgoing calls, including what is offered when the service fails or
 * stays silent.
 */
import { beforeEach, expect, test, vi } from 'vitest'

import { AnswerLostError, NotSentError } from '#main/core/api/httpRequest.ts'
import { createTestRequest, gives, refuses } from '#main/core/api/testRequest.ts'
import { createLinesStore } from '#main/core/database/linesStore.ts'
import { createMetaStore, type MetaStore } from '#main/core/database/metaStore.ts'
import { createTestDatabase } from '#main/core/database/testDatabase.ts'
import { testToken } from '#main/core/session/testToken.ts'
import { linesOfOthers, myLines } from '#shared/lines/lines.ts'

import { createCallableLines } from './callableLines.ts'
import { CACHE_MS, createCallFromLines } from './callFromLines.ts'
import { createLineMembers } from './lineMembers.ts'
import { createLines } from './linesCore.ts'

/**
 * The functions under test read these through closures, so a change made after newLines still
 * takes effect. The epoch is not reset between tests: a guard only compares it with the value it
 * took itself.
 */
let time = 5000
let epoch = 0
let token = ''
let meta: MetaStore
/**
 * Emptied in place, since log keeps writing to this very array.
 */
const logged: unknown[][] = []
const log = (...entry: unknown[]) => void logged.push(entry)

/**
 * Each call gets its own database. The result also carries the dependencies, so a test can reach
 * the key mocks through lines.keys, and meta is kept outside so that a test can delete what was
 * remembered.
 */
function newLines(routes: Parameters<typeof createTestRequest>[0], packaged = true) {
  const { getDb } = createTestDatabase()
  meta = createMetaStore(getDb)
  const played = createTestRequest(routes)
  const deps = {
    request: played.request,
    requireSession: async () => ({ practiceId: 'p' }),
    activeSession: async () => ({ practiceId: 'p', token, tokenExpiry: null, userEmail: 'ana@example.com' }),
    // Like the real guard, it notes the epoch when taken and compares when asked: taken at 0, it
    // answers false once the epoch is 1.
    epochGuard: () => {
      const taken = epoch
      return () => taken === epoch
    },
    store: createLinesStore(getDb),
    callable: createCallableLines(meta),
    keys: {
      wrapKeyForMember: vi.fn<() => Promise<void>>(async () => {}),
      rotateLineKeypair: vi.fn<(lineId: string) => Promise<unknown>>(async () => ({})),
    },
    noteLines: () => {},
    peopleChanged: () => log('people changed'),
    joined: (lineId: string) => log('joined', lineId),
    abandoned: (lineId: string) => log('abandoned', lineId),
    packaged: () => packaged,
    now: () => time,
    info: log,
    warn: log,
    error: log,
  }
  return {
    ...played,
    ...deps,
    ...createLines(deps),
    ...createLineMembers(deps),
    ...createCallFromLines(deps),
  }
}

beforeEach(() => {
  time = 5000
  token = testToken({ sub: 'ana' })
  logged.length = 0
})

test('a refresh takes lines over in either shape and forgets none', async () => {
  const routes = {
    'GET /lines?practice_id=p': gives({
      lines: [
        { id: 'a', phone_number: '+14155550100', name: 'Front', created_at: '1970-01-01T00:00:02Z', ai_enabled: 'yes' },
        { id: 'b', display_name: 'Back', created_at: 'soon', forwarding_rule: { default_mode: 'ring' } },
        { display_name: 'Without an id' },
      ],
    }),
  }
  const lines = newLines(routes)
  // The date two seconds after 1970 began becomes 2000, while "soon" is no date and gets the
  // clock's 5000. The rule object is stored as JSON text, "yes" as 1, and the entry without an id
  // is dropped.
  expect(await lines.refreshFromServer()).toMatchObject([
    { id: 'b', practice_id: 'p', created_at: 5000, forwarding_rule: '{"default_mode":"ring"}', timezone: null },
    { id: 'a', telnyx_number: '+14155550100', display_name: 'Front', created_at: 2000, ai_enabled: 1 },
  ])
  const member = { user_id: 'ana', role: 'owner', invited_at: 7 }
  // The second shape, a bare array. The line stays under practice p, which was asked for, although
  // the answer says q. Line b is missing here, so it leaves the current list but stays among the
  // known ones.
  routes['GET /lines?practice_id=p'] = gives([{ id: 'a', practice_id: 'q', display_name: 'Desk', members: [member] }])
  expect((await lines.refreshFromServer()).map((line) => line.display_name)).toEqual(['Desk'])
  expect(lines.listKnown('p').map((line) => line.display_name)).toEqual(['Back', 'Desk'])
  expect(lines.listMembers('a')).toEqual([{ line_id: 'a', ...member, can_read_messages: 1 }])

  // Neither says that the lines are gone, which would then no longer ring here.
  for (const answer of [refuses(503), gives({})]) {
    // One answer is a failure, the other succeeds without a list in it. Both must reject before
    // anything is stored, or an empty answer would mark each line as gone.
    routes['GET /lines?practice_id=p'] = answer
    await expect(lines.refreshFromServer()).rejects.toThrow(`kivo_api_error|lines_fetch_failed|${answer.status}|`)
    expect(lines.list()).toHaveLength(1)
  }
})

test('a line that the practice no longer has stays in the history alone until it comes back', async () => {
  const [kept, moved] = ['a', 'b'].map((id) => ({ id, created_at: 1, sms_enabled: true }))
  const routes = { 'GET /lines?practice_id=p': gives([kept, moved]) }
  const lines = newLines(routes)
  const current = () => lines.list('p').map(({ id }) => id)
  await lines.refreshFromServer()
  expect(current()).toEqual(['a', 'b'])
  // A released line is treated as gone even though the service still lists it, and its texting is
  // off in the history although the answer says true.
  routes['GET /lines?practice_id=p'] = gives([kept, { ...moved, line_status: 'released' }])
  expect(await lines.refreshFromServer()).toHaveLength(1)
  expect(current()).toEqual(['a'])
  expect(lines.listKnown('p')).toMatchObject([{ id: 'a' }, { id: 'b', gone: true, sms_enabled: 0, released: true }])
  // The first may be hidden from the person. The last one's number has moved to another phone company.
  const asked = { id: 'c', created_at: 1, port_out: { id: 'r', stage: 'moving' } }
  routes['GET /lines?practice_id=p'] = gives([kept, asked])
  await lines.refreshFromServer()
  // With the first empty list, c counts as released because its move was under way when last
  // listed. The second refresh passes on no such moves any more, so c must stay released through
  // what was remembered about it.
  routes['GET /lines?practice_id=p'] = gives([])
  await lines.refreshFromServer()
  await lines.refreshFromServer()
  expect(lines.listKnown('p').map((line) => line.gone && [line.id, line.released])).toEqual([
    ['a', undefined],
    ['b', true],
    ['c', true],
  ])
  // Whoever was on those is perhaps the only one who can read what their clients still wait for.
  expect([...linesOfOthers(lines.listKnown('p'), false)]).toEqual(['a'])
  // Being listed without the released status is enough to bring b back. Nobody is reported as
  // joined, because these answers name no members to tell colleagues from.
  routes['GET /lines?practice_id=p'] = gives([kept, moved])
  await lines.refreshFromServer()
  expect(current()).toEqual(['a', 'b'])
  expect(logged.filter(([what]) => what === 'joined')).toEqual([])
})

test('a line is the person’s while its members name them, or while nobody says who they are', async () => {
  const members = (...ids: string[]) => ids.map((user_id) => ({ user_id }))
  const listed = [
    { id: 'by id', members: members('bo', 'ana') },
    { id: 'by email', members: members('ana@example.com') },
    { id: 'unsaid' },
    { id: 'colleague’s', members: members('bo') },
    { id: 'left', members: members('ana', 'bo') },
  ]
  const routes = { 'GET /lines?practice_id=p': gives(listed) }
  const lines = newLines(routes)
  const mine = async () => myLines(await lines.refreshFromServer()).map(({ id }) => id)
  expect(await mine()).toEqual(['by id', 'by email', 'unsaid', 'left'])
  // The same answer again must not report a change of people; nor may the first one, which has
  // nothing to be compared with.
  expect(await mine()).toHaveLength(4)
  expect(logged).not.toContainEqual(['people changed'])
  // An empty member list differs from a missing one: "left" now has nobody on it, while "unsaid"
  // still counts as the person's. It is reported as abandoned because somebody was on it before.
  routes['GET /lines?practice_id=p'] = gives(
    listed.map((line) => (line.id === 'left' ? { ...line, members: [] } : line)),
  )
  expect(await mine()).toEqual(['by id', 'by email', 'unsaid'])
  expect(logged).toContainEqual(['people changed'])
  expect(logged.filter(([what]) => what === 'abandoned')).toEqual([['abandoned', 'left']])
  expect(lines.listMembers('left')).toEqual([])
  // Those who run the practice look after the callers of a line that nobody is on.
  expect([true, false].map((admin) => [...linesOfOthers(lines.list(), admin)])).toEqual([
    ['colleague’s'],
    ['colleague’s', 'left'],
  ])
})

test('whoever joins colleagues on a line again is told apart from somebody whose line was only missing for a while', async () => {
  const members = (...ids: string[]) => ids.map((user_id) => ({ user_id }))
  // Both members of "own" are the same person, once by id and once by email. It therefore has no
  // colleagues, and its return is never reported as joining.
  const [own, shared] = [
    // Some are listed again by email.
    { id: 'own', members: members('ana', 'ana@example.com') },
    { id: 'shared', members: members('ana', 'bo') },
  ]
  const routes = { 'GET /lines?practice_id=p': gives([own, shared]) }
  const lines = newLines(routes)
  await lines.refreshFromServer()
  // Those who run the practice see the line while they are off it; from others it is hidden.
  for (const meanwhile of [[], [own, { ...shared, members: members('bo') }]]) {
    routes['GET /lines?practice_id=p'] = gives(meanwhile)
    await lines.refreshFromServer()
    routes['GET /lines?practice_id=p'] = gives([own, shared])
    // Refreshing twice shows that joining is reported once: by the second time the line is already
    // known as the person's own.
    for (let times = 0; times < 2; times += 1) await lines.refreshFromServer()
    // Taking the entries out leaves the next round to count only its own.
    expect(logged.splice(0).filter(([what]) => what === 'joined')).toEqual([['joined', 'shared']])
  }
})

test('a list that arrives after the practice was left stores nothing', async () => {
  const lines = newLines({
    'GET /lines?practice_id=p': () => {
      // Moves the epoch while the request is under way, after the refresh has taken its guard. The
      // answer is a good list, so only the guard can keep it out of the store.
      epoch += 1
      return gives([{ id: 'a' }])
    },
  })
  await expect(lines.refreshFromServer()).rejects.toThrow('No active session')
  expect(lines.list()).toEqual([])
})

test('a change is mirrored once the service has taken it', async () => {
  const routes = { 'GET /lines?practice_id=p': gives([{ id: 'a', timezone: 'UTC' }]), 'PATCH /lines/a': refuses(403) }
  const lines = newLines(routes)
  await lines.refreshFromServer()
  // Covers each way a field is mirrored: the name as it is, a rule of false as null, true as 1.
  // The widget settings reach the service but not the copy, and the time zone, which the patch
  // does not name, stays UTC.
  const patch = { display_name: 'New', forwarding_rule: false, ai_enabled: true, chat_widget_config: {} }
  await expect(lines.update('a', patch)).rejects.toThrow('line_update_failed:403')
  expect(lines.get('a')).toMatchObject({ display_name: '' })
  routes['PATCH /lines/a'] = gives({})
  expect(await lines.update('a', patch)).toMatchObject({
    display_name: 'New',
    forwarding_rule: null,
    ai_enabled: 1,
    timezone: 'UTC',
  })
  expect(lines.seen.at(-1)).toEqual({ path: 'PATCH /lines/a', body: patch })
  await expect(lines.update('', patch)).rejects.toThrow('Invalid id')
})

test('member changes go to the service; keys follow, or their failure is logged', async () => {
  // The answer to adding is lost, so the member list decides: it names bo, and the addition counts
  // as done.
  const members = gives({ members: [{ user_id: 'bo' }] })
  const routes: Parameters<typeof newLines>[0] = {
    'POST /lines/a/members': new AnswerLostError('ECONNRESET'),
    'GET /lines/a/members': members,
    'DELETE /lines/a/members/bo': refuses(500),
  }
  const lines = newLines(routes)
  // A key that cannot be wrapped must not undo the membership; it is only logged.
  lines.keys.wrapKeyForMember.mockRejectedValue(new Error('VAULT_LOCKED'))
  await lines.addMember('a', 'bo')
  expect(lines.listMembers('a')).toMatchObject([{ user_id: 'bo', role: 'member', invited_at: 5000 }])
  expect(logged.map(([event]) => event)).toEqual(['line_key_wrap_deferred', 'line_member_added'])

  // The list does not name cy, so here the lost answer stays a failure, with status 0.
  await expect(lines.addMember('a', 'cy')).rejects.toThrow('kivo_api_error|line_add_member_failed|0|UNKNOWN|')
  await expect(lines.removeMember('a', 'bo')).rejects.toThrow('kivo_api_error|line_remove_member_failed|500|')
  expect(lines.keys.rotateLineKeypair).not.toHaveBeenCalled()
  expect(lines.listMembers('a')).toHaveLength(1)

  // A 404 alone does not prove the removal. While the list still names bo it is an error; once the
  // list is empty, the same 404 counts as done, the keys are rotated and the stored member goes.
  routes['DELETE /lines/a/members/bo'] = refuses(404)
  await expect(lines.removeMember('a', 'bo')).rejects.toThrow('line_remove_member_failed:404')
  routes['GET /lines/a/members'] = gives({ members: [] })
  await lines.removeMember('a', 'bo')
  expect(lines.keys.rotateLineKeypair).toHaveBeenCalledWith('a')
  expect(lines.listMembers('a')).toEqual([])
})

/**
 * Deliberately not in order of creation: results are expected oldest first, so "old" (10) comes
 * before "new" (30).
 */
const CALL_LINES = [
  { id: 'new', telnyx_number: '+14155550102', created_at: 30, label: 'Billing', status: 'ACTIVE' },
  { id: 'old', telnyx_number: '+14155550101', created_at: 10 },
  { id: 'other', telnyx_number: '+14155550103', created_at: 20 },
  { id: 'suspended', telnyx_number: '+14155550104', created_at: 5, status: 'suspended' },
  { id: 'gone', telnyx_number: '+14155550105', created_at: 6, line_status: 'RELEASED' },
]
/**
 * Made anew for each test, since tests overwrite entries. The person is on "old", is not on
 * "other", and cannot learn who is on "new", which is offered all the same.
 */
const callRoutes = (): Parameters<typeof newLines>[0] => ({
  'GET /lines': gives(CALL_LINES),
  'GET /lines?practice_id=p': gives({ lines: CALL_LINES }),
  'GET /lines/old/members': gives({ members: [{ user_id: 'ana' }] }),
  'GET /lines/new/members': refuses(403),
  'GET /lines/other/members': gives({ members: [{ user_id: 'bo' }] }),
})

test('calls go out from one’s own working lines, and the answer is kept for a minute', async () => {
  const lines = newLines(callRoutes())
  const mine = [
    { id: 'old', name: '(415) 555-0101', number: '+14155550101' },
    { id: 'new', name: 'Billing', number: '+14155550102' },
  ]
  const asked = () => lines.paths().filter((path) => path === 'GET /lines').length
  expect(await lines.listCallFromLines()).toEqual(mine)
  // Only "old" and "other" have a member list to read, which leaves three of the five unknown.
  expect(logged.at(-1)).toMatchObject(['call_from_lines', { practice_lines: 5, count: 2, membership_unknown: 3 }])
  expect(await lines.listCallFromLines({ emergency: true })).toEqual(mine)
  expect(asked()).toBe(1)
  // The first request served both calls above. Clearing causes the second, and an age of exactly
  // CACHE_MS the third.
  lines.clearCallFromLines()
  await lines.listCallFromLines()
  time += CACHE_MS
  await lines.listCallFromLines()
  expect(asked()).toBe(3)

  // Neither the clock moves nor is anything cleared, so an answer kept for one token must not
  // serve another. Without a user id to match, "old" drops out, and "new" stays because its
  // members are unknown.
  token = 'no.token'
  expect((await lines.listCallFromLines()).map((line) => line.id)).toEqual(['new'])
  token = ''
  expect(await lines.listCallFromLines()).toEqual([])
})

test('without the service, stored lines are used, except released ones', async () => {
  const routes = callRoutes()
  const lines = newLines(routes)
  await lines.refreshFromServer()
  // Has to succeed once while the service answers: from it comes the knowledge that "other"
  // belongs to a colleague, which the fallback below still respects.
  await lines.listCallFromLines()
  const idsOf = async (emergency: boolean) =>
    (await lines.listCallFromLines({ emergency, fresh: true })).map((line) => line.id)
  for (const answer of [new NotSentError('ENOTFOUND'), gives({})]) {
    routes['GET /lines'] = answer
    expect(await idsOf(true)).toEqual(['old', 'new'])
    expect(await idsOf(false)).toEqual(['old', 'new'])
  }
  // Without what was remembered, nothing tells which lines work or whose they are. An emergency
  // call is then offered all five stored lines, by age.
  meta.delete('callable_lines:p')
  expect(await idsOf(true)).toEqual(['suspended', 'gone', 'old', 'other', 'new'])
})

test('911 waits two seconds for the service at most', async () => {
  vi.useFakeTimers()
  // The finally block brings real timers back even when an expectation fails, so later tests do
  // not wait on a stopped clock.
  try {
    const routes = callRoutes()
    const lines = newLines(routes)
    await lines.refreshFromServer()
    routes['GET /lines'] = () => new Promise(() => {})
    // Not awaited yet: the route never answers, so only moving the clock can end the wait. Three
    // lines come back, one more than in the test before, as no member list has been read here.
    const asked = lines.listCallFromLines({ emergency: true })
    await vi.advanceTimersByTimeAsync(2000)
    expect(await asked).toHaveLength(3)
  } finally {
    vi.useRealTimers()
  }
})
