/*
 * Checks how frames become the events that the screens receive. A field that an event can do
 * without is nulled or left out when it is malformed, while a bad value in one that it needs gives
 * no event at all.
 */
import { expect, test } from 'vitest'

import { paymentsChangeOf, toSignalEnvelopeEvent } from './signalRecords.ts'

const ofEnvelope = (content_type: string, more: object) => ({ type: 'envelope:new', content_type, ...more })

// Among the rows, 09:00 at +01:00 becomes 08:00 UTC, and "soon" is no time, so the slot is dropped
// but the opening is still announced. The session id of 257 characters is one longer than `idIn`
// accepts.
test.each([
  { frame: ofEnvelope('sms_message', { line_id: 'l1' }), event: { type: 'sms', lineId: 'l1' } },
  { frame: ofEnvelope('callback_request', {}), event: { type: 'calls', lineId: null } },
  { frame: ofEnvelope('fax_contact', { line_id: 7 }), event: { type: 'line', lineId: null } },
  { frame: ofEnvelope('fax', { fax_id: 'f', status: 'No!' }), event: { type: 'fax', faxId: 'f', status: null } },
  {
    frame: ofEnvelope('scheduling_waitlist', { event: 'opening', slot_start: '2026-12-26T09:00:00+01:00' }),
    event: { type: 'waitlist', lineId: null, event: 'opening', slotStart: '2026-12-26T08:00:00.000Z' },
  },
  {
    frame: ofEnvelope('scheduling_waitlist', { event: 'opening', slot_start: 'soon' }),
    event: { type: 'waitlist', lineId: null, event: 'opening' },
  },
  {
    frame: ofEnvelope('emergency_alert', { code: '+1 (9-1-1)', by_sub: 's', envelope_id: 'e' }),
    event: { type: 'emergency-alert', lineId: null, code: '911', bySub: 's', envelopeId: 'e' },
  },
  { frame: ofEnvelope('emergency_alert', { code: '112' }), event: null },
  {
    frame: { type: 'secure-chat:read', session_id: 's', message_ids: ['a', 1, '', 'b'] },
    event: { type: 'secure-chat:read', sessionId: 's', messageIds: ['a', 'b'] },
  },
  { frame: { type: 'secure-chat:message', session_id: 'x'.repeat(257) }, event: null },
])('$frame.content_type $frame.type sends the screens $event', ({ frame, event }) => {
  // `toEqual` treats an undefined property like a missing one, so an event may carry `slotStart:
  // undefined` and still match.
  expect(toSignalEnvelopeEvent(frame)).toEqual(event)
})

test('a payments frame with an invalid id sends no event', () => {
  // The malformed `request_id` is not passed over in favour of the valid `payment_request_id`;
  // that one is used only when the first is absent, as in the next case.
  expect(paymentsChangeOf({ request_id: '../x', payment_request_id: 'p' })).toBeNull()
  expect(paymentsChangeOf({ payment_request_id: 'p', status: 'paid' })).toEqual({ requestId: 'p', status: 'paid' })
})
