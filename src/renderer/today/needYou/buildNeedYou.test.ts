/*
 * Pins down who appears in the waiting list, in which order and with which words. The long table
 * feeds small inputs through `buildNeedYou` and `rowDetail` together, so it breaks when either the
 * merging or the wording changes. The later tests look at the rows themselves: lines of other
 * people, waiting times, crises and callbacks that belong together, and what may be marked done.
 * The fixtures share one phone number on purpose, because the number is what joins events into one
 * row.
 */
import { expect, test } from 'vitest'

import { buildCallItems } from '#renderer/calls/model/callItems.ts'
import { tabCounts } from '#renderer/calls/model/callList.ts'
import { TEST_CALLER, testCall } from '#renderer/calls/model/testCalls.ts'
import { testConversation } from '#renderer/messages/testTexts.ts'
import type { CallbackRequest, VoicemailRecord } from '#shared/calls/callHistory.ts'
import type { OpenOptOut, UnreadText } from '#shared/messages/messages.ts'
import type { SecureChatSession } from '#shared/messages/secureChat.ts'
import type { WebChatContact } from '#shared/messages/webChat.ts'
import { DAY_MS } from '#shared/time/day.ts'

import { buildNeedYou, type NeedYouInput } from './buildNeedYou.ts'
import { doneActionFor } from './doneActionFor.ts'
import { crisisWords, rowDetail, visitorTitle } from './needYouWords.ts'

/**
 * An input in which nobody waits. Each test spreads its own sources over it, so whatever row comes
 * out stems from those.
 */
const NONE = { calls: [], voicemails: [], conversations: [], secureChats: [], callbacks: [], optOuts: [], now: 5000 }
const missed = testCall({ waits: 'missed' })
/**
 * Differs from `missed` in its id, so that both can stand in one input and a callback can point to
 * this one.
 */
const crisis = testCall({ id: 'crisis', outcome: 'crisis_escalated', crisis_status: 'caller_left', waits: 'crisis' })
/**
 * An outbound call of 40 seconds to the same client. At 4000 it comes after the texts, which
 * arrive at 3000 unless a test says otherwise, and so it counts as a follow-up to them.
 */
const mailbox = testCall({
  id: 'out',
  direction: 'outbound',
  to_number: TEST_CALLER,
  created_at: 4000,
  outcome: 'answered',
  duration_s: 40,
})
const left = testCall({ outcome: 'voicemail', waits: 'voicemail' })
/**
 * Belongs to `left` through `call_id`, the id that `testCall` gives by default. A copy of `left`
 * with another id has no recording here, though it still counts as a voicemail.
 */
const voicemail = { call_id: 'call', from_number: TEST_CALLER, duration_s: 42 } as VoicemailRecord
/**
 * Seven in the evening of 3 January 2027, a Sunday, in local time. The test that uses it adds a
 * missed call one day later: the row moves on to Monday, but “tomorrow” must still be read from
 * Sunday.
 */
const SUNDAY = new Date(2027, 0, 3, 19).getTime()
/**
 * The id joins number and body, so two different texts from one number are two conversations, as
 * if they had come to two lines.
 */
const text = (contact_phone: string, body = 'Hello', more: Partial<UnreadText> = {}) =>
  testConversation({
    id: contact_phone + body,
    contact_phone,
    unread_count: 1,
    unread_texts: [{ body, at: 3000, ...more }],
  })
/**
 * Meets each condition that `addTexts` sets for a “Cancel”. Its time, 10, is older than that of
 * the texts and calls, so where it comes first, its kind put it there and not its age.
 */
const cancel = {
  keyword: 'cancel',
  appointment_hint: true,
  contact_phone: TEST_CALLER,
  created_at: 10,
  starts_at: null,
  waits: true,
} as OpenOptOut
/**
 * Has no phone number, so its row stands alone unless a test adds one. `done_at` must be null, as
 * any other value leaves the callback out.
 */
const byEmail = { id: 'b', caller_email: 'a@example.com', reason: 'I can’t go on', done_at: null } as CallbackRequest
/**
 * Fixes the start and the mention of a crisis, and leaves open what the row says in between.
 */
const FLAGGED = expect.stringMatching(/^Caller hung up before connecting. .* possible crisis/)

// Each case has a name, the sources that differ from `NONE`, and the expected detail of each row
// from top to bottom. An empty list means that nobody waits.
test.each<[string, Partial<NeedYouInput>, unknown[]]>([
  ['a missed call waits', { calls: [missed] }, ['Missed call · no voicemail']],
  ['one that somebody dealt with doesn’t', { calls: [testCall({ ended_by: 'done' })] }, []],
  [
    'a call, its voicemail and a text make one row',
    { calls: [left], voicemails: [voicemail], conversations: [text('5035550142')] },
    ['“Hello” · Missed call · voicemail 0:42'],
  ],
  [
    'each voicemail counts, as one that was heard leaves the others',
    { calls: [left, { ...left, id: 'again' }], voicemails: [voicemail] },
    ['2 missed calls · 2 voicemails'],
  ],
  ['a voicemail that can’t be played here yet is named', { calls: [left] }, ['Missed call · voicemail']],
  [
    'a crisis outranks the same client’s later text',
    { calls: [crisis], conversations: [text(TEST_CALLER)] },
    [FLAGGED],
  ],
  [
    'whoever called since, and reached perhaps only a mailbox, is named with the length',
    {
      calls: [{ ...crisis, called_back_by_name: 'Sam Okafor' }, mailbox, { ...mailbox, to_number: '+15035550199' }],
      conversations: [text('+15035550199')],
    },
    [expect.stringContaining('connecting. Sam called, 0:40. The AI'), '“Hello” · called back, 0:40'],
  ],
  [
    'so is whoever has asked about a “Cancel”',
    { calls: [mailbox], optOuts: [cancel] },
    ['Client replied Cancel: check their appointment · called back, 0:40'],
  ],
  [
    'about one whose client somebody has talked with, Today asks no more',
    { optOuts: [{ ...cancel, waits: false }] },
    [],
  ],
  [
    'nobody seems to have answered a client who has tried again since',
    { calls: [{ ...missed, created_at: 4500 }, mailbox], conversations: [text(TEST_CALLER)] },
    ['“Hello” · Missed call · no voicemail'],
  ],
  [
    'whom a colleague is calling right now isn’t said not to answer',
    { calls: [{ ...mailbox, outcome: 'ringing', duration_s: 0 }], conversations: [text(TEST_CALLER)] },
    ['“Hello” · called back'],
  ],
  [
    'a website visitor’s words stand beside whoever wants to be called back',
    {
      visitors: [{ id: 'v', phone: TEST_CALLER, message: 'I am not safe', created_at: '2026-12-01' } as WebChatContact],
      conversations: [text('+15035550199')],
    },
    ['“I am not safe” · Website chat', '“Hello”'],
  ],
  [
    'the texts of a client are quoted in their order, whatever line they came to',
    {
      conversations: [text(TEST_CALLER, 'Cancel', { at: 4000 }), text(TEST_CALLER, 'Hello?', { at: 2000 })],
      optOuts: [cancel],
    },
    ['“Hello?” “Cancel” · Client replied Cancel: check their appointment · 2 unread texts'],
  ],
  [
    'of long ones, the end shows',
    { conversations: [text(TEST_CALLER, `${'So tired. '.repeat(40)}I took all the pills`)] },
    [expect.stringMatching(/^“….{250,} I took all the pills”$/)],
  ],
  [
    'of several, the oldest gives way',
    {
      conversations: [
        text(TEST_CALLER, 'Is parking free?', { at: 1000 }),
        text(TEST_CALLER, 'Please call me at work', { at: 2000 }),
        text(TEST_CALLER, 'x'.repeat(292), { at: 3000 }),
      ],
    },
    [`“…at work” “${'x'.repeat(292)}” · 3 unread texts`],
  ],
  [
    'the time at which a client wants to be called names the day on which they said it',
    {
      callbacks: [{ ...byEmail, caller_phone: TEST_CALLER, created_at: SUNDAY, best_time: 'tomorrow', reason: null }],
      calls: [{ ...missed, created_at: SUNDAY + DAY_MS }],
    },
    ['Wants a call back · Sun: “tomorrow” · Missed call · no voicemail'],
  ],
  [
    'whoever rang in vain and was invited to a secure chat has been answered',
    {
      calls: [missed],
      secureChats: [
        { line_id: missed.line_id, patient_phone: TEST_CALLER, created_at: 2000, unread_count: 0 } as SecureChatSession,
      ],
    },
    [],
  ],
  [
    'a picture without words has none to quote',
    { conversations: [text(TEST_CALLER, ''), text('+15035550199', 'My card', { at: 2000 }), text('+15035550199', '')] },
    ['New text', '“My card” · 2 unread texts'],
  ],
  [
    'a voicemail isn’t hidden by what is more pressing',
    { calls: [left], voicemails: [voicemail], optOuts: [cancel] },
    ['Client replied Cancel: check their appointment · Missed call · voicemail 0:42'],
  ],
  [
    'nor is what they asked the AI receptionist',
    { callbacks: [{ ...byEmail, caller_phone: TEST_CALLER }], optOuts: [cancel] },
    ['Client replied Cancel: check their appointment · Wants a call back · “I can’t go on”'],
  ],
  [
    'a number abroad is not the US number with the same last digits',
    { conversations: [text('+442079460958'), text('+12079460958')] },
    ['“Hello”', '“Hello”'],
  ],
  [
    'kinds are ranked before times',
    { conversations: [text('+15035550199')], optOuts: [cancel], callbacks: [byEmail] },
    ['Client replied Cancel: check their appointment', 'Wants an email back · “I can’t go on”', '“Hello”'],
  ],
])('%s', (_name, input, details) => {
  // Comparing whole arrays checks the number of rows and their order along with the words.
  expect(buildNeedYou({ ...NONE, ...input }).map((row) => rowDetail(row))).toEqual(details)
})

test('what waits on a line of others isn’t this person’s, but whoever runs the practice sees its crises', () => {
  // Spread over every entry below, so that each source is tested with a line that belongs to
  // somebody else.
  const theirs = { line_id: 'sams' }
  // The missed call and the crisis come from the same client. If the missed call weren't dropped
  // for an admin, it would show in the crisis row's words.
  const input = {
    calls: [
      { ...missed, ...theirs },
      { ...crisis, ...theirs },
    ],
    voicemails: [],
    conversations: [{ ...text('+15035550199'), ...theirs }],
    secureChats: [{ session_id: 's', unread_count: 1, ...theirs } as SecureChatSession],
    callbacks: [{ ...byEmail, ...theirs }],
    optOuts: [{ ...cancel, ...theirs }],
    linesOfOthers: new Set(['sams']),
    now: 5000,
  }
  expect(buildNeedYou(input)).toEqual([])
  expect(buildNeedYou({ ...input, admin: true }).map((row) => rowDetail(row))).toEqual([FLAGGED])
  // The call list has its own count, which must follow the same rule: the admin's 1 is the crisis,
  // and the missed call adds nothing.
  const counted = (admin: boolean) => tabCounts(buildCallItems(input.calls, [], input.linesOfOthers, admin)).missed
  expect([counted(false), counted(true)]).toEqual([0, 1])
})

test('whoever calls or writes again has been waiting since the first time', () => {
  // The newest text is from 4000, but the client has had unread texts since 900. The row needs
  // both times: one to sort by and one for the length of the wait.
  const again = { ...text(TEST_CALLER, 'Hello?', { at: 4000 }), unread_since: 900 }
  expect(buildNeedYou({ ...NONE, conversations: [again] })).toMatchObject([{ at: 4000, since: 900 }])
  // The missed call at 500 opens the row. The text then moves `at` to 4000, while `since` keeps
  // the smaller of 500 and 900.
  expect(
    buildNeedYou({ ...NONE, conversations: [again], calls: [testCall({ waits: 'missed', created_at: 500 })] }),
  ).toMatchObject([{ at: 4000, since: 500 }])
})

test('who asked in a crisis to be called at another number has one row, with both', () => {
  // Another number than the one that the crisis call came from. Joined by number alone, this wish
  // would get a row of its own.
  const asked = { id: 'b', phone: '+15035550199', best_time: null, waits: true }
  const callbacks = [{ ...byEmail, call_id: crisis.id, caller_phone: asked.phone, created_at: 1 }]
  // The newer crisis call leads the row but carries no wish, so `callBackTo` has to come from the
  // older one.
  const again = { ...crisis, id: 'again', created_at: 2000 }
  expect(buildNeedYou({ ...NONE, calls: [again, { ...crisis, callback: asked }], callbacks })).toMatchObject([
    { kind: 'crisis', phone: TEST_CALLER, crisis: { callBackTo: asked.phone }, callback: { reason: byEmail.reason } },
  ])
})

test('a client who asked for a call back three times, or called in a crisis twice, is done with one mark', () => {
  // The newer call, at 2000, becomes the crisis of the row, and the older one moves to `earlier`,
  // so that one mark can cover both.
  const calls = [crisis, { ...crisis, id: 'again', created_at: 2000 }]
  expect(buildNeedYou({ ...NONE, calls })).toMatchObject([
    { crisis: { callId: 'again', earlier: [{ callId: 'crisis' }] } },
  ])
  // Out of order on purpose: created at 1, 3 and 2, they must come back as b3, b2, b1.
  const callbacks = [1, 3, 2].map((at) => ({ ...byEmail, id: `b${at}`, caller_phone: TEST_CALLER, created_at: at }))
  expect(buildNeedYou({ ...NONE, callbacks })).toMatchObject([{ callback: { id: 'b3', allIds: ['b3', 'b2', 'b1'] } }])
  // Another wish, or another client who stays at the same place, shows once this is done.
  for (const more of [{ reason: 'Reschedule' }, { called_from: '+15035550178' }]) {
    // The newest of the four, so it takes the row. The three older ones differ from it in reason
    // or in calling number, and must stay out of `allIds`, or marking this one done would close
    // them unread.
    const other = { ...byEmail, id: 'b4', caller_phone: TEST_CALLER, created_at: 4, ...more }
    expect(buildNeedYou({ ...NONE, callbacks: [...callbacks, other] })).toMatchObject([
      { callback: { allIds: ['b4'] } },
    ])
  }
})

test('what a row may hide can’t be marked done unread: one of several texts, a long one’s end, or a chat without a message', () => {
  // A row can be marked done where `doneActionFor` gives an action, and not where it gives null.
  const canBeDone = (input: Partial<NeedYouInput>) =>
    buildNeedYou({ ...NONE, ...input }).map((row) => doneActionFor(row) !== null)
  // `unread_count` is set apart from the quoted texts: with 2, the row has one text to show and
  // knows of another that it can't.
  const texts = (unread_count: number, body = 'Is parking free?') => ({
    conversations: [{ ...text(TEST_CALLER, body), unread_count }],
  })
  const visitor = (message: string | null) => ({
    visitors: [{ id: 'v', phone: TEST_CALLER, message, created_at: '2026-12-01' } as WebChatContact],
  })
  // One short text, or a visitor's short message, is shown whole, so whoever marks it done has
  // seen it.
  for (const shown of [texts(1), visitor('I need a receipt')]) expect(canBeDone(shown)).toEqual([true])
  // The long body has 400 characters, more than a row quotes.
  for (const hidden of [texts(2), texts(1, 'So tired. '.repeat(40)), visitor(null)])
    expect(canBeDone(hidden)).toEqual([false])
})

// The cases are a stranger at a client's number, a first name that fits one of two owners, and one
// that fits the only owner. Only the last is completed to the full name.
test.each([
  { name: 'Vera Okoro', owners: ['Kate O’Neill'], title: 'Vera Okoro (Kate O’Neill’s number)' },
  { name: 'Lena', owners: ['Samira Haddad', 'Lena Haddad'], title: 'Lena' },
  { name: 'Kate', owners: ['Kate O’Neill'], title: 'Kate O’Neill' },
])('a website visitor called $name, at the number of $owners, is “$title”', ({ name, owners, title }) =>
  expect(visitorTitle(name, owners)).toBe(title),
)

test('a relative’s words on the website aren’t given as those of whoever called in a crisis', () => {
  // Shares the number of the crisis call, so both land in one row although two people are
  // speaking.
  const visitor = {
    phone: TEST_CALLER,
    visitor_name: 'Liam Ellis',
    message: 'Don’t tell Jordan',
    created_at: '2026-12-01',
  }
  const rows = buildNeedYou({ ...NONE, calls: [crisis], visitors: [visitor as WebChatContact] })
  // The words must name the visitor who wrote them, and the client only as the owner of the
  // number.
  expect(rows.map((row) => crisisWords(row, ['Jordan Ellis']))).toEqual([
    'Liam Ellis (Jordan Ellis’ number): “Don’t tell Jordan”',
  ])
})
