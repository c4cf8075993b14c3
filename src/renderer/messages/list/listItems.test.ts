/*
 * Checks how list rows are built, named, filtered and timed, and which conversation a phone number
 * opens. Most cases run through buildListItems with a few sources laid over empty ones, so what is
 * tested is the finished row and not the helpers behind it.
 */
import { expect, test } from 'vitest'

import { testConversation } from '#renderer/messages/testTexts.ts'
import { conversationWith } from '#renderer/messages/useConversations.ts'
import type { LineRecord } from '#shared/lines/lines.ts'

import { buildListItems, earlierOwner, listTime } from './listItems.ts'

/**
 * Empty sources for every line; a test spreads this and sets only what it is about.
 */
const NOTHING = { lineId: null, conversations: [], drafts: {}, secure: [], website: [], webDetails: {} }

test.each([
  { why: 'a draft outranks a failure', newest: { status: 'failed' }, draft: 'Hi', mark: 'draft', preview: 'Hi' },
  { why: 'a text for later', newest: { status: 'scheduled' }, mark: 'scheduled', preview: 'Sent' },
  { why: 'a blank draft is none', newest: {}, draft: '  ', mark: 'you', preview: 'Sent' },
  { why: 'a text that will be sent again', newest: { status: 'failed' }, mark: 'failed' },
  { why: 'a refused reminder', newest: { status: 'rejected', automatic: 'appointment_reminder' }, mark: 'rejected' },
  { why: 'an automatic text', newest: { automatic: 'missed_call_text' }, mark: 'kivo' },
  { why: 'only a picture', newest: { direction: 'inbound', body: '' }, mark: null, preview: 'Attachment' },
  { why: 'an unreadable text', newest: { body: '[Unreadable]' }, mark: 'you', preview: 'Unreadable' },
] as const)('the row of a conversation: $why', ({ newest, mark, ...given }) => {
  // Starts from an ordinary outbound text, whose mark is "you", so each case names only what
  // differs.
  const preview = { body: 'Sent', direction: 'outbound', status: 'sent', automatic: null, ...newest } as const
  const drafts = { c1: 'draft' in given ? given.draft : '' }
  const items = buildListItems({ ...NOTHING, conversations: [testConversation({ preview })], drafts })
  // Cases that give no preview expect the unchanged body, "Sent".
  expect(items).toMatchObject([{ mark, preview: 'preview' in given ? given.preview : 'Sent' }])
})

test('a text is never put into the mouth of whoever has the number now', () => {
  const conversations = [testConversation({ last_message_at: 5 })]
  const [item] = buildListItems({ ...NOTHING, conversations })
  if (!item) throw new Error('No row')
  const theo = { phone: item.phone, personId: 'theo', phoneNow: '', shared: false }
  // The last text was at 5. An owner until 6 still had the number then, while an owner until 5 did
  // not, so the end is exclusive. A blank name becomes "Someone else".
  const earlier = (until: number, name: string) => earlierOwner(item, [{ ...theo, until, name }])
  expect([earlier(6, 'Theo Alvarez'), earlier(6, ''), earlier(5, 'Theo Alvarez')]).toEqual([
    'Theo',
    'Someone else',
    undefined,
  ])
})

test('the line filter leaves website chats alone, and an empty one is never listed', () => {
  const visit = { visitor_name: null, status: 'ended', contact_id: null, last_activity_at: '' }
  // Two sessions, with 2 messages and with 0; the second must vanish. The empty last_activity_at
  // can't be parsed, so created_at supplies the time, 5.
  const website = [2, 0].map((message_count) => ({
    ...visit,
    session_id: `w${message_count}`,
    message_count,
    created_at: new Date(5).toISOString(),
  }))
  // The second conversation is on another line and is dropped by the filter for "front".
  const conversations = [testConversation(), testConversation({ id: 'c2', line_id: 'other' })]
  const items = buildListItems({ ...NOTHING, lineId: 'front', conversations, website })
  expect(items.map(({ key }) => key)).toEqual(['w:w2', 't:c1'])
})

test('the time of a row grows coarser with its age', () => {
  // Months count from 0, so 2 is March.
  const day = (date: number) => new Date(2026, 2, date, 14, 5).getTime()
  // Seen from March 10, March 4 is six days back and the last to get a weekday; March 3 is seven
  // back and gets a date.
  expect([10, 9, 4, 3].map((date) => listTime(day(date), day(10)))).toEqual(['2:05', 'Yesterday', 'Wed', 'Mar 3'])
})

test('a number opens its unread thread before its newest, none of a former line, and no foreign one with its last digits', () => {
  const all = [
    testConversation({ id: 'newest', contact_phone: '+12079460958', last_message_at: 9 }),
    testConversation({ id: 'unread', contact_phone: '+12079460958', unread_count: 1 }),
    testConversation({ id: 'former', line_id: 'former', contact_phone: '+12079460958', unread_count: 9 }),
  ]
  // Only "front" is a known line, so the nine unread texts on "former" don't win.
  const lines = [{ id: 'front' } as LineRecord]
  const opened = (phone: string) => conversationWith(new Map(all.map((one) => [one.id, one])), phone, lines)?.id
  // Ten bare digits find the +1 number, but +44 with the same last ten digits finds nothing.
  expect(['2079460958', '+442079460958'].map(opened)).toEqual(['unread', undefined])
})
