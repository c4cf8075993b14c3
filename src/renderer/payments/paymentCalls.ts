import { capabilityStaleCode, markPaymentsCapabilityStale } from '#renderer/data/practice/usePaymentsCapability.ts'
import { settle, type Failure, type Settled } from '#renderer/data/reading/failure.ts'

export const isOfflineCode = (code: string | null | undefined): boolean =>
  code === 'OFFLINE' || code === 'OFFLINE_LIMIT'

/** A refusal can mean that payments have changed for the practice or the person. */
export function noteRefusal({ code }: Pick<Failure, 'code'>): void {
  if (code && capabilityStaleCode(code)) markPaymentsCapabilityStale()
}

export async function askPayments<Result>(call: () => Promise<Result>): Promise<Settled<Result>> {
  const settled = await settle(call)
  if (settled.failure) noteRefusal(settled.failure)
  return settled
}

/** For reads through the request cache: a refusal is thrown, with its code as the message. */
export async function readPayments<Result>(call: () => Promise<Result>) {
  const settled = await askPayments(call)
  if (settled.failure) throw new Error(settled.failure.code ?? 'OFFLINE')
  return settled.result
}
