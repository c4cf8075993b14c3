/*
 * Pins down which calls and texts stay open, how they are gathered into one row for each client,
 * and which of them an invitation to a secure chat settles. Times are small numbers, so that only
 * their order matters.
 */
import { expect, test } from 'vitest'

import { testCall } from '#renderer/calls/model/testCalls.ts'

import { notInvited, openCalls, openTexts, stillOpenRows } from './stillOpenRows.ts'

test('a client has one row with all that is still open, the newest first', () => {
  const [ana, cleo] = ['+15035550101', '+15035550103'] as const
  // Heard at 11, just after the limit of 10 passed to openCalls. What counts is when a voicemail
  // was heard, not when the call came: these calls are from 0 to 2.
  const heard = { outcome: 'voicemail', ended_by: 'opened', heard_at: 11 } as const
  const inVain = { at: 11, was: 'unanswered', outbound: true, seconds: 0 } as const
  const calls = openCalls(
    [
      testCall({ id: 'heard', from_number: ana, ...heard, created_at: 1 }),
      testCall({ id: 'in vain', from_number: cleo, ended_by: 'unanswered', followed_by: inVain, created_at: 2 }),
      testCall({ id: 'talked', from_number: cleo, ended_by: 'talk' }),
      testCall({ id: 'new', from_number: cleo, waits: 'missed' }),
      testCall({ id: 'heard long ago', from_number: cleo, ...heard, heard_at: 9 }),
      // Hospitals withhold their numbers, and say in the voicemail whom to call.
      testCall({ id: 'a hospital', from_number: '', ...heard, created_at: 0 }),
      testCall({ id: 'another hospital', from_number: '', ...heard, created_at: 0 }),
      // A colleague may have called back somebody whose number can't be read on this computer.
      testCall({ id: 'shut', from_number: '', caller_shut: true, ...heard, created_at: 0 }),
    ],
    10,
  )
  const texts = openTexts([{ id: 'read', line_id: 'front', phone: ana, body: 'Hello?', at: 12 }])
  // Ana's text at 12 puts her row first and takes her call at 1 along, ahead of Cleo's call at 2.
  // The withheld numbers are empty and fall back to the call's id as key, so two hospitals don't
  // merge into one client.
  expect(stillOpenRows([...calls, ...texts]).map(({ items }) => items.map(({ id }) => id))).toEqual([
    ['read', 'heard'],
    ['in vain'],
    ['a hospital'],
    ['another hospital'],
  ])
})

test('an invitation to a secure chat answers what was read or heard before it', () => {
  const [phone, lineId, patient_phone, line_id] = ['+15035550101', 'front', '+15035550101', 'front']
  const items = [
    { id: 'read', kind: 'text', phone, lineId, at: 1 },
    { id: 'heard before', kind: 'voicemail', phone, lineId, at: 1, heardAt: 2 },
    { id: 'heard after', kind: 'voicemail', phone, lineId, at: 1, heardAt: 4 },
    { id: 'called again', kind: 'missed', phone, lineId, at: 4 },
  ] as const
  // The invitation is from 3. Both voicemails came at 1, but the one heard at 4 stays, as it is
  // judged by heardAt.
  expect(notInvited(items, [{ patient_phone, line_id, created_at: 3 }]).map(({ id }) => id)).toEqual([
    'heard after',
    'called again',
  ])
})
