import { stableStringify } from '#shared/values/stableStringify.ts'

/** JSON for signatures. Computers may write fractions differently, so only integers are allowed. */
export const canonicalJson = (value: unknown): string =>
  stableStringify(value, (own) => {
    if (typeof own === 'number' && !Number.isSafeInteger(own)) throw new Error('canonicalJson: integers only')
    if (!['string', 'number', 'boolean', 'object'].includes(typeof own))
      throw new Error(`canonicalJson: unsupported ${typeof own}`)
  })
