import { expect, test } from 'vitest'

import { createCallsStore } from '#main/calls/feed/callsStore.ts'
import { createTestStandings } from '#main/calls/waiting/testStandings.ts'
import { AnswerLostError, NotSentError } from '#main/core/api/httpRequest.ts'
import { createTestRequest, gives, refuses } from '#main/core/api/testRequest.ts'
import { createTestDatabase } from '#main/core/database/testDatabase.ts'
import { defaultScreeningConfig } from '#shared/calls/callScreening.ts'

import { createAiPanel } from './aiPanelCore.ts'
import { createCallScreening } from './callScreeningCore.ts'
import { createChatbotCore } from './chatbotCore.ts'
import { createChatImages } from './chatImagesCore.ts'

/**
 * Taken from the helper's own parameter, so the tests follow if its shape changes.
 */
type Routes = Parameters<typeof createTestRequest>[0]

/**
 * The second detail is malformed on purpose: its path isn't a list and it has no message. It must
 * come out as an empty path and an empty message rather than break the report.
 */
const refusesFields = (code?: string) => ({
  status: 422,
  data: { error: { code, message: 'No', details: [{ message: 'Use https', path: ['actions', 0] }, { path: 'x' }] } },
})

// The order of precedence: a code from the service, then the fields at fault, then the bare
// status. The last two rows keep apart a request that never left and one whose answer was lost,
// since only the first is sure not to have been stored.
test.each([
  { why: 'a code wins over the fields', answer: refusesFields('BAD_LINK'), says: 'BAD_LINK: No' },
  {
    why: 'the fields at fault',
    answer: refusesFields(),
    says: 'INVALID_FIELDS: [{"path":["actions",0],"message":"Use https"},{"path":[],"message":""}]',
  },
  { why: 'neither', answer: { status: 409, data: null }, says: 'HTTP 409' },
  { why: 'it never went out', answer: new NotSentError('offline'), says: 'NOT_SENT: ' },
  { why: 'it may have been stored', answer: new AnswerLostError('reset'), says: 'UNKNOWN: ' },
])('settings that aren’t saved: $why', async ({ answer, says }) => {
  // One route is enough: the expected text has to come from the answer to this PATCH.
  const panel = createAiPanel(createTestRequest({ 'PATCH /lines/a/ai-assistant': answer }))
  await expect(panel.save('a', { enabled: true })).rejects.toThrow(says)
})

test('a line without settings, answers that may not be seen and a service without transfers aren’t failures', async () => {
  // There is no route for transfers at all, which stands for a service that doesn't know them yet.
  // The other two nulls come from an empty answer and from a 403.
  const routes: Routes = {
    'GET /lines/a/ai-assistant': gives({ data: null }),
    'GET /lines/a/ai-learning': refuses(403),
  }
  const panel = createAiPanel(createTestRequest(routes))
  expect([await panel.config('a'), await panel.faqs('a'), await panel.transferOptions('a')]).toEqual([null, null, null])
  // Changes the object that the fake request already holds. With a 500 the same reads must throw,
  // which shows that null isn't a catch-all for errors.
  Object.assign(routes, { 'GET /lines/a/ai-assistant': refuses(500), 'GET /lines/a/ai-learning': refuses(500) })
  await expect(panel.config('a')).rejects.toThrow('REFUSED')
  await expect(panel.faqs('a')).rejects.toThrow('REFUSED')
})

test('call screening: a new category goes without its local id, and only a 404 without a code means "none"', async () => {
  const path = '/lines/a/call-screening'
  // The 404 has no body and so no code, which is read as "no settings yet". Further down the same
  // status with LINE_NOT_FOUND is an error.
  const routes: Routes = { [`GET ${path}`]: { status: 404, data: null }, [`PUT ${path}`]: gives({}) }
  const { request, seen } = createTestRequest(routes)
  const screening = createCallScreening({ request })
  expect(await screening.get('a')).toBeNull()
  routes[`GET ${path}`] = refuses(404, 'LINE_NOT_FOUND')
  await expect(screening.get('a')).rejects.toThrow('call_screening_get_failed|404|LINE_NOT_FOUND')

  // Has no id, so it can serve both as the expected body and, with 'local_1' added, as the
  // category that the window made.
  const lab = { name: 'Lab', description: 'Results', action: 'ring', builtin: false } as const
  const config = defaultScreeningConfig()
  const saved = await screening.save('a', { ...config, categories: [...config.categories, { id: 'local_1', ...lab }] })
  // The caller gets its local id back, although the request below went without it.
  expect(saved.categories.at(-1)).toEqual({ id: 'local_1', ...lab })
  const body = seen.at(-1)?.body as { config: { categories: object[] } }
  // A category that isn't new keeps its id in the request; dropping ids from the whole list would
  // fail here.
  expect(body.config.categories.at(0)).toHaveProperty('id', 'current_clients')
  expect(body.config.categories.at(-1)).toEqual(lab)
})

// A 500 leaves open whether the change was stored, hence UNKNOWN. For a refused field only the
// first part of the path is shown: ['allowed_domains', 3] becomes "(allowed_domains)", without the
// index.
test.each([
  { outcome: refuses(500), says: 'UNKNOWN: Couldn’t save (HTTP 500)' },
  { outcome: new NotSentError('offline'), says: 'NOT_SENT' },
  {
    outcome: {
      status: 422,
      data: { error: { message: 'Not a website', details: [{ path: ['allowed_domains', 3] }] } },
    },
    says: 'Not a website (allowed_domains)',
  },
])('website chat settings that aren’t saved say "$says"', async ({ outcome, says }) => {
  const chat = createChatbotCore({
    ...createTestRequest({ 'PATCH /practice/chat-config': outcome }),
    // Saving the settings doesn't depend on contact marks, so these do nothing.
    settledAmong: () => new Set(),
    settle: () => {},
    unsettle: () => {},
    standings: createTestStandings(createTestDatabase().getDb, () => 0).standings,
  })
  await expect(chat.updateConfig({ enabled: true })).rejects.toThrow(says)
})

test('a visitor waits until somebody has talked with them or is done, and is new until somebody has looked', async () => {
  // Passing undefined for the date, as the 'talked' row does, picks the default of 20 December.
  const left = (id: string, created_at = '2026-12-20', more = {}) => ({
    id,
    created_at,
    email: `${id}@example.com`,
    ...more,
  })
  const phone = '+15035550142'
  // One visitor for each way to leave the list. With the clock at 28 December, 'old' is 57 days
  // back, 'done' carries a mark, and 'talked' has had a call. That leaves 'new' and 'read'.
  const rows = [
    left('new'),
    left('read'),
    left('done'),
    left('old', '2026-11-01'),
    left('talked', undefined, { phone }),
  ]
  const { getDb } = createTestDatabase()
  const talk = { line_id: 'l', direction: 'outbound', from_number: '', to_number: phone, outcome: 'answered' } as const
  // An answered call of three minutes to the visitor's number, a day after they left their
  // details. It has to be later than `created_at` to count as an answer to them.
  createCallsStore(getDb).saveCall({ ...talk, id: 'talk', duration_s: 180, created_at: Date.parse('2026-12-21') })
  // Entries are the mark, a space and the id. The mark 'item' stands for done, so this visitor is
  // settled from the start.
  const settled = new Set(['item done'])
  const chat = createChatbotCore({
    ...createTestRequest({ 'GET /practice/chat-contacts': gives({ data: rows }) }),
    settledAmong: (ids, mark) => new Set(ids.filter((id) => settled.has(`${mark} ${id}`))),
    settle: (id, mark) => void settled.add(`${mark} ${id}`),
    // Removes just the 'item' mark, so reopening a visitor doesn't make them new again.
    unsettle: (id) => void settled.delete(`item ${id}`),
    standings: createTestStandings(getDb, () => Date.parse('2026-12-28')).standings,
  })
  // Looking at a visitor clears `is_new` but not `is_open`: 'read' stays in the list below.
  chat.markContactsSeen(['read'])
  // Reads the contacts afresh on each call, so every expectation sees the marks set just before
  // it.
  const waiting = async () =>
    (await chat.getContacts()).flatMap(({ id, is_open, is_new }) => (is_open ? [[id, is_new]] : []))
  expect(await waiting()).toEqual([
    ['new', true],
    ['read', false],
  ])
  chat.markContactDone('read', true)
  expect(await waiting()).toEqual([['new', true]])
  // Undoing brings the visitor back, so done is a mark that can be taken off and not a deletion.
  chat.markContactDone('read', false)
  expect(await waiting()).toHaveLength(2)
})

/**
 * Both members are needed: the row with an `upload_url` but no `gcs_path` fails as 'initiate 200'.
 */
const granted = gives({ upload_url: 'https://storage.example/1', gcs_path: 'a' })

// `asked` is the number of requests to the service: 0 if the file is refused here, 1 if it stops
// after asking for a storage place, and 2 if the upload was also finalized. The upper-case
// 'image/HEIC' shows that the type is compared without regard to case.
test.each([
  { why: 'an iPhone’s photo', mime: 'image/HEIC', says: 'AVATAR_HEIC: heic', asked: 0 },
  { why: 'a drawing as photo', mime: 'image/svg+xml', says: 'AVATAR_WRONG_TYPE: wrong_type', asked: 0 },
  { why: 'one byte too many', size: 2 * 1024 * 1024 + 1, says: 'AVATAR_TOO_LARGE: too_large', asked: 0 },
  { why: 'an empty file', size: 0, says: 'AVATAR_FAILED: empty file', asked: 0 },
  {
    why: 'the service’s words about the type',
    initiate: refuses(400, '', 'Not supported'),
    says: 'AVATAR_WRONG_TYPE: initiate',
  },
  {
    why: 'no storage place',
    initiate: gives({ upload_url: 'https://s.example' }),
    says: 'AVATAR_FAILED: initiate 200',
  },
  { why: 'the storage refuses', stored: false, says: 'AVATAR_FAILED: storage' },
  { why: 'another practice by now', sameSession: false, says: 'AVATAR_FAILED: session ended' },
  { why: 'a virus', finalize: refuses(422, 'MALWARE_DETECTED'), says: 'AVATAR_REJECTED', asked: 2 },
])('a chat photo that isn’t taken: $why', async (given) => {
  // The defaults describe a photo that passes, so each row names just what is wrong with it. 2 *
  // 1024 * 1024 bytes is the largest size allowed; one more is too large.
  const { mime = 'image/png', size = 2 * 1024 * 1024, stored = true, sameSession = true, asked = 1 } = given
  const { request, seen } = createTestRequest({
    'POST /practice/chatbot-avatar/initiate': given.initiate ?? granted,
    'POST /practice/chatbot-avatar/finalize': given.finalize ?? gives({ url: 'https://storage.example/1' }),
  })
  // The outer function is called to remember the session, and the one it returns tells whether it
  // is still the same. When it isn't, the photo must not be finalized, so one request is seen.
  const deps = { putToStorage: async () => stored, epochGuard: () => () => sameSession, warn() {} }
  const images = createChatImages({ request, ...deps })
  const upload = images.uploadAvatar({ mime, dataB64: Buffer.alloc(size).toString('base64') })
  await expect(upload).rejects.toThrow(given.says)
  expect(seen).toHaveLength(asked)
})

test('a service that can’t remove the photo says so, and one that can falls back to a stock picture', async () => {
  // A 404 here means that the service has no such route, and is reported as a result instead of
  // thrown.
  const routes: Routes = { 'DELETE /practice/chatbot-avatar': refuses(404) }
  const { request } = createTestRequest(routes)
  const images = createChatImages({ request, putToStorage: async () => true, epochGuard: () => () => true, warn() {} })
  expect(await images.removeAvatar()).toEqual({ supported: false })
  routes['DELETE /practice/chatbot-avatar'] = gives({ data: { avatar_id: 'custom', enabled: true } })
  // The service still names 'custom', the photo just removed, so the result must replace it with a
  // stock picture.
  expect(await images.removeAvatar()).toMatchObject({
    supported: true,
    avatar_id: 'avatar-1',
    config: { enabled: true },
  })
})
