/*
 * Checks which messages raise an alarm: 911 does even with country code and separators, but not on
 * the dialling device, and 112 doesn't.
 */
import { expect, test } from 'vitest'

import { emergencyAlertFor } from './emergencyAlertListeners.ts'

test('a colleague’s 911 call alarms every computer but the one that dialled', () => {
  const alert = { lineId: null, code: '911', bySub: 's', envelopeId: 'e' }
  expect(emergencyAlertFor({ code: '+1 (9-1-1)', by_sub: 's', envelope_id: 'e' }, 'd1')).toEqual(alert)
  expect(emergencyAlertFor({ code: '911', device_id: 'd1' }, 'd1')).toBeNull()
  expect(emergencyAlertFor({ code: '112' }, null)).toBeNull()
})
