/*
 * Checks the notice rules with hand-made frames, without a socket, a session or a database. Each
 * case gives a rule its frame and the facts about this person or computer, and looks at the words,
 * or at the null that means no notice.
 */
import { expect, test } from 'vitest'

import { accountNotice, arrivalNotice, emergencyAlertFor, portOutNotice, waitlistNotice } from './signalNoticeRules.ts'

const opening = { event: 'opening', line_id: 'l1' }
const linked = { content_type: 'device_linked_by_recovery', recipient_subs: ['me'] }
const me = { sub: 'me', deviceId: 'd1' }

// The notices are built while the table is being made. An undefined body stands for a null notice,
// because of the `?.` in the check.
test.each([
  { why: 'nobody waits', notice: waitlistNotice({ ...opening, waiting: 0.9 }, 'Front desk'), body: undefined },
  { why: 'an unknown line', notice: waitlistNotice({ ...opening, waiting: 2 }, null), body: undefined },
  {
    why: 'one person waits',
    notice: waitlistNotice({ ...opening, waiting: 1 }, 'Front desk'),
    body: '1 person is on the waitlist for Front desk.',
  },
  { why: 'a form for someone else', notice: arrivalNotice({ recipient_subs: ['you'] }, 'me'), body: undefined },
  { why: 'a form for me', notice: arrivalNotice({ recipient_subs: ['me'] }, 'me'), body: 'A form was sent to you.' },
  { why: 'another computer of mine', notice: accountNotice({ ...linked, device_ids: ['d2'] }, me, 0), body: undefined },
  {
    why: 'a colleague may not answer',
    notice: portOutNotice({ stage: 'needs_answer', port_out_id: 'p' }, 'member'),
    body: undefined,
  },
  {
    why: 'an owner may',
    notice: portOutNotice({ stage: 'needs_answer', port_out_id: 'p' }, 'Owner'),
    body: 'Open Kivo to answer.',
  },
])('$why', ({ notice, body }) => expect(notice?.body).toBe(body))

test('an account notice shows on every computer that is named, or on all', () => {
  // The empty device list addresses all computers, so d1 is included; the row above with d2 alone
  // is not for it.
  expect(accountNotice({ ...linked, device_ids: [], envelope_id: 'e' }, me, 0)).toMatchObject({
    title: 'New device linked',
    key: 'device_linked_by_recovery:e',
    evenWhenFocused: true,
  })
})

test('the computer that dialled 911 is not alarmed by itself', () => {
  expect(emergencyAlertFor({ code: '911', device_id: 'd1' }, 'd1')).toBeNull()
  // With neither a dialling device nor an own id, the two nulls must not be taken for the same
  // computer.
  expect(emergencyAlertFor({ code: '911', by_sub: 's' }, null)).toMatchObject({ code: '911', bySub: 's' })
})
