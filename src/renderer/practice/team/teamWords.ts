/*
 * Supplies the wording for team members, roles and invites. memberName is the base: the first
 * names and the sort order both build on it, so a person without a name is still shown and sorted
 * by the same fallback.
 */
import { roleLabel, STAFF_ROLES, staffLabel } from '#shared/team/roles.ts'
import { TEAM_ROLES, type TeamInvite, type TeamMember, type TeamRole } from '#shared/team/team.ts'
import { formatDate } from '#shared/time/day.ts'
import { firstName } from '#shared/values/words.ts'

const HINTS: Record<TeamRole, string> = {
  admin: 'Everything, except billing changes and the BAA.',
  clinician: 'Their lines, forms sent to them and their own appointments.',
  scheduler: 'Their lines, the visits on them, and the answers to forms that go to everyone. No settings.',
}
export const INVITE_ROLES = TEAM_ROLES.map((value) => ({ value, label: roleLabel(value), hint: HINTS[value] }))

export const teamRoleLabel = (role: string): string => staffLabel(role) || 'Team member'

/**
 * A role outside STAFF_ROLES gets the list's length as its rank and so sorts after all known ones,
 * instead of first as the -1 of indexOf would.
 */
const rankOf = (role: string) => (STAFF_ROLES.includes(role) ? STAFF_ROLES.indexOf(role) : STAFF_ROLES.length)

type Named = Pick<TeamMember, 'name' | 'email' | 'user_id'>

export const memberName = ({ name, email, user_id }: Named): string => name?.trim() || email?.split('@')[0] || user_id

/** How the dialogs speak of someone. */
export function firstNameOf(member: Named): string {
  const name = memberName(member)
  return firstName(name) ?? name
}

/** By role, then by name. */
export const sortedMembers = (members: readonly TeamMember[]): TeamMember[] =>
  members.toSorted(
    (one, other) => rankOf(one.role) - rankOf(other.role) || memberName(one).localeCompare(memberName(other)),
  )

/**
 * A missing or unreadable date parses to NaN, and NaN <= now is false, so such an invite expires
 * only through its status. The exact moment of expiry already counts as expired.
 */
export const hasExpired = ({ status, expires_at }: TeamInvite, now: number): boolean =>
  status === 'expired' || Date.parse(expires_at ?? '') <= now

export function inviteStatus(invite: TeamInvite, now: number): string {
  const day = formatDate(Date.parse(invite.expires_at ?? ''), 'monthDay')
  if (hasExpired(invite, now)) return `Invite expired ${day}`.trim()
  return day ? `Invite sent · expires ${day}` : 'Invite sent'
}
