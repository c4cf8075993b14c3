import { usePracticeUsers } from '#renderer/data/practice/usePracticeUsers.ts'
import { namesOf } from '#renderer/lines/lineWords.ts'
import type { SessionContext } from '#shared/account/session.ts'

/** The people who can answer a new line. */
export function useNewLineTeam({ user_email }: SessionContext) {
  const { data: users = [] } = usePracticeUsers()
  const me = users.find(({ email }) => email.toLowerCase() === user_email.toLowerCase())?.user_id
  const nameOf = namesOf(users)
  return {
    users,
    me,
    nameOf,
    labelOf: (userId: string) => `${nameOf(userId)}${userId === me ? ' (you)' : ''}`,
    /** Everyone who answers: the person at the screen, those chosen, and the owner. */
    membersWith: (people: readonly string[], owner: string | null) =>
      [...new Set([me, ...people, owner])].filter((userId) => typeof userId === 'string'),
  }
}
