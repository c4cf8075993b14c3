/*
 * Runs a list of calls through begunItems, adds a text that was read, and checks what stillOpen
 * keeps and in what order. Times are small numbers around a cut-off of 10: what was begun at 11
 * counts, what was begun at 9 doesn't.
 */
import { expect, test } from 'vitest'

import { testCall } from '#renderer/calls/model/testCalls.ts'

import { begunItems, stillOpen } from './stillOpen.ts'

test('callers stay whose voicemail was heard or who were called back in vain, until a talk or “Done”', () => {
  const [ana, cleo, dev] = ['+15035550101', '+15035550103', '+15035550104'] as const
  const inVain = (at: number) =>
    ({ ended_by: 'unanswered', followed_by: { at, was: 'unanswered', outbound: true, seconds: 0 } }) as const
  // A call back of 6 seconds is under the limit of 45 and counts as a mailbox; one of 90 is over
  // it, so that call drops out.
  const briefly = (seconds: number) =>
    ({ ended_by: 'shortCall', followed_by: { at: 11, was: 'shortCall', outbound: true, seconds } }) as const
  const heard = { outcome: 'voicemail', ended_by: 'opened' } as const
  const begun = begunItems(
    [
      testCall({ id: 'heard', from_number: ana, ...heard, heard_at: 11, created_at: 1 }),
      testCall({ id: 'in vain', from_number: ana, ...inVain(11), created_at: 2 }),
      testCall({ id: 'mailbox', from_number: '+15035550105', ...briefly(6), created_at: 0 }),
      testCall({ id: 'talked briefly', from_number: cleo, ...briefly(90), created_at: 2 }),
      testCall({ id: 'talked', from_number: cleo, ended_by: 'talk' }),
      testCall({ id: 'new', from_number: cleo, waits: 'missed' }),
      testCall({ id: 'done', from_number: cleo, ...heard, heard_at: 11, done_at: 12 }),
      testCall({ id: 'heard after a holiday', from_number: dev, ...heard, heard_at: 11, created_at: 1 }),
      testCall({ id: 'heard long ago', from_number: cleo, ...heard, heard_at: 9, created_at: 8 }),
      // Hospitals withhold their numbers, and say in the voicemail whom to call.
      testCall({ id: 'a hospital', from_number: '', ...heard, heard_at: 11, created_at: 0 }),
      testCall({ id: 'another hospital', from_number: '', ...heard, heard_at: 11, created_at: 0 }),
      // A colleague may have called back somebody whose number can't be read on this computer.
      testCall({ id: 'shut', from_number: '', caller_shut: true, ...heard, heard_at: 11, created_at: 0 }),
    ],
    10,
  )
  // A voicemail that was heard keeps its place when the client texts as well.
  begun.unshift({ id: 'read', phone: dev, lineId: 'front', at: 12, kind: 'text' })
  // “in vain” was created at 2 and displaces “heard”, created at 1 by the same caller. The calls
  // follow by creation, 2, 1, 0, 0, 0, with equal ones in their given order. The text comes last,
  // although its 12 is the newest.
  expect(stillOpen(begun).map(({ id, kind }) => [id, kind])).toEqual([
    ['in vain', 'missed'],
    ['heard after a holiday', 'voicemail'],
    ['mailbox', 'mailbox'],
    ['a hospital', 'voicemail'],
    ['another hospital', 'voicemail'],
    ['read', 'text'],
  ])
})
