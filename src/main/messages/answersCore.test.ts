/*
 * Checks when a client's text counts as answered, when it is still open although somebody read it,
 * and which texts of the practice are listed as not having reached anyone. `practice()` makes a
 * database with one line and a clock that a test can set. The tests write texts and calls straight
 * into it, with times in milliseconds after NOON, and then question the answers object, which
 * reads the same database. `isAnswered` judges one text, `settle` applies that judgement to unread
 * ones, and `stillOpenTexts` covers those already read.
 */
import { expect, test } from 'vitest'

import { createRepliesStore, SERVICE } from '#main/calls/waiting/repliesStore.ts'
import { createTestStandings } from '#main/calls/waiting/testStandings.ts'
import { createTestDatabase } from '#main/core/database/testDatabase.ts'
import { newTextId } from '#main/lines/textIds.ts'
import { isArrival, isCourtesy } from '#shared/messages/waiting.ts'
import { DAY_MS } from '#shared/time/day.ts'

import { createAnswers } from './answersCore.ts'
import { createAnswersStore } from './answersStore.ts'
import { createTextFeedStore } from './textFeedStore.ts'
import { createThreadsStore } from './threadsStore.ts'
import { createWrittenElsewhere } from './writtenElsewhere.ts'

const ANA = '+15035550142'
const BLOCKED = '+15035550166'
const BEN = '+15035550199'
const MINUTE = 60_000
const DAMAGED = 'damaged'
const NOON = Date.parse('2026-12-01T12:00:00Z')

/**
 * What is left out makes an ordinary text that a colleague sent. A null `sender_id` is not the
 * same as a missing one: it marks a text written on this computer, or by a client.
 */
interface Given {
  id?: string
  body?: string
  direction?: string
  status?: string
  sender_id?: string | null
  automatic?: string
  send_at?: number
  opt_out?: string
}

function practice() {
  const { getDb } = createTestDatabase()
  const db = getDb()
  db.exec(
    `INSERT INTO lines (id, practice_id, telnyx_number, display_name, created_at) VALUES ('l', 'willow', '', '', 0)`,
  )
  // A day later than most of the texts, so that an answer is old enough to count unless a test
  // sets the clock back.
  const time = { now: NOON + DAY_MS }
  let count = 0
  function text(to: string, at: number, more: Given = {}) {
    const { body = 'Of course.', direction = 'outbound', status = 'sent', sender_id = 'kivo:sam' } = more
    const id = more.id ?? `m${(count += 1)}`
    // Each number has one conversation, "l::" and the number. A further text adds 1 to its unread
    // count if it is new, and 0 otherwise.
    db.prepare(
      `INSERT INTO conversations (id, line_id, contact_phone, contact_phone_norm, unread_count, last_message_at)
       VALUES (?, 'l', ?, ?, ?, ?)
       ON CONFLICT DO UPDATE SET unread_count = unread_count + excluded.unread_count`,
    ).run(`l::${to}`, to, to, Number(status === 'new'), NOON + at)
    // The body is stored as plain bytes, which `open` below turns back into text.
    db.prepare(
      `INSERT INTO messages (id, conversation_id, direction, body_enc, status, created_at, automatic, send_at, sender_id, opt_out)
       VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?)`,
    ).run(
      id,
      `l::${to}`,
      direction,
      Buffer.from(body),
      status,
      NOON + at,
      more.automatic,
      more.send_at,
      sender_id,
      more.opt_out,
    )
    return id
  }
  const call = (phone: string, at: number, outcome: string, duration_s: number, id = `c${(count += 1)}`) =>
    db
      .prepare(
        `INSERT INTO calls (id, line_id, direction, from_number, to_number, outcome, duration_s, created_at)
         VALUES (?, 'l', 'outbound', '', ?, ?, ?, ?)`,
      )
      .run(id, phone, outcome, duration_s, NOON + at)
  // Both are read through closures, so a test can block a number or release the line midway.
  const blocked = new Set([BLOCKED])
  const releasedLines: string[] = []
  // A second call gives a new answers object over the same database, with nothing that the first
  // one kept in memory.
  const start = () =>
    createAnswers({
      store: createAnswersStore(getDb),
      replies: createRepliesStore(getDb),
      followUps: createTestStandings(getDb, () => time.now).followUps,
      // The returned function looks at the set each time it is called, so clearing the set takes
      // effect even for a check obtained earlier.
      whoIsBlocked: async () => (_line, phone) => blocked.has(phone),
      async open(sealed) {
        if (sealed.toString() === DAMAGED) throw new Error(DAMAGED)
        return sealed.toString()
      },
      knownSince: () => 0,
      releasedLines: () => releasedLines,
      now: () => time.now,
    })
  const answers = start()
  // An unread text from a client, from Ana at noon unless told otherwise.
  const asks = (to = ANA, at = 0) => text(to, at, { direction: 'inbound', status: 'new', sender_id: null })
  // Counts the messages themselves, not the `unread_count` of their conversations.
  const unread = () => db.prepare('SELECT count(*) FROM messages WHERE status = ?').pluck().get('new')
  return { db, time, start, answers, blocked, releasedLines, text, call, asks, unread }
}

type Practice = ReturnType<typeof practice>

/** The service fills in each client's name and hour. */
const sendToBoth = (text: Practice['text']) => [
  text(ANA, MINUTE, { body: 'Hi Ana Maria, can we move you to 3:30 PM today?' }),
  text(BEN, MINUTE + 1, { body: 'Hi Ben, can we move you to 11:00 AM today?' }),
]

// In each row Ana's text arrives at noon and `happens` follows. `ends` says whether that leaves
// her text answered.
test.each<{ what: string; happens: (practice: Practice) => unknown; ends: boolean }>([
  { what: 'a colleague’s text', happens: ({ text }) => text(ANA, MINUTE), ends: true },
  { what: 'one from this computer', happens: ({ text }) => text(ANA, MINUTE, { sender_id: null }), ends: true },
  { what: 'one that the service sent', happens: ({ text }) => text(ANA, MINUTE, { sender_id: SERVICE }), ends: false },
  { what: 'a reminder', happens: ({ text }) => text(ANA, MINUTE, { automatic: 'appointment_reminder' }), ends: false },
  { what: 'a scheduled text', happens: ({ text }) => text(ANA, MINUTE, { send_at: 1 }), ends: false },
  {
    what: 'one that was written after it, and scheduled',
    // It went out after nine minutes, but its id names the first minute. The gap of eight minutes
    // lies between the two minutes and the seven days that textIds.ts allows, so the id's time
    // counts: its writer could have read her text, although it was scheduled.
    happens: ({ text }) => text(ANA, 9 * MINUTE, { send_at: 1, id: `sms_out_${newTextId(NOON + MINUTE)}` }),
    ends: true,
  },
  {
    what: 'an offer that waited for the morning',
    // For a scheduled text that is no reply, `newTextId` gives a plain random id, so the time
    // passed here leaves no trace and nothing shows that anybody had read her text.
    happens: ({ text }) =>
      text(ANA, 600 * MINUTE, { send_at: 1, id: `sms_out_${newTextId(NOON + 90 * MINUTE, false, true)}` }),
    ends: false,
  },
  { what: 'one that never went out', happens: ({ text }) => text(ANA, MINUTE, { status: 'rejected' }), ends: false },
  { what: 'one that crossed it', happens: ({ text }) => text(ANA, 2000), ends: false },
  {
    what: 'one that was written before it',
    // It went out nine minutes after her text, but its id names a minute before it, so its writer
    // can't have read it.
    happens: ({ text }) => text(ANA, 9 * MINUTE, { id: `sms_out_${newTextId(NOON - MINUTE)}` }),
    ends: false,
  },
  {
    what: 'a group text',
    // The two copies are a millisecond apart and differ only in name and hour, so neither is an
    // answer to one client.
    happens: ({ text }) => sendToBoth(text),
    ends: false,
  },
  {
    what: 'one of two quick answers',
    // Same words at the same moment, as in a group text, but these ids tell when they were
    // written, and both count as answers.
    happens: ({ text }) =>
      [ANA, BEN].map((to) => text(to, MINUTE, { id: `sms_out_${newTextId(NOON + MINUTE)}`, sender_id: null })),
    ends: true,
  },
  {
    what: 'an answer while a colleague answers somebody else',
    // Again the same words at the same moment, but from two different senders, so it is no group
    // text.
    happens: ({ text }) => [text(ANA, MINUTE), text(BEN, MINUTE, { sender_id: 'kivo:dana' })],
    ends: true,
  },
])('$what answers a client: $ends', async ({ happens, ends }) => {
  const here = practice()
  const { answers, asks, unread } = here
  const id = asks()
  happens(here)
  expect(await answers.isAnswered(id)).toBe(ends)
  // `settle` returns the lines on which it changed something, hence an empty list when the text
  // goes on waiting.
  expect([await answers.settle('l'), unread()]).toEqual(ends ? [['l'], 0] : [[], 1])
})

test('an answer counts once it can’t be the first copy of a group text any more', async () => {
  const { time, answers, text, asks } = practice()
  asks()
  text(ANA, MINUTE)
  // Half a second after the answer, the same words could still go out to another client. Ten
  // seconds later that is ruled out.
  time.now = NOON + MINUTE + 500
  expect(await answers.settle('l')).toEqual([])
  time.now += 10_000
  expect(await answers.settle('l')).toEqual(['l'])
})

test('a text that arrives after a newer one was read still waits, unless a sign-in brings it again weeks later', async () => {
  const { db, answers, asks, unread } = practice()
  asks()
  createThreadsStore(() => db).markRead(`l::${ANA}`, Infinity, NOON, false)
  // Both are older than the text that was read. The one from a minute before stays unread, and the
  // one from 20 days before is settled, which leaves one.
  asks(ANA, -MINUTE)
  asks(ANA, -20 * DAY_MS)
  expect([await answers.settle('l'), unread()]).toEqual([['l'], 1])
})

test('a text that was read is still open for two weeks, until an answer or “Done”, unless it only said thanks', async () => {
  const { db, time, answers, text } = practice()
  const writes = (from: string, at: number, body: string) =>
    text(from, at, { direction: 'inbound', status: 'new', sender_id: null, body })
  const [worse, late] = [writes(ANA, 0, 'I can’t do this anymore'), writes(BEN, 1, 'Could I come on Thursday?')]
  writes(ANA, 1, 'ok')
  writes(ANA, 2, 'Running late, sorry')
  const agreed = '+15035550178'
  text(agreed, -MINUTE, { body: 'Would Thursday at 9 suit you?' })
  // This one agrees to a time that nobody may have booked yet.
  const perfect = writes(agreed, 3, 'Perfect')
  writes(BLOCKED, 4, 'Call me')
  for (const from of [ANA, BEN, agreed, BLOCKED])
    createThreadsStore(() => db).markRead(`l::${from}`, Infinity, NOON + 5, false)
  const open = async () => (await answers.stillOpenTexts()).map(({ id }) => id)
  // Missing are "ok" and "Running late, sorry", which ask for nothing, and the text from the
  // blocked number. The rest come oldest first.
  expect(await open()).toEqual([worse, late, perfect])
  text(ANA, MINUTE)
  answers.markTextsDone([late])
  // Ana's text was ended by an answer and Ben's by being marked done, so only the accepted time is
  // left.
  expect(await open()).toEqual([perfect])
  time.now = NOON + 15 * DAY_MS
  expect(await open()).toEqual([])
})

/** Ana wrote, and replied "Cancel" to the reminders of her children’s visits. */
function withTwoReplies() {
  const here = practice()
  const { db, text } = here
  const store = createTextFeedStore(() => db)
  const threads = createThreadsStore(() => db)
  // With an appointment the text becomes a "Cancel" reply to a reminder, for a visit two days
  // after noon; without one it is an ordinary text.
  const write = (id: string, at: number, appointment_id?: string) =>
    text(ANA, at, {
      id,
      direction: 'inbound',
      status: 'new',
      sender_id: null,
      ...(appointment_id && {
        body: 'Cancel',
        opt_out: JSON.stringify({
          keyword: 'cancel',
          appointment_hint: true,
          appointment_id,
          starts_at: NOON + 2 * DAY_MS,
        }),
      }),
    })
  // A function of its own, so that the same three texts, with the same ids, can come in again
  // after the tables were emptied.
  function arrive() {
    write('asks', 0)
    write('Maya’s', 1, 'maya')
    write('Leo’s', 2, 'leo')
  }
  arrive()
  // The number of unread texts first, then the time of each: [2, 0, 2] means two unread, from 0 ms
  // and 2 ms after noon, so the one from 1 ms is settled.
  const unread = () => [threads.unreadOfLine('l'), ...threads.unreadTexts(`l::${ANA}`, 9).map(({ at }) => at - NOON)]
  return { ...here, store, threads, arrive, unread }
}

test('a “Cancel” that was dealt with is neither unread nor still open, also after the next sign-in, and others are', async () => {
  const { db, answers, store, threads, arrive, unread } = withTwoReplies()
  store.setOptOutHandled(['Maya’s'], true, NOON)
  await answers.settle('')
  expect(unread()).toEqual([2, 0, 2])
  expect(store.listOpenOptOuts().map(({ message_id }) => message_id)).toEqual(['Leo’s'])

  // Leaves the database as a new sign-in finds it. The note that Maya’s reply was dealt with must
  // outlast the messages.
  db.exec('DELETE FROM messages; DELETE FROM conversations')
  arrive()
  await answers.settle('l')
  expect(unread()).toEqual([2, 0, 2])
  threads.markRead(`l::${ANA}`, Infinity, NOON, false)
  expect((await answers.stillOpenTexts()).map(({ id }) => id)).toEqual(['asks', 'Leo’s'])
})

test('a talk ends the question about a “Cancel”, whose time is kept for cancelling the visit until it starts', async () => {
  const { time, answers, store, call, unread } = withTwoReplies()
  const open = async () => (await answers.openOptOuts(store.listOpenOptOuts())).map(({ waits }) => waits)
  expect(await open()).toEqual([true, true])
  call(ANA, MINUTE, 'answered', 300)
  await answers.settle('l')
  // Both replies are still listed, but no longer wait. Ana's own text from noon is the one left
  // unread, so a talk doesn't settle an ordinary text.
  expect([await open(), unread()]).toEqual([
    [false, false],
    [1, 0],
  ])
  // One millisecond after the visits start there is nothing left to cancel, so the replies leave
  // the list.
  time.now = NOON + 2 * DAY_MS + 1
  expect(await open()).toEqual([])
})

// The answer goes out at 2000 ms. If the text was read at 1000, the writer may have known it; if
// it was read only after a minute, the answer can't have been meant for it, however close the two
// are.
test.each([
  { readAt: 1000, isOpen: false },
  { readAt: MINUTE, isOpen: true },
])(
  'whether a text that was read after $readAt ms is open, if an answer went out after 2000: $isOpen',
  async (given) => {
    const { db, answers, text, asks } = practice()
    asks()
    text(ANA, 2000)
    // The third argument is the time at which the text was read, which is what this test varies.
    createThreadsStore(() => db).markRead(`l::${ANA}`, Infinity, NOON + given.readAt, false)
    expect(await answers.stillOpenTexts()).toHaveLength(Number(given.isOpen))
  },
)

test('a damaged text hides no other client who is still open', async () => {
  const { db, answers, text } = practice()
  for (const [from, body] of [
    [ANA, DAMAGED],
    [BEN, 'Hello?'],
  ] as const) {
    text(from, 0, { direction: 'inbound', status: 'new', sender_id: null, body })
    createThreadsStore(() => db).markRead(`l::${from}`, Infinity, NOON, false)
  }
  // Ana's text can't be opened, so nobody can tell whether it only said thanks. It stays listed,
  // and Ben's after it.
  expect((await answers.stillOpenTexts()).map(({ phone }) => phone)).toEqual([ANA, BEN])
})

test('what was written while this computer was offline doesn’t answer a text that arrived later', async () => {
  const { db, answers, text, asks } = practice()
  text(ANA, MINUTE, { sender_id: null })
  // Stored after the answer, though dated a minute before it. It was read at two minutes, later
  // than the answer, so it remains open.
  asks()
  createThreadsStore(() => db).markRead(`l::${ANA}`, Infinity, NOON + 2 * MINUTE, false)
  expect(await answers.stillOpenTexts()).toHaveLength(1)
})

// The whole text has to be courtesy. A wrong yes would take a client off the list of open texts,
// so a single unexpected word, as in "Thanks for the reminder, cancel", must give false.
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

// Here too one further sentence is enough for a no, since it may be what the client really needs
// to say.
test.each([
  ['Hi Dana, running 10 min late, so sorry!', true],
  ['I’m here', true],
  ['Running late. I can’t do this anymore', false],
])('whether “%s” only tells of an arrival: %s', (body, isOnly) => expect(isArrival(body)).toBe(isOnly))

test('a group text from elsewhere contacts nobody', async () => {
  const { answers, text } = practice()
  const told: unknown[] = []
  const { writtenAt } = answers
  // Records whom the module reports as contacted, with the time as an offset from noon.
  const elsewhere = createWrittenElsewhere({ writtenAt, textSent: (phone, at) => void told.push([phone, at - NOON]) })
  sendToBoth(text)
  for (const to of [ANA, BEN]) elsewhere.note(to, NOON + MINUTE)
  await elsewhere.tell()
  // Both numbers were noted, but each got only a copy of a group text, so neither is reported.
  expect(told).toEqual([])
  text(BEN, 5 * MINUTE, { body: 'I’ll call you tomorrow.' })
  elsewhere.note(BEN, NOON + 5 * MINUTE)
  await elsewhere.tell()
  expect(told).toEqual([[BEN, 5 * MINUTE]])
})

test('a client was reached when somebody wrote to them alone or talked with them', async () => {
  const { answers, text, call } = practice()
  // The result is keyed by the number just as it was asked for, though the database holds it in
  // another form. Without any contact this gives 0 - NOON.
  const reached = async () => ((await answers.lastContactAt(['(503) 555-0142'], 0))['(503) 555-0142'] ?? 0) - NOON
  text(ANA, 1, { sender_id: SERVICE })
  // Neither the service's text nor a call of 20 seconds counts as contact; the call of 300 seconds
  // below does.
  call(ANA, 2, 'answered', 20)
  expect(await reached()).toBe(-NOON)
  text(ANA, 3)
  expect(await reached()).toBe(3)
  call(ANA, 4, 'answered', 300)
  expect(await reached()).toBe(4)
})

test('whom a text didn’t reach stays listed until somebody sends it again, or marks it done', async () => {
  const { answers, releasedLines, text, call } = practice()
  const [CLEO, DEV] = ['+15035550143', '+15035550144']
  const closed = (name: string, hour: number) =>
    `Hi ${name}, we are closed tomorrow, so we can't see you at ${hour}:00.`
  // The wording is the same for each client apart from the name and the hour, which is how the
  // copies are recognised as one group text.
  text(ANA, 0, { body: closed('Ana', 9) })
  text(BEN, 200, { body: closed('Ben', 10), status: 'rejected' })
  text(CLEO, 400, { body: closed('Cleo', 11), status: 'rejected' })
  text(DEV, 20_000, { body: 'Your form is ready.', status: 'rejected' })
  const phones = async () => (await answers.unreachedByTexts()).map((group) => group.phones)
  // Ben's and Cleo's copies form one group. Ana's went out, so she isn't in it, and Dev's text,
  // with other words 20 seconds later, stands alone.
  expect(await phones()).toEqual([[BEN, CLEO], [DEV]])
  // Another day is closed, too.
  for (const [phone, status] of [
    [ANA, 'sent'],
    [BEN, 'rejected'],
  ] as const)
    text(phone, 30_000, { body: closed(phone, 9).replace('tomorrow', 'on Friday'), status })
  // Ben appears twice, as two different messages didn't reach him; each has to be dealt with by
  // itself.
  expect(await phones()).toEqual([[BEN, CLEO], [DEV], [BEN]])
  // The last group is the one about Friday. Marking its ids done leaves the earlier closing listed
  // for Ben.
  answers.markTextsDone((await answers.unreachedByTexts()).at(-1)?.ids ?? [])
  // What they talked about may have been something else.
  call(CLEO, MINUTE, 'answered', 300)
  // The same words waiting to be sent are enough to take Dev off the list.
  text(DEV, MINUTE, { body: 'Your form is ready.', status: 'scheduled' })
  expect(await phones()).toEqual([[BEN, CLEO]])
  // Once the line is released, the scheduled text no longer counts as sent again, so Dev is listed
  // once more.
  releasedLines.push('l')
  expect(await phones()).toEqual([[BEN, CLEO], [DEV]])
  answers.markTextsDone((await answers.unreachedByTexts()).flatMap(({ ids }) => ids))
  expect(await phones()).toEqual([])
})

test('a client who never read that their visit is cancelled is named after a holiday, whatever else was written', async () => {
  const { time, answers, text } = practice()
  const cancelled = 'Your visit on January 5 is cancelled.'
  text(ANA, 0, { body: cancelled, status: 'rejected' })
  text(ANA, MINUTE, { body: 'A time on January 7 is free.', status: 'rejected', sender_id: SERVICE })
  text(ANA, 2 * MINUTE, { body: 'Your bill is ready.', status: 'scheduled' })
  text(ANA, 4 * MINUTE, { body: 'Thanks for the form.' })
  // Thirteen days later, as after a long holiday, the notice must still be found.
  time.now = NOON + 13 * DAY_MS
  const unreached = async () => (await answers.unreachedByTexts()).map(({ body }) => body)
  // `toContain`, because other texts that failed may be listed as well; only the cancellation
  // matters here.
  expect(await unreached()).toContain(cancelled)
  text(ANA, DAY_MS, { body: cancelled })
  // The same words, this time sent, end it, which the other texts to Ana did not.
  expect(await unreached()).not.toContain(cancelled)
})

test('what a blocked number sends waits for nobody, until the number is allowed again, perhaps days later', async () => {
  const { start, answers, blocked, asks, unread } = practice()
  const id = asks(BLOCKED)
  // Nobody has replied, yet a blocked number's text counts as answered, so that it waits for no
  // one.
  expect(await answers.isAnswered(id)).toBe(true)
  await answers.settle('l')
  expect(unread()).toBe(0)
  blocked.clear()
  // Settling works in both directions: once the number is allowed, a new answers object makes the
  // text unread again and reports the line as changed.
  expect(await start().settle('l')).toEqual(['l'])
  expect(unread()).toBe(1)
})

test('a text that somebody opened while its number was blocked doesn’t become unread again, but is still open', async () => {
  const { db, answers, blocked, asks, unread } = practice()
  const id = asks(BLOCKED)
  await answers.settle('l')
  // Somebody really opens the text here, unlike `settle` above, which only stops it from waiting.
  // That difference decides whether it may become unread again.
  createThreadsStore(() => db).markRead(`l::${BLOCKED}`, Infinity, NOON, false)
  blocked.clear()
  await answers.settle('l')
  // No unread text, but the same id among the open ones: reading it was no answer to it.
  expect([unread(), (await answers.stillOpenTexts()).map((text) => text.id)]).toEqual([0, [id]])
})
