/*
 * Feeds made-up invites to the two invite readers and checks which server call id wins and which
 * screening data gets through.
 */
import { expect, test } from 'vitest'

import { screeningFromInvite, serverCallIdFromInvite } from './invite.ts'

/**
 * Reverses the reader's decoding: JSON, then UTF-8 bytes, then Base64. `btoa` throws on characters
 * above U+00FF, such as the ’ in the screening label, so the text has to become bytes first.
 */
const encoded = (state: unknown) => btoa(String.fromCharCode(...new TextEncoder().encode(JSON.stringify(state))))
const inviteWith = (clientState: unknown, header?: string) => ({
  from: '',
  to: '',
  clientState,
  headers: header ? [{ name: 'X-Kivo-Decline', value: header }] : [],
})
const logged = { call_log_id: 'call_logged' }

// The overlong state holds 1600 padding characters, which Base64 stretches by a third to over
// 2133, past the reader's limit of 2000.
test.each([
  [
    'the receptionist’s call comes first',
    encoded({ ...logged, part_of_call: 'call_parent' }),
    'call_header.x',
    'call_parent',
  ],
  ['then the header, without its signature', encoded(logged), 'call_header.x', 'call_header'],
  ['an id of this computer’s own form is passed over', encoded(logged), 'call_1700000000000_ab.x', 'call_logged'],
  ['an overlong state is ignored', encoded({ ...logged, pad: 'x'.repeat(1600) }), undefined, undefined],
  ['so is one that isn’t Base64', '%%%', undefined, undefined],
])('the server call id: %s', (_why, state, header, id) => {
  expect(serverCallIdFromInvite(inviteWith(state, header))).toBe(id)
})

test('screening keeps its accents, and has to be a record', () => {
  const screening = { label: 'Bergström’s office' }
  expect(screeningFromInvite(inviteWith(encoded({ screening })))).toEqual(screening)
  expect(screeningFromInvite(inviteWith(encoded({ screening: [screening] })))).toBeUndefined()
})
