import type { SessionContext } from '#shared/account/session.ts'

import { TEAM_ROLES } from './team.ts'

/** By rank. */
export const STAFF_ROLES: readonly string[] = ['owner', ...TEAM_ROLES]

/** Others may neither have an e-mail address of the practice nor read its e-mails. */
export const isStaff = ({ role }: { role: string }): boolean => STAFF_ROLES.includes(role.toLowerCase())

const roleOf = (session: Pick<SessionContext, 'practice_role'>) => session.practice_role?.toLowerCase()

export const isOwner = (session: Pick<SessionContext, 'practice_role'>): boolean => roleOf(session) === 'owner'

/** Owners may do whatever admins may. */
export const isAdmin = (session: Pick<SessionContext, 'practice_role'>): boolean =>
  isOwner(session) || roleOf(session) === 'admin'

const ROLE_LABELS = new Map([
  ['owner', 'Owner'],
  ['admin', 'Admin'],
  ['clinician', 'Provider'],
  ['scheduler', 'Front desk'],
  ['member', 'Member'],
])
const LINE_ONLY_LABELS = new Map([...ROLE_LABELS, ['clinician', 'Clinician'], ['scheduler', 'Scheduler']])

/** A role that has no label is shown as the service names it. */
export const roleLabel = (role: string, labels = ROLE_LABELS): string =>
  labels.get(role.toLowerCase()) ?? role.toLowerCase()

/** Empty for a role that isn't one of the practice's staff. */
export const staffLabel = (role: string | null): string => (role && isStaff({ role }) ? roleLabel(role) : '')

/** As the line-only build calls the role. */
export const lineOnlyRoleLabel = (role: string): string => roleLabel(role, LINE_ONLY_LABELS)
