/*
 * Passes payments signals on as PAYMENTS_CHANGED and clears the held payment links when a session
 * ends or the app locks. Importing the module is enough to register all of this.
 */
import { push } from '#main/core/push.ts'
import { onSessionEnd } from '#main/core/session/sessionEnd.ts'
import type { SignalMessage } from '#main/lines/signal/signalRecords.ts'
import { onSignal } from '#main/lines/signal/signalRegistry.ts'
import { idleLockService, lockChanged } from '#main/signIn/lockService.ts'
import type { PaymentsChange } from '#shared/practice/payments.ts'
import { matching, RECORD_ID } from '#shared/values/read.ts'

import { paymentLinks } from './paymentLinks.ts'

export function paymentsChangeOf(frame: SignalMessage): PaymentsChange | null {
  // The second field counts only if request_id is no string; a malformed request_id isn't made up
  // for.
  const named = typeof frame.request_id === 'string' ? frame.request_id : frame.payment_request_id
  const requestId = matching(named, RECORD_ID)
  // An odd status becomes null, and the change is still sent.
  return requestId ? { requestId, status: matching(frame.status, /^[a-z_]{1,32}$/) } : null
}

onSignal(['payments', 'payment_request'], {
  run: async (frame) => {
    const change = paymentsChangeOf(frame)
    if (change) push.toAll('PAYMENTS_CHANGED', change)
    return true
  },
})
onSessionEnd('left', 'payment links', paymentLinks.clear)
lockChanged.add(() => {
  if (idleLockService.isLocked()) paymentLinks.clear()
})
