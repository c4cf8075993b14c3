/*
 * Checks which calls still wait for somebody, and what ends the waiting: a talk, a shorter call
 * back, a mark, a heard voicemail, a block or age. Each test builds its own database through
 * `practice`, writes calls into it, and asks the standings about one call at a time. Time passes
 * only when a test moves the shared clock, so calls, marks and clock are all set relative to
 * `NOON`.
 */
import { expect, test } from 'vitest'

import type { IsBlocked } from '#main/calls/blocked/blockedNumbersCore.ts'
import { createCallbacksStore } from '#main/calls/feed/callbacksStore.ts'
import { createCallsStore } from '#main/calls/feed/callsStore.ts'
import { createCallHistoryStore } from '#main/calls/history/callHistoryStore.ts'
import { createVoicemailsStore } from '#main/calls/history/voicemailsStore.ts'
import { createTestDatabase } from '#main/core/database/testDatabase.ts'
import { keepSettled } from '#main/lines/feed/settledStore.ts'
import { DAY_MS, HOUR_MS } from '#shared/time/day.ts'

import { createTestStandings } from './testStandings.ts'

const ANA = '+15035550142'
const HOME = '+15035550177'
const WORK = '+15035550188'
const OTHER = '+15035550199'
const NOON = Date.parse('2026-12-01T12:00:00Z')

interface Given {
  outcome?: string
  direction?: string
  phone?: string
  seconds?: number | null
  line?: string
  /**
   * In ms after `NOON`, and negative for before it. Without it, the running number of the call is
   * taken, so calls follow each other in the order they were made.
   */
  at?: number
  columns?: Record<string, string | number>
}

/**
 * The clock is an object, so that a test can move it after the standings have been created: they
 * read `time.now` anew through the function they were given.
 */
function practice({ isBlocked }: { isBlocked?: IsBlocked } = {}) {
  const { getDb } = createTestDatabase()
  const calls = createCallsStore(getDb)
  const callbacks = createCallbacksStore(getDb)
  const time = { now: NOON }
  // Only `ANA` belongs to a contact. The other numbers have a null id, so a call from one of them
  // can't be tied to her through the contacts.
  const clientAt = (phone: string) => ({ id: phone === ANA ? 'ana' : null, isShared: false })
  const { standings } = createTestStandings(getDb, () => time.now, clientAt, isBlocked)
  let count = 0
  function call({
    outcome = 'missed',
    direction = 'inbound',
    phone = ANA,
    seconds = null,
    line = 'l',
    ...more
  }: Given) {
    // The count goes up before it is used, so the first call is `c1` at `NOON` + 1 ms.
    const id = `c${(count += 1)}`
    // `phone` is the other party's number whichever way the call goes; the practice's own side
    // stays empty.
    const [from_number, to_number] = direction === 'inbound' ? [phone, ''] : ['', phone]
    const created_at = NOON + (more.at ?? count)
    calls.saveCall({ id, line_id: line, direction, from_number, to_number, duration_s: seconds, outcome, created_at })
    // These columns, such as `ai_transfer`, aren't among those passed to `saveCall`, so they are
    // written once the row exists.
    calls.setColumns(id, more.columns ?? {})
    return id
  }
  // Ways in which a caller comes to wait. Each saves a new call and returns its id.
  const wishes = {
    crisis: () => call({ outcome: 'crisis_escalated' }),
    missed: () => call({}),
    'put through in vain': () => call({ outcome: 'ai_handled', columns: { ai_transfer: '{"status":"missed"}' } }),
    voicemail: () => {
      const call_id = call({ outcome: 'voicemail' })
      // The voicemail's id is made from the call's, so a test that knows only the call can still
      // mark its voicemail as heard.
      calls.addVoicemail({ id: `of ${call_id}`, call_id, audio: 'x', duration_s: 9 })
      return call_id
    },
    callback: (callerPhone = ANA, given: Given = {}) => {
      const callId = call({ outcome: 'ai_handled', ...given })
      // `call` has just raised the count, so the request bears the same time as its call, unless
      // `at` was given.
      const asked = { bestTime: null, department: null, detailsEnc: null, createdAt: NOON + count }
      callbacks.add({ id: `of ${callId}`, lineId: 'l', callId, callerPhone, ...asked })
      return callId
    },
  }
  async function present(id: string) {
    // An unknown id fails the test here. Otherwise a mistyped one could pass for a caller who
    // doesn't wait.
    const [row] = (await standings()).present([calls.get(id) ?? expect.fail('no such call')])
    return row
  }
  async function waits(id: string): Promise<boolean> {
    const row = await present(id)
    // A call and the request for a call back made during it wait separately. Either is enough.
    return row?.waits != null || row?.callback?.waits === true
  }
  return { getDb, time, call, wishes, present, waits }
}

const ALL = ['crisis', 'callback', 'voicemail', 'missed', 'put through in vain'] as const
const TALK = { outcome: 'answered', seconds: 120 }

// `isTalk` says whether the later call ends the wait of a voicemail, `isCall` whether it ends that
// of a missed call. A talk ends both. A long message in a mailbox ends only the missed call, so
// that row expects `[true, false]`.
test.each<{ what: string; given: Given; isTalk: boolean; isCall?: boolean }>([
  { what: 'a talk on a mobile', given: { outcome: 'forwarded', seconds: 300 }, isTalk: true },
  { what: 'a long message in its mailbox', given: { outcome: 'forwarded', seconds: 200 }, isTalk: false },
  {
    what: 'a talk that the AI put through',
    given: {
      outcome: 'ai_handled',
      seconds: 300,
      columns: { ai_transfer: '{"status":"answered","answered_by_name":"Sam"}' },
    },
    isTalk: true,
  },
  {
    what: 'the AI put her through to nobody it can name',
    given: { outcome: 'ai_handled', seconds: 300, columns: { ai_transfer: '{"status":"answered"}' } },
    isTalk: false,
  },
  { what: 'a call of unknown length', given: { outcome: 'answered' }, isTalk: false },
  { what: 'the AI alone', given: { outcome: 'ai_handled', seconds: 300 }, isTalk: false, isCall: false },
  {
    what: 'a call back that still rings',
    given: { outcome: 'ringing', direction: 'outbound' },
    isTalk: false,
    isCall: false,
  },
  {
    what: 'a call back that never left',
    given: { outcome: 'failed', direction: 'outbound' },
    isTalk: false,
    isCall: false,
  },
  { what: 'ringing in vain again', given: { outcome: 'forwarded', seconds: 0 }, isTalk: false, isCall: false },
  { what: 'a talk with a stranger', given: { ...TALK, phone: '+445035550142' }, isTalk: false, isCall: false },
  { what: 'a talk at her other number', given: { ...TALK, phone: HOME }, isTalk: false, isCall: false },
  { what: 'a talk before', given: { ...TALK, at: -1 }, isTalk: false, isCall: false },
])('$what is a talk: $isTalk', async ({ given, isTalk, isCall = true }) => {
  const { call, wishes, waits } = practice()
  const [voicemail, missed] = [wishes.voicemail(), wishes.missed()]
  // The two wishes stand at 1 and 2 ms, so 99 puts this call after both. A row's own `at`
  // overrides that: -1 puts the talk before them, where it ends nothing.
  call({ at: 99, ...given })
  expect([await waits(voicemail), await waits(missed)]).toEqual([!isTalk, !isCall])
})

test('a missed call shows how its caller was called back, and nothing of a later short call with the other parent', async () => {
  const { call, wishes, present } = practice()
  const [missed, voicemail] = [wishes.missed(), wishes.voicemail()]
  // At 98 this comes after both wishes and lasts longer than the call back below, yet it is with
  // another number and must not show up as the follow-up.
  call({ outcome: 'answered', seconds: 60, phone: HOME, at: 98 })
  for (const id of [missed, voicemail])
    expect(await present(id)).toMatchObject({ waits: expect.any(String), followed_by: null })
  // Saved last but dated 97, before the call with `HOME`. The 20 seconds expected below show that
  // the right call was picked, not merely the latest.
  call({ outcome: 'answered', direction: 'outbound', seconds: 20, at: 97 })
  expect(await present(missed)).toMatchObject({ ended_by: 'shortCall', followed_by: { seconds: 20 } })
})

test('whoever asked to be called elsewhere is reached there, or where they rang from', async () => {
  const { call, wishes, waits } = practice()
  // The first caller rang from `ANA` and asked for `WORK`; the second rang from `OTHER` and asked
  // for `HOME`.
  const [atWork, atHome] = [wishes.callback(WORK), wishes.callback(HOME, { phone: OTHER })]
  call({ ...TALK, at: 98, phone: WORK })
  expect([await waits(atWork), await waits(atHome)]).toEqual([false, true])
  // Nobody talked to `HOME`, the number that was asked for. The talk with the number they rang
  // from ends the wait all the same.
  call({ ...TALK, at: 99, phone: OTHER })
  expect(await waits(atHome)).toBe(false)
})

test.each([
  {
    what: 'a colleague called back from a line that isn’t known here',
    columns: { called_back_at: NOON + 50 },
    ends: true,
  },
  { what: 'the call failed when somebody pressed “Answer”', outcome: 'failed', ends: false },
])('after $what, a caller no longer waits: $ends', async ({ ends, ...given }) => {
  const { call, waits } = practice()
  // What is left in `given` still holds `what`, which `call` ignores.
  expect(await waits(call(given))).toBe(!ends)
})

const LEFT_AT_PROMPT = { screening: '{"mode":"basic","action":"voicemail","caller_left":true}' }

// Here `at` is the pair of expected answers, first at once and then four hours later. The test
// takes it out before it saves the call, which thus gets its usual time.
test.each([
  { what: 'who rang while the service broke down', outcome: 'ringing', at: [false, true] },
  { what: 'who was forwarded to a phone that nobody picked up', outcome: 'forwarded', seconds: 0, at: [false, true] },
  { what: 'who was forwarded for nobody knows how long', outcome: 'forwarded', at: [false, false] },
  {
    what: 'who was being put through then',
    outcome: 'ai_handled',
    columns: { ai_transfer: '{"status":"ringing"}' },
    at: [false, true],
  },
  {
    what: 'a client who hung up at the prompt of call screening',
    outcome: 'screened_out',
    columns: LEFT_AT_PROMPT,
    at: [true, true],
  },
  {
    what: 'a stranger who did',
    outcome: 'screened_out',
    columns: LEFT_AT_PROMPT,
    phone: '+15035550188',
    at: [false, false],
  },
  { what: 'a client who hung up on the AI receptionist', outcome: 'ai_handled', seconds: 6, at: [true, true] },
  { what: 'a client whom it answered', outcome: 'ai_handled', seconds: 40, at: [false, false] },
])('at once and hours later, $what waits: $at', async ({ at, ...given }) => {
  const { time, call, waits } = practice()
  const id = call(given)
  const atOnce = await waits(id)
  // Nothing is written between the two looks, so a changed answer comes from the passing of time
  // alone.
  time.now += 4 * HOUR_MS
  expect([atOnce, await waits(id)]).toEqual(at)
})

test('who is blocked waits for nobody, unless they may be in a crisis', async () => {
  const { wishes, waits } = practice({ isBlocked: (line, phone) => line === 'l' && phone === ANA })
  const waiting: string[] = []
  // Each wish is made and looked at before the next one exists, so no later call can have ended
  // it.
  for (const wish of ALL) if (await waits(wishes[wish]())) waiting.push(wish)
  expect(waiting).toEqual(['crisis'])
})

test('whose voicemail was heard doesn’t wait again when it is deleted', async () => {
  const { getDb, wishes, waits } = practice()
  const [heard, unheard] = [wishes.voicemail(), wishes.voicemail()]
  createVoicemailsStore(getDb).markListened(`of ${heard}`, NOON)
  // Both recordings go. What tells the two calls apart afterwards is that one had been marked as
  // heard.
  for (const id of [heard, unheard]) createCallHistoryStore(getDb).forgetRecording(id)
  expect([await waits(heard), await waits(unheard)]).toEqual([false, true])
})

test('“Done” on a missed call doesn’t cover the voicemail that its caller was still leaving, until somebody has heard it', async () => {
  const { getDb, wishes, present, waits } = practice()
  const id = wishes.voicemail()
  // Marks the call as done that many seconds after it began; `created_at` is in ms, hence the
  // factor. Returns whether the mark ended the wait.
  const doneAfter = async (seconds: number) => {
    getDb().prepare('UPDATE calls SET duration_s = 20, done_at = created_at + ? * 1000').run(seconds)
    return !(await waits(id))
  }
  // The call took 20 seconds and the message 9, which makes 29. A mark at 40 seconds is past that
  // and still doesn't cover the voicemail, while one at 70 does.
  expect([await doneAfter(70), await doneAfter(40)]).toEqual([true, false])
  // `done_at` still stands at 40 seconds from the last run. Hearing the message is what lets that
  // mark count.
  createVoicemailsStore(getDb).markListened(`of ${id}`, NOON)
  expect(await present(id)).toMatchObject({ ended_by: 'done' })
})

test('what is marked, heard or too old no longer waits', async () => {
  const { getDb, time, wishes, waits } = practice()
  const [crisis, voicemail, missed] = [wishes.crisis(), wishes.voicemail(), wishes.missed()]
  const waiting = async () => [await waits(crisis), await waits(voicemail), await waits(missed)]
  // A day before the 35th, all three still wait. At 36 days only the crisis does, and at 91 not
  // even that.
  time.now = NOON + 34 * DAY_MS
  expect(await waiting()).toEqual([true, true, true])
  getDb().exec(`UPDATE voicemails SET listened_at = 1; UPDATE calls SET done_at = 1 WHERE id = '${missed}'`)
  expect(await waiting()).toEqual([true, false, false])
  // Both marks are taken back, so that only age can end the waits below.
  getDb().exec(`UPDATE voicemails SET listened_at = NULL; UPDATE calls SET done_at = NULL`)
  time.now = NOON + 36 * DAY_MS
  expect(await waiting()).toEqual([true, false, false])
  time.now = NOON + 91 * DAY_MS
  expect(await waiting()).toEqual([false, false, false])
})

test('a new computer takes what is older than two weeks for dealt with, but no crisis', async () => {
  const { getDb, time, wishes, waits } = practice()
  const [crisis, missed] = [wishes.crisis(), wishes.missed()]
  time.now = NOON + 15 * DAY_MS
  // The calls are 15 days old at this moment, just past the two weeks.
  keepSettled(getDb(), 'l', time.now, 'line')
  expect([await waits(crisis), await waits(missed)]).toEqual([true, false])
})
