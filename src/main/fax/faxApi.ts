// What every part of the fax core is given, and how it reads the service's answers.
import type { LogEvent } from '#main/core/logEvent.ts'
import { dataOf, type ApiRequest, type ServiceAnswer } from '#main/core/signedInRequest.ts'
import type { createUnsettled } from '#main/core/unsettledCore.ts'
import type { FaxAnswer, FaxRefusal, NewClientFromFax } from '#shared/practice/fax.ts'
import { errorIn, recordOf, textOrNull } from '#shared/values/read.ts'

export interface Sealed {
  ciphertext_b64: string
  key_version: number
}

export interface FaxCoreDeps {
  request: ApiRequest
  /** These three use the practice key, and throw when this computer lacks it. */
  open: (ciphertext: string, keyVersion: number) => unknown
  seal: (value: unknown) => Sealed
  matchHash: (input: string) => string
  me: () => Promise<string | null>
  createPerson: (input: NewClientFromFax, faxId: string) => Promise<FaxAnswer<{ personId: string; name: string }>>
  sendOnce: ReturnType<typeof createUnsettled>['send']
  /** Called with a failed fax that is done, since it was sent again. */
  repeated: (failedId: string) => void
  /** The earliest that the service's clock can have read at a local time. */
  earliestAt: (localTime: number) => number
  /** Returns a check of whether the same person and practice are still signed in. */
  guard: () => () => boolean
  log: LogEvent
}

export const refused = (code: string, message: string | null = null): FaxRefusal => ({ ok: false, code, message })

/** The refusal of a read, or of a write whose outcome is known. */
export function refusalFrom({ status, data }: ServiceAnswer, fallback = 'FAX_FAILED'): FaxRefusal {
  if (status === 0) return refused('NETWORK')
  const { code, message, ...extra } = errorIn(data)
  const refusal = refused(textOrNull(code) ?? fallback, textOrNull(message))
  return Object.keys(extra).length > 0 ? { ...refusal, extra } : refusal
}

export const writeRefusal = (answer: ServiceAnswer, fallback?: string): FaxRefusal =>
  answer.outcome === 'unknown' ? refused('UNKNOWN') : refusalFrom(answer, fallback)

export const bodyOf = (answer: ServiceAnswer) => recordOf(dataOf(answer))
export const rowOf = (answer: ServiceAnswer) => recordOf(bodyOf(answer).data)
export const hasRow = (body: unknown): boolean => textOrNull(recordOf(recordOf(body).data).id) !== null

export const isNotFound = ({ status, data }: ServiceAnswer, code: string): boolean =>
  status === 404 && errorIn(data).code === code

/** An older service, which doesn't know the path. */
export const isUnsupported = (answer: ServiceAnswer): boolean =>
  answer.status === 404 && !isNotFound(answer, 'FAX_DISABLED')

export function sealedIn(value: unknown): Sealed | null {
  const { ciphertext_b64, key_version } = recordOf(value)
  return typeof ciphertext_b64 === 'string' && typeof key_version === 'number' ? { ciphertext_b64, key_version } : null
}

/** Undefined when the key that the work needs is missing on this computer. */
export function withKey<Result>(work: () => Result): Result | undefined {
  try {
    return work()
  } catch {
    return undefined
  }
}

export function openedIn(value: unknown, open: FaxCoreDeps['open']): unknown {
  const sealed = sealedIn(value)
  return sealed ? withKey(() => open(sealed.ciphertext_b64, sealed.key_version)) : undefined
}
