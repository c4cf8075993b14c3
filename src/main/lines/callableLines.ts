import type { MetaStore } from '#main/core/database/metaStore.ts'
import { CALLABLE_LINES_META_KEY } from '#main/core/wipeClasses.ts'
import type { KnownLine, LineRecord } from '#shared/lines.ts'
import { listOf, recordOf } from '#shared/read.ts'

/** Ids of lines. */
interface Said {
  callable?: string[]
  notMine?: string[]
  /** Stored here, but no longer among the practice's lines. */
  gone?: string[]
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

  /** Tells the lines that the practice still has from those that are gone, and the person's own from the others. */
  function sortOut(practiceId: string, lines: LineRecord[]): KnownLine[] {
    const said = read(practiceId)
    const [gone, notMine] = [listOf(said.gone), listOf(said.notMine)]
    return lines.map((line) =>
      gone.includes(line.id)
        ? { ...line, gone: true, mine: false, sms_enabled: 0 }
        : { ...line, mine: !notMine.includes(line.id) },
    )
  }

  /** Every line counts until the service has answered once. */
  function among(practiceId: string, lines: LineRecord[]): LineRecord[] {
    const { callable, notMine } = read(practiceId)
    return lines.filter(
      ({ id }) => (!Array.isArray(callable) || callable.includes(id)) && !listOf(notMine).includes(id),
    )
  }

  return { remember, sortOut, among }
}

export type CallableLines = ReturnType<typeof createCallableLines>
