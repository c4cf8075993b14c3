import type { SessionContext } from './session.ts'

const roleOf = (session: Pick<SessionContext, 'practice_role'>) => session.practice_role?.toLowerCase()

export const isOwner = (session: Pick<SessionContext, 'practice_role'>): boolean => roleOf(session) === 'owner'

/** Owners may do whatever admins may. */
export const isAdmin = (session: Pick<SessionContext, 'practice_role'>): boolean =>
  isOwner(session) || roleOf(session) === 'admin'
