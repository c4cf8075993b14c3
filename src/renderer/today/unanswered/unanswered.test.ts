/*
 * Checks the two rules behind the list of unanswered clients: which texts close a conversation,
 * and whose newest words still wait. The times are small integers, since only their order matters.
 */
import { expect, test } from 'vitest'

import { endsConversation, unansweredOf, type HeardItem } from './unanswered.ts'

// "See you then?" consists of closing words, yet its question mark keeps it open. The "Liked" text
// passes as a reaction, although "at" and "four" aren't closing words.
test.each([
  ['You’re a lifesaver, thank you!', true],
  ['Ok 👍', true],
  ['Liked “See you at four”', true],
  ['See you then?', false],
  ['Thanks. I can’t come tomorrow', false],
  ['😭', false],
  // A picture.
  ['', false],
])('"%s" ends a conversation: %s', (text, ends) => expect(endsConversation(text)).toBe(ends))

test('a client waits by their newest words until somebody has written or talked with them', () => {
  // Leaves the text key out when none is given, which is how a voicemail differs from an empty
  // text.
  const item = (id: string, phone: string, at: number, text?: string): HeardItem => ({
    id,
    phone,
    lineId: 'front',
    at,
    ...(text !== undefined && { text }),
  })
  const items = [
    item('asked', '+15035550101', 1, 'Can we move Thursday?'),
    item('voicemail', '+15035550102', 2),
    item('asked again', '(503) 555-0101', 4, 'Or Friday?'),
    item('answered', '+15035550103', 2, 'Where is it?'),
    item('asked before', '+15035550104', 1, 'Where is it?'),
    item('thanked', '+15035550104', 3, 'Thanks'),
  ]
  // Only 0103 was reached, at 3, after its words at 2. The two spellings of 0101 merge into the
  // newer item, and the "Thanks" from 0104 doesn't cancel the question before it.
  const waiting = unansweredOf(items, (phone) => (phone.endsWith('0103') ? 3 : 0))
  expect(waiting.map(({ id }) => id)).toEqual(['asked again', 'voicemail', 'asked before'])
})
