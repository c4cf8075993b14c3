/*
 * Checks who an account notice is shown to: naming only another computer hides it, and an empty
 * device list means all of them.
 */
import { expect, test } from 'vitest'

import { accountNotice } from './deviceNoticeListeners.ts'

const linked = { content_type: 'device_linked_by_recovery', recipient_subs: ['me'] }
const me = { sub: 'me', deviceId: 'd1' }

test('an account notice shows on every computer that is named, or on all', () => {
  expect(accountNotice({ ...linked, device_ids: ['d2'] }, me, 0)).toBeNull()
  expect(accountNotice({ ...linked, device_ids: [], envelope_id: 'e' }, me, 0)).toMatchObject({
    title: 'New device linked',
    key: 'device_linked_by_recovery:e',
    evenWhenFocused: true,
  })
})
