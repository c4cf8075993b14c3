/** JSON text that doesn't depend on the order of keys, for telling whether two values have the same content. */
export function stableStringify(value: unknown): string {
  if (Array.isArray(value)) return `[${value.map((item) => stableStringify(item ?? null)).join(',')}]`
  if (typeof value !== 'object' || value === null) return JSON.stringify(value ?? null)
  const entries = Object.entries(value)
    .filter(([, own]) => own !== undefined)
    .toSorted(([one], [other]) => (one < other ? -1 : 1))
    .map(([key, own]) => `${JSON.stringify(key)}:${stableStringify(own)}`)
  return `{${entries.join(',')}}`
}
