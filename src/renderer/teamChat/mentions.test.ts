/*
 * Pins down which texts count as a mention, how a body is cut into runs, and what picking a person
 * inserts. mentionsIn and mentionRuns are held to the same cases, so that what is drawn as a
 * mention and who is mentioned agree.
 */
import { expect, test } from 'vitest'

import { insertMention, mentionRuns, mentionsIn } from './mentions.ts'

const OLA = { id: 'ola', name: 'Ola Berg' }

test.each([
  { body: '@ola can you?', mentions: true },
  { body: 'ask (@Ola Berg)', mentions: true },
  { body: 'mail me@ola, or @ola', mentions: true },
  { body: '@Olaf knows', mentions: false },
  { body: 'me@ola', mentions: false },
  { body: '@ola2', mentions: false },
])('"$body" mentions Ola: $mentions', ({ body, mentions }) => {
  expect(mentionsIn(body, [OLA])).toEqual(mentions ? ['ola'] : [])
  expect(mentionRuns(body, [OLA.name]).some(({ mention }) => mention)).toBe(mentions)
  // Whatever is matched, the runs must add up to the body, with no character lost or doubled.
  const joined = mentionRuns(body, [OLA.name]).map(({ text }) => text)
  expect(joined.join('')).toBe(body)
})

test('a first name that two people share mentions both, and names are never patterns', () => {
  const people = [OLA, { id: 'other', name: 'Ola Lie-Dahl (intern)' }]
  // Sorted because mentionsIn answers by length of name, which puts "other" first here.
  expect(mentionsIn('hi @ola', people).toSorted()).toEqual(['ola', 'other'])
  expect(mentionRuns('hi @Ola Lie-Dahl (intern)!', ['Ola Lie-Dahl (intern)'])[1]?.text).toBe('@Ola Lie-Dahl (intern)')
})

test('a picked person replaces the unfinished mention', () => {
  expect(insertMention('hi @ol', 'Ola Berg')).toBe('hi @Ola ')
  expect(insertMention('hi', 'Ola Berg')).toBe('hi @Ola ')
  expect(insertMention('', 'Ola Berg')).toBe('@Ola ')
})

test('a title mentions nobody by itself', () => {
  const people = ['Dr. Ana Ruiz', 'Dr. Ben Lee'].map((name) => ({ id: name, name }))
  expect(mentionsIn(insertMention('', 'Dr. Ana Ruiz'), people)).toEqual(['Dr. Ana Ruiz'])
})
