/** Refuses what may not be written, by throwing. `depth` counts the records and lists around the value. */
type Check = (value: unknown, depth: number) => void

/**
 * JSON whose keys are sorted by code unit, without white space: equal for values with the same content, and the same text
 * on every computer, so that it can be hashed and signed.
 */
export function stableStringify(value: unknown, check: Check = () => {}, depth = 0): string {
  check(value, depth)
  const write = (own: unknown) => stableStringify(own, check, depth + 1)
  if (Array.isArray(value)) return `[${Array.from(value, write).join(',')}]`
  if (typeof value !== 'object' || value === null) return JSON.stringify(value ?? null)
  const entries = Object.entries(value)
    .filter(([, own]) => own !== undefined)
    .toSorted(([one], [other]) => (one < other ? -1 : 1))
    .map(([key, own]) => `${JSON.stringify(key)}:${write(own)}`)
  return `{${entries.join(',')}}`
}
