import type { MetaStore } from '#main/core/database/metaStore.ts'
import { CALLABLE_LINES_META_KEY } from '#main/core/wipeClasses.ts'
import type { LineRecord } from '#shared/lines.ts'
import { listOf, recordOf } from '#shared/read.ts'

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

  /** Membership is fetched less often than the list of lines; without `notMine` the last result is kept. */
  function remember(practiceId: string, callable: string[], notMine?: string[]): void {
    const known = { callable, notMine: notMine ?? listOf(read(practiceId).notMine) }
    meta.set(keyOf(practiceId), JSON.stringify(known))
  }

  /** Every line counts until the service has answered once. */
  function among(practiceId: string, lines: LineRecord[]): LineRecord[] {
    const { callable, notMine } = read(practiceId)
    return lines.filter(
      ({ id }) => (!Array.isArray(callable) || callable.includes(id)) && !listOf(notMine).includes(id),
    )
  }

  return { remember, among }
}

export type CallableLines = ReturnType<typeof createCallableLines>
