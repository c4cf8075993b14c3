import { CNAM_MAX } from '#renderer/frame/practice/callerIdRules.ts'
import type { PracticeUser } from '#shared/team/team.ts'

/** What phones can show of a line's name. */
export const callerIdPreview = (name: string): string => name.slice(0, CNAM_MAX).toUpperCase()
export const isCallerIdCut = (name: string): boolean => name.length > CNAM_MAX

export const isLongEnough = (text: string): boolean => text.trim().length >= 2

/** Who is on a new line, by user id. */
export interface LinePeople {
  owner: string | null
  others: readonly string[]
  addSelf: boolean
}

export const NOBODY: LinePeople = { owner: null, others: [], addSelf: false }
export const hasSomebody = ({ owner, addSelf }: LinePeople): boolean => owner !== null || addSelf

export const userIdOf = (users: readonly PracticeUser[] | undefined, email: string): string | undefined =>
  users?.find((user) => user.email.toLowerCase() === email.toLowerCase())?.user_id

/**
 * The members to order a line with, each once. The signed-in person goes by user id like everyone else: on a line under
 * their email address, they would be listed twice and might not be allowed to call from it.
 */
export function membersOf({ owner, others, addSelf }: LinePeople, me: string | undefined) {
  const roles = new Map<string, string>()
  const add = (userId: string | null | undefined, role: string) =>
    userId && !roles.has(userId) && roles.set(userId, role)
  add(owner, 'owner')
  for (const userId of others) add(userId, 'member')
  if (addSelf) add(me, 'admin')
  return { assignedMembers: [...roles].map(([userId, role]) => ({ userId, role })), addSelf: addSelf && !me }
}

/** A user as lists name them. */
export const userLabel = (users: readonly PracticeUser[] | undefined, userId: string): string => {
  const user = users?.find(({ user_id }) => user_id === userId)
  return user?.name || user?.email || userId
}
