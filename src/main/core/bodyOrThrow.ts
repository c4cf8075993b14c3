import { apiErrorText } from '#shared/apiErrorText.ts'

import type { ServiceAnswer } from './signedInRequest.ts'

/** For callers that report a failure and don't choose on it: only what was done has a body. */
export function bodyOrThrow(tag: string, { outcome, status, data }: ServiceAnswer): unknown {
  if (outcome === 'done') return data
  throw new Error(apiErrorText(tag, status, data))
}
