import { expect, test } from 'vitest'

import { TEST_CALLER, testCall } from '#renderer/calls/model/testCalls.ts'
import type { CallbackRequest, VoicemailRecord } from '#shared/callHistory.ts'
import { DAY_MS } from '#shared/day.ts'
import type { ListedConversation, OpenOptOut } from '#shared/messages.ts'

import { buildNeedYou, type NeedYouInput } from './buildNeedYou.ts'
import { rowDetail } from './needYouWords.ts'

const NONE = { calls: [], voicemails: [], conversations: [], secureChats: [], callbacks: [], optOuts: [], now: 5000 }
const missed = testCall()
const crisis = testCall({ id: 'crisis', outcome: 'crisis_escalated' })
const calledBack = testCall({ id: 'out', direction: 'outbound', to_number: TEST_CALLER, created_at: 2000 })
const voicemail = { call_id: 'call', from_number: TEST_CALLER, created_at: 1000, duration_s: 42, listened_at: null }
const text = (contact_phone: string) =>
  ({ id: contact_phone, contact_phone, unread_count: 2, last_message_at: 3000, preview: null }) as ListedConversation
const cancel = { keyword: 'cancel', appointment_hint: true, contact_phone: TEST_CALLER, created_at: 10 } as OpenOptOut
const byEmail = { id: 'b', caller_phone: null, caller_email: 'a@example.com', done_at: null } as CallbackRequest
const FLAGGED = expect.stringContaining('possible crisis')

test.each<[string, Partial<NeedYouInput>, unknown[]]>([
  ['a missed call waits', { calls: [missed] }, ['Missed call · no voicemail']],
  ['a call back settles it', { calls: [missed, calledBack] }, []],
  ['a call before it does not', { calls: [missed, { ...calledBack, created_at: 10 }] }, [expect.any(String)]],
  ['a mark settles it', { calls: [{ ...missed, done_at: 1 }] }, []],
  ['it is dropped after two weeks', { calls: [missed], now: 15 * DAY_MS }, []],
  [
    'a call, its voicemail and a text make one row',
    { calls: [missed], voicemails: [voicemail as VoicemailRecord], conversations: [text('5035550142')] },
    ['Missed call · voicemail 0:42 · and 2 texts'],
  ],
  [
    'a crisis outranks the same client’s later text',
    { calls: [crisis], conversations: [text(TEST_CALLER)] },
    [FLAGGED],
  ],
  ['a handled crisis is gone', { calls: [{ ...crisis, crisis_handled_at: 1 }] }, []],
  [
    'one withheld caller who was answered settles no other',
    {
      calls: [crisis, testCall({ outcome: 'answered', created_at: 2000 })].map((call) => ({
        ...call,
        from_number: '',
      })),
    },
    [FLAGGED],
  ],
  [
    'a number abroad is not the US number with the same last digits',
    { conversations: [text('+442079460958'), text('+12079460958')] },
    ['2 new texts', '2 new texts'],
  ],
  [
    'kinds are ranked before times',
    { conversations: [text('+15035550199')], optOuts: [cancel], callbacks: [byEmail] },
    ['Client replied Cancel: check their appointment', 'Wants an email back', '2 new texts'],
  ],
])('%s', (_name, input, details) => {
  expect(buildNeedYou({ ...NONE, ...input }).map(rowDetail)).toEqual(details)
})
