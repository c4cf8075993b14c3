import { expect, test } from 'vitest'

import { createTestStandings } from '#main/calls/waiting/testStandings.ts'
import { createTestDatabase } from '#main/core/database/testDatabase.ts'
import { keepSettled } from '#main/lines/feed/settledStore.ts'
import { newTextId } from '#main/lines/textIds.ts'
import { samePhone } from '#shared/clients/phone.ts'
import { cancelledText } from '#shared/messages/moments.ts'
import { isArrival, isCourtesy } from '#shared/messages/waiting.ts'
import { DAY_MS } from '#shared/time/day.ts'

import { createAnswers } from './answersCore.ts'
import { createAnswersStore, SERVICE } from './answersStore.ts'
import { createThreadsStore } from './threadsStore.ts'
import { createWrittenElsewhere } from './writtenElsewhere.ts'

const ANA = '+15035550142'
const BLOCKED = '+15035550166'
const BEN = '+15035550199'
const DAD = '+15035550143'
/** One contact has both phones. */
const PARENTS = [ANA, DAD]
const MINUTE = 60_000
const NOON = Date.parse('2026-12-01T12:00:00Z')

interface Given {
  id?: string
  body?: string
  direction?: string
  status?: string
  sender_id?: string | null
  automatic?: string
  send_at?: number
}

function practice({ sharing = false } = {}) {
  const { getDb } = createTestDatabase()
  const db = getDb()
  db.exec(
    `INSERT INTO lines (id, practice_id, telnyx_number, display_name, created_at) VALUES ('l', 'willow', '', '', 0)`,
  )
  const time = { now: NOON + DAY_MS }
  let count = 0
  function text(to: string, at: number, more: Given = {}) {
    const { body = 'Of course.', direction = 'outbound', status = 'sent', sender_id = 'kivo:sam' } = more
    const id = more.id ?? `m${(count += 1)}`
    db.prepare(
      `INSERT INTO conversations (id, line_id, contact_phone, contact_phone_norm, unread_count, last_message_at)
       VALUES (?, 'l', ?, ?, ?, ?)
       ON CONFLICT DO UPDATE SET unread_count = unread_count + excluded.unread_count`,
    ).run(`l::${to}`, to, to, Number(status === 'new'), NOON + at)
    db.prepare(
      `INSERT INTO messages (id, conversation_id, direction, body_enc, status, created_at, automatic, send_at, sender_id)
       VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?)`,
    ).run(id, `l::${to}`, direction, Buffer.from(body), status, NOON + at, more.automatic, more.send_at, sender_id)
    return id
  }
  const call = (phone: string, at: number, outcome: string, duration_s: number, id = `c${(count += 1)}`) =>
    db
      .prepare(
        `INSERT INTO calls (id, line_id, direction, from_number, to_number, outcome, duration_s, created_at)
         VALUES (?, 'other', 'outbound', '', ?, ?, ?, ?)`,
      )
      .run(id, phone, outcome, duration_s, NOON + at)
  const clientAt = (phone: string) =>
    PARENTS.some((one) => samePhone(one, phone))
      ? { id: 'ana', phones: PARENTS, isShared: sharing }
      : { id: null, phones: [phone], isShared: sharing }
  const blocked = new Set([BLOCKED])
  const releasedLines: string[] = []
  const start = () =>
    createAnswers({
      store: createAnswersStore(getDb),
      followUps: createTestStandings(getDb, () => time.now, clientAt).followUps,
      whoIsBlocked: async () => (_line, phone) => blocked.has(phone),
      reopen: createThreadsStore(getDb).reopen,
      open: async (sealed) => sealed.toString(),
      knownSince: () => 0,
      releasedLines: () => releasedLines,
      now: () => time.now,
    })
  const answers = start()
  const asks = (to = ANA, at = 0) => text(to, at, { direction: 'inbound', status: 'new', sender_id: null })
  const unread = () => db.prepare('SELECT count(*) FROM messages WHERE status = ?').pluck().get('new')
  return { db, time, start, answers, blocked, releasedLines, text, call, asks, unread }
}

type Practice = ReturnType<typeof practice>

/** Lee is only on the other line. */
const MEMBERS = `INSERT INTO line_members (line_id, user_id, role, invited_at)
  VALUES ('l', 'dana', '', 0), ('other', 'dana', '', 0), ('other', 'lee', '', 0)`

/** The service fills in each client's name and hour. */
const sendToBoth = (text: Practice['text']) => [
  text(ANA, MINUTE, { body: 'Hi Ana Maria, can we move you to 3:30 PM today?' }),
  text(BEN, MINUTE + 1, { body: 'Hi Ben, can we move you to 11:00 AM today?' }),
]

test.each<{ what: string; happens: (practice: Practice) => unknown; ends: boolean; sharing?: boolean }>([
  { what: 'a colleague’s text', happens: ({ text }) => text(ANA, MINUTE), ends: true },
  { what: 'one from this computer', happens: ({ text }) => text(ANA, MINUTE, { sender_id: null }), ends: true },
  { what: 'one that the service sent', happens: ({ text }) => text(ANA, MINUTE, { sender_id: SERVICE }), ends: false },
  { what: 'a reminder', happens: ({ text }) => text(ANA, MINUTE, { automatic: 'appointment_reminder' }), ends: false },
  { what: 'a scheduled text', happens: ({ text }) => text(ANA, MINUTE, { send_at: 1 }), ends: false },
  {
    what: 'one that was written after it, and scheduled',
    happens: ({ text }) => text(ANA, 9 * MINUTE, { send_at: 1, id: `sms_out_${newTextId(NOON + MINUTE)}` }),
    ends: true,
  },
  {
    what: 'an offer that waited for the morning',
    happens: ({ text }) =>
      text(ANA, 600 * MINUTE, { send_at: 1, id: `sms_out_${newTextId(NOON + 90 * MINUTE, false, true)}` }),
    ends: false,
  },
  { what: 'one that never went out', happens: ({ text }) => text(ANA, MINUTE, { status: 'rejected' }), ends: false },
  { what: 'one that crossed it', happens: ({ text }) => text(ANA, 2000), ends: false },
  {
    what: 'one that was written before it',
    happens: ({ text }) => text(ANA, 9 * MINUTE, { id: `sms_out_${newTextId(NOON - MINUTE)}` }),
    ends: false,
  },
  {
    what: 'a group text',
    happens: ({ text }) => sendToBoth(text),
    ends: false,
  },
  {
    what: '“Office closed”, if she is the only one with a visit',
    happens: ({ text }) =>
      text(ANA, MINUTE, { body: "Hi Ana, we are closed on May 4, so we can't see you at 9:00 AM. Please call us." }),
    ends: false,
  },
  {
    what: '“Openings”, if nobody else is on the waitlist',
    happens: ({ text }) =>
      text(ANA, MINUTE, { body: "New openings this week at Willow. Reply here and we'll find you a time." }),
    ends: false,
  },
  {
    what: 'an answer while a colleague answers somebody else',
    happens: ({ text }) => [text(ANA, MINUTE), text(BEN, MINUTE, { sender_id: 'kivo:dana' })],
    ends: true,
  },
  {
    what: 'one of two quick answers',
    happens: ({ text }) => [text(ANA, MINUTE), text(BEN, MINUTE, { body: 'We open at nine on Friday.' })],
    ends: true,
  },
  { what: 'a talk', happens: ({ call }) => call(ANA, MINUTE, 'answered', 300), ends: true },
  { what: 'a talk with the other parent', happens: ({ call }) => call(DAD, MINUTE, 'answered', 300), ends: false },
  {
    what: 'a talk on a shared phone',
    happens: ({ call }) => call(ANA, MINUTE, 'answered', 300),
    sharing: true,
    ends: false,
  },
  {
    what: 'a talk with a colleague who can’t read it',
    happens: ({ db, call }) => {
      db.exec(MEMBERS)
      call(ANA, MINUTE, 'answered', 300)
    },
    ends: false,
  },
  {
    what: 'one that puts the answer off',
    happens: ({ text }) => text(ANA, MINUTE, { body: 'Sam is back on Monday and will find you a time.' }),
    ends: false,
  },
  { what: 'her mailbox', happens: ({ call }) => call(ANA, MINUTE, 'answered', 20), ends: false },
])('$what answers a client: $ends', async ({ happens, ends, sharing = false }) => {
  const here = practice({ sharing })
  const { answers, asks, unread } = here
  const id = asks()
  happens(here)
  expect(await answers.isAnswered(id)).toBe(ends)
  expect([await answers.settle('l'), unread()]).toEqual(ends ? [['l'], 0] : [[], 1])
})

test('an answer counts once it can’t be the first copy of a group text any more', async () => {
  const { time, answers, text, asks } = practice()
  asks()
  text(ANA, MINUTE)
  time.now = NOON + MINUTE + 500
  expect(await answers.settle('l')).toEqual([])
  time.now += 10_000
  expect(await answers.settle('l')).toEqual(['l'])
})

test('what was read before a sign-out stays read, and what somebody marked as unread waits until a later answer', async () => {
  const { db, answers, text, call, asks, unread } = practice()
  asks()
  keepSettled(db, asks(ANA, 1), NOON)
  asks(ANA, 2)
  await answers.settle('l')
  expect(unread()).toBe(1)
  const left = asks(BEN, 3)
  call(BEN, MINUTE, 'answered', 300)
  text(BEN, MINUTE)
  keepSettled(db, left, NOON + 2 * MINUTE, 'keptUnread')
  await answers.settle('l')
  expect(unread()).toBe(2)
  call(BEN, 3 * MINUTE, 'answered', 300)
  await answers.settle('l')
  expect(unread()).toBe(1)
})

test('a client whose answer never arrived waits until the next one', async () => {
  const { db, answers, text, asks, unread } = practice()
  asks()
  const refused = text(ANA, MINUTE)
  await answers.settle('l')
  db.prepare(`UPDATE messages SET status = 'rejected' WHERE id = ?`).run(refused)
  createThreadsStore(() => db).reopen(`l::${ANA}`, 0)
  await answers.settle('l')
  expect(unread()).toBe(1)
  text(ANA, 2 * MINUTE)
  await answers.settle('l')
  expect(unread()).toBe(0)
})

const FROM_HERE = 'call_1790000000000_a1'

test.each<{ after: string; happens: (practice: Practice) => unknown; waits: boolean; isDone?: boolean }>([
  { after: 'a call in vain', happens: ({ call }) => call(ANA, 9, 'no_answer', 0, FROM_HERE), waits: true },
  { after: 'one to a mailbox', happens: ({ call }) => call(ANA, 9, 'answered', 40, FROM_HERE), waits: true },
  { after: 'a talk', happens: ({ call }) => call(ANA, 9, 'answered', 300, FROM_HERE), waits: false },
  { after: 'a colleague’s call in vain', happens: ({ call }) => call(ANA, 9, 'no_answer', 0), waits: false },
  { after: 'one before it', happens: ({ call }) => call(ANA, 4, 'no_answer', 0, FROM_HERE), waits: false },
  {
    after: 'a call in vain, and “Done” before it,',
    happens: ({ call }) => call(ANA, 9, 'no_answer', 0, FROM_HERE),
    isDone: true,
    waits: false,
  },
  {
    after: 'an answer, and a call in vain about something else,',
    happens: ({ text, call }) => [text(ANA, MINUTE), call(ANA, 2 * MINUTE, 'no_answer', 0, FROM_HERE)],
    waits: false,
  },
])('after $after a text that was opened waits again: $waits', async ({ happens, waits, isDone }) => {
  const practiced = practice()
  const { db, answers, asks, unread } = practiced
  asks()
  asks(ANA, 1)
  createThreadsStore(() => db).markRead(`l::${ANA}`, Infinity, NOON + 5, isDone ? null : 'kivo:dana')
  happens(practiced)
  await answers.settle('l')
  // Both texts do: the last one alone may sound harmless.
  expect(unread()).toBe(waits ? 2 : 0)
  // Whoever reads it once more has seen how the call went.
  createThreadsStore(() => db).markRead(`l::${ANA}`, Infinity, NOON + 3 * MINUTE, 'kivo:dana')
  await answers.settle('l')
  expect(unread()).toBe(0)
})

test('a text that was read stays open until somebody answers it, or “Done”, unless it only said thanks', async () => {
  const { db, time, answers, text } = practice()
  const writes = (from: string, at: number, body: string) =>
    text(from, at, { direction: 'inbound', status: 'new', sender_id: null, body })
  writes(ANA, 0, 'I can’t do this anymore')
  const [sorry, late] = [writes(ANA, 1, 'ok'), writes(BEN, 1, 'Could I come on Thursday?')]
  const thanked = '+15035550177'
  writes(thanked, 1, 'Ok, thank you so much! See you Thursday 👍')
  // This one agrees to a time that nobody may have booked yet.
  const agreed = '+15035550178'
  text(agreed, -MINUTE, { body: 'Would Thursday at 9 suit you?' })
  const perfect = writes(agreed, 0, 'Perfect')
  for (const from of [ANA, BEN, thanked, agreed])
    createThreadsStore(() => db).markRead(`l::${from}`, Infinity, NOON + 5, 'kivo:dana')
  const opened = async (since = 0) => (await answers.openedSince(NOON + since)).map(({ id }) => id)
  expect(await opened()).toEqual([sorry, late, perfect])
  expect(await answers.openedSince(NOON)).toMatchObject([{ texts: [{ body: 'I can’t do this anymore' }] }, {}, {}])
  expect(await opened(9)).toEqual([])
  time.now += 20 * DAY_MS
  expect(await opened()).toEqual([sorry, late, perfect])
  text(ANA, MINUTE)
  expect(await opened()).toEqual([late, perfect])
  answers.markTextsDone([late, perfect])
  expect(await opened()).toEqual([])
  // What was done doesn't come back with the client's thanks.
  writes(BEN, 2, 'Thanks!')
  createThreadsStore(() => db).markRead(`l::${BEN}`, Infinity, NOON + 5, 'kivo:dana')
  expect(await opened()).toEqual([])
})

test.each([
  { thanked: 'at once', after: 3 * MINUTE, openedBy: null },
  { thanked: 'the next day', after: DAY_MS + 3 * MINUTE, openedBy: 'kivo:dana' },
])('a client who was promised a call and thanked for it $thanked stays open', async ({ after, openedBy }) => {
  const { db, answers, text } = practice()
  const reads = (by: string | null, at: number) =>
    createThreadsStore(() => db).markRead(`l::${ANA}`, Infinity, NOON + at, by)
  text(ANA, 0, { direction: 'inbound', status: 'new', sender_id: null, body: 'Can you call me?' })
  reads('kivo:dana', 1)
  text(ANA, MINUTE, { body: 'I’ll call you tonight.' })
  text(ANA, after, { direction: 'inbound', status: 'new', sender_id: null, body: 'Thank you Dana!' })
  reads(openedBy, after + 1)
  expect(await answers.openedSince(NOON - DAY_MS)).toMatchObject([{ texts: [{ body: 'Can you call me?' }] }])
})

test.each([
  { replies: ['Oh no, I’m so sorry to hear that', 'I’ll call you at 6'], apart: MINUTE, isOpen: true },
  { replies: ['10 works!', 'Talk soon!'], apart: MINUTE, isOpen: false },
  { replies: ['Let me check', '10 works!'], apart: MINUTE, isOpen: false },
  { replies: ['10 works!', 'I’ll send the invoice next week'], apart: DAY_MS, isOpen: false },
])('whether a client is open after $replies.0 and $replies.1: $isOpen', async ({ replies, apart, isOpen }) => {
  const { db, answers, text } = practice()
  text(ANA, 0, { direction: 'inbound', status: 'new', sender_id: null, body: 'Can we do 10? I had a panic attack' })
  createThreadsStore(() => db).markRead(`l::${ANA}`, Infinity, NOON + 1, 'kivo:dana')
  for (const [index, body] of replies.entries()) text(ANA, MINUTE + index * apart, { body })
  expect(await answers.openedSince(NOON - DAY_MS)).toHaveLength(Number(isOpen))
  const voicemail = { id: 'v', lineId: 'l', phones: [ANA], at: NOON, heardAt: NOON + 1 }
  expect(await answers.answered([voicemail])).toEqual({ v: !isOpen })
})

test.each<{ after: string; reply?: string; happens: (practice: Practice) => unknown; isOpen: boolean }>([
  { after: 'a call in vain', happens: ({ call }) => call(ANA, 2 * MINUTE, 'no_answer', 0), isOpen: true },
  {
    after: 'a real answer and a call in vain',
    reply: 'Come in at 4, the door is open.',
    happens: ({ call }) => call(ANA, 2 * MINUTE, 'no_answer', 0),
    isOpen: false,
  },
  {
    after: 'a talk with a colleague who can’t read it',
    happens({ db, call }) {
      db.exec(MEMBERS)
      call(ANA, 2 * MINUTE, 'answered', 900)
    },
    isOpen: false,
  },
  {
    after: 'their answer, “Done” and a call in vain',
    happens({ db, text, call }) {
      const id = text(ANA, 2 * MINUTE, { direction: 'inbound', status: 'read', sender_id: null, body: 'Yes, I am.' })
      keepSettled(db, id, NOON + 3 * MINUTE, 'item')
      call(ANA, 4 * MINUTE, 'no_answer', 0)
    },
    isOpen: false,
  },
])('a client who got a reply is open after $after: $isOpen', async ({ happens, isOpen, ...rest }) => {
  const { reply = 'Are you safe right now?' } = rest
  const given = practice()
  const { db, answers, asks, text } = given
  asks()
  createThreadsStore(() => db).markRead(`l::${ANA}`, Infinity, NOON + 5, 'kivo:dana')
  text(ANA, MINUTE, { body: reply })
  happens(given)
  expect((await answers.openedSince(NOON)).length > 0).toBe(isOpen)
  // Today asks this of each, and of whoever left a voicemail.
  expect(await answers.answered([{ id: 'call', lineId: 'l', phones: [ANA], at: NOON }])).toEqual({ call: !isOpen })
})

test.each([
  { texts: ['Could you call me tomorrow morning?', 'Yes, 8:30.'], isOpen: true },
  { texts: ['Do you have a minute to talk?', 'Sure, when?', 'Any time after 3', 'Ok 👍'], isOpen: true },
  { texts: ['Can you call me?', 'Yes, 8:30.', 'Perfect', '👍'], isOpen: true },
  { texts: ['Can you call me? I have to cancel Friday.', 'Got it, you’re cancelled for Friday.'], isOpen: false },
  { texts: ['Can you call me?', 'What is it about?', 'Could I come at 8:30 tomorrow?', 'Yes, 8:30.'], isOpen: false },
  { texts: ['Can you call me?', 'Sure, when?', 'Never mind, I found it', 'Ok great!'], isOpen: false },
  { texts: ['Please don’t call me at work.', 'Ok'], isOpen: false },
])('after $texts a client is open: $isOpen', async ({ texts, isOpen }) => {
  const { db, answers, text } = practice()
  for (const [index, body] of texts.entries())
    text(ANA, index * MINUTE, {
      body,
      ...(index % 2 === 0 && { direction: 'inbound', status: 'new', sender_id: null }),
    })
  createThreadsStore(() => db).markRead(`l::${ANA}`, Infinity, NOON + 5, 'kivo:dana')
  const opened = await answers.openedSince(NOON)
  expect(opened.length > 0).toBe(isOpen)
  // Today asks again, as for a voicemail.
  const asked = opened.map(({ created_at: at }) => ({ id: 'text', lineId: 'l', phones: [ANA], at }))
  expect(await answers.answered(asked)).toEqual(isOpen ? { text: false } : {})
})

test('a client who asked for a call before a long weekend is open after “Yes, 8:30.”', async () => {
  const { db, answers, text } = practice()
  const asks = { direction: 'inbound', status: 'new', sender_id: null } as const
  text(ANA, -3.5 * DAY_MS, { ...asks, body: 'Can you call me?' })
  text(ANA, 0, { body: 'Yes, 8:30.' })
  text(ANA, MINUTE, { ...asks, body: 'Perfect' })
  text(ANA, 2 * MINUTE, { body: '👍' })
  createThreadsStore(() => db).markRead(`l::${ANA}`, Infinity, NOON + 5, 'kivo:dana')
  expect(await answers.openedSince(NOON - 4 * DAY_MS)).toHaveLength(1)
})

test('a promised call to a family’s phone ends the wait of whoever had asked for it', async () => {
  const { db, answers, text, call } = practice({ sharing: true })
  text(ANA, 0, { direction: 'inbound', status: 'new', sender_id: null, body: 'Can you call me?' })
  text(ANA, MINUTE, { body: 'Yes, 8:30.' })
  createThreadsStore(() => db).markRead(`l::${ANA}`, Infinity, NOON + 5, 'kivo:dana')
  expect(await answers.openedSince(NOON)).toHaveLength(1)
  call(ANA, 9 * MINUTE, 'answered', 600)
  expect(await answers.openedSince(NOON)).toEqual([])
})

test('an answer left unfinished brings back no text that was talked about', async () => {
  const { db, answers, asks, call, unread } = practice()
  const { markRead, markUnread } = createThreadsStore(() => db)
  asks()
  call(ANA, MINUTE, 'answered', 600)
  asks(ANA, 60 * MINUTE)
  markRead(`l::${ANA}`, Infinity, NOON + 61 * MINUTE, 'kivo:dana')
  markUnread(`l::${ANA}`, 0, NOON + 62 * MINUTE)
  await answers.settle('l')
  expect(unread()).toBe(1)
})

test('“Done” on a text that waited again settles what was read with it', async () => {
  const { db, answers, asks } = practice()
  const { markRead, markUnread } = createThreadsStore(() => db)
  asks()
  asks(ANA, 1)
  markRead(`l::${ANA}`, Infinity, NOON + 5, 'kivo:dana')
  markUnread(`l::${ANA}`, 0, NOON + 6)
  markRead(`l::${ANA}`, Infinity, NOON + 7)
  expect(await answers.openedSince(NOON - DAY_MS)).toEqual([])
})

test.each([
  ['Confirmed', true],
  ['Yes, I’ll be there 👍🏽', true],
  ['Liked “See you on Thursday at 3.”', true],
  ['Thanks so much, Dana! ❤️', true],
  ['Awesome, thanks for letting me know! Have a great weekend!', true],
  ['Thank you. Goodbye', false],
  ['Thanks for everything you did', false],
  ['Thanks for the reminder, cancel', false],
  // Hostile.
  [`${'thanks ok👍'.repeat(60)}x`, false],
  ['Questioned “See you on Thursday at 3.”', false],
  ['Ok, but I can’t do this anymore', false],
])('whether “%s” only ends an exchange: %s', (body, isOnly) => expect(isCourtesy(body)).toBe(isOnly))

test.each([
  ['Hi Dana, running 10 min late, so sorry!', true],
  ['I’m here', true],
  ['Running late. I can’t do this anymore', false],
])('whether “%s” only tells of an arrival: %s', (body, isOnly) => expect(isArrival(body)).toBe(isOnly))

test('a group text from elsewhere contacts nobody', async () => {
  const { answers, text } = practice()
  const told: unknown[] = []
  const { writtenAt } = answers
  const elsewhere = createWrittenElsewhere({ writtenAt, textSent: (phone, at) => void told.push([phone, at - NOON]) })
  sendToBoth(text)
  for (const to of [ANA, BEN]) elsewhere.note(to, NOON + MINUTE)
  await elsewhere.tell()
  expect(told).toEqual([])
  text(BEN, 5 * MINUTE, { body: 'I’ll call you tomorrow.' })
  elsewhere.note(BEN, NOON + 5 * MINUTE)
  await elsewhere.tell()
  expect(told).toEqual([[BEN, 5 * MINUTE]])
})

test('a client was reached when somebody wrote to them alone or talked with them', async () => {
  const { answers, text, call } = practice()
  const reached = async (about?: string[]) =>
    ((await answers.lastContactAt(['(503) 555-0142'], 0, about))['(503) 555-0142'] ?? 0) - NOON
  text(ANA, 1, { sender_id: SERVICE })
  call(ANA, 2, 'answered', 20)
  expect(await reached()).toBe(-NOON)
  text(ANA, 3)
  expect(await reached()).toBe(3)
  expect(await reached(['Hi {name}, we are closed on Friday.'])).toBe(-NOON)
  call(ANA, 4, 'answered', 300)
  expect(await reached()).toBe(4)
  text(ANA, 5, { body: "Hi Ana, we are closed on Friday, so we can't see you at 9:00 AM." })
  expect([await reached(), await reached(['Hi {name}, we are closed on Friday.'])]).toEqual([4, 5])
})

test('a text answers whoever turned to that line, if it is about them and was written after their words were known', async () => {
  const { db, answers, text } = practice()
  // Whoever called a line that can't text is answered from another.
  db.exec(
    "INSERT INTO lines (id, practice_id, telnyx_number, display_name, created_at) VALUES ('voice', '', '', '', 0)",
  )
  const isAnswered = async (at: number, { heardAt, lineId = 'l' }: { heardAt?: number; lineId?: string } = {}) => {
    const heard = heardAt === undefined ? {} : { heardAt: NOON + heardAt }
    return (await answers.answered([{ id: 'call', lineId, phones: ['(503) 555-0142'], at: NOON + at, ...heard }])).call
  }
  text(ANA, 3)
  // A colleague had heard it before it was heard here.
  expect([await isAnswered(2), await isAnswered(2, { heardAt: 4 }), await isAnswered(3)]).toEqual([true, true, false])
  expect([await isAnswered(2, { lineId: 'other' }), await isAnswered(2, { lineId: 'voice' })]).toEqual([false, true])
  text(ANA, 6, { body: cancelledText('Willow', 'Fri Jan 8, 9:00 am') })
  text(ANA, 7, { body: 'I’m calling you now.' })
  // It was scheduled before the client wrote.
  text(ANA, 8, { send_at: 1 })
  expect(await isAnswered(3)).toBe(false)
  text(ANA, 10, { sender_id: null })
  expect([await isAnswered(9), await isAnswered(9, { heardAt: 11 })]).toEqual([true, false])
  // This one was written at night, after reading them, to go out in the morning.
  text(ANA, 600 * MINUTE, { send_at: 1, id: `sms_out_${newTextId(NOON + 12)}` })
  expect([await isAnswered(11), await isAnswered(12)]).toEqual([true, false])
})

test('whom a text didn’t reach stays listed until somebody has reached them, writes again, or marks it done', async () => {
  const { answers, releasedLines, text, call } = practice()
  const [CLEO, DEV] = ['+15035550143', '+15035550144']
  const closed = (name: string, hour: number) =>
    `Hi ${name}, we are closed tomorrow, so we can't see you at ${hour}:00.`
  text(ANA, 0, { body: closed('Ana', 9) })
  text(BEN, 200, { body: closed('Ben', 10), status: 'rejected' })
  text(CLEO, 400, { body: closed('Cleo', 11), status: 'rejected' })
  text(DEV, 20_000, { body: 'Your form is ready.', status: 'rejected' })
  const phones = async () => (await answers.unreachedByTexts()).map((group) => group.phones)
  expect(await phones()).toEqual([[BEN, CLEO], [DEV]])
  // Another day is closed, too.
  for (const [phone, status] of [
    [ANA, 'sent'],
    [BEN, 'rejected'],
  ] as const)
    text(phone, 30_000, { body: closed(phone, 9).replace('tomorrow', 'on Friday'), status })
  expect(await phones()).toEqual([[BEN, CLEO], [DEV], [BEN]])
  answers.markTextsDone((await answers.unreachedByTexts()).at(-1)?.ids ?? [])
  call(CLEO, MINUTE, 'answered', 300)
  text(DEV, MINUTE, { body: 'Your form is ready.', status: 'scheduled' })
  expect(await phones()).toEqual([[BEN]])
  releasedLines.push('l')
  expect(await phones()).toEqual([[BEN], [DEV]])
  answers.markTextsDone((await answers.unreachedByTexts()).flatMap(({ ids }) => ids))
  expect(await phones()).toEqual([])
})

test('a client who never read that their visit is cancelled is named after a holiday, whatever else was written or said', async () => {
  const { time, answers, text, call } = practice({ sharing: true })
  const cancelled = 'Your visit on January 5 is cancelled.'
  text(ANA, 0, { body: cancelled, status: 'rejected' })
  text(ANA, MINUTE, { body: 'A time on January 7 is free.', status: 'rejected', sender_id: SERVICE })
  text(ANA, 2 * MINUTE, { body: 'Your bill is ready.', status: 'scheduled' })
  call(ANA, 3 * MINUTE, 'answered', 300)
  text(ANA, 4 * MINUTE, { body: 'Thanks for the form.' })
  time.now = NOON + 13 * DAY_MS
  const unreached = async () => (await answers.unreachedByTexts()).map(({ body }) => body)
  expect(await unreached()).toContain(cancelled)
  text(ANA, DAY_MS, { body: cancelled })
  expect(await unreached()).not.toContain(cancelled)
})

test('what a blocked number sends waits for nobody, until the number is allowed again, perhaps days later', async () => {
  const { start, answers, blocked, asks, unread } = practice()
  const id = asks(BLOCKED)
  expect(await answers.isAnswered(id)).toBe(true)
  await answers.settle('l')
  expect(unread()).toBe(0)
  blocked.clear()
  expect(await start().settle('l')).toEqual(['l'])
  expect(unread()).toBe(1)
})
