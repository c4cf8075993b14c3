/*
 * Builds a payments core for tests, with service answers played from the given routes and simple
 * stubs around it. The result also shows which addresses were opened and lets a test change the
 * session during a call.
 */
import { createTestRequest } from '#main/core/api/testRequest.ts'
import { createUnsettled } from '#main/core/unsettledCore.ts'

import { createPaymentLinks } from './paymentLinks.ts'
import { createPaymentsCore, type PaymentsCoreDeps } from './paymentsCore.ts'
import { createProcessorLinks } from './processorLinks.ts'

/** A payments core over played answers, for tests. */
export function createTestPayments(
  routes: Parameters<typeof createTestRequest>[0],
  given: Partial<PaymentsCoreDeps> = {},
) {
  const api = createTestRequest(routes)
  const opened: string[] = []
  let epoch = 0
  // The given dependencies are spread last and win over the stubs. A test that replaces
  // openBrowser or epochGuard therefore loses the effect of opened or changeSession.
  const core = createPaymentsCore({
    request: api.request,
    signedIn: async () => true,
    // Each guard remembers the epoch it was taken in: taken at 0, it turns false once
    // changeSession makes it 1.
    epochGuard: () => {
      const taken = epoch
      return () => taken === epoch
    },
    unsettled: createUnsettled({ now: () => 0, newId: () => 'unused' }),
    names: async () => ({}),
    matchPeople: async () => [],
    consentFor: async () => null,
    seal: async () => ({ ciphertext_b64: 'c2VhbGVk', key_version: 2 }),
    stepUp: {
      // Rejects so that a test which gets here without its own stub notices.
      send: () => Promise.reject(new Error('not played')),
      approve: async () => ({ status: 'expired' }),
      pendingCall: () => null,
    },
    links: createPaymentLinks(),
    cache: {
      store: async () => {},
      forget: async () => {},
      forgetAll: async () => {},
      role: async () => {},
      read: async () => null,
    },
    processor: createProcessorLinks({ domain: 'pay.example', dashboard: 'https://dashboard.pay.example' }),
    copy: async () => {},
    openBrowser: async (url) => {
      opened.push(url)
      return 'opened'
    },
    download: () => Promise.reject(new Error('not played')),
    startSaving: () => async () => ({ canceled: true }),
    today: async () => '1970-01-01',
    info: () => {},
    ...given,
  })
  return { ...api, core, opened, changeSession: () => void (epoch += 1) }
}
