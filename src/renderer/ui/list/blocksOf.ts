import { isValidElement, type ReactNode } from 'react'

const SIZE = 50

/** The block in which each row stands, by the row's key. */
export type Owners = ReadonlyMap<string, number>

/**
 * Splits rows into blocks. A row keeps its block as others come and go: moving it would remount it and lose its focus.
 */
export function blocksOf(rows: readonly ReactNode[], before: Owners) {
  const keys = rows.map((row) => (isValidElement(row) ? String(row.key) : ''))
  const blocks: { id: number; rows: ReactNode[] }[] = []
  const owners = new Map<string, number>()
  const used = new Set<number>()
  let unusedId = Math.max(-1, ...new Set(before.values())) + 1

  for (const [index, row] of rows.entries()) {
    const key = keys[index] ?? ''
    let block = blocks.at(-1)
    // What is new at the top joins the rows below it.
    const own = before.get(key) ?? (block ? undefined : firstOwner(keys, before))
    const startsOwn = own !== undefined && own !== block?.id && !used.has(own)
    if (!block || startsOwn || (own === undefined && block.rows.length >= SIZE)) {
      block = { id: startsOwn ? own : unusedId++, rows: [] }
      used.add(block.id)
      blocks.push(block)
    }
    block.rows.push(row)
    owners.set(key, block.id)
  }
  return { blocks, owners }
}

function firstOwner(keys: readonly string[], before: Owners): number | undefined {
  const known = keys.find((key) => before.has(key))
  return known === undefined ? undefined : before.get(known)
}
