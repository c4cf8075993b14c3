import { usePracticeUsers } from '#renderer/data/practice/usePracticeUsers.ts'
import { isAdmin } from '#shared/team/roles.ts'

/**
 * Whom a group text leaves out is known only to those who may see group texts, while often somebody else makes the calls. Null
 * where everybody may.
 */
export function useAdminsOnlyNote(enabled: boolean): string | null {
  const { data: users = [] } = usePracticeUsers(enabled)
  const others = users.some(({ role }) => !isAdmin({ practice_role: role }))
  return enabled && others ? 'Only owners and admins see this list, so tell whoever is to call them.' : null
}
