import { replaceEqualDeep } from '@tanstack/react-query'

const idOf = (record: unknown): unknown =>
  typeof record === 'object' && record !== null && 'id' in record ? record.id : undefined

/**
 * Gives the unchanged parts of an answer their old identity, so that only what changed is drawn again. The library alone
 * compares lists place by place, and each new message at their end or start moves all the others.
 */
export function keepUnchanged(before: unknown, after: unknown): unknown {
  if (!Array.isArray(before) || !Array.isArray(after)) return replaceEqualDeep(before, after)
  const hasMoved = after.some((record, index) => idOf(record) !== idOf(before[index]))
  if (!hasMoved) return replaceEqualDeep(before, after)
  const known = new Map(before.map((record) => [idOf(record), record]))
  known.delete(undefined)
  return replaceEqualDeep(
    after.map((record) => known.get(idOf(record))),
    after,
  )
}
