import { expect, test } from 'vitest'

import type { IsBlocked } from '#main/calls/blocked/blockedNumbersCore.ts'
import { createCallbacksStore } from '#main/calls/feed/callbacksStore.ts'
import { createCallsStore } from '#main/calls/feed/callsStore.ts'
import { createCallHistoryStore } from '#main/calls/history/callHistoryStore.ts'
import { createVoicemailsStore } from '#main/calls/history/voicemailsStore.ts'
import type { ClientAt } from '#main/contacts/contactLookupsCore.ts'
import { createPeopleCache } from '#main/contacts/peopleCache.ts'
import { createLinesStore } from '#main/core/database/linesStore.ts'
import { createTestDatabase } from '#main/core/database/testDatabase.ts'
import { keepSettled } from '#main/lines/feed/settledStore.ts'
import { memberRecord } from '#main/lines/lineRecords.ts'
import type { PersonRecord } from '#shared/clients/contacts.ts'
import { DAY_MS, HOUR_MS } from '#shared/time/day.ts'

import { createTestStandings } from './testStandings.ts'

const ANA = '+15035550142'
const HOME = '+15035550177'
const NOON = Date.parse('2026-12-01T12:00:00Z')
/** From then on, somebody else has Ana's numbers. */
const PASSED_ON = NOON + 100 * DAY_MS

interface Given {
  outcome?: string
  direction?: string
  phone?: string
  seconds?: number | null
  line?: string
  at?: number
  columns?: Record<string, string | number>
}

function practice({
  sharing = false,
  clientAt,
  isBlocked,
}: { sharing?: boolean; clientAt?: ClientAt; isBlocked?: IsBlocked } = {}) {
  const { getDb } = createTestDatabase()
  const calls = createCallsStore(getDb)
  const callbacks = createCallbacksStore(getDb)
  const time = { now: NOON }
  const { standings } = createTestStandings(
    getDb,
    () => time.now,
    clientAt ??
      // Ana has two numbers.
      ((phone, at) =>
        [ANA, HOME].includes(phone) && at < PASSED_ON
          ? { id: 'ana', phones: [ANA, HOME], isShared: sharing }
          : { id: null, phones: [phone], isShared: false }),
    isBlocked,
  )
  let count = 0
  function call({
    outcome = 'missed',
    direction = 'inbound',
    phone = ANA,
    seconds = null,
    line = 'l',
    ...more
  }: Given) {
    const id = `c${(count += 1)}`
    const [from_number, to_number] = direction === 'inbound' ? [phone, ''] : ['', phone]
    const created_at = NOON + (more.at ?? count)
    calls.saveCall({ id, line_id: line, direction, from_number, to_number, duration_s: seconds, outcome, created_at })
    calls.setColumns(id, more.columns ?? {})
    return id
  }
  const wishes = {
    crisis: () => call({ outcome: 'crisis_escalated' }),
    missed: () => call({}),
    'put through in vain': () => call({ outcome: 'ai_handled', columns: { ai_transfer: '{"status":"missed"}' } }),
    voicemail: () => {
      const call_id = call({ outcome: 'voicemail' })
      calls.addVoicemail({ id: `of ${call_id}`, call_id, audio: 'x', duration_s: 9 })
      return call_id
    },
    callback: (callerPhone = ANA, given: Given = {}) => {
      const callId = call({ outcome: 'ai_handled', ...given })
      const asked = { bestTime: null, department: null, detailsEnc: null, createdAt: NOON + count }
      callbacks.add({ id: `of ${callId}`, lineId: 'l', callId, callerPhone, ...asked })
      return callId
    },
  }
  async function present(id: string) {
    const [row] = (await standings()).present([calls.get(id) ?? expect.fail('no such call')])
    return row
  }
  async function waits(id: string): Promise<boolean> {
    const row = await present(id)
    return row?.waits != null || row?.callback?.waits === true
  }
  return { getDb, time, call, wishes, present, waits }
}

const ALL = ['crisis', 'callback', 'voicemail', 'missed', 'put through in vain'] as const
const MISSED = ['missed', 'put through in vain'] as const
const TALK = { outcome: 'answered', seconds: 120 }

test.each<{ after: string; calls: Given[]; sharing?: boolean; ends: readonly (typeof ALL)[number][] }>([
  { after: 'nothing', calls: [], ends: [] },
  { after: 'a talk', calls: [{ ...TALK, direction: 'outbound' }], ends: ALL },
  { after: 'a talk on another line', calls: [{ ...TALK, line: 'other' }], ends: ALL },
  {
    after: 'a talk at another number, which may be the other parent’s',
    calls: [{ ...TALK, phone: HOME }],
    ends: [],
  },
  {
    after: 'a short call and one in vain there',
    calls: [
      { outcome: 'answered', seconds: 60, phone: HOME },
      { outcome: 'no_answer', direction: 'outbound', phone: HOME },
    ],
    ends: [],
  },
  { after: 'a talk on a mobile', calls: [{ outcome: 'forwarded', seconds: 300 }], ends: ALL },
  {
    after: 'a talk that the AI put through',
    calls: [
      {
        outcome: 'ai_handled',
        seconds: 300,
        columns: { ai_transfer: '{"status":"answered","answered_by_name":"Sam"}' },
      },
    ],
    ends: ALL,
  },
  {
    after: 'the AI put her through to somebody who only promised to call back',
    calls: [
      {
        outcome: 'ai_handled',
        seconds: 130,
        columns: { ai_transfer: '{"status":"answered","answered_by_name":"Sam"}' },
      },
    ],
    ends: MISSED,
  },
  {
    after: 'the AI put her through to nobody it can name',
    calls: [{ outcome: 'ai_handled', seconds: 300, columns: { ai_transfer: '{"status":"answered"}' } }],
    ends: MISSED,
  },
  { after: 'the AI alone', calls: [{ outcome: 'ai_handled', seconds: 300 }], ends: [] },
  {
    after: 'a mailbox that picked up',
    calls: [{ outcome: 'answered', direction: 'outbound', seconds: 5 }],
    ends: MISSED,
  },
  { after: 'a call of unknown length', calls: [{ outcome: 'answered' }], ends: MISSED },
  { after: 'a mailbox of a mobile', calls: [{ outcome: 'forwarded', seconds: 20 }], ends: MISSED },
  { after: 'a long message in one', calls: [{ outcome: 'forwarded', seconds: 200 }], ends: MISSED },
  { after: 'a call back in vain', calls: [{ outcome: 'no_answer', direction: 'outbound' }], ends: MISSED },
  { after: 'a call back that still rings', calls: [{ outcome: 'ringing', direction: 'outbound' }], ends: [] },
  { after: 'a call back that never left', calls: [{ outcome: 'failed', direction: 'outbound' }], ends: [] },
  { after: 'ringing in vain again', calls: [{}, { outcome: 'forwarded', seconds: 0 }], ends: [] },
  { after: 'a talk with a stranger', calls: [{ ...TALK, phone: '+445035550142' }], ends: [] },
  { after: 'a talk before', calls: [{ ...TALK, at: -1 }], ends: [] },
  { after: 'a talk on a shared phone', calls: [TALK], sharing: true, ends: MISSED },
  { after: 'a talk at the own phone of one who shares it', calls: [{ ...TALK, phone: HOME }], sharing: true, ends: [] },
])('after $after, $ends no longer wait', async ({ calls, sharing = false, ends }) => {
  const { call, wishes, waits } = practice({ sharing })
  const asked = ALL.map((wish) => ({ wish, id: wishes[wish]() }))
  for (const given of calls) call({ at: 99, ...given })
  const ended: string[] = []
  for (const { wish, id } of asked) if (!(await waits(id))) ended.push(wish)
  expect(ended).toEqual(ends)
})

test('a missed call shows how its caller was called back, and nothing of a later short call with the other parent', async () => {
  const { call, wishes, present } = practice()
  const [missed, voicemail] = [wishes.missed(), wishes.voicemail()]
  call({ outcome: 'answered', seconds: 60, phone: HOME, at: 98 })
  for (const id of [missed, voicemail])
    expect(await present(id)).toMatchObject({ waits: expect.any(String), followed_by: null })
  call({ outcome: 'answered', direction: 'outbound', seconds: 20, at: 97 })
  expect(await present(missed)).toMatchObject({ ended_by: 'shortCall', followed_by: { seconds: 20 } })
})

const PLACED_HERE = { direction: 'outbound', columns: { merged_local_id: 'call_1790000000000_a1' } }

test.each([
  { people: ['dana'], placed: 'elsewhere', ends: ALL },
  { people: ['dana', 'lee'], placed: 'elsewhere', ends: MISSED },
  { people: ['dana', 'lee'], placed: 'here', ends: ALL },
])('after a talk on a line of $people, placed $placed, $ends no longer wait on Dana’s own line', async (given) => {
  const { people, placed, ends } = given
  const { getDb, call, wishes, waits } = practice()
  const { addMember } = createLinesStore(getDb)
  addMember(memberRecord('l', 'dana', null, 0))
  for (const one of people) addMember(memberRecord('front desk', one, null, 0))
  const asked = ALL.map((wish) => ({ wish, id: wishes[wish]() }))
  call({ ...TALK, ...(placed === 'here' && PLACED_HERE), at: 99, line: 'front desk' })
  const ended: string[] = []
  for (const { wish, id } of asked) if (!(await waits(id))) ended.push(wish)
  expect(ended).toEqual(ends)
})

test.each([
  { whose: 'a neighbour’s', id: null, waits: false },
  { whose: 'another client’s', id: 'iris', waits: true },
  { whose: 'a shelter’s', id: null, alsoAsked: '+15035550199', waits: true },
])(
  'after a talk at $whose phone, whoever asked to be called there waits: $waits',
  async ({ id, alsoAsked, ...then }) => {
    const ASKED = '+15035550188'
    const { call, wishes, waits } = practice({
      clientAt: (phone) => ({ id: phone === ASKED ? id : phone, phones: [phone], isShared: false }),
    })
    const asked = [wishes.callback(ASKED), wishes.callback(ASKED, { outcome: 'crisis_988' })]
    if (alsoAsked) asked.push(wishes.callback(ASKED, { phone: alsoAsked }))
    call({ ...TALK, at: 99, phone: ASKED })
    for (const callId of asked) expect(await waits(callId)).toBe(then.waits)
  },
)

test('whoever gave their own number without its area code no longer waits after a talk there', async () => {
  const { call, wishes, waits } = practice()
  const [own, another] = [wishes.callback('555-0142'), wishes.callback('555-0188')]
  call({ ...TALK, at: 99 })
  expect([await waits(own), await waits(another)]).toEqual([false, true])
})

test('a child who rang in vain from their own phone waits after a talk at the family’s', async () => {
  const { call, wishes, waits } = practice({
    clientAt: (phone) => ({ id: 'leo', phones: [ANA, HOME], isShared: phone === HOME }),
  })
  const missed = wishes.missed()
  call({ ...TALK, at: 99, phone: HOME })
  expect(await waits(missed)).toBe(true)
})

test('a possible crisis whose caller asked to be called at work ends with a talk there, not at home', async () => {
  const phones = [ANA, HOME, WORK]
  const { call, wishes, waits } = practice({ clientAt: () => ({ id: 'ana', phones, isShared: false }) })
  const crisis = wishes.callback(WORK, { outcome: 'crisis_988' })
  call({ ...TALK, at: 98, phone: HOME })
  expect(await waits(crisis)).toBe(true)
  call({ ...TALK, at: 99, phone: WORK })
  expect(await waits(crisis)).toBe(false)
})

test.each([
  {
    what: 'a colleague called back from a line that isn’t known here',
    columns: { called_back_at: NOON + 50 },
    ends: true,
  },
  { what: 'a colleague called whoever has the number now', columns: { called_back_at: PASSED_ON }, ends: false },
  { what: 'the call failed when somebody pressed “Answer”', outcome: 'failed', ends: false },
])('after $what, a caller no longer waits: $ends', async ({ ends, ...given }) => {
  const { call, waits } = practice()
  expect(await waits(call(given))).toBe(!ends)
})

const WORK = '+15035550188'
const isToms: ClientAt = (phone, at) =>
  phone === WORK || at < NOON + 2
    ? { id: 'tom', phones: [WORK, ANA], isShared: false }
    : { id: 'sue', phones: [ANA], isShared: false }

test.each([
  { whose: 'their own phone', given: {}, stays: false },
  { whose: 'a phone that others have, too', given: { sharing: true }, stays: true },
  { whose: 'a phone that was somebody else’s when they asked', given: { clientAt: isToms }, stays: true },
])(
  'after a talk at work, where somebody had asked to be called, who rang in vain from $whose waits: $stays',
  async ({ given, stays }) => {
    const { call, wishes, waits } = practice(given)
    wishes.callback(WORK)
    const [missed, voicemail] = [wishes.missed(), wishes.voicemail()]
    call({ direction: 'outbound', outcome: 'no_answer', phone: WORK, at: 98 })
    expect(await waits(missed)).toBe(true)
    call({ ...TALK, direction: 'outbound', phone: WORK, at: 99 })
    expect([await waits(missed), await waits(voicemail)]).toEqual([stays, true])
  },
)

const LEFT_AT_PROMPT = { screening: '{"mode":"basic","action":"voicemail","caller_left":true}' }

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
  time.now += 4 * HOUR_MS
  expect([atOnce, await waits(id)]).toEqual(at)
})

test('who is blocked waits for nobody, unless they may be in a crisis', async () => {
  const { wishes, waits } = practice({ isBlocked: (line, phone) => line === 'l' && phone === ANA })
  const waiting: string[] = []
  for (const wish of ALL) if (await waits(wishes[wish]())) waiting.push(wish)
  expect(waiting).toEqual(['crisis'])
})

test('who was saved with a client’s phone only later doesn’t reopen what a talk had settled', async () => {
  const people = createPeopleCache()
  const save = (person_id: string, at: number) =>
    people.put({
      person_id,
      phones: [ANA],
      emails: [],
      created_at: new Date(at).toISOString(),
    } as unknown as PersonRecord)
  const { call, wishes, waits } = practice({ clientAt: people.clientAt })
  save('ana', NOON)
  const crisis = wishes.crisis()
  call({ ...TALK, at: 50 })
  save('leo', NOON + 60)
  expect(await waits(crisis)).toBe(false)
  const next = call({ outcome: 'crisis_988', at: 70 })
  call({ ...TALK, at: 80 })
  expect(await waits(next)).toBe(true)
})

test('a talk with the daughter at her own phone doesn’t serve the mother, whose contact came here after hers', async () => {
  const people = createPeopleCache()
  const save = (person_id: string, phones: string[], at: number) =>
    people.put({ person_id, phones, emails: [], created_at: new Date(at).toISOString() } as unknown as PersonRecord)
  save('lea', [HOME, ANA], NOON + 50)
  save('ana', [ANA], NOON)
  const { call, wishes, waits } = practice({ clientAt: people.clientAt })
  const asked = wishes.callback(ANA)
  call({ ...TALK, at: 60, phone: HOME })
  expect(await waits(asked)).toBe(true)
})

test('whoever asked from a phone that a family shared waits after a talk there, though one of them has another phone by then', async () => {
  const people = createPeopleCache()
  const created_at = new Date(NOON).toISOString()
  const save = (person_id: string, more: Partial<PersonRecord>) =>
    people.put({ person_id, first_name: person_id, emails: [], created_at, ...more } as PersonRecord)
  save('ana', { phones: [ANA] })
  save('leo', { phones: [ANA] })
  const { call, wishes, waits } = practice({ clientAt: people.clientAt })
  const shared = wishes.callback(ANA)
  save('leo', {
    phones: [HOME],
    former_phones: [{ phone: ANA, until: new Date(NOON + 50).toISOString(), shared: true }],
  })
  const own = call({ outcome: 'crisis_988', at: 60 })
  call({ ...TALK, at: 99 })
  expect([await waits(shared), await waits(own)]).toEqual([true, false])
  save('ana', {
    phones: ['+15035550177'],
    former_phones: [{ phone: ANA, until: new Date(NOON + 200).toISOString() }],
  })
  expect([await waits(shared), await waits(own)]).toEqual([true, false])
})

test('a number that moves to another contact doesn’t reopen what a talk had settled, and whoever rang is reached there', async () => {
  const people = createPeopleCache()
  const moved = new Date(NOON + 3 * DAY_MS).toISOString()
  const save = (first_name: string, more: Partial<PersonRecord>) =>
    people.put({
      person_id: first_name,
      first_name,
      emails: [],
      created_at: new Date(NOON).toISOString(),
      ...more,
    } as PersonRecord)
  save('Tom', { phones: [HOME], former_phones: [{ phone: ANA, until: moved }] })
  save('Sue', { phones: [ANA], taken_phones: [{ phone: ANA, until: moved }] })
  const { call, wishes, waits } = practice({ clientAt: people.clientAt })
  const hoursBefore = (hours: number) => 3 * DAY_MS - hours * HOUR_MS
  const early = wishes.crisis()
  const late = call({ outcome: 'crisis_988', at: hoursBefore(2) })
  call({ ...TALK, at: hoursBefore(1) })
  const last = call({ outcome: 'crisis_988', at: hoursBefore(0.5) })
  expect([await waits(early), await waits(late), await waits(last)]).toEqual([false, false, true])
  call({ ...TALK, at: hoursBefore(-1) })
  expect(await waits(last)).toBe(false)
})

test('whose voicemail was heard doesn’t wait again when it is deleted', async () => {
  const { getDb, wishes, waits } = practice()
  const [heard, unheard] = [wishes.voicemail(), wishes.voicemail()]
  createVoicemailsStore(getDb).markListened(`of ${heard}`, NOON)
  for (const id of [heard, unheard]) createCallHistoryStore(getDb).forgetRecording(id)
  expect([await waits(heard), await waits(unheard)]).toEqual([false, true])
})

test('“Done” on a missed call doesn’t cover the voicemail that its caller was still leaving', async () => {
  const { getDb, wishes, waits } = practice()
  const id = wishes.voicemail()
  const doneAfter = async (seconds: number) => {
    getDb().prepare('UPDATE calls SET duration_s = 20, done_at = created_at + ? * 1000').run(seconds)
    return !(await waits(id))
  }
  expect([await doneAfter(40), await doneAfter(70)]).toEqual([false, true])
})

test('what is marked, heard or too old no longer waits', async () => {
  const { getDb, time, wishes, waits } = practice()
  const [crisis, voicemail, missed] = [wishes.crisis(), wishes.voicemail(), wishes.missed()]
  const waiting = async () => [await waits(crisis), await waits(voicemail), await waits(missed)]
  time.now = NOON + 34 * DAY_MS
  expect(await waiting()).toEqual([true, true, true])
  getDb().exec(`UPDATE voicemails SET listened_at = 1; UPDATE calls SET done_at = 1 WHERE id = '${missed}'`)
  expect(await waiting()).toEqual([true, false, false])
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
  keepSettled(getDb(), 'l', time.now, 'line')
  expect([await waits(crisis), await waits(missed)]).toEqual([true, false])
})
