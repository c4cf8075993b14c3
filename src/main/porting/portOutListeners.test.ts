/*
 * Checks that a member gets no notice of a waiting request while an owner does, even with the role
 * written `Owner`.
 */
import { expect, test } from 'vitest'

import { portOutNotice } from './portOutListeners.ts'

test('only owners and admins are asked about a number that moves away', () => {
  const frame = { stage: 'needs_answer', port_out_id: 'p' }
  expect(portOutNotice(frame, 'member')).toBeNull()
  expect(portOutNotice(frame, 'Owner')?.body).toBe('Open Kivo to answer.')
})
