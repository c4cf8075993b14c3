import { expect, test } from 'vitest'

import { AnswerLostError, NotSentError } from '#main/core/api/httpRequest.ts'
import { createTestRequest, gives, refuses } from '#main/core/api/testRequest.ts'

import { createPaymentsCore } from './paymentsCore.ts'

const coreWith = (routes: Parameters<typeof createTestRequest>[0]) =>
  createPaymentsCore({ request: createTestRequest(routes).request, info: () => {} })

test.each([
  { answer: refuses(429, 'ASKED_RECENTLY'), code: 'ASKED_RECENTLY' },
  { answer: refuses(429), code: 'RATE_LIMITED' },
  { answer: refuses(404), code: 'NOT_ALLOWED' },
  { answer: new NotSentError('offline'), code: 'OFFLINE' },
  { answer: new AnswerLostError('reset'), code: 'UNKNOWN' },
])('asking for consent fails with $code', async ({ answer, code }) => {
  const core = coreWith({ 'POST /contacts/texting-consent/ask': answer })
  expect(await core.askTextingConsent('line', '+15125550143')).toEqual({ error: { code } })
})

test('an unknown state allows nothing, and a script without its version is refused', async () => {
  const core = coreWith({
    'GET /capabilities': gives({ payments: { state: 'new', actions: { send: true } } }),
    'GET /contacts/texting-consent/script': gives({ text: 'May we text you?', covers_payments: true }),
  })
  expect(await core.capability()).toMatchObject({ payments: { state: 'unavailable', actions: { send: false } } })
  expect(await core.consentScript()).toEqual({ error: { code: 'FAILED' } })
})
