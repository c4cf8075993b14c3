import { usePracticeUsers } from '#renderer/data/practice/usePracticeUsers.ts'
import { isAdmin } from '#shared/team/roles.ts'

import { GroupHint } from './GroupPane.tsx'

/** Often somebody else makes the calls, who may not see group texts. */
export function AdminsOnly() {
  const { data: users = [] } = usePracticeUsers()
  if (users.every(({ role }) => isAdmin({ practice_role: role }))) return null
  return <GroupHint>Only owners and admins see this list, so tell whoever is to call them.</GroupHint>
}
