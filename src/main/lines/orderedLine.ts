import type { MetaStore } from '#main/core/database/metaStore.ts'
import { ORDERED_LINE_META_KEY } from '#main/core/wipeClasses.ts'
import { listOf, recordOf, textOf } from '#shared/values/read.ts'

export interface NewMember {
  userId: string
  role: string
}

export interface OrderedLine {
  number: string
  members: NewMember[]
}

/**
 * Remembers who the last ordered number is for. The number may become the practice's without Kivo hearing of it, and the
 * next start then finds a line with nobody on it.
 */
export function createOrderedLine(meta: MetaStore) {
  const keyOf = (practiceId: string) => ORDERED_LINE_META_KEY + practiceId

  function get(practiceId: string): OrderedLine | null {
    const stored = meta.get(keyOf(practiceId))
    if (!stored) return null
    const { number, members } = recordOf(JSON.parse(stored))
    return {
      number: textOf(number),
      members: listOf(members)
        .map(recordOf)
        .map(({ userId, role }) => ({ userId: textOf(userId), role: textOf(role) })),
    }
  }

  return {
    get,
    keep: (practiceId: string, line: OrderedLine) => meta.set(keyOf(practiceId), JSON.stringify(line)),
    forget: (practiceId: string) => meta.delete(keyOf(practiceId)),
  }
}
