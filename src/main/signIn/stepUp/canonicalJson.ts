const MAX_DEPTH = 32

/** JSON as RFC 8785 writes it, so that the service gets the same hash. */
export function canonicalJson(value: unknown, depth = 0): string {
  if (depth > MAX_DEPTH) throw new Error('canonical_body_too_deep')
  if (Array.isArray(value)) return `[${value.map((item) => canonicalJson(item, depth + 1)).join(',')}]`
  if (typeof value === 'object' && value !== null) {
    const members = Object.entries(value)
      .filter(([, own]) => own !== undefined)
      .toSorted(([one], [other]) => (one < other ? -1 : 1))
      .map(([key, own]) => `${JSON.stringify(key)}:${canonicalJson(own, depth + 1)}`)
    return `{${members.join(',')}}`
  }
  if (['function', 'symbol', 'bigint'].includes(typeof value))
    throw new Error(`canonical_body_unsupported:${typeof value}`)
  return JSON.stringify(value ?? null)
}
