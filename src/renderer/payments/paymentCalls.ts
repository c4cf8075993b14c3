import { failureOf } from '#renderer/data/failure.ts'
import { capabilityStaleCode, markPaymentsCapabilityStale } from '#renderer/data/usePaymentsCapability.ts'
import type { PaymentsFailure, PaymentsResult } from '#shared/payments.ts'

export const isOfflineCode = (code: string | undefined): boolean => code === 'OFFLINE' || code === 'OFFLINE_LIMIT'

/** Runs a payments call. One that throws counts as `thrown`, unless Kivo is locked. */
export async function answerOf<Body>(
  call: () => Promise<PaymentsResult<Body>>,
  thrown = 'OFFLINE',
): Promise<PaymentsResult<Body>> {
  const answer = await call().catch((error: unknown): PaymentsFailure => {
    const { code } = failureOf(error)
    return { error: { code: code === 'VAULT_LOCKED' ? code : thrown } }
  })
  if ('error' in answer && capabilityStaleCode(answer.error.code)) markPaymentsCapabilityStale()
  return answer
}

/** For reads through the request cache: a refusal is thrown, with its code as the message. */
export async function readPayments<Body>(call: () => Promise<PaymentsResult<Body>>) {
  const answer = await answerOf(call)
  if ('error' in answer) throw new Error(answer.error.code)
  return answer
}
