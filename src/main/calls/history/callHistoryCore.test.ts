/*
 * Runs the call history against a test database and scripted answers of the service, then checks
 * what is stored, listed or refused. setUp wires the stores and cores together around one shared
 * `deps`, stores a single call with a voicemail, and hands out the `routes` object that a test
 * fills with answers before it calls the service. The two tests about a whole practice build just
 * the stores they need and add the practice's line by hand. Tables of cases cover the answers that
 * decide between a local mark, a refusal and a read back.
 */
import { expect, test, vi } from 'vitest'

import { createCallbacksStore } from '#main/calls/feed/callbacksStore.ts'
import { createCallsStore } from '#main/calls/feed/callsStore.ts'
import { createTestStandings } from '#main/calls/waiting/testStandings.ts'
import { AnswerLostError } from '#main/core/api/httpRequest.ts'
import { createTestRequest, gives, refuses } from '#main/core/api/testRequest.ts'
import { createTestDatabase } from '#main/core/database/testDatabase.ts'
import type { Saved } from '#main/core/desktop/startSaving.ts'

import { createCallHistory } from './callHistoryCore.ts'
import { createCallHistoryStore } from './callHistoryStore.ts'
import { createHistoryFetch } from './historyFetchCore.ts'
import { createPracticeMarks } from './practiceMarksCore.ts'
import { createRecordings } from './recordingsCore.ts'
import { createVoicemailAudio } from './voicemailAudioCore.ts'
import { createVoicemailsStore } from './voicemailsStore.ts'

/**
 * The same path serves for a plain fetch and for the read back after a lost answer, so a test that
 * sets this route decides both.
 */
const HISTORY = 'GET /lines/l/call-history?limit=100'
const RECORDING = '/lines/l/calls/c/recording'
const AT = '2026-03-04T10:00:00Z'
/**
 * As a route's answer, this leaves open whether the service acted on the request. The code under
 * test has to read the call back to find out.
 */
const lost = new AnswerLostError('reset')
/**
 * The item is spread last, so a test can override the id or the time. Fields that it leaves out
 * are absent from the answer, which is how the tests see whether stored values survive.
 */
const page = (item: object) => gives({ items: [{ id: 'c', created_at: AT, ...item }] })

/** One stored call "c" with the voicemail "v". JSON stands in for sealing. */
function setUp(outcome = 'voicemail', audio = '{"audio_b64":"c291bmQ="}') {
  const { getDb } = createTestDatabase()
  // Handed over empty and filled later. Tests change this very object after setUp, even between
  // two requests, so it must not be replaced by a new one.
  const routes: Parameters<typeof createTestRequest>[0] = {}
  const { request, seen } = createTestRequest(routes)
  // An object rather than a plain boolean, so that a change made by a test reaches the guard in
  // `deps`.
  const session = { current: true }
  const saveAs = vi.fn<(file: { bytes: Uint8Array }) => Promise<Saved>>(async () => ({ path: 'saved.mp3' }))
  const log = () => {}
  const deps = {
    request,
    calls: createCallsStore(getDb),
    callbacks: createCallbacksStore(getDb),
    history: createCallHistoryStore(getDb),
    voicemails: createVoicemailsStore(getDb),
    standings: createTestStandings(getDb, () => 1000).standings,
    requireSession: async () => {},
    // The outer call is made when work starts, the inner one when its result is about to be used.
    // The inner one reads `session.current` at that moment.
    epochGuard: () => () => session.current,
    activePractice: () => 'p',
    openOrNull: () => null,
    open: (_line: string, { ciphertext_b64 }: { ciphertext_b64: string }): unknown => JSON.parse(ciphertext_b64),
    sealToLine: (_line: string, payload: unknown) => JSON.stringify(payload),
    verifyPassword: async (password: string) => password === 'right',
    // Reversing twice gives the bytes back, and the encrypted form still differs from the plain
    // one. Buffer.from copies first, because reverse works in place and would otherwise change the
    // caller's array.
    encryptField: async (_practice: string, text: string | Uint8Array) => Buffer.from(text).reverse(),
    decryptField: async (_practice: string, bytes: Uint8Array) => Buffer.from(bytes).reverse(),
    // The clock stands still at 1000 ms. The call below came at 1 ms, so it is 999 ms old and its
    // voicemail still waits.
    now: () => 1000,
    startSaving: () => saveAs,
    announcing: <T>(_id: string, _context: object, write: () => T) => write(),
    merge: log,
    changed: log,
    info: log,
    warn: log,
    error: log,
  }
  // The fetched pages name no number, so a test that finds this one afterwards proves that the
  // merge kept it.
  const numbers = { from_number: '+15035550142', to_number: '' }
  deps.calls.saveCall({
    id: 'c',
    line_id: 'l',
    direction: 'inbound',
    ...numbers,
    duration_s: 75,
    outcome,
    created_at: 1,
  })
  deps.calls.addVoicemail({ id: 'v', call_id: 'c', audio, duration_s: 12 })
  // The history has to exist before the fetch, which asks its oldestWaiting how far back to read.
  const history = createCallHistory(deps)
  // readBack is taken out of the service and given to the marks and recordings instead, which need
  // it when an answer is lost.
  const { readBack, ...fetching } = createHistoryFetch({ ...deps, oldestWaiting: history.oldestWaiting })
  const service = {
    ...fetching,
    ...history,
    ...createPracticeMarks({ ...deps, readBack }),
    ...createRecordings({ ...deps, readBack }),
  }
  return { service, sound: createVoicemailAudio(deps), routes, seen, session, saveAs }
}

// A stored outcome can outrank a fetched one: "answered" survives "missed" but gives way to
// "voicemail". The stored 75 seconds last in the first case alone. In the other three the fetched
// item, which has no duration, leaves null.
test.each([
  { stored: 'answered', fetched: 'missed', outcome: 'answered', duration_s: 75 },
  { stored: 'ai_handled', fetched: 'answered', outcome: 'ai_handled', duration_s: null },
  { stored: 'crisis_988', fetched: 'ringing', outcome: 'crisis_988', duration_s: null },
  { stored: 'answered', fetched: 'voicemail', outcome: 'voicemail', duration_s: null },
])(
  'a stored $stored call fetched as $fetched is $outcome and keeps its number',
  async ({ stored, fetched, ...row }) => {
    // The rest of the row, outcome and duration, is the expectation and is matched as it stands.
    const { service, routes } = setUp(stored)
    routes[HISTORY] = page({ outcome: fetched })
    await service.fetchHistory('l', { limit: 100 })
    expect(await service.getCall('c')).toMatchObject({ ...row, from_number: '+15035550142' })
  },
)

test('a recording deleted elsewhere leaves a missed call, unless the person has signed out meanwhile', async () => {
  const { service, routes, session } = setUp()
  routes[HISTORY] = page({ outcome: 'voicemail', recording_deleted: true })
  // The answer still arrives, but the guard says that the session is over, so nothing may be
  // written. The summary keeps its one call of 75 seconds and its one voicemail.
  session.current = false
  await service.fetchHistory('l', { limit: 100 })
  expect(await service.getLineSummary('l')).toEqual({ total_calls: 1, avg_duration_s: 75, unlistened_voicemails: 1 })
  // The same page is fetched again and just the session differs, so the changes below come from
  // the guard letting the write through.
  session.current = true
  await service.fetchHistory('l', { limit: 100 })
  expect(await service.listCalls('l')).toMatchObject([{ outcome: 'missed', recording_deleted: true }])
  expect(service.listVoicemails('l')).toEqual([])
})

test('recordings of newer, answered calls don’t push a voicemail out of the practice’s list', () => {
  const { getDb } = createTestDatabase()
  // A call names its line but no practice. This row ties line "l" to practice "p", which a list
  // for a whole practice depends on.
  getDb().exec(
    `INSERT INTO lines (id, practice_id, telnyx_number, display_name, created_at) VALUES ('l', 'p', '', '', 0)`,
  )
  const calls = createCallsStore(getDb)
  // The index serves as the time: the voicemail comes at 0 and the answered call at 1. Both have
  // stored audio, so the recording of the answered call is the newer one.
  for (const [created_at, outcome] of ['voicemail', 'answered'].entries()) {
    const numbers = { from_number: '', to_number: '' }
    calls.saveCall({ id: outcome, line_id: 'l', direction: 'inbound', ...numbers, duration_s: 9, outcome, created_at })
    calls.addVoicemail({ id: `audio of ${outcome}`, call_id: outcome, audio: 'x', duration_s: 9 })
  }
  // With a limit of 1, a list that took any recording would return the answered call. The
  // voicemail has to come back although it is older.
  expect(createVoicemailsStore(getDb).ofPractice('p', 1, null)).toMatchObject([{ call_id: 'voicemail' }])
})

test('callers who still wait are listed however many called since, a possible crisis in every list', async () => {
  const { getDb } = createTestDatabase()
  getDb().exec(
    `INSERT INTO lines (id, practice_id, telnyx_number, display_name, created_at) VALUES ('l', 'p', '', '', 0)`,
  )
  const calls = createCallsStore(getDb)
  const log = () => {}
  const service = createCallHistory({
    calls,
    history: createCallHistoryStore(getDb),
    voicemails: createVoicemailsStore(getDb),
    standings: createTestStandings(getDb, () => 1000).standings,
    activePractice: () => 'p',
    merge: log,
    changed: log,
    now: () => 1000,
    warn: log,
  })
  // The index is again the time, from 0 to 4. Numbers end in 190 to 193, as Math.min gives the
  // calls at 3 and 4 the same last digit.
  for (const [created_at, outcome] of ['crisis_988', 'voicemail', 'missed', 'missed', 'answered'].entries()) {
    // The last two are from one caller.
    const from_number = `+1503555019${Math.min(created_at, 3)}`
    // Outcome and time make up the id, such as "missed 2", so the expected lists below can be read
    // without looking anything up.
    const row = { id: `${outcome} ${created_at}`, line_id: 'l', direction: 'inbound', from_number, to_number: '' }
    calls.saveCall({ ...row, duration_s: 300, outcome, created_at })
    if (outcome === 'voicemail') calls.addVoicemail({ id: 'v', call_id: row.id, audio: 'x', duration_s: 9 })
  }
  // An "ai_handled" call joins the list here through its open callback request. It shows that a
  // request can make a call wait.
  getDb().exec(`INSERT INTO calls (id, line_id, direction, from_number, to_number, outcome, created_at)
      VALUES ('asked', 'l', 'inbound', '+15035550177', '', 'ai_handled', 1);
    INSERT INTO callback_requests (id, line_id, call_id, created_at) VALUES ('b', 'l', 'asked', 1)`)
  const ids = async (asked: object) => (await service.listAllCalls({ limit: 1, ...asked })).map(({ id }) => id)
  // The limit of 1 takes "answered 4" as the page, and the rest are older calls that wait, the
  // crisis ahead of the others. "missed 3" is absent because the same caller was answered at 4.
  expect(await ids({ withWaiting: true })).toEqual(['answered 4', 'crisis_988 0', 'missed 2', 'asked', 'voicemail 1'])
  // Without the wish for waiting calls, the possible crisis is still added and the missed call,
  // the request and the voicemail are not.
  expect(await ids({})).toEqual(['answered 4', 'crisis_988 0'])
  // Once listened to, the voicemail no longer waits but is still open, so it returns when
  // `withOpen` is asked for as well.
  getDb().exec('UPDATE voicemails SET listened_at = 900')
  expect(await ids({ withWaiting: true })).not.toContain('voicemail 1')
  expect(await ids({ withWaiting: true, withOpen: true })).toContain('voicemail 1')
  // A limit of 0 leaves room for waiting voicemails alone, and the single voicemail was listened
  // to at 900.
  expect(service.listAllVoicemails({ limit: 0, withWaiting: true })).toEqual([])
})

test('a ring that a colleague answers is no missed call here; one that was answered here stays', async () => {
  const { service } = setUp()
  const ring = { line_id: 'l', direction: 'inbound', from_number: '', to_number: '', duration_s: 0, created_at: 2 }
  // The local id and the service's id differ. answeredElsewhere looks for the latter, so both
  // rings carry one.
  service.saveLocalCall({ ...ring, id: 'call_1767000000000_a', outcome: 'missed', server_call_id: 'call_theirs' })
  service.saveLocalCall({ ...ring, id: 'call_1767000000000_b', outcome: 'answered', server_call_id: 'call_ours' })
  for (const id of ['call_theirs', 'call_ours']) service.answeredElsewhere('l', id)
  // The missed ring is gone and the answered one stays, although both ids were reported. The list
  // runs from newest to oldest, so the ring at 2 stands before "c" at 1.
  expect((await service.listCalls('l')).map(({ id }) => id)).toEqual(['call_1767000000000_b', 'c'])
})

const done = { done: { done_at: AT, done_by: { name: 'Sam' } } }

test('marks missed while asleep are fetched back to the oldest call that waits', async () => {
  const { service, routes } = setUp()
  // The waiting call "c" is not on this page, so the fetch has to follow the cursor.
  routes[HISTORY] = gives({ items: [{ id: 'newer', created_at: AT }], next_cursor: 'older' })
  // If a later page is lost, the whole fetch must fail. Returning true after the first page would
  // hide that the mark on "c" was never read.
  routes[`${HISTORY}&cursor=older`] = lost
  await expect(service.fetchMarks('l')).rejects.toThrow('call_history')
  // The time is 1 ms after the epoch, the same as that of the stored call. The oldest waiting call
  // is thereby reached, so the cursor "far older" needs no request, and no route is set for it.
  routes[`${HISTORY}&cursor=older`] = gives({
    items: [{ id: 'c', created_at: '1970-01-01T00:00:00.001Z', ...done }],
    next_cursor: 'far older',
  })
  expect(await service.fetchMarks('l')).toBe(true)
  expect(await service.getCall('c')).toMatchObject({ done_by_name: 'Sam' })
})

test('a crisis on a line whose feed isn’t read here is found behind a busy weekend’s calls', async () => {
  const { service, routes } = setUp()
  // Nothing on the first page waits, and neither "monday" nor "friday" is stored yet. The crisis
  // can be found just by reading on to the second page.
  routes[HISTORY] = gives({ items: [{ id: 'monday', created_at: AT, outcome: 'answered' }], next_cursor: 'older' })
  routes[`${HISTORY}&cursor=older`] = gives({ items: [{ id: 'friday', created_at: AT, outcome: 'crisis_988' }] })
  expect(await service.fetchInsteadOfFeed('l', 'crises')).toBe(true)
  expect(await service.getCall('friday')).toMatchObject({ waits: 'crisis' })
})

// A 404 has three meanings, told apart by its code: without data the server doesn't know the
// request, LINE_NOT_FOUND lets the mark hold here, and CALL_NOT_FOUND is a failure. A lost answer
// ends in one of three ways too, depending on whether the read back shows the mark, shows none or
// is lost itself.
test.each([
  { why: 'is stored at once', answer: gives(done), by: 'Sam', marked: true },
  { why: 'that the service doesn’t keep holds on this computer', answer: refuses(409, 'NOT_DONEABLE') },
  { why: 'on an old server', answer: { status: 404, data: null }, error: 'doesn’t support' },
  { why: 'on a line that was given up holds on this computer', answer: refuses(404, 'LINE_NOT_FOUND'), marked: true },
  { why: 'on an unknown call', answer: refuses(404, 'CALL_NOT_FOUND'), error: 'Couldn’t mark it done' },
  { why: 'whose answer is lost is read back', answer: lost, readBack: page(done), by: 'Sam', marked: true },
  { why: 'that never arrived', answer: lost, readBack: page({ done: null }), error: 'Couldn’t mark it done' },
  { why: 'that can’t be read back', answer: lost, readBack: lost, error: 'can’t tell' },
])('Done $why', async ({ answer, readBack = lost, by = null, marked = false, error = 'succeeded' }) => {
  const { service, routes } = setUp()
  // The history route answers just the read back. It is lost by default, so a case that reads back
  // without having to would not go unnoticed where it matters.
  Object.assign(routes, { 'POST /lines/l/calls/c/done': answer, [HISTORY]: readBack })
  const result = await service.setDoneOnServer('l', 'c', 'done')
  // Success is turned into a word so that one assertion covers both outcomes. Cases without an
  // `error` expect "succeeded".
  expect(result.ok ? 'succeeded' : result.error).toContain(error)
  const call = await service.getCall('c')
  // The name and the time are checked apart, because a mark that holds just on this computer has a
  // time but no name from the service.
  expect([call?.done_by_name, call?.done_at != null]).toEqual([by, marked])
})

test('a crisis takes only known reasons, and stays handled when the undo comes too late', async () => {
  const { service, routes, seen } = setUp('crisis_988')
  const path = '/lines/l/calls/c/crisis-handled'
  routes[`POST ${path}`] = gives({ crisis_handled: { handled_at: AT } })
  routes[`DELETE ${path}`] = refuses(409, 'UNDO_EXPIRED')
  // An unknown reason is refused before a request goes out. The list of seen requests below proves
  // it, as it holds the next POST alone.
  expect(await service.setCrisisHandledOnServer('l', 'c', { reason: 'bored' })).toMatchObject({ ok: false })
  await service.setCrisisHandledOnServer('l', 'c', { reason: null })
  // A null reason is left out of the body instead of being sent as null.
  expect(seen).toEqual([{ path: `POST ${path}`, body: {} }])
  expect(await service.setCrisisHandledOnServer('l', 'c', 'undo')).toMatchObject({
    error: 'It’s too late to undo this.',
  })
  // The time is the service's, not the test clock's 1000, and the refused undo has not cleared it.
  expect((await service.getCall('c'))?.crisis_handled_at).toBe(Date.parse(AT))
})

test.each([
  { why: 'has deleted', answer: refuses(404, 'CALL_NOT_FOUND') },
  { why: 'takes for a voicemail by now', answer: refuses(409, 'NOT_A_CRISIS'), where: { onlyHere: true } },
])('a crisis that the service $why can still be marked handled, and taken back', async ({ answer, where }) => {
  const { service, routes } = setUp('crisis_988')
  routes['POST /lines/l/calls/c/crisis-handled'] = answer
  // Spreading an undefined `where` adds nothing, so the first case must succeed without
  // `onlyHere`.
  expect(await service.setCrisisHandledOnServer('l', 'c', { reason: null })).toEqual({ ok: true, ...where })
  expect(await service.getCall('c')).toMatchObject({ waits: null, crisis_handled_at: expect.any(Number) })
  // The undo has to clear a mark that the service never kept, and the call then waits as a crisis
  // again.
  routes['DELETE /lines/l/calls/c/crisis-handled'] = gives({})
  await service.setCrisisHandledOnServer('l', 'c', 'undo')
  expect(await service.getCall('c')).toMatchObject({ waits: 'crisis' })
})

// The voicemail may go only when the deletion is certain. A refusal and an unknown end both keep
// it, while a lost answer counts as done once the read back says `recording_deleted`.
test.each([
  { why: 'refused', answer: refuses(403), ends: 'recording_delete_failed:403' },
  { why: 'lost and not read back', answer: lost, ends: 'recording_delete_unknown' },
  { why: 'lost but done', answer: lost, readBack: page({ recording_deleted: true }), ends: 'deleted' },
  { why: 'done', answer: gives({}), ends: 'deleted' },
])('deleting a recording, $why', async ({ answer, readBack = lost, ends }) => {
  const { service, routes } = setUp()
  Object.assign(routes, { [`DELETE ${RECORDING}`]: answer, [HISTORY]: readBack })
  // Both ends become a string, so a rejection can be compared with the word for success.
  const result = await service.deleteCallRecording('l', 'c').then(
    () => 'deleted',
    (error: Error) => error.message,
  )
  expect([result, service.getVoicemail('v') === null]).toEqual([ends, ends === 'deleted'])
})

test('a recording fetched again keeps its row and its length', async () => {
  const { service, sound, routes } = setUp()
  // The envelope has the id of the stored voicemail, so its row is updated. The answer names no
  // length, and the 12 seconds must come from the row.
  routes[`GET ${RECORDING}`] = gives({ data: { envelope_id: 'v', call_id: 'c', audio_b64: 'bmV3' } })
  expect(await service.fetchRecording('l', 'c')).toEqual({ ok: true, voicemailId: 'v' })
  expect(sound.getDecryptedAudio('v')).toMatchObject({ audio_b64: 'bmV3', duration_s: 12 })
})

// Stored audio need not be the JSON that setUp uses by default. Plain base64 plays as it is, while
// a web address yields no audio.
test.each([
  { stored: 'SUQzAAAA', plays: 'SUQzAAAA' },
  { stored: 'https://example.com/a.mp3', plays: undefined },
])('audio stored as $stored plays $plays', ({ stored, plays }) => {
  expect(setUp('voicemail', stored).sound.getDecryptedAudio('v')?.audio_b64).toBe(plays)
})

test('a download needs the password, and a failed write is not called saved', async () => {
  const { sound, saveAs } = setUp()
  // The password is checked before the save dialog's function is called, so a wrong one must leave
  // `saveAs` untouched.
  await expect(sound.downloadAudio('v', 'wrong')).rejects.toThrow('incorrect_password')
  expect(saveAs).not.toHaveBeenCalled()
  expect(await sound.downloadAudio('v', 'right')).toEqual({ saved: true, path: 'saved.mp3' })
  expect(saveAs.mock.calls[0]?.[0].bytes).toEqual(Buffer.from('sound'))
  // A failed write comes back as a value and not as an exception. downloadAudio has to turn it
  // into a rejection, or the caller would take the file for saved.
  saveAs.mockResolvedValue({ error: 'ENOSPC' })
  await expect(sound.downloadAudio('v', 'right')).rejects.toThrow('ENOSPC')
})

test('what belongs to a number is found however many calls with others came since, also from before it passed on', async () => {
  const { service } = setUp('answered')
  // Each call gets a line named after itself, so the `line_id` in the results tells which call was
  // found. The direction decides which side holds the other party's number.
  const call = (id: string, created_at: number, direction: string, outcome: string, phone = '+15035550142') =>
    service.saveLocalCall({
      id,
      line_id: id,
      direction,
      outcome,
      created_at,
      duration_s: null,
      server_call_id: null,
      ...(direction === 'outbound' ? { from_number: '', to_number: phone } : { from_number: phone, to_number: '' }),
    })
  call('back', 5, 'outbound', 'answered')
  call('never left', 6, 'outbound', 'failed')
  // These are 60 calls, more than the default page of 50. Picking out the number after reading a
  // page would miss the older calls.
  for (let at = 10; at < 70; at++) call(`other ${at}`, at, 'inbound', 'answered', '+15035550143')

  // The number is written differently from the stored one and has to match all the same. Outgoing
  // calls count as calls with it, also the one that failed.
  expect((await service.listCallsWith(['(503) 555-0142'])).map(({ id }) => id)).toEqual(['never left', 'back', 'c'])
  expect(service.listVoicemailsWith(['+15035550142'])).toMatchObject([{ id: 'v' }])
  // The number passed on at 3, so it has two entries: the latest call after that, at 5, and the
  // latest before, at 1. The failed call at 6 is newer but doesn't count as contact.
  expect(service.latestCalls([{ phone: '+15035550142', until: 3 }])).toEqual([
    { phone: '+15035550142', at: 5, kind: 'outgoing', line_id: 'back' },
    { phone: '+15035550143', at: 69, kind: 'answered', line_id: 'other 69' },
    { phone: '+15035550142', at: 1, kind: 'answered', line_id: 'l' },
  ])
})
