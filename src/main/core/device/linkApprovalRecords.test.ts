import { expect, test } from 'vitest'

import { approvalDetailFrom, invitedApprovalScope, otherDeviceApprovalScope } from './linkApprovalRecords.ts'

const phone = { device_id: 'd2', device_name: 'Phone', platform: 5 }

test.each([
  {
    why: 'the body’s own word wins, even when it says no',
    data: {
      recovery_required: false,
      link: { recovery_required: true },
      error: { details: { member_can_approve: true } },
    },
    gives: { recoveryRequired: false, approvers: null, memberCanApprove: true },
  },
  {
    why: 'this computer can’t approve itself',
    data: { link: { approvers: [{ device_id: 'own' }, { device_id: '' }, phone] } },
    gives: { approvers: [{ device_id: 'd2', device_name: 'Phone', platform: null, last_seen_at: null }] },
  },
  { why: 'a list that is damaged says nothing', data: { approvers: [phone, null] }, gives: { approvers: null } },
])('approvalDetailFrom: $why', ({ data, gives }) => expect(approvalDetailFrom(data, 'own')).toMatchObject(gives))

test.each([
  { link: { standing: 'first_device', needs_approval: { line_ids: ['L1'] } }, invited: 'line', other: 'line' },
  {
    link: { standing: 'recovered', needs_approval: { line_ids: [], practice: true } },
    invited: 'practice',
    other: 'practice',
  },
  {
    link: { standing: 'first_device', no_approver: true, needs_approval: { line_ids: ['L1'] } },
    invited: null,
    other: 'line',
  },
  { link: { standing: 'known', needs_approval: { practice: true } }, invited: null, other: 'line' },
  { link: undefined, invited: null, other: 'line' },
])('the keys that $link waits for', ({ link, invited, other }) => {
  expect([invitedApprovalScope(link), otherDeviceApprovalScope(link)]).toEqual([invited, other])
})
