/*
 * Expects that of six calls by three clients only one stays open: the newest that was begun, isn't
 * done and had no contact after it.
 */
import { expect, test } from 'vitest'

import { testCall } from '#renderer/calls/model/testCalls.ts'

import { begunItems, stillOpen } from './stillOpen.ts'

test('callers stay whose voicemail was heard or who were called back in vain, until somebody reached them', () => {
  const [ana, ben, cleo] = ['+15035550101', '+15035550102', '+15035550103'] as const
  const begun = begunItems([
    testCall({ id: 'heard', from_number: ana, outcome: 'voicemail', ended_by: 'opened', created_at: 1 }),
    testCall({ id: 'in vain', from_number: ana, ended_by: 'unanswered', created_at: 2 }),
    testCall({ id: 'texted since', from_number: ben, ended_by: 'unanswered', created_at: 2 }),
    testCall({ id: 'talked', from_number: cleo, ended_by: 'talk' }),
    testCall({ id: 'new', from_number: cleo, waits: 'missed' }),
    testCall({ id: 'done', from_number: cleo, ended_by: 'opened', done_at: 3 }),
  ])
  // Ben was last in contact at 3, after his call at 2, so he drops out. Ana never was, and her
  // call at 2 stands for the one at 1.
  const open = stillOpen(begun, ({ phone }) => (phone === ben ? 3 : 0))
  expect(open.map(({ callId, kind }) => [callId, kind])).toEqual([['in vain', 'missed']])
})
