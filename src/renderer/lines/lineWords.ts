/*
 * Turns lines, owners and users into the short phrases shown around the line pages. The functions
 * are pure and share one idea of a direct line, `ownerIdOf`, so a line owned by anything but a
 * person with a user id reads as an ordinary one.
 */
import { digitsOf, formatPhone, isTollFreeE164, phoneKey } from '#shared/clients/phone.ts'
import type { RingingPerson, ServerLine } from '#shared/lines/lines.ts'
import type { PracticeUser } from '#shared/team/team.ts'
import { firstName } from '#shared/values/words.ts'

export const nameOfLine = (line: Pick<ServerLine, 'display_name'>, fallback = 'Line'): string =>
  line.display_name.trim() || fallback

/**
 * `||` rather than `??`, so an empty name falls through to the email.
 */
export const nameOfUser = (user: PracticeUser | undefined): string => user?.name || user?.email || 'Someone'

/**
 * Takes the users once and returns the lookup. A null id or one that isn't in the list gives
 * “Someone”.
 */
export const namesOf =
  (users: readonly PracticeUser[] | undefined) =>
  (userId: string | null): string =>
    nameOfUser(users?.find(({ user_id }) => user_id === userId))

/** For whoever closes something for days. Null while several people are on the line. */
export function onlyReaderWords(people: readonly RingingPerson[], colleagues: readonly PracticeUser[]): string | null {
  // Null as well when nobody is on the line, since there is no reader to speak of.
  const [only, ...others] = people
  if (!only || others.length > 0) return null
  if (colleagues.length < 2)
    return 'Nobody else reads this line’s texts and voicemails. Its away message can tell clients when you’re back.'
  const [reads, will] = only.me ? ['you read', 'you’ll'] : [`${firstName(only.name) ?? 'one person'} reads`, 'they’ll']
  return `Only ${reads} this line’s texts and voicemails. If ${will} be away, add a colleague to the line.`
}

/** The user id of the person whose direct line it is. */
export const ownerIdOf = ({ owner }: ServerLine): string | null =>
  (owner?.kind === 'person' && owner.person_user_id) || null

/**
 * Null and an empty name differ: null means no owner, while '' is an owner whose name isn't known
 * and gives “A teammate’s direct line”.
 */
export const ownerWords = (personName: string | null): string =>
  personName === null ? 'Shared by the practice' : `${personName || 'A teammate'}’s direct line`

export function ownerListWords(line: ServerLine): string | null {
  const first = firstName(line.owner?.person_name)
  return ownerIdOf(line) && (first ? `${first}’s line` : 'Direct line')
}

export function lineKindWords(line: ServerLine): string {
  const lead = ownerIdOf(line) ? 'Direct line' : 'Line'
  if (line.forwarded_from) return `${lead} · forwarded from ${formatPhone(line.forwarded_from.number)}`
  return `${lead} · ${isTollFreeE164(line.telnyx_number) ? 'toll-free' : 'local'} number`
}

/** Whether words that clients read or hear tell them to call this number. */
export const givesNumber = (text: string, number: string): boolean => digitsOf(text).includes(phoneKey(number))
