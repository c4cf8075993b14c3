/*
 * Tests which of a client's seven contacts still need somebody, and which are merely open, after
 * something has happened. practice() fills a test database with the contacts at noon, each case
 * acts on it through the returned helpers, and lists() then lets the answers settle before it
 * collects names from calls, opt-outs and texts. Arrays are compared by position, so the expected
 * names must stand in the order in which lists() gathers them, which is that of ALL.
 */
import { expect, test } from 'vitest'

import { createCallbacksStore } from '#main/calls/feed/callbacksStore.ts'
import { createCallsStore } from '#main/calls/feed/callsStore.ts'
import { createVoicemailsStore } from '#main/calls/history/voicemailsStore.ts'
import { createRepliesStore } from '#main/calls/waiting/repliesStore.ts'
import { createTestStandings } from '#main/calls/waiting/testStandings.ts'
import { createTestDatabase } from '#main/core/database/testDatabase.ts'
import { newTextId } from '#main/lines/textIds.ts'
import type { OpenOptOut } from '#shared/messages/messages.ts'
import { isStillOpen } from '#shared/messages/waiting.ts'
import { HOUR_MS, MINUTE_MS } from '#shared/time/day.ts'

import { createAnswers } from './answersCore.ts'
import { createAnswersStore } from './answersStore.ts'
import { createThreadsStore } from './threadsStore.ts'

/**
 * Serves as the id of her conversation too, because text() stores the number as both id and phone.
 */
const ANA = '+15035550142'
const BEN = '+15035550199'
const NOON = Date.parse('2026-12-01T12:00:00Z')

/** Ana has turned to the practice in every way, at noon and on the same line. */
function practice({ isShared = false } = {}) {
  const { getDb } = createTestDatabase()
  const db = getDb()
  db.exec(
    `INSERT INTO lines (id, practice_id, telnyx_number, display_name, created_at) VALUES ('front', '', '', '', 0)`,
  )
  // Fixed at 15:00, so that what the cases do, at 14:00 at the latest, already lies in the past.
  const now = () => NOON + 3 * HOUR_MS
  // The lookup gives the same contact whatever it is asked; only isShared varies between cases.
  const { followUps, standings } = createTestStandings(getDb, now, () => ({ id: 'ana', isShared }))
  const calls = createCallsStore(getDb)
  const answers = createAnswers({
    store: createAnswersStore(getDb),
    replies: createRepliesStore(getDb),
    followUps,
    whoIsBlocked: async () => null,
    open: async (sealed) => sealed.toString(),
    knownSince: () => 0,
    releasedLines: () => [],
    now,
  })
  const threads = createThreadsStore(getDb)

  function call(
    id: string,
    outcome: string,
    { line_id = 'front', out = false, seconds = 0, at = 0, columns = {} } = {},
  ) {
    // Ana's number goes on the caller's side or the called side, depending on the direction.
    const [from_number, to_number] = out ? ['', ANA] : [ANA, '']
    const direction = out ? 'outbound' : 'inbound'
    calls.saveCall({
      id,
      line_id,
      direction,
      from_number,
      to_number,
      duration_s: seconds,
      outcome,
      created_at: NOON + at,
    })
    // Sets what isn't passed to saveCall above, such as the transfer of the call that was put
    // through.
    calls.setColumns(id, columns)
  }
  function text(id: string, to: string, at: number, more: { isTheirs?: boolean; sendAt?: number } = {}) {
    // Only the first text to a number creates the conversation. Later ones meet the conflict and
    // leave the counter alone, so Ana's stays 1 after an answer until something else changes it.
    db.prepare(
      `INSERT INTO conversations (id, line_id, contact_phone, contact_phone_norm, unread_count)
       VALUES (?, 'front', ?, ?, ?) ON CONFLICT DO NOTHING`,
    ).run(to, to, to, Number(more.isTheirs ?? false))
    // Written directly, because addPending would leave an outgoing text pending, while the cases
    // need one that has been sent.
    db.prepare(
      `INSERT INTO messages (id, conversation_id, direction, body_enc, status, created_at, send_at, sender_id)
       VALUES (?, ?, ?, 'Can we talk?', ?, ?, ?, ?)`,
    ).run(
      id,
      to,
      more.isTheirs ? 'inbound' : 'outbound',
      more.isTheirs ? 'new' : 'sent',
      NOON + at,
      more.sendAt ?? null,
      more.isTheirs ? null : 'kivo:dana',
    )
  }

  call('crisis', 'crisis_escalated')
  call('callback', 'ai_handled')
  // Linked to its call by callId, and reported in the lists under that call's id.
  createCallbacksStore(getDb).add({
    id: 'asked',
    lineId: 'front',
    callId: 'callback',
    callerPhone: ANA,
    bestTime: null,
    department: null,
    detailsEnc: null,
    createdAt: NOON,
  })
  // Never stored, but handed to openOptOuts in lists(). It starts at 16:00, one hour after the
  // test's now.
  const cancel = { line_id: 'front', contact_phone: ANA, created_at: NOON, starts_at: now() + HOUR_MS } as OpenOptOut
  call('voicemail', 'voicemail')
  calls.addVoicemail({ id: 'v', call_id: 'voicemail', audio: 'x', duration_s: 9 })
  call('missed', 'missed')
  call('put through', 'ai_handled', { columns: { ai_transfer: '{"status":"missed"}' } })
  text('text', ANA, 0, { isTheirs: true })

  /** What Ana has in each of the two lists. */
  async function lists() {
    // Comes first, so that whatever the case did is taken into account before anything is read.
    await answers.settle('front')
    const rows = (await standings()).present(
      ['crisis', 'callback', 'voicemail', 'missed', 'put through'].flatMap((id) => calls.get(id) ?? []),
    )
    // A call counts when it waits itself or when the callback request attached to it does, and is
    // named once either way.
    const needYou = rows.flatMap(({ id, waits, callback }) => (waits || callback?.waits ? id : []))
    const open = rows.flatMap(({ id, ended_by }) => (isStillOpen(ended_by) ? id : []))
    // Not a call, so it is appended by hand, and before the text to keep the order of ALL.
    if ((await answers.openOptOuts([cancel])).some(({ waits }) => waits)) needYou.push('cancel')
    if (threads.conversation(ANA)?.unread_count === 1) needYou.push('text')
    open.push(...(await answers.stillOpenTexts()).map(({ id }) => id))
    return { needYou, open }
  }
  function readAll(at: number) {
    createVoicemailsStore(getDb).markListened('v', NOON + at)
    threads.markRead(ANA, Infinity, NOON + at, false)
  }
  return { db, threads, call, text, readAll, lists }
}

type Practice = ReturnType<typeof practice>

const ALL = ['crisis', 'callback', 'voicemail', 'missed', 'put through', 'cancel', 'text']
const without = (...ended: string[]) => ALL.filter((one) => !ended.includes(one))
const CALLED = ['missed', 'put through']
const SAID = ['voicemail', 'text']
const later = 30 * MINUTE_MS

test.each<{
  after: string
  happens: (practice: Practice) => unknown
  needYou: string[]
  open?: string[]
  isShared?: true
}>([
  { after: 'nothing', happens: () => {}, needYou: ALL },
  { after: 'being read and heard', happens: ({ readAll }) => readAll(9), needYou: without(...SAID), open: SAID },
  {
    after: 'a call back in vain',
    // Nobody answers, so the missed calls stop needing somebody but stay open.
    happens: ({ call }) => call('out', 'no_answer', { out: true, at: later }),
    needYou: without(...CALLED),
    open: CALLED,
  },
  {
    after: 'an answered call of a minute',
    happens: ({ call }) => call('out', 'answered', { out: true, seconds: 60, at: later }),
    needYou: without(...CALLED),
  },
  {
    after: 'a talk',
    // Incoming and five minutes long, where the call above was outgoing and lasted one. It ends
    // the callback, the voicemail and the cancellation too, but not the unread text.
    happens: ({ call }) => call('in', 'answered', { seconds: 300, at: later }),
    needYou: ['crisis', 'text'],
  },
  {
    after: 'being read and heard, and a talk',
    // The array is evaluated from left to right, so reading comes first, 9 ms after noon, and the
    // talk follows at 12:30.
    happens: ({ readAll, call }) => [readAll(9), call('in', 'answered', { seconds: 300, at: later })],
    needYou: ['crisis'],
  },
  {
    after: 'a talk on another line',
    // Ends the callback and the cancellation as on the same line, but leaves the voicemail and the
    // text.
    happens: ({ call }) => call('in', 'answered', { seconds: 300, at: later, line_id: 'billing' }),
    needYou: ['crisis', ...SAID],
  },
  {
    after: 'being read and heard, and a talk on another line',
    happens: ({ readAll, call }) => [
      readAll(9),
      call('in', 'answered', { seconds: 300, at: later, line_id: 'billing' }),
    ],
    needYou: ['crisis'],
    open: SAID,
  },
  {
    after: 'a talk on a number that several contacts have',
    // The same talk as in “a talk”, yet it ends only the missed calls, because the number doesn't
    // tell which contact spoke.
    happens: ({ call }) => call('in', 'answered', { seconds: 300, at: later }),
    isShared: true,
    needYou: without(...CALLED),
  },
  {
    after: 'an answer, before anybody heard the voicemail',
    happens: ({ text }) => text('a', ANA, later),
    needYou: ['crisis', 'callback', 'voicemail', 'cancel'],
  },
  {
    after: 'being read and heard, and an answer',
    happens: ({ readAll, text }) => [readAll(9), text('a', ANA, later)],
    needYou: ['crisis', 'callback', 'cancel'],
  },
  {
    after: 'an answer that was scheduled since, and has gone out',
    // The id is made from 12:30, while the row says 14:00 for both sending and creation, so the
    // case keeps the two times apart.
    happens: ({ readAll, text }) => [
      readAll(9),
      text(`sms_out_${newTextId(NOON + later, true, true)}`, ANA, 2 * HOUR_MS, { sendAt: NOON + 2 * HOUR_MS }),
    ],
    needYou: ['crisis', 'callback', 'cancel'],
  },
  {
    after: 'a group text',
    // Two texts one millisecond apart to different numbers count as one group text, which ends
    // nothing for Ana.
    happens: ({ text }) => [text('a', ANA, later), text('b', BEN, later + 1)],
    needYou: ALL,
  },
  {
    after: '“Done”',
    happens({ db, threads }) {
      threads.markRead(ANA, Infinity, NOON + 9, true)
      // Sets the columns directly for calls and callback requests. Nothing is written for the
      // cancellation, which is why it alone remains.
      db.exec(`UPDATE calls SET done_at = created_at + 99999, crisis_handled_at = 1;
        UPDATE callback_requests SET done_at = 1`)
    },
    needYou: ['cancel'],
  },
])('after $after, $needYou need you, and $open are still open', async ({ happens, needYou, open = [], isShared }) => {
  // Without isShared the argument is undefined, and the default of practice() applies.
  const here = practice(isShared && { isShared })
  happens(here)
  expect(await here.lists()).toEqual({ needYou, open })
})
