import type { SessionContext } from './session.ts'

const roleOf = (session: Pick<SessionContext, 'practice_role'>) => session.practice_role?.toLowerCase()

export const isOwner = (session: Pick<SessionContext, 'practice_role'>): boolean => roleOf(session) === 'owner'

/** Owners may do whatever admins may. */
export const isAdmin = (session: Pick<SessionContext, 'practice_role'>): boolean =>
  isOwner(session) || roleOf(session) === 'admin'

const ROLE_LABELS = new Map([
  ['owner', 'Owner'],
  ['admin', 'Admin'],
  ['clinician', 'Clinician'],
  ['scheduler', 'Scheduler'],
  ['member', 'Member'],
])

/** A role that has no label is shown as the service names it. */
export const roleLabel = (role: string): string => ROLE_LABELS.get(role.toLowerCase()) ?? role.toLowerCase()
