import type { EnvelopePage, LineEnvelope } from './feedRecords.ts'

export interface LinePassDeps {
  /** Undefined on the line's first pass. */
  cursor: string | null | undefined
  /** Null when the page couldn't be fetched. */
  fetchPage: (cursor: string | null) => Promise<EnvelopePage | null>
  /** Stores the items, and returns whether they reach back to what was read earlier. */
  process: (items: LineEnvelope[], place: { cursor: string | null; firstPass: boolean }) => Promise<boolean>
  saveCursor: (cursor: string | null) => void
  staleCursor: () => void
}

export interface LinePass {
  ok: boolean
  count: number
  /** "opens": the newest page doesn't reach what was read earlier. "stays": neither does the older one. */
  gap: 'opens' | 'stays' | null
}

/**
 * Reads the newest page and the next page of the backfill. Items are never acknowledged, so the backfill starts over
 * when it reaches the end.
 */
export async function runLinePass(deps: LinePassDeps): Promise<LinePass> {
  const firstPass = deps.cursor === undefined
  const top = await deps.fetchPage(null)
  if (!top) return { ok: false, count: 0, gap: null }
  const joins = await deps.process(top.items, { cursor: null, firstPass })
  const count = top.items.length

  // There is a gap between this page and what was read earlier, so the backfill restarts here.
  if (!firstPass && top.next && !joins) {
    deps.saveCursor(top.next)
    return { ok: true, count, gap: 'opens' }
  }
  if (!deps.cursor) {
    deps.saveCursor(top.next)
    return { ok: true, count, gap: null }
  }

  const older = await readOlderPage(deps, deps.cursor)
  return { ...older, count: count + older.count }
}

/** Reads the next page of the backfill. */
export async function readOlderPage(deps: Omit<LinePassDeps, 'cursor'>, cursor: string): Promise<LinePass> {
  const older = await deps.fetchPage(cursor)
  if (!older) return { ok: false, count: 0, gap: null }
  if (older.items.length === 0) {
    deps.saveCursor(null)
    deps.staleCursor()
    return { ok: true, count: 0, gap: null }
  }
  const joins = await deps.process(older.items, { cursor, firstPass: false })
  const next = older.next === cursor ? null : older.next
  deps.saveCursor(next)
  return { ok: true, count: older.items.length, gap: next !== null && !joins ? 'stays' : null }
}
