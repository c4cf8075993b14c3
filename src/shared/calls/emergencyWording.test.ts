import { expect, test } from 'vitest'

import {
  e911NoticeFor,
  emergencyAlertText,
  emergencyBuildRefusal,
  isDemoBlockedNumber,
  isEmergencyTextRefusal,
  textRefusalFor,
} from './emergencyWording.ts'

test.each([
  { why: 'a SIP address', number: 'sip:911@example.org', blocked: true },
  { why: 'its parameters are cut', number: 'SIPS:+1911;user=phone', blocked: true },
  { why: 'the European number', number: '112', blocked: true },
  { why: 'the lifeline', number: '1-800-273-8255', blocked: true },
  { why: 'a client', number: '(555) 123-4567', blocked: false },
  { why: 'a name that holds the code', number: 'room911', blocked: false },
  { why: 'nothing', number: '', blocked: false },
])('a demo line refuses $number: $why', ({ number, blocked }) => expect(isDemoBlockedNumber(number)).toBe(blocked))

test('each code has its own rules', () => {
  expect(emergencyBuildRefusal('911', false)).toBe('Staging cannot dial 911. Use 933 to test.')
  expect([emergencyBuildRefusal('911', true), emergencyBuildRefusal('933', false)]).toEqual([null, null])
  expect(textRefusalFor('+1 988')).toBe('Texting 988 isn’t available from Kivo. Call 988 instead.')
  expect([textRefusalFor('711'), textRefusalFor('5551234567')]).toEqual([null, null])
  expect(e911NoticeFor('988', '12 Oak St')).toBeNull()
  expect(e911NoticeFor('911', ' 12 Oak St.. ')).toBe(
    'Calls to 911 send 12 Oak St. Somewhere else? Tell the dispatcher where you are.',
  )
  expect(e911NoticeFor('933', ' . ')).toMatch(/^This line has no 911 address/)
  expect(emergencyAlertText(' ', ' Front desk ', '911')).toBe('Someone on Front desk called 911')
  expect(emergencyAlertText('Ana', null, '933')).toBe('Ana made a 911 test call (933)')
  expect(['N11_blocked', 'opted_out', null].map(isEmergencyTextRefusal)).toEqual([true, false, false])
})
