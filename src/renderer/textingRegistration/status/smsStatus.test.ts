/*
 * Checks the wording and tone of a line's dot for both kinds of number, and how a carrier's reason
 * is split into points. The dot cases lay a few fields over one bare line and ask smsDot twice,
 * with and without the right to register.
 */
import { expect, test } from 'vitest'

import { reasonItems } from './reasonItems.ts'
import { ASK_ADMIN_FOR_TEXTING, smsDot, type SmsLine } from './smsStatus.ts'

/**
 * An ordinary number with nothing registered. The toll-free cases swap the number, because the
 * number decides which status field is read.
 */
const line: SmsLine = {
  telnyx_number: '+15035550110',
  campaign_status: null,
  sms_enabled: 0,
  toll_free_verification_status: null,
}
const tollFree = { telnyx_number: '+18335550110' }

// "ask" tells whether the label gains the sentence about admins for someone who may not register.
test.each([
  { why: 'the word "null"', of: { campaign_status: 'null' }, says: 'SMS not set up', tone: 'none', ask: true },
  { why: 'verified, not yet on', of: { campaign_status: 'VERIFIED' }, says: 'SMS active', tone: 'good', ask: false },
  { why: 'lower case', of: { campaign_status: 'pending' }, says: 'SMS not set up', tone: 'none', ask: true },
  {
    why: 'on, but refused',
    of: { campaign_status: 'MNO_REJECTED', sms_enabled: 1 },
    says: 'SMS rejected',
    tone: 'refused',
    ask: true,
  },
  {
    why: 'toll-free, with a question',
    of: { ...tollFree, toll_free_verification_status: ' Waiting for Customer ' },
    says: 'SMS (toll-free): details needed',
    tone: 'waiting',
    ask: true,
  },
  {
    why: 'toll-free, with an unknown word',
    of: { ...tollFree, toll_free_verification_status: 'In Progress' },
    says: 'SMS (toll-free): under review',
    tone: 'waiting',
    ask: false,
  },
] as const)('a line’s dot: $why', ({ of, says, tone, ask }) => {
  expect(smsDot({ ...line, ...of }, true)).toMatchObject({ label: says, tone })
  expect(smsDot({ ...line, ...of }, false).label).toBe(ask ? `${says}. ${ASK_ADMIN_FOR_TEXTING}` : says)
})

// "Thanks" is dropped because it has no marker while two other lines do. Lines that open with
// double asterisks are bold headings, not bullets, so they give null.
test.each([
  { text: '• Add a privacy policy • Add opt-in text', items: ['Add a privacy policy', 'Add opt-in text'] },
  { text: '1. A\n2. B\nThanks', items: ['A', 'B'] },
  { text: '**Brand:** mismatch\n**EIN:** unknown', items: null },
  { text: 'Just no.', items: null },
])('the reason "$text"', ({ text, items }) => expect(reasonItems(text)).toEqual(items))
