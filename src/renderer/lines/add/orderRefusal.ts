import { routeE911Gate } from '#renderer/data/reading/apiErrorMessage.ts'
import { failureOf } from '#renderer/data/reading/failure.ts'

const CODE_WORDS = {
  NUMBER_UNAVAILABLE: 'Someone just took that number. Choose another.',
  OWNER_ID_NOT_VERIFIED: 'New numbers are available once the practice owner’s ID is verified.',
  UNKNOWN: 'Kivo can’t tell whether the number was added. Try again to check: it won’t be bought twice.',
}

/** For refusals that bring no sentence of their own. */
const FALLBACK_WORDS = new Map<string | null, string>([
  ['INVALID_FORWARDED_FROM', 'Check your number.'],
  [
    'TOLL_FREE_NEEDS_LOCAL_LINE',
    'Add a local number first. Toll-free numbers can be a second line; your local number handles 911.',
  ],
])

/** Why a number wasn't ordered. A refusal for a missing 911 setup also opens that setup. */
export function orderRefusal(error: unknown, fallback = 'Couldn’t add the line. Try again.') {
  const { kind, code } = failureOf(error)
  const failure = FALLBACK_WORDS.get(code) ?? fallback
  const { text } = failureOf(error, { failure, codes: CODE_WORDS })
  // A service that answers with a bare code has no sentence to show.
  const message = routeE911Gate(error) ?? (text === code ? failure : text)
  return { ok: false as const, code: kind === 'unknown' ? 'UNKNOWN' : code, message }
}
