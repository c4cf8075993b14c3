/*
 * Exercises ordering, giving up and searching for phone numbers against a played service and a
 * store on a test database. Key creation, member adding and the refresh are replaced by functions
 * with fixed results, several of them failures. The tests then look at what the store holds, who
 * was added and which events were logged, since an order that has gone through must survive
 * trouble in the steps after it.
 */
import { expect, test } from 'vitest'

import { AnswerLostError } from '#main/core/api/httpRequest.ts'
import { createTestRequest, gives, refuses } from '#main/core/api/testRequest.ts'
import { createLinesStore } from '#main/core/database/linesStore.ts'
import { createMetaStore } from '#main/core/database/metaStore.ts'
import { createTestDatabase } from '#main/core/database/testDatabase.ts'
import { testToken } from '#main/core/session/testToken.ts'
import { createUnsettled } from '#main/core/unsettledCore.ts'
import { currentLines } from '#shared/lines/lines.ts'

import { createCallableLines } from './callableLines.ts'
import { createLineNumbers, provisionOptionsFrom } from './lineNumbers.ts'
import { toLineRecord } from './lineRecords.ts'

/**
 * Its sub is the user id that addSelf is expected to add.
 */
const TOKEN = testToken({ sub: 'ana' })
const NUMBER = '+15035550123'

/**
 * sameSession is what the epoch guard reports: false plays a session that ended while the order
 * was running. In the result, list gives the current lines, while store.list also keeps those that
 * were given up.
 */
function newNumbers(routes: Parameters<typeof createTestRequest>[0], sameSession = true) {
  const played = createTestRequest(routes)
  const { getDb } = createTestDatabase()
  const store = createLinesStore(getDb)
  const meta = createMetaStore(getDb)
  const callable = createCallableLines(meta)
  const list = () => currentLines(callable.sortOut(store.list()))
  const added: string[] = []
  const logged: string[] = []
  const log = (event: string) => void logged.push(event)
  const numbers = createLineNumbers({
    request: played.request,
    requireSession: async () => ({ practiceId: 'p' }),
    activeSession: async () => ({ practiceId: 'p', token: TOKEN, tokenExpiry: null, userEmail: 'ana@example.com' }),
    epochGuard: () => () => sameSession,
    store,
    callable,
    list,
    meta,
    unsettled: createUnsettled({ now: () => 0, newId: () => 'id' }),
    // Counts as a failed key creation, which the first test expects to find in the log.
    ensureLineKeypair: async () => 'unknown',
    // 'cy' plays the person who can't be added; anyone else is recorded with their role.
    addMember: async (_line, userId, role) => {
      if (userId === 'cy') throw new Error('line_add_member_failed:403')
      added.push(`${userId} ${role}`)
    },
    // The refresh fails in every test here, so an order that is fulfilled shows that it doesn't
    // depend on it.
    refreshFromServer: () => Promise.reject(new Error('lines_fetch_failed:503')),
    clearCallFromLines: () => logged.push('cleared'),
    closeSecureChats: async () => {},
    now: () => 5,
    info: log,
    warn: log,
  })
  return { ...played, ...numbers, list, store, added, logged }
}

test('a new number succeeds once it is the practice’s, and says who isn’t on it', async () => {
  const numbers = newNumbers({ 'POST /lines': gives({ data: { id: 'n', display_name: 'New' } }) })
  const assignedMembers = ['bo', 'cy'].map((userId) => ({ userId, role: 'member' }))
  const line = await numbers.provision(
    NUMBER,
    'New',
    provisionOptionsFrom({ assignedMembers, addSelf: true, forwardedFrom: '', emergencyLineId: '../x' }),
  )
  // The answer has neither a number nor a practice, so these come from the order and the session.
  expect(line).toMatchObject({ id: 'n', telnyx_number: NUMBER, practice_id: 'p', members_not_added: ['cy'] })
  // The empty forwardedFrom and the malformed emergency line id '../x' are left out of the
  // request.
  expect(numbers.seen[0]?.body).toEqual({ phone_number: NUMBER, display_name: 'New' })
  expect(numbers.added).toEqual(['bo member', 'ana admin'])
  expect(numbers.store.get('n')).toMatchObject({ display_name: 'New' })
  // Comparing the whole list fixes the order too: the key, member and refresh failures are each
  // logged, and the order still ends as provisioned.
  expect(numbers.logged).toEqual([
    'line_keypair_creation_failed',
    'provision_member_assign_failed',
    'cleared',
    'provision_refresh_failed',
    'line_provisioned_client',
  ])
})

test('an order that outlives its session does nothing more with the next one', async () => {
  const numbers = newNumbers({ 'POST /lines': gives({ data: { id: 'n' } }) }, false)
  // The order went through, so it is fulfilled, but 'ana' is reported as not added and nothing is
  // stored.
  expect(await numbers.provision(NUMBER, 'New', { addSelf: true })).toMatchObject({ members_not_added: ['ana'] })
  expect([numbers.added, numbers.store.list(), numbers.logged]).toEqual([[], [], ['provision_session_ended']])
})

// The line list decides only after a lost answer or a 409 with NUMBER_UNAVAILABLE, and it must
// show the very number ordered: one ending in 0124 is not ours. A 403 stays a refusal even though
// the number is listed.
test.each([
  { why: 'the answer was lost', answer: new AnswerLostError('ECONNRESET'), listed: NUMBER, ours: true },
  { why: 'an earlier order went through', answer: refuses(409, 'NUMBER_UNAVAILABLE'), listed: NUMBER, ours: true },
  { why: 'someone else took it', answer: refuses(409, 'NUMBER_UNAVAILABLE'), listed: '+15035550124', ours: false },
  { why: 'a refusal is one', answer: refuses(403, 'OWNER_ID_NOT_VERIFIED'), listed: NUMBER, ours: false },
])('the number may be ours already: $why', async ({ answer, listed, ours }) => {
  const lines = gives({ lines: [{ id: 'n', telnyx_number: listed }] })
  const numbers = newNumbers({ 'POST /lines': answer, 'GET /lines': lines })
  // allSettled turns a rejection into a value, so the same assertions serve both outcomes.
  const [ordered] = await Promise.allSettled([numbers.provision(NUMBER, 'New')])
  expect(ordered.status).toBe(ours ? 'fulfilled' : 'rejected')
  expect(numbers.store.list().map((line) => line.id)).toEqual(ours ? ['n'] : [])
})

test('an order that went through after Kivo had ended gets its people, once', async () => {
  // The order's answer is lost and the list is down, so nothing can tell whether the number was
  // bought.
  const numbers = newNumbers({ 'POST /lines': new AnswerLostError('ECONNRESET'), 'GET /lines': refuses(503) })
  await expect(numbers.provision(NUMBER, 'New', { addSelf: true })).rejects.toThrow('UNKNOWN')
  await numbers.finishOrder()
  expect(numbers.added).toEqual([])
  const line = toLineRecord({ id: 'n', telnyx_number: NUMBER }, 'p', 0)
  // Before this the order has no line in the store, and finishOrder adds nobody. Once the line is
  // there the next call adds 'ana', and the one after finds nothing left to do.
  numbers.store.save([{ line, members: null }])
  await numbers.finishOrder()
  await numbers.finishOrder()
  expect(numbers.added).toEqual(['ana admin'])
})

test('a line that was given up stays for its history alone, unless the service refuses', async () => {
  const routes: Parameters<typeof newNumbers>[0] = {
    'POST /lines': gives({ data: { id: 'n' } }),
    'DELETE /lines/n': refuses(403),
  }
  const numbers = newNumbers(routes)
  await numbers.provision(NUMBER, 'New')
  // The 403 is a definite refusal, so the line stays among the current ones.
  await expect(numbers.deactivate('n')).rejects.toThrow('line_deactivate_failed')
  expect(numbers.list()).toHaveLength(1)
  // The lost answer can't be settled while GET /lines has no route. Once the list shows the line
  // as released, the next attempt succeeds, although the DELETE route still loses its answer.
  routes['DELETE /lines/n'] = new AnswerLostError('ECONNRESET')
  await expect(numbers.deactivate('n')).rejects.toThrow('UNKNOWN')
  routes['GET /lines'] = gives({ lines: [{ id: 'n', line_status: 'released' }] })
  await numbers.deactivate('n')
  expect([numbers.list(), numbers.store.list()]).toMatchObject([[], [{ id: 'n' }]])
})

test('a search sends what is given, and a list that is missing is a failure', async () => {
  // The route matches only if the empty city and the unknown field other are left out of the
  // query.
  const routes = { 'GET /lines/available?area_code=503&limit=20': gives({ numbers: [{ phone_number: NUMBER }] }) }
  const numbers = newNumbers({ ...routes, 'GET /lines/available?': gives({}) })
  expect(await numbers.searchAvailable({ limit: 20, area_code: '503', city: '', other: 1 })).toHaveLength(1)
  // With no criteria the query is empty. The answer {} has no numbers list, which must not pass
  // for a search that found nothing.
  await expect(numbers.searchAvailable(undefined)).rejects.toThrow('number_search_failed')
})
