/*
 * Works out who may read, sign for or manage an e-mail address, and which names and address texts
 * people see. These are plain functions without state: callers pass the member list, the senders
 * and the Viewer, and get a fresh value back. The reader functions build on one another, with
 * readersWith giving the base set that readersWithout and readerCandidates then narrow.
 */
import type { EmailSender, SenderSettings } from '#shared/email/emailSenders.ts'
import { isStaff } from '#shared/team/roles.ts'
import type { TeamMember } from '#shared/team/team.ts'
import { firstName } from '#shared/values/words.ts'

// Who may do what with an address, and how people and addresses are called.

export interface Viewer {
  sub: string | null
  owner: boolean
  admin: boolean
}

/**
 * The Set keeps first-seen order and the filter then drops null, so ['a', null, 'a', 'b'] becomes
 * ['a', 'b'].
 */
const eachOnce = (subs: readonly (string | null)[]) => [...new Set(subs)].filter((sub) => sub !== null)

export const staffOf = (members: readonly TeamMember[]): TeamMember[] => members.filter(isStaff)

export const labelOf = ({ name, email }: TeamMember): string => name || email || 'Team member'

/**
 * The empty check comes first because viewer.sub can be null too; otherwise null would equal null
 * and read as 'You'. A sub that isn't in the list still gets a neutral label.
 */
export function nameOf(sub: string | null, members: readonly TeamMember[], viewer: Viewer): string {
  if (!sub) return 'Someone'
  if (sub === viewer.sub) return 'You'
  const member = members.find(({ user_id }) => user_id === sub)
  return member ? labelOf(member) : 'Team member'
}

export const firstNameOf = (name: string): string => firstName(name) ?? name

export function addressText({ local_part, domain }: EmailSender, sharedAddress: string | null): string {
  return domain ? `${local_part}@${domain}` : sharedAddress || local_part
}

/** The domains of the addresses, and the practice's own one, which may have none yet. */
export function connectedDomains(
  senders: readonly EmailSender[],
  settings: SenderSettings | null,
): { id: string; domain: string }[] {
  // Keyed by domain id, so two addresses on one domain give one entry. The practice's own domain
  // is set last and replaces the name under the same id.
  const domains = new Map(senders.flatMap(({ domain_id: id, domain }) => (id && domain ? [[id, domain]] : [])))
  if (settings?.domain) domains.set(settings.domain.id, settings.domain.domain)
  return [...domains].map(([id, domain]) => ({ id, domain }))
}

export function practiceFallback(senders: readonly EmailSender[], sharedAddress: string | null): string | null {
  const practice = senders.find(({ kind }) => kind === 'practice')
  return practice ? addressText(practice, sharedAddress) : sharedAddress
}

/**
 * The null check keeps a viewer without a sub from matching an address whose owner_sub is null.
 */
export const isAddressOwner = ({ sub }: Viewer, { kind, owner_sub }: EmailSender): boolean =>
  kind === 'personal' && sub !== null && owner_sub === sub

export const canEditSignature = (viewer: Viewer, sender: EmailSender): boolean =>
  sender.kind === 'practice' ||
  isAddressOwner(viewer, sender) ||
  (viewer.sub !== null && sender.readers?.includes(viewer.sub) === true)

/** Whether they decide about a personal address: who reads it no longer, and whether it stays. */
export const canManageAddress = (viewer: Viewer, sender: EmailSender): boolean =>
  sender.kind === 'personal' && (viewer.admin || isAddressOwner(viewer, sender))

/**
 * The owner counts as a reader even when the readers list is missing or leaves them out.
 */
export const readersWith = ({ readers, owner_sub }: EmailSender, add: string | null = null): string[] =>
  eachOnce([...(readers ?? []), owner_sub, add])

export const readersWithout = (sender: EmailSender, removed: string): string[] =>
  readersWith(sender).filter((sub) => sub !== removed)

export function readerCandidates(
  sender: EmailSender,
  members: readonly TeamMember[],
): { value: string; label: string }[] {
  const reading = readersWith(sender)
  return staffOf(members)
    .filter(({ user_id }) => !reading.includes(user_id))
    .map((member) => ({ value: member.user_id, label: labelOf(member) }))
    .toSorted((one, other) => one.label.localeCompare(other.label))
}
