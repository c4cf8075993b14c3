import { expect, test } from 'vitest'

import { testCall } from '#renderer/calls/model/testCalls.ts'
import type { VoicemailRecord } from '#shared/callHistory.ts'
import type { ReadText } from '#shared/messages.ts'

import { begunItems, endsConversation, stillOpen } from './stillOpen.ts'

test.each([
  ['You’re a lifesaver, thank you!', true],
  ['Ok 👍', true],
  ['Liked “See you at four”', true],
  ['Thanks Dana! See you Thursday at 4', true],
  ['See you then?', false],
  ['Help', false],
  ['So will you help', false],
  ['Thanks. I can’t come tomorrow', false],
  ['😭', false],
  // A picture.
  ['', false],
])('"%s" ends a conversation: %s', (text, ends) => expect(endsConversation(text)).toBe(ends))

const ANA = '+15035550101'
const BEN = '+15035550102'
const CLEO = '+15035550103'
const DAN = '+15035550104'
const EVE = '+15035550105'
const text = (id: string, contact_phone = ANA, created_at = 0, body = 'Where is it?') =>
  ({ id, contact_phone, created_at, body }) as ReadText
const missed = (id: string, from_number = ANA, more = {}) =>
  testCall({ id, from_number, outcome: 'missed', created_at: 1, ...more })
const voicemail = (call_id: string, from_number = ANA, listened_at: number | null = 5) =>
  ({ id: `of ${call_id}`, call_id, from_number, listened_at, created_at: 1 }) as VoicemailRecord

test('clients stay until somebody has written or talked with them, each by their newest words', () => {
  const begun = begunItems({
    texts: [
      text('asked', ANA, 1),
      text('asked again', ANA, 4),
      text('answered', BEN, 2),
      text('asked before', CLEO, 2),
      text('thanked', CLEO, 3, 'Thanks'),
      text('a code', '262966', 5),
      text('an offer', 'MedAlerts', 6),
    ],
    voicemails: [voicemail('heard', DAN), voicemail('done', EVE), voicemail('new', EVE, null)],
    calls: [missed('heard', DAN), missed('done', EVE, { done_at: 2 }), missed('new', EVE)],
  })
  const open = stillOpen(begun, ({ phone }) => (phone === BEN ? 3 : 0))
  expect(open.map(({ id }) => id)).toEqual(['asked again', 'asked before', 'of heard'])
})

test('a missed caller who was called back in vain stays, one who wasn’t waits above', () => {
  const calls = [
    missed('in vain', ANA),
    testCall({ id: 'back', direction: 'outbound', to_number: ANA, outcome: 'no_answer', created_at: 2 }),
    missed('seen', BEN, { seen_at: 2 }),
    missed('new', CLEO),
  ]
  const open = stillOpen(begunItems({ texts: [], voicemails: [], calls }), () => 0)
  expect(open.map(({ id, calledBack }) => [id, calledBack])).toEqual([
    ['in vain', true],
    ['seen', false],
  ])
})
