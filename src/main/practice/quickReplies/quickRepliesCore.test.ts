/*
 * Runs the quick replies against faked routes and a real store on a test database. The cases cover
 * the copy used while offline, the import of a computer's own replies, a practice switch during a
 * request, and the errors shown when a reply can't be created.
 */
import { expect, test } from 'vitest'

import { AnswerLostError, NotSentError } from '#main/core/api/httpRequest.ts'
import { createTestRequest, gives, refuses } from '#main/core/api/testRequest.ts'
import { createTestDatabase } from '#main/core/database/testDatabase.ts'

import { createQuickReplies } from './quickRepliesCore.ts'
import { createQuickRepliesStore } from './quickRepliesStore.ts'
import { TEMPLATES } from './templates.ts'

const PATH = '/practice/quick-replies'
const [LIST, IMPORT] = [`GET ${PATH}`, `POST ${PATH}/import`]
/**
 * The label doubles as id and its body is the label with a full stop, so lists can be compared by
 * label alone.
 */
const reply = (label: string) => ({ id: label, label, body: `${label}.` })
const listing = (labels: string[], can_edit = true) => gives({ quick_replies: labels.map(reply), can_edit })

function computer(routes: Parameters<typeof createTestRequest>[0]) {
  const { request, seen } = createTestRequest(routes)
  const store = createQuickRepliesStore(createTestDatabase().getDb, Date.now)
  const session = { epoch: 0 }
  // The default parameter reads the epoch when the guard is taken, and the returned function
  // compares it later. Raising session.epoch in between makes the guard false.
  const epochGuard =
    (taken = session.epoch) =>
    () =>
      taken === session.epoch
  const cached = () => store.readCache().map(({ label }) => label)
  return { ...createQuickReplies({ api: request, epochGuard, ...store }), store, seen, session, cached }
}

test('offline, a new computer offers the templates, and later the practice’s last list', async () => {
  const routes: Parameters<typeof computer>[0] = { [LIST]: new NotSentError('offline') }
  const { state, store } = computer(routes)
  expect(await state()).toMatchObject({ replies: { length: 5 }, can_edit: null, source: 'cache' })
  // The routes object is changed in place, so the same computer gets a new answer on its next
  // call.
  routes[LIST] = listing([])
  await state()
  // The empty list was stored by the read before, so the failing read now gives no replies instead
  // of the five templates.
  routes[LIST] = refuses(500)
  expect([(await state()).replies, store.migrated()]).toEqual([[], true])
})

// A failed import is tried again by the second read, hence two requests; a successful one marks
// the store, so the second read sends none. A member may not import at all. Where cache is left
// out, the stored rows must stay as they were.
test.each([
  { who: 'an admin', canEdit: true, imported: listing(['Shared', 'Own']), imports: 1, cache: ['Shared', 'Own'] },
  { who: 'an admin whose import fails', canEdit: true, imported: refuses(500), imports: 2 },
  { who: 'a member', canEdit: false, imported: refuses(403), imports: 0 },
])('a computer’s own reply is imported or kept: $who', async ({ canEdit, imported, imports, cache }) => {
  const routes = { [LIST]: listing(['Shared'], canEdit), [IMPORT]: imported }
  const { state, store, seen, cached } = computer(routes)
  const old = { id: 'old', label: '', body: '', ...TEMPLATES[0]?.old }
  // Three rows for three rules: an old template is not the user's own, Shared with extra spaces
  // matches the practice's reply, and only Own is left to import, trimmed to 'Own.'.
  store.writeCache([old, { ...reply('Shared'), body: ' Shared. ' }, { ...reply('Own'), body: ' Own. ' }])
  // Started together on purpose: without turns, both reads would find the store unmarked and both
  // would import.
  const [first] = await Promise.all([state().then(cached), state()])
  expect(first).toEqual(cache ?? ['Got your message', 'Shared', 'Own'])
  const sent = seen.filter(({ path }) => path === IMPORT).map(({ body }) => body)
  expect(sent).toEqual(Array.from({ length: imports }, () => ({ replies: [{ label: 'Own', body: 'Own.' }] })))
})

test('an answer that arrives after a practice switch is neither stored nor imported', async () => {
  const { state, store, seen, session, cached } = computer({
    // The epoch rises while the request is under way, so the guard taken at 0 finds 1 when the
    // answer arrives.
    [LIST]: () => {
      session.epoch += 1
      return listing(['Theirs'])
    },
  })
  store.writeCache([reply('Own')])
  await expect(state()).rejects.toThrow('No active session')
  // The stored row is untouched, and the single request seen is the read, so no import followed.
  expect([cached(), seen.length]).toEqual([['Own'], 1])
})

test.each([
  { answer: new AnswerLostError('lost'), gives: 'UNKNOWN' },
  { answer: new NotSentError('offline'), gives: 'You’re offline.' },
  { answer: refuses(409, 'QUICK_REPLIES_FULL'), gives: 'You can have up to 50' },
])('creating a reply gives "$gives"', async ({ answer, gives: words }) => {
  const { create, seen } = computer({ [`POST ${PATH}`]: answer, [LIST]: listing([]) })
  await expect(create('New', 'New.')).rejects.toThrow(words)
  // A list route is ready, but these failures don't lead to a new read; only NOT_FOUND does.
  expect(seen).toHaveLength(1)
})
