import { asApiError } from '#main/core/api/bodyOrThrow.ts'
import { type AskDeps } from '#main/core/api/createAsk.ts'
import { idInPath } from '#main/core/api/paths.ts'
import type { LogEvent } from '#main/core/logEvent.ts'
import type { PracticeUser } from '#shared/team/team.ts'
import { errorIn, numberOrNull, recordOf, textOf, textOrNull } from '#shared/values/read.ts'

import type { UsersStore } from './usersStore.ts'

export interface UsersDeps extends AskDeps {
  store: UsersStore
  packaged: () => boolean
  warn: LogEvent
}

/** Who works in the practice. The service is asked every time; callers that can't wait for it set their own limit. */
export function createUsers({ request, requireSession, store, packaged, warn }: UsersDeps) {
  async function list(): Promise<PracticeUser[]> {
    const answer = await requireSession()
      .then(() => request('/practice/users'))
      .catch((error: unknown) => String(error))
    if (typeof answer === 'string' || answer.status === 0) {
      const error = typeof answer === 'string' ? answer : answer.outcome
      warn('users_list_api_failed', { error, isDev: !packaged() })
      if (packaged()) throw new Error('users_list_failed')
      return store.colleagues()
    }
    const { users } = recordOf(answer.data)
    if (answer.outcome === 'done' && Array.isArray(users)) return users.flatMap((user) => userOf(recordOf(user)) ?? [])
    warn('users_list_api_no_data', { status: answer.status, hasUsers: Array.isArray(users) })
    return store.colleagues()
  }

  /** Also signs the person out everywhere; a new factor is set up at the next sign-in. */
  async function resetMfa(userId: string): Promise<{ ok: true; sessions_revoked: number }> {
    await requireSession()
    const answer = await request(`/practice/members/${idInPath(userId)}/reset-mfa`, { method: 'POST' })
    if (answer.outcome !== 'done') {
      if (answer.status === 0) throw asApiError('reset_mfa_failed', answer)
      const message = textOrNull(errorIn(answer.data).message)
      throw new Error(message ?? `Couldn’t reset two-factor (HTTP ${answer.status})`)
    }
    return { ok: true, sessions_revoked: numberOrNull(recordOf(answer.data).sessions_revoked) ?? 0 }
  }

  return { list, resetMfa }
}

/** The other fields of a user are passed on unchanged. */
function userOf(user: Record<string, unknown>): PracticeUser | null {
  const user_id = textOrNull(user.user_id)
  const name = 'name' in user && { name: textOrNull(user.name) }
  return user_id ? { ...user, ...name, user_id, email: textOf(user.email), role: textOf(user.role) } : null
}
