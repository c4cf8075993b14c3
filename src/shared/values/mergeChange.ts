import { mergeList } from './mergeList.ts'
import { isRecordObject, textOrNull } from './read.ts'
import { stableStringify } from './stableStringify.ts'

/** Tells which entries of two lists are the same one. */
type KeyOf = (entry: unknown) => string

/** Entries without an id are the same one if they are equal. */
const idOrContent: KeyOf = (entry) => (isRecordObject(entry) ? textOrNull(entry.id) : null) ?? stableStringify(entry)

const isSame = (one: unknown, other: unknown) => stableStringify(one) === stableStringify(other)

function mergeEntries(before: unknown[], after: unknown[], newest: unknown[], keyOf: KeyOf): unknown[] {
  const find = (list: unknown[], key: string) => list.find((entry) => keyOf(entry) === key)
  return mergeList(before.map(keyOf), after.map(keyOf), newest.map(keyOf)).map((key) => {
    const [old, mine, stored] = [find(before, key), find(after, key), find(newest, key)]
    return mine !== undefined && stored !== undefined ? merge(old, mine, stored, keyOf) : (mine ?? stored)
  })
}

function merge(before: unknown, after: unknown, newest: unknown, keyOf: KeyOf): unknown {
  if (isSame(before, after)) return newest
  if (isSame(before, newest)) return after
  if (Array.isArray(after) && Array.isArray(newest))
    return mergeEntries(Array.isArray(before) ? before : [], after, newest, keyOf)
  if (!isRecordObject(after) || !isRecordObject(newest)) return after
  const old = isRecordObject(before) ? before : {}
  const names = new Set([...Object.keys(newest), ...Object.keys(after)])
  return Object.fromEntries(
    [...names].flatMap((name) => {
      const value = merge(old[name], after[name], newest[name], keyOf)
      return value === undefined ? [] : [[name, value]]
    }),
  )
}

/**
 * Makes the change from `before` to `after` in the newest value, field by field and entry by entry, so that what a
 * colleague changed meanwhile stays. Where both changed the same field, `after` wins.
 */
export const mergeChange = <Value>(before: Value, after: Value, newest: Value, keyOf = idOrContent): Value =>
  merge(before, after, newest, keyOf) as Value

/**
 * The same for some fields of a record, which were set while `before` was shown. What was set stands; the lists and records
 * among it keep what a colleague changed inside them.
 */
export function mergeFields<Value extends object>(
  before: Partial<Value>,
  fields: Partial<Value>,
  newest: Partial<Value>,
): Partial<Value> {
  const merged = Object.entries(fields).map(([name, mine]) => {
    const [old, stored] = [Reflect.get(before, name), Reflect.get(newest, name)]
    return [name, typeof mine === 'object' && mine !== null ? merge(old, mine, stored, idOrContent) : mine]
  })
  return Object.fromEntries(merged) as Partial<Value>
}
