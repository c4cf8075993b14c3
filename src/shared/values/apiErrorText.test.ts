import { expect, test } from 'vitest'

import { apiErrorText, parseApiError } from './apiErrorText.ts'

test.each([
  {
    why: 'what the service said comes back whole, on one line',
    data: { error: { code: 'NO', message: ' Too\n  late | closed ' } },
    gives: { code: 'NO', message: 'Too late | closed' },
  },
  { why: 'a page of a proxy says nothing', data: '<html>', gives: { code: null, message: null } },
  { why: 'only words count', data: { error: { code: 5, message: {} } }, gives: { code: null, message: null } },
])('$why', ({ data, gives }) => {
  const crossed = new Error(`Error invoking remote method 'x': Error: ${apiErrorText('start_failed', 409, data)}`)
  expect(parseApiError(crossed)).toEqual({ tag: 'start_failed', status: 409, ...gives })
})

test('other failures are no API errors', () => {
  expect([new Error('kivo_api_error'), 'No', undefined].map(parseApiError)).toEqual([null, null, null])
})
