/*
 * Checks the sentences about a move against a fixed moment, so that "today", "yesterday" and the
 * week after a stop have known answers. Most times are built in local time and sent through ISO
 * strings, which lets the expected texts hold in whatever time zone the tests run.
 */
import { expect, test } from 'vitest'

import type { LinePortOut, PortOutStage } from '#shared/lines/portOut.ts'

import { answerByWords, answeredWords, lineMoveWords, noticeWords, receivedWords, stageLede } from './portOutWords.ts'

/**
 * Months count from 0, so 2 is March 2026.
 */
const local = (day: number, hour: number, minute = 0) => new Date(2026, 2, day, hour, minute)
const iso = (day: number, hour: number, minute?: number) => local(day, hour, minute).toISOString()
/**
 * Half an hour before midnight on March 4, so a deadline 45 minutes later already falls on
 * "tomorrow".
 */
const NOW = local(4, 23, 30).getTime()
const NUMBER = '+15035550110'

/**
 * A request that waits for an answer and has no dates, unless a test says otherwise.
 */
const portOut = (fields: Partial<LinePortOut>): LinePortOut => ({
  id: 'r1',
  stage: 'needs_answer',
  answerBy: null,
  moveDate: null,
  requestedThrough: null,
  confirmedAt: null,
  ...fields,
})

test.each([
  [iso(4, 23, 45), 'Today, 11:45 pm', 'Move requested · answer by 11:45 pm'],
  [iso(5, 0, 15), 'Tomorrow, 12:15 am', 'Move requested · answer by 12:15 am tomorrow'],
  [iso(6, 15, 5), 'Friday, Mar 6, 3:05 pm', 'Move requested · answer by Friday, Mar 6, 3:05 pm'],
  ['soon', '', 'Move requested'],
])('the deadline %s reads %s', (answerBy, words, row) => {
  // A deadline that can't be parsed, "soon" in the table above, gives no words, and the row of the
  // line then leaves the deadline out.
  expect(answerByWords(answerBy, NOW)).toBe(words)
  expect(lineMoveWords(portOut({ answerBy }), NOW)).toBe(row)
})

test('a deadline at midnight UTC names the day and the time of this computer', () => {
  const at = new Date('2026-03-12T00:00:00.000Z')
  // Taken from the local date, because this instant is still March 11 west of Greenwich.
  const weekday = at.toLocaleDateString('en-US', { weekday: 'long' })
  expect(answerByWords(at.toISOString(), NOW)).toMatch(new RegExp(`^${weekday}, Mar ${at.getDate()}, `))
})

test('a move date is the same day in every time zone, however the service sends it', () => {
  // The second form is midnight UTC. Read as a local time it would turn into March 5 in the
  // Americas, so the day has to come from the date as written.
  for (const moveDate of ['2026-03-06', '2026-03-06T00:00:00.000Z']) {
    // Confirmed on March 2, which is where the March 16 expected below comes from: 14 days later.
    const moving = portOut({ stage: 'moving', moveDate, confirmedAt: iso(2, 9) })
    const answer = { value: 'mine' as const, bySub: 's', byName: null, at: iso(2, 9) }
    expect(stageLede({ ...moving, answer, decision: null })).toContain('on Friday, March 6.')
    expect(lineMoveWords(moving, NOW)).toBe('Moving away · Mar 6')
    expect(noticeWords(NUMBER, moving, null, NOW)).toMatchObject({
      title: 'Moving to another provider on Friday, Mar 6',
      text: expect.stringMatching(/^You confirmed it on Mar 2\. Calls and texts .* up to Mar 16\./),
    })
  }
})

test('a move that nobody answered isn’t called confirmed, and leads to support', () => {
  // No answer and no decision, which is how a move looks that went on without the practice.
  const request = (stage: PortOutStage) => ({ stage, moveDate: '2026-03-06', answer: null, decision: null })
  for (const stage of ['confirmed', 'moving', 'moved'] as const)
    expect(stageLede(request(stage))).toMatch(/^Nobody at your practice answered.*contact support at once/)
  // The notice must lead to support and must not speak of a confirmation or a new provider, as
  // nobody here asked for one.
  for (const stage of ['confirmed', 'moving'] as const)
    expect(noticeWords(NUMBER, portOut(request(stage)), null, NOW)).toMatchObject({
      opens: 'support',
      text: expect.not.stringMatching(/you confirmed|new provider/i),
    })
  // An answer to stop that didn't prevent the move gets its own wording, apart from silence.
  const answer = { value: 'not_mine' as const, bySub: 's', byName: null, at: iso(3, 9) }
  expect(stageLede({ ...request('moved'), answer })).toMatch(/^Your practice asked to stop this, but/)
})

test('a stopped move is told for a week, and never while another request is open', () => {
  const stopped = (day: number) => ({ id: 'r0', at: iso(day, 12), by: 'network' as const })
  // A request that has reached "moved" is no longer open, so the stopped one is told in spite of
  // it.
  const told = noticeWords(NUMBER, portOut({ stage: 'moved' }), stopped(3), NOW)
  expect(told).toEqual({ title: 'The move of (503) 555-0110 was stopped · by the phone network · Mar 3' })
  // Day -4 of March is February 24, more than a week before March 4, so nothing is told.
  expect(noticeWords(NUMBER, null, { ...stopped(3), at: iso(-4, 12) }, NOW)).toBeNull()
  // A request that still waits for an answer goes before the stopped one.
  expect(noticeWords(NUMBER, portOut({}), stopped(3), NOW)?.opens).toBe('request')
})

test('who decided: nobody in time counts before an answer that came too late', () => {
  const answer = { value: 'not_mine' as const, bySub: 's', byName: null, at: iso(3, 9, 5) }
  expect(answeredWords({ answer, decision: null })).toBe(
    'Someone at your practice asked to stop this at 9:05 am on Mar 3.',
  )
  // With the same answer still present, the automatic decision alone changes the sentence, so the
  // decision is looked at first.
  const decision = { action: 'authorized' as const, by: 'auto', at: iso(3, 17) }
  expect(answeredWords({ answer, decision })).toBe('Nobody answered by 5:00 pm, so Kivo let the move go ahead.')
  expect(receivedWords(iso(3, 9, 5), NOW)).toBe('received yesterday at 9:05 am')
  // The time of day is given for yesterday, while an older request has only its date.
  expect(receivedWords(iso(1, 9, 5), NOW)).toBe('received Mar 1')
})
