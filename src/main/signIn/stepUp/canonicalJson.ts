import { stableStringify } from '#shared/values/stableStringify.ts'

const MAX_DEPTH = 32

/** JSON as RFC 8785 writes it, so that the service gets the same hash. */
export const canonicalJson = (value: unknown): string =>
  stableStringify(value, (own, depth) => {
    if (depth > MAX_DEPTH) throw new Error('canonical_body_too_deep')
    if (['function', 'symbol', 'bigint'].includes(typeof own))
      throw new Error(`canonical_body_unsupported:${typeof own}`)
  })
