import { sameSession } from '#renderer/data/kept/resets.ts'
import { parseApiError } from '#shared/values/apiErrorText.ts'
import { numberOrNull, recordOf, textOrNull } from '#shared/values/read.ts'
import { errText, UNKNOWN_OUTCOME } from '#ui/errText.ts'

export interface Failure {
  /** "unknown": the request may have been carried out, so it must not be repeated without checking. */
  kind: 'refused' | 'notSent' | 'unknown'
  code: string | null
  text: string
  /** What the refusal tells besides. */
  details: Readonly<Record<string, unknown>>
}

export interface FailureWords {
  /** Shown when the refusal brings no sentence of its own. */
  failure?: string
  /** The caller's own sentences by error code, or by HTTP status for all others. They replace the service's and the defaults. */
  codes?: Readonly<Record<string, string>>
}

export const FAILURE_COPY = {
  notSent: 'Nothing was sent. Check your connection and try again.',
  unknown: UNKNOWN_OUTCOME,
  check: 'Check',
  rateLimited: 'Too many requests at once. Wait a moment and try again.',
  locked: 'Unlock Kivo and try again.',
}

const THROWN_CODE = /(?:^|: )([A-Z][A-Z0-9_]+)(?::|$)/

/** The codes that say what became of a request. With any other code the service decided against it. */
const KIND_OF_CODE: Readonly<Record<string, Failure['kind']>> = {
  NOT_SENT: 'notSent',
  OFFLINE: 'notSent',
  OFFLINE_LIMIT: 'notSent',
  offline: 'notSent',
  NETWORK: 'notSent',
  VAULT_LOCKED: 'notSent',
  UNKNOWN: 'unknown',
  unknown: 'unknown',
}
const kindOf = (code: string | null) => (code !== null && Object.hasOwn(KIND_OF_CODE, code) ? KIND_OF_CODE[code] : null)

/** The results that report a failure: `{ ok: false, … }`, and the payments' `{ error: { code } }`. */
type RefusedResult = { ok: false } | { error: { code: string } }

function isRefusal(result: unknown): result is RefusedResult {
  const { ok, error } = recordOf(result)
  return ok === false || (ok === undefined && textOrNull(recordOf(error).code) !== null)
}

/** Where the features put the code of a refusal. The first that is there counts. */
const CODE_IN: readonly ((refusal: Record<string, unknown>) => unknown)[] = [
  ({ code }) => code,
  // Payments
  ({ error }) => recordOf(error).code,
  // Templates and e-mails that go out by themselves
  ({ problem }) => problem,
  // Texts
  ({ error_code }) => error_code,
  // Key backups, and photos in secure chats
  ({ reason }) => reason,
  // The practice's e-mail addresses, and pictures in secure chats
  ({ state }) => state,
  ({ offline }) => offline === true && 'OFFLINE',
  // Secure chats
  ({ unknown }) => unknown === true && 'UNKNOWN',
]

/** The code of a result that reports a failure, in whatever form; null for a success. */
export const refusalCodeIn = (result: unknown): string | null => (isRefusal(result) ? readRefusal(result).code : null)

interface Refused {
  code: string | null
  status: number | null
  message: unknown
  details: Failure['details']
}

function readRefusal(refusal: RefusedResult): Refused {
  const { error, ...result } = recordOf(refusal)
  const { message, details } = recordOf(error)
  const code = CODE_IN.map((find) => textOrNull(find(recordOf(refusal)))).find((found) => found !== null) ?? null
  // Only a thrown status says whether the request arrived; in a result the service has put that into the code.
  const status = numberOrNull(result.status) === 429 ? 429 : null
  const words = result.message ?? result.error_message ?? message ?? error
  return { code, status, message: words, details: recordOf(details) }
}

function read(error: unknown): Refused {
  if (isRefusal(error)) return readRefusal(error)
  const refusal = parseApiError(error)
  const thrown = error instanceof Error ? THROWN_CODE.exec(error.message)?.[1] : null
  const code = refusal ? refusal.code : (thrown ?? null)
  return { code, status: refusal?.status ?? null, message: error, details: {} }
}

function judge({ code, status, message }: Refused, { failure, codes = {} }: FailureWords) {
  const own = (name: string | null) => (name !== null && Object.hasOwn(codes, name) ? codes[name] : undefined)
  const is = (kind: Failure['kind'], text: string) => ({ kind, text })

  if (code === 'NOT_SENT') return is('notSent', own(code) ?? FAILURE_COPY.notSent)
  if (code === 'VAULT_LOCKED') return is('notSent', own(code) ?? FAILURE_COPY.locked)
  const kind = kindOf(code)
  if (kind === 'unknown') return is(kind, own(code) ?? errText(message, FAILURE_COPY.unknown))
  if (kind) return is(kind, own(code) ?? errText(message, failure ?? FAILURE_COPY.notSent))
  const sentence = own(code) ?? own(status === null ? null : String(status))
  if (sentence) return is('refused', sentence)
  if (status === 429) return is('notSent', errText(message, FAILURE_COPY.rateLimited))
  // A success that is thrown had an unreadable body.
  const isUnknown = status !== null && (status < 400 || status === 408 || status >= 500)
  return isUnknown ? is('unknown', own('UNKNOWN') ?? FAILURE_COPY.unknown) : is('refused', errText(message, failure))
}

/** Reads a thrown error or a result that reports a failure: what is known of the request, and the sentence to show. */
export function failureOf(error: unknown, words: FailureWords = {}): Failure {
  const refused = read(error)
  return { ...judge(refused, words), code: refused.code, details: refused.details }
}

/**
 * For the read that precedes a write. When it gets no answer, the write was certainly not sent; when the answer comes after
 * a practice switch, the write must not follow, since it would reach the next practice.
 */
export async function beforeSending<Value>(read: Promise<Value>): Promise<Value> {
  const isCurrent = sameSession()
  const value = await read.catch((error: unknown) => {
    throw failureOf(error).kind === 'unknown' ? new Error('NOT_SENT', { cause: error }) : error
  })
  if (!isCurrent()) throw new Error('NOT_SENT')
  return value
}

/** What an answer holds once every form of refusal is ruled out. */
export type Succeeded<Result> = Exclude<Result, RefusedResult>

export type Settled<Result> = { result: Succeeded<Result>; failure: null } | { failure: Failure }

/** Runs a request; a throw and a result that reports a refusal both count as a failure. */
export async function settle<Result>(
  work: () => Result | Promise<Result>,
  words?: FailureWords,
): Promise<Settled<Result>> {
  try {
    const result = await work()
    if (isRefusal(result)) return { failure: failureOf(result, words) }
    return { result: result as Succeeded<Result>, failure: null }
  } catch (error) {
    return { failure: failureOf(error, words) }
  }
}
