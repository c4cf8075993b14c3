import { within } from '#main/core/async/within.ts'
import { runtime } from '#main/core/runtime.ts'
import { onSessionEnd } from '#main/core/session/sessionEnd.ts'
import { sessionEpoch } from '#main/core/session/sessionEpoch.ts'

import { usersService } from './usersService.ts'

const NAMES_FRESH_MS = 600_000
const NAMES_LIMIT_MS = 3000

let names: { readAt: number; byId: Map<string, string> } | null = null
onSessionEnd('left', 'member names', () => {
  names = null
})

/** A colleague's name. The list is read at most once in ten minutes, and waited for no longer than a notice may. */
export async function memberName(sub: string | null): Promise<string | null> {
  if (!sub) return null
  if (names && runtime().now() - names.readAt <= NAMES_FRESH_MS) return names.byId.get(sub) ?? null
  const isCurrent = sessionEpoch.guard()
  const users = await within(
    NAMES_LIMIT_MS,
    usersService.list().catch(() => null),
  )
  if (!users || !isCurrent()) return null
  const named = users.flatMap((user) => (user.name?.trim() ? [[user.user_id, user.name.trim()] as const] : []))
  names = { readAt: runtime().now(), byId: new Map(named) }
  return names.byId.get(sub) ?? null
}
