/*
 * Checks the sentences asked before somebody is taken off a line, and how whoStays sorts what the
 * line has left. The first test changes fields of one person whose leaving costs nothing. The
 * table then runs whoStays on made-up devices and a fixed clock, and neither function needs
 * window.kivo for that.
 */
import { expect, test } from 'vitest'

import type { RingingPerson, ServerLine } from '#shared/lines/lines.ts'

import { offLineQuestion } from './offLineQuestion.ts'
import { whoStays } from './whoStays.ts'

/**
 * Somebody stays and so does the key, hence null; a text in a later case comes from the fields it
 * overrides.
 */
const SAM = { name: 'Sam Okafor', isMe: false, stays: 'someone', keyStays: true } as const

test('whoever takes somebody off a line reads what is lost with them, and nothing where nothing is', () => {
  expect(offLineQuestion(SAM)).toBeNull()
  expect(offLineQuestion({ ...SAM, stays: 'nobody' })?.text).toMatch(/it then rings nobody.* secure chats end/)
  expect(offLineQuestion({ ...SAM, stays: 'silent' })?.text).toMatch(/may then reach nobody/)
  expect(offLineQuestion({ ...SAM, keyStays: false })?.text).toMatch(/^Without Sam, nobody can open the texts/)
  expect(offLineQuestion({ ...SAM, keyStays: null })?.text).toMatch(/couldn’t check whether anybody else can open/)
  expect(offLineQuestion({ ...SAM, isMe: true })?.text).toMatch(/leave your Today/)
  // Owners and admins go on seeing who waits on a line without people.
  expect(offLineQuestion({ ...SAM, isMe: true, stays: 'nobody' })?.text).not.toMatch(/leave your Today/)
})

/**
 * One hour before the 13:00Z of the paused row, so that pause still holds.
 */
const NOW = Date.parse('2026-03-06T12:00Z')
const LINE = { id: 'l', members: [{ user_id: 'sam' }, { user_id: 'dana' }] } as unknown as ServerLine
const person = (sub: string, rings: boolean | null, paused_until: string | null = null): RingingPerson => ({
  sub,
  name: null,
  role: null,
  me: false,
  paused_until,
  devices: rings === null ? [] : [{ device_id: sub, name: null, platform: null, rings }],
})

test.each([
  { why: 'Dana’s computer rings', people: [person('dana', true)], stays: 'someone' },
  { why: 'Dana’s computer is off', people: [person('dana', false)], stays: 'silent' },
  { why: 'Dana has no device yet', people: [person('dana', null)], stays: 'silent' },
  { why: 'Dana paused her calls', people: [person('dana', true, '2026-03-06T13:00Z')], stays: 'silent' },
  { why: 'nobody else is on the line', people: [], stays: 'nobody' },
  { why: 'nothing tells of devices', people: null, stays: 'someone' },
])('without Sam, the line has $stays: $why', ({ people, stays }) => {
  // Sam rings wherever there is a list, so the rows also show that leaving ids are filtered out. A
  // null list stays null through the && and whoStays falls back to the members, where it finds
  // Dana.
  expect(whoStays(LINE, people && { people: [person('sam', true), ...people] }, ['sam'], NOW)).toBe(stays)
})
