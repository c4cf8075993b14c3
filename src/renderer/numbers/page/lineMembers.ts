import type { PracticeUser, ServerLine } from '#shared/lines.ts'
import { listOf, recordOf, textOf } from '#shared/read.ts'

/** How many people are on a line; somebody may be listed by id and again by email. */
export function memberCount({ members }: ServerLine, users: readonly PracticeUser[]): number {
  const people = listOf(members).map((member) => {
    const id = textOf(recordOf(member).user_id)
    return users.find(({ user_id, email }) => user_id === id || email === id)?.user_id ?? id
  })
  return new Set(people).size
}
