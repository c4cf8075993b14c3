import type { StoredLine } from '#main/core/database/linesStore.ts'
import type { MetaStore } from '#main/core/database/metaStore.ts'
import { CALLABLE_LINES_META_KEY } from '#main/core/wipeClasses.ts'
import { currentLines, myLines, type KnownLine, type LineRecord } from '#shared/lines/lines.ts'
import { listOf, recordOf, textsIn } from '#shared/values/read.ts'

/** Ids of lines. */
export interface Said {
  callable?: string[]
  notMine?: string[]
  /** Nobody is on them. */
  unattended?: string[]
  /** Stored here, but no longer among the practice's lines. */
  gone?: string[]
  /** Those of them that the practice is known to have given up. The others may only be hidden from the person. */
  released?: string[]
  /** Another phone company has asked for their numbers. */
  asked?: string[]
}

/**
 * The stored lines keep some that the service has long given up. Without an answer, a call (911 too) must not be tried
 * from one of those, nor from a line of other people, so this remembers what the service last said.
 */
export function createCallableLines(meta: Pick<MetaStore, 'get' | 'set'>) {
  const keyOf = (practiceId: string) => CALLABLE_LINES_META_KEY + practiceId

  function read(practiceId: string): Record<string, unknown> {
    try {
      return recordOf(JSON.parse(meta.get(keyOf(practiceId)) ?? '{}'))
    } catch {
      return {}
    }
  }

  /** Not every request tells all of it; what one leaves out keeps its last value. */
  function remember(practiceId: string, said: Said): void {
    meta.set(keyOf(practiceId), JSON.stringify({ ...read(practiceId), ...said }))
  }

  /** If the service stops listing one of these, its number has moved away. */
  const askedFor = (practiceId: string): string[] => textsIn(read(practiceId).asked)

  /** At once after the practice gave the line up, so that nothing is tried from it again. */
  function markGone(practiceId: string, lineId: string): void {
    const { gone, released } = read(practiceId)
    remember(practiceId, { gone: [...textsIn(gone), lineId], released: [...textsIn(released), lineId] })
  }

  /** Tells the lines that the practice still has from those that are gone, and the person's own from the others. */
  function sortOut(lines: StoredLine[]): KnownLine[] {
    const practices = new Map([...new Set(lines.map((line) => line.practice_id))].map((id) => [id, read(id)]))
    return lines.map((line) => {
      const { gone, released, notMine, unattended } = practices.get(line.practice_id) ?? {}
      return listOf(gone).includes(line.id)
        ? {
            ...line,
            gone: true,
            mine: false,
            sms_enabled: 0,
            ...(listOf(released).includes(line.id) && { released: true as const }),
          }
        : {
            ...(line as LineRecord),
            mine: !listOf(notMine).includes(line.id),
            ...(listOf(unattended).includes(line.id) && { unattended: true }),
          }
    })
  }

  /** The person's own that can call. Every line counts until the service has answered once. */
  function among(practiceId: string, lines: StoredLine[]): LineRecord[] {
    const { callable } = read(practiceId)
    return myLines(currentLines(sortOut(lines))).filter(({ id }) => !Array.isArray(callable) || callable.includes(id))
  }

  return { remember, askedFor, markGone, sortOut, among }
}

export type CallableLines = ReturnType<typeof createCallableLines>
