import { formatDate } from '#shared/day.ts'
import type { TeamInvite, TeamMember, TeamRole } from '#shared/team.ts'
import { firstName } from '#shared/words.ts'

export const INVITE_ROLES: readonly { value: TeamRole; label: string; hint: string }[] = [
  { value: 'admin', label: 'Admin', hint: 'Everything, except billing changes and the BAA.' },
  { value: 'clinician', label: 'Provider', hint: 'Their lines, forms sent to them and their own appointments.' },
  { value: 'scheduler', label: 'Front desk', hint: 'Their lines and the whole schedule. No settings.' },
]

const ROLE_LABELS = new Map([
  ['owner', 'Owner'],
  ...INVITE_ROLES.map(({ value, label }): [string, string] => [value, label]),
])
/** Also the order of the list. */
const ROLES = [...ROLE_LABELS.keys()]

export const teamRoleLabel = (role: string): string => ROLE_LABELS.get(role) ?? 'Team member'

const rankOf = (role: string) => (ROLES.includes(role) ? ROLES.indexOf(role) : ROLES.length)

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

export const hasExpired = ({ status, expires_at }: TeamInvite, now: number): boolean =>
  status === 'expired' || Date.parse(expires_at ?? '') <= now

export function inviteStatus(invite: TeamInvite, now: number): string {
  const day = formatDate(Date.parse(invite.expires_at ?? ''), 'monthDay')
  if (hasExpired(invite, now)) return `Invite expired ${day}`.trim()
  return day ? `Invite sent · expires ${day}` : 'Invite sent'
}
