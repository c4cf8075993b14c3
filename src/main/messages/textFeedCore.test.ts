/*
 * Runs the feed of texts end to end against a test database: rows are sealed with a line's key,
 * read as a page from the feed, and checked in the stored threads and in what was told to contacts
 * or raised as notices. The helper computer() wires the feed to stores and recorders that share
 * one database, and its read() plays one page. Reading an id for the first time stores it, while
 * reading it again only updates what is stored, so many tests read the same id twice. Fixed times
 * stand in for the clock, and a sign-out is played by emptying the tables of messages and
 * conversations.
 */
import { expect, test, vi } from 'vitest'

import { generateLineKeypair, sealPayload } from '#main/core/crypto/lineSealedBox.ts'
import { createTestDatabase } from '#main/core/database/testDatabase.ts'
import { createFieldEncryption } from '#main/core/secrets/fieldEncryptionCore.ts'
import { envelopeFromApi } from '#main/lines/feed/feedRecords.ts'
import { createOpenSealed } from '#main/lines/feed/openSealed.ts'
import { keepSettled, settledAmong } from '#main/lines/feed/settledStore.ts'
import { DAY_MS } from '#shared/time/day.ts'

import { createAnswersStore } from './answersStore.ts'
import { createTextFeed } from './textFeedCore.ts'
import { createTextFeedStore } from './textFeedStore.ts'
import { createRefusedInGroup, createSentNotice, createTextNotices, createUnsentNotice } from './textNotices.ts'
import { createThreadsStore } from './threadsStore.ts'

const NOON = Date.parse('2026-12-01T12:00:00Z')
/**
 * One hour after NOON, so 13:00 UTC. The clock given to the feed stays at NOON, which keeps a text
 * planned for LATER in the future throughout a test.
 */
const LATER = NOON + 3_600_000
const MAYA = '+15035550142'

/** A computer that holds a line's key and receives texts from its feed. */
function computer() {
  const { getDb } = createTestDatabase()
  // Versions 1 to 3 can be opened here. Any other version that an item asks for gets a key pair
  // this computer doesn't hold.
  const pairs = [3, 2, 1].map((version) => ({ ...generateLineKeypair(), version }))
  const fields = createFieldEncryption({
    keychain: { getSecret: async () => null, setSecret: async () => {} },
    practiceWritesAreClosed: () => false,
    info: () => {},
  })
  // Collects calls in the order they were made, each as an array that starts with its kind:
  // 'sent', 'consent' or 'refused'. Tests compare or filter it by that first word.
  const told: unknown[] = []
  const notices: { title: string; body: string }[] = []
  const store = createTextFeedStore(getDb)
  const { processSmsMessages } = createTextFeed({
    store,
    ...createOpenSealed({ getKeypair: () => null, getAllKeypairs: () => pairs }),
    fields,
    written: (to, at) => void told.push(['sent', to, at]),
    events: () => ({ textingConsent: (phone, meta) => void told.push(['consent', phone, meta]) }),
    notifyStored: () => {},
    fetchAgain: () => {},
    // Reads the settled ids from the same database. Signing out below leaves that table alone, so
    // a text opened earlier is still known as opened when it is read again.
    openedHere: (ids) => settledAmong(getDb(), ids, 'opened'),
    // In these tests a group text is any whose id starts with a plus sign, so a test makes one by
    // using the phone number as its id.
    isPartOfGroupText: (id) => id.startsWith('+'),
    refused: async (_practice, texts) => void told.push(['refused', ...texts.map((text) => text.contact_phone)]),
    refusedInGroup: createRefusedInGroup(
      createUnsentNotice({ notify: ({ title, body }) => notices.push({ title, body }), nameOf: async () => 'Maya' }),
      () => {},
    ),
    sentAnyway: createSentNotice(
      { notify: ({ title, body }) => notices.push({ title, body }), nameOf: async () => 'Maya' },
      'had gone out',
    ),
    now: () => NOON,
    announceText: createTextNotices({
      isAnswered: async () => false,
      isUnread: () => true,
      notify: ({ title, body }) => notices.push({ title, body }),
      nameOf: async () => null,
      lineLabel: () => 'Front desk',
      warn: () => {},
    }),
    warn: () => {},
  })
  // Read through a function by the feed each time it asks, so leave() takes effect on a page that
  // is already being processed.
  let isCurrent = true

  interface Item {
    id: string
    text?: object
    meta?: object
    at?: number
    hash?: string
    /** Whose key it is sealed to, and whose it names. */
    version?: number
    names?: number
  }
  // Seals each item, turns it into a feed envelope and processes them all as one page. Returns the
  // map of ids that must be read again. Unless an item says otherwise, it is created at NOON and
  // sealed with version 1; the version it names is separate, so a test can make the two disagree.
  const read = (items: Item[], announce = true) =>
    processSmsMessages(
      items.flatMap(({ id, text = {}, meta = {}, at = NOON, hash, version = 1, names }) => {
        // An unknown version, such as 4, gets a fresh pair whose private half is thrown away,
        // which makes the text unreadable on this computer.
        const key = pairs.find((pair) => pair.version === version) ?? generateLineKeypair()
        const sealed = sealPayload(text, key.publicKey)
        const created_at = new Date(at).toISOString()
        const row = {
          envelope_id: id,
          type: 'sms_message',
          created_at,
          meta,
          key_version: names,
          from_hash: hash,
          ...sealed,
        }
        // An envelope that comes back as null is dropped from the page, because flatMap flattens
        // the empty array away.
        return envelopeFromApi(row, 'l1', NOON) ?? []
      }),
      { practiceId: 'willow', announce, isCurrent: () => isCurrent },
    )
  const rows = createThreadsStore(getDb)
  /** Everything of the practice goes, and the next sign-in brings it again. */
  const signOut = () => getDb().exec('DELETE FROM messages; DELETE FROM conversations')
  return { read, store, rows, told, notices, getDb, fields, signOut, leave: () => (isCurrent = false) }
}

const fromMaya = { direction: 'inbound', from_number: MAYA, body: 'Can we talk?' }
/**
 * The sender id matters: an outbound text without one is stored as sent by the service itself, and
 * such texts aren't reported to contacts as written by somebody.
 */
const toMaya = { direction: 'outbound', to_number: MAYA, body: 'Of course.', sender_id: 'kivo:sam' }

test.each([
  { why: 'a client’s text', text: fromMaya, stands: 'new' },
  { why: 'a colleague’s text that nobody reports as delivered', text: toMaya, stands: 'sent' },
  {
    why: 'a colleague’s text that its client got later',
    text: toMaya,
    meta: { delivery_status: 'sent' },
    next: 'delivered',
    stands: 'delivered',
  },
  { why: 'one that the carrier refused', text: toMaya, meta: { delivery_status: 'failed' }, stands: 'rejected' },
  {
    why: 'one that the carrier refused after a while',
    text: toMaya,
    meta: { delivery_status: 'sent' },
    next: 'failed',
    stands: 'rejected',
  },
  { why: 'an automatic text on its way', text: toMaya, meta: { automatic: 'missed_call_text' }, stands: 'sent' },
  {
    why: 'an automatic text that its client has read, and no later failure',
    text: toMaya,
    meta: { automatic: 'missed_call_text', delivery_status: 'read' },
    next: 'failed',
    stands: 'delivered',
  },
  {
    why: 'an automatic text that failed later',
    text: toMaya,
    meta: { automatic: 'appointment_reminder', delivery_status: 'sent' },
    next: 'failed',
    stands: 'rejected',
  },
  {
    why: 'a text for later',
    text: toMaya,
    meta: { send_at: LATER, delivery_status: 'scheduled' },
    stands: 'scheduled',
  },
  {
    why: 'a text for later that has left stands at its time',
    text: toMaya,
    meta: { send_at: LATER, delivery_status: 'scheduled' },
    next: 'delivered',
    stands: 'delivered',
    at: LATER,
  },
  {
    why: 'a text for later that the carrier refused after it left',
    text: toMaya,
    meta: { send_at: LATER, delivery_status: 'sent' },
    next: 'failed',
    stands: 'rejected',
    at: LATER,
  },
  {
    why: 'a text for later whose copy came after it left',
    text: toMaya,
    meta: { send_at: LATER, delivery_status: 'sent' },
    stands: 'sent',
    at: LATER,
  },
  {
    why: 'a word that says nothing of a scheduled text',
    text: toMaya,
    meta: { send_at: LATER, delivery_status: 'scheduled' },
    next: 'read',
    stands: 'scheduled',
  },
])('$why: $stands', async ({ text, meta = {}, next, stands, at = NOON }) => {
  const { read, rows } = computer()
  // The table holds the time as a number, while the feed carries it as ISO text, so it is
  // converted here.
  const sent = { ...meta, ...('send_at' in meta ? { send_at: new Date(LATER).toISOString() } : {}) }
  await read([{ id: 'm1', text, meta: sent }])
  // The second reading goes through the update of a stored text. Without a next status it repeats
  // the first one, which must leave the text as it stands.
  await read([{ id: 'm1', text, meta: { ...sent, ...(next ? { delivery_status: next } : {}) } }])
  // The list is matched as a whole, so this also proves that two readings of one id leave a single
  // row.
  expect(rows.list(`l1::${MAYA}`, 9, 0)).toMatchObject([{ id: 'm1', status: stands, created_at: at }])
})

test('a text that waited for the connection stands at the time at which the service took it', async () => {
  const { read, rows, notices } = computer()
  const text = { conversation_id: `l1::${MAYA}`, line_id: 'l1', contact_phone: MAYA, contact_phone_norm: MAYA }
  const sealed = { body_enc: Buffer.from('Hello'), attachments_enc: null, send_at: null }
  // All four are written on this computer at NOON, before the feed knows them. 'prompt' is never
  // settled, so its copy on the feed is the first word about it.
  for (const id of ['late', 'cancelled', 'prompt', 'refused'])
    rows.addPending({ ...text, ...sealed, id, created_at: NOON })
  rows.settle('late', 'sent')
  rows.settle('cancelled', 'cancelled')
  // Its first answer was lost, and the repeat came after the day's limit.
  rows.settle('refused', 'rejected')
  // The copies reach rows that already exist. One that the service took an hour later moves to
  // that time, while a difference of one second keeps the local time of NOON. A copy also proves
  // that the cancelled and the refused one were sent after all.
  await read([
    { id: 'late', text: toMaya, at: LATER },
    { id: 'cancelled', text: toMaya, at: LATER },
    { id: 'prompt', text: toMaya, at: NOON + 1000 },
    { id: 'refused', text: toMaya, at: NOON + 1000, meta: { delivery_status: 'sent' } },
  ])
  expect(rows.list(`l1::${MAYA}`, 9, 0).map((one) => [one.id, one.status, one.created_at])).toEqual([
    ['prompt', 'sent', NOON],
    ['refused', 'sent', NOON],
    ['late', 'sent', LATER],
    ['cancelled', 'sent', LATER],
  ])
  // Whoever cancelled it was told that it wouldn't go out.
  expect(notices).toEqual([
    { title: 'Kivo', body: expect.stringMatching(/^Your text to Maya from .* had gone out\.$/) },
  ])
})

test('a new computer stores texts of past years as read', async () => {
  const { read, rows, getDb } = computer()
  const [longAgo, lately] = [NOON - 15 * DAY_MS, NOON - 13 * DAY_MS]
  // Settles the line at NOON. The two texts lie 15 and 13 days before that, on either side of the
  // border between what counts as read and as unread.
  keepSettled(getDb(), 'l1', NOON, 'line')
  // The second text has another number, so each conversation has its own unread count and the two
  // can't hide each other.
  await read([
    { id: 'old', text: fromMaya, at: longAgo },
    { id: 'recent', text: { ...fromMaya, from_number: '+15035550144' }, at: lately },
  ])
  const unread = rows.conversationsOfLine('l1').map((one) => [one.contact_phone, one.unread_count])
  expect(Object.fromEntries(unread)).toEqual({ [MAYA]: 0, '+15035550144': 1 })
})

test.each([
  { what: 'opened', isDone: false },
  { what: 'marked as done', isDone: true },
])('a text that was $what is still read after a sign-out, with whatever is older', async ({ isDone }) => {
  const { read, rows, signOut, getDb } = computer()
  const [id, texts] = [
    `l1::${MAYA}`,
    [
      { id: 'm0', text: fromMaya, at: NOON - 15 * DAY_MS },
      { id: 'm1', text: fromMaya },
    ],
  ]
  await read(texts)
  const answers = createAnswersStore(getDb)
  answers.markRead(['m0'])
  rows.markRead(id, Infinity, NOON, isDone)
  // With the rows gone, the second reading stores both texts as new. Only what the database keeps
  // outside those two tables can tell that they were opened.
  signOut()
  await read(texts)
  // m0 is 15 days old, so it lies before the limit of 14 days given here.
  answers.markRead(answers.readBefore('l1', 0, NOON - 14 * DAY_MS))
  expect(rows.conversation(id)?.unread_count).toBe(0)
})

test('texts join one conversation, whose number and newest time stay; a text read twice counts once', async () => {
  const { read, rows, getDb } = computer()
  // The newest comes first and older ones follow, as when history is loaded. The older ones must
  // not change the conversation's number or time, and the hash 'other' is ignored because it lacks
  // the 'ph_' prefix.
  await read([
    { id: 'm2', text: fromMaya, at: NOON, hash: 'ph_1' },
    { id: 'm1', text: { ...fromMaya, from_number: '+1 503 555-0142' }, at: NOON - 5000, hash: 'other' },
    { id: 'm0', text: toMaya, at: NOON - 9000 },
  ])
  // Only m2 and m1 are inbound, so the count must still be 2 after this repeat.
  await read([{ id: 'm2', text: fromMaya }])
  const [conversation, ...others] = rows.conversationsOfLine('l1')
  expect(others).toEqual([])
  expect(conversation).toMatchObject({
    contact_phone: MAYA,
    last_message_at: NOON,
    unread_count: 2,
    contact_hash: 'ph_1',
  })
  // Looks for a word of the client's text in the stored bytes: bodies must be encrypted before
  // they reach the table.
  const stored = getDb().prepare<[], Buffer>('SELECT body_enc FROM messages').pluck().all()
  expect(stored.filter((body) => body.includes('talk'))).toEqual([])
})

test('senders without a number don’t share a conversation', async () => {
  const { read, rows } = computer()
  // The first two hold the same single digit and the last two hold none, so ids made of digits
  // alone would merge each pair into one conversation.
  const senders = ['ana1@example.com', 'ben1@example.com', 'MedAlerts', 'Maya Chen']
  await read(senders.map((from_number) => ({ id: from_number, text: { ...fromMaya, from_number } })))
  expect(rows.conversationsOfLine('l1').map(({ id, contact_phone }) => [id, contact_phone])).toEqual(
    senders.map((sender) => [`l1::${sender}`, sender]),
  )
})

test('texts of every version of the key open, whatever version they name, and others are tried again', async () => {
  const { read, rows } = computer()
  // m1 names its right version, m2 names none, and m3 names a version this computer doesn't hold.
  // All three open, so the named version is no more than a hint.
  const texts = [
    { id: 'm1', version: 1, names: 1 },
    { id: 'm2', version: 2 },
    { id: 'm3', version: 3, names: 9 },
  ].map((item) => ({ ...item, text: fromMaya }))
  const failures = await read([...texts, { id: 'm4', text: fromMaya, version: 4, names: 4 }])
  expect([...failures]).toEqual([['m4', 'unreadable']])
  expect(rows.count(`l1::${MAYA}`)).toBe(3)
  // The same id, now sealed to a key that is held here, is stored like a new text: the failed
  // attempt left no row behind.
  await read([{ id: 'm4', text: fromMaya }])
  expect(rows.count(`l1::${MAYA}`)).toBe(4)
})

test('a text that can’t be stored doesn’t affect the others, and none is stored after a sign-out', async () => {
  const { read, rows, getDb, fields, leave } = computer()
  getDb().exec(
    `CREATE TRIGGER broken BEFORE INSERT ON messages WHEN NEW.id = 'bad' BEGIN SELECT RAISE(ABORT, 'no'); END`,
  )
  // Fails only the first encryption. Texts are opened one after the other in page order, so it
  // hits 'unsealed' and the rest go on.
  vi.spyOn(fields, 'encryptField').mockRejectedValueOnce(new Error('keychain busy'))
  const failures = await read(['unsealed', 'm1', 'bad', 'm2'].map((id) => ({ id, text: fromMaya })))
  expect(Object.fromEntries(failures)).toEqual({ unsealed: 'failed', bad: 'failed' })
  expect(rows.conversation(`l1::${MAYA}`)).toMatchObject({ unread_count: 2 })
  // The page isn't awaited yet, so leave() runs while its text is still being opened. The check
  // after that step must then stop the page before anything is stored, and the count stays at 2.
  const late = read([{ id: 'm3', text: fromMaya }])
  leave()
  await late
  expect(rows.count(`l1::${MAYA}`)).toBe(2)
})

test('contacts record sent texts and a client’s yes', async () => {
  const { read, told } = computer()
  const consent = { ask_id: 'a1' }
  const later = { send_at: new Date(LATER).toISOString(), delivery_status: 'scheduled' }
  await read([
    { id: 'm1', text: fromMaya, meta: { texting_consent: consent } },
    { id: 'm2', text: toMaya },
    { id: 'm3', text: toMaya, meta: later },
    { id: 'm4', text: toMaya, meta: { delivery_status: 'failed' } },
  ])
  // Empties the record as it reads it, so each call shows only what came since the last. Refusals
  // are left out, because m4 adds one.
  const recorded = () => told.splice(0).filter((one) => !String(one).startsWith('refused'))
  expect(recorded()).toEqual([
    ['consent', MAYA, consent],
    ['sent', MAYA, NOON],
  ])
  // The scheduled text wasn't reported at first, since it hadn't left. It is reported now, with
  // the time at which it was due.
  await read([{ id: 'm3', text: toMaya, meta: { ...later, delivery_status: 'delivered' } }])
  expect(recorded()).toEqual([['sent', MAYA, LATER]])
})

test.each([
  { seen: ['sent', 'failed', 'failed'], when: 'after taking it' },
  { seen: ['failed'], when: 'while this computer was off' },
])(
  'a text that its carrier refused $when is told of once, a group text’s together, a reminder not',
  async ({ seen }) => {
    // The notice for group texts waits on a timer. Fake timers must be in place before the feed is
    // set up, so that the test can run that wait to its end.
    vi.useFakeTimers()
    const { read, told, notices } = computer()
    const text = { direction: 'outbound', to_number: MAYA, body: 'Your visit is cancelled' }
    const page = (delivery_status: string) => [
      { id: 'own', text, meta: { delivery_status } },
      { id: 'reminder', text, meta: { delivery_status, automatic: 'appointment_reminder' } },
      ...['+15035550143', '+15035550144'].map((to_number) => ({
        id: to_number,
        text: { ...text, to_number },
        meta: { delivery_status },
        at: LATER,
      })),
    ]
    // Each text is read as a page of its own, since parts of a group text come one after the
    // other. They can be gathered into one notice only across pages.
    for (const status of seen) for (const item of page(status)) await read([item])
    // One entry, though 'failed' may have been seen twice: the repeat changes no status. The
    // reminder and the two group texts don't take this path.
    expect(told.filter((one) => String(one).startsWith('refused'))).toEqual([['refused', MAYA]])
    await vi.runAllTimersAsync()
    expect(notices).toEqual([{ title: 'Kivo', body: '2 of your texts never went out.' }])
    vi.useRealTimers()
  },
)

test('a scheduled text is read again until it is settled, a reminder once its time has come', async () => {
  const { read } = computer()
  const text = (id: string, meta: object) => ({
    id,
    text: toMaya,
    meta: { send_at: new Date(LATER).toISOString(), delivery_status: 'scheduled', ...meta },
  })
  const automatic = { automatic: 'appointment_reminder' }
  // Settled texts don't appear in the result. For a scheduled one the value is a number that
  // orders the next looks, and the reminder's is the larger.
  const stillOpen = await read([text('m1', {}), text('m2', automatic), { id: 'm3', text: toMaya }])
  expect([...stillOpen.keys()]).toEqual(['m1', 'm2'])
  expect(stillOpen.get('m1')).toBeLessThan(stillOpen.get('m2') as number)
  // Once cancelled, the text is no longer scheduled, so nothing is left to look for.
  expect((await read([text('m1', { delivery_status: 'cancelled' })])).size).toBe(0)
})

test('clients’ new texts raise notices with their words, and one for a whole night', async () => {
  const { read, notices } = computer()
  const says = (body: string, ...ids: string[]) => ids.map((id) => ({ id, text: { ...fromMaya, body } }))
  // A blank body gives a notice without words. One of 141 characters is cut to 140 and an
  // ellipsis, so it is just over the limit. The outbound text raises none.
  await read([...says(' ', 'm1'), ...says('x'.repeat(141), 'm2'), { id: 'm3', text: toMaya }])
  // Read without announcing, as old texts are. A notice for it would make the count below 3
  // instead of 2.
  await read(says('old', 'm4'), false)
  await expect.poll(() => notices).toHaveLength(2)
  expect(notices.splice(0)).toEqual([
    { title: '(503) 555-0142', body: 'New message on Front desk' },
    { title: '(503) 555-0142', body: `“${'x'.repeat(140)}…” · Front desk` },
  ])
  // Three texts on one page and a fourth on the next are still told of in one notice, so the count
  // runs on across pages.
  await read(says('Hello', 'm5', 'm6', 'm7'))
  await read(says('Hello', 'm8'))
  await expect.poll(() => notices).toEqual([{ title: 'Kivo', body: '4 new messages on Front desk' }])
})

test('a "Cancel" that may mean an appointment is flagged until someone reviews it', async () => {
  const { read, store } = computer()
  const hint = { appointment_hint: true, appointment_id: 'a1', starts_at: '2026-12-04T15:00:00Z' }
  // None of these is flagged: a STOP is plain even with a hint, the second hint is the word 'true'
  // and not a boolean, the third has no keyword, and the last was sent by the practice.
  await read([
    { id: 'm1', text: fromMaya, meta: { opt_out: { keyword: 'STOP', ...hint } } },
    { id: 'm2', text: fromMaya, meta: { opt_out: { keyword: 'Cancel', appointment_hint: 'true' } } },
    { id: 'm3', text: fromMaya },
    { id: 'm4', text: toMaya, meta: { opt_out: { keyword: 'cancel', ...hint } } },
  ])
  expect(store.listOpenOptOuts()).toEqual([])
  // m3 is stored already, so this shows that a flag can arrive later. The keyword is kept in lower
  // case.
  await read([{ id: 'm3', text: fromMaya, meta: { opt_out: { keyword: 'CANCEL', ...hint } } }])
  const open = { message_id: 'm3', keyword: 'cancel', starts_at: Date.parse(hint.starts_at), contact_phone: MAYA }
  expect(store.listOpenOptOuts()).toMatchObject([open])
  // Fifty newer plain stops must not push the older open one out of the list.
  const stops = Array.from({ length: 50 }, (_, at) => `stop${at}`)
  await read(
    stops.map((id) => ({
      id,
      text: { ...fromMaya, from_number: '+15035550143' },
      at: LATER,
      meta: { opt_out: { keyword: 'stop' } },
    })),
  )
  expect(store.listOpenOptOuts()).toMatchObject([open])
  // Both ids count as handled, although only m3 was listed as open. Handling can also be undone,
  // which brings m3 back below.
  expect(store.setOptOutHandled(['m1', 'm3'], true, NOON)).toBe(2)
  expect(store.listOpenOptOuts()).toEqual([])
  store.setOptOutHandled(['m3'], false, NOON)
  expect(store.listOpenOptOuts()).toMatchObject([open])
})

test('what a person marked as done stays so for whoever signs in on this computer next', async () => {
  const { read, store, getDb } = computer()
  getDb().exec(
    "INSERT INTO lines (id, practice_id, telnyx_number, display_name, created_at) VALUES ('l1', 'willow', '', '', 0)",
  )
  // Plays a sign-in: the rows are gone and the feed brings the text again. The first call shows
  // that it is flagged at all, and the second that the mark outlives its message.
  async function signIn() {
    getDb().exec('DELETE FROM messages; DELETE FROM conversations')
    await read([
      { id: 'cancel', text: fromMaya, at: LATER, meta: { opt_out: { keyword: 'cancel', appointment_hint: true } } },
    ])
    return store.listOpenOptOuts().map((one) => one.message_id)
  }
  expect(await signIn()).toEqual(['cancel'])
  store.setOptOutHandled(['cancel'], true, LATER)
  expect(await signIn()).toEqual([])
})
