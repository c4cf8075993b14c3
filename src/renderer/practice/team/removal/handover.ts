// Whoever leaves hands their e-mail addresses over first: someone is named for each, and that person's computer takes the
// address's keys.
import type { WhoStays } from '#renderer/lineDialogs/people/whoStays.ts'
import { memberName } from '#renderer/practice/team/teamWords.ts'
import { isStaff } from '#shared/team/roles.ts'
import type { HandoverCode, PersonalAddress, TeamMember } from '#shared/team/team.ts'
import { andList } from '#shared/values/words.ts'

export type RemoveStep = 'offline' | 'loading' | 'error' | 'successors' | 'handover' | 'no_reader_online' | 'confirm'

/** The chosen successor of each address, by the address's id. */
export type Picks = Readonly<Record<string, string>>

/**
 * In milliseconds. It is one object whose fields are read at the time of use, so changing a field
 * takes effect without passing the timing through the components.
 */
export const REMOVE_TIMING = { pollMs: 4000, waitMs: 30_000 }

/**
 * The leaver can't inherit from themselves, and only staff qualify. toSorted returns a new array.
 */
export const successorCandidates = (members: readonly TeamMember[], leaver: TeamMember): TeamMember[] =>
  members
    .filter((one) => one.user_id !== leaver.user_id && isStaff(one))
    .toSorted((one, other) => memberName(one).localeCompare(memberName(other)))

/**
 * An empty list counts as done, so someone without addresses goes straight to the confirmation. A
 * named successor alone isn't enough, and neither is a complete flag without one.
 */
export const handoverDone = (addresses: readonly PersonalAddress[]): boolean =>
  addresses.every((address) => address.successor_sub !== null && address.handover_complete)

/** Choices of this dialog win over those that the service knows. */
export function picksFor(
  addresses: readonly PersonalAddress[],
  candidates: readonly TeamMember[],
  chosen: Picks,
): Picks {
  const isCandidate = (sub: string | null | undefined) => candidates.some(({ user_id }) => user_id === sub)
  // If the service knows u1 for an address and u2 was chosen here, the pair holds u2.
  const picks = addresses.map(
    ({ sender_id, successor_sub }) => [sender_id, chosen[sender_id] ?? successor_sub] as const,
  )
  // The check comes after the choice, so if u2 is no candidate the address has no pick at all,
  // rather than falling back to u1. The missing key is what keeps the dialog from continuing.
  return Object.fromEntries(picks.filter((pick): pick is [string, string] => isCandidate(pick[1])))
}

/**
 * Any code but HANDOVER_PENDING leads back to choosing. Being offline is no refusal and is dealt
 * with before this is called.
 */
export const stepAfterRefusal = (code: HandoverCode): RemoveStep =>
  code === 'HANDOVER_PENDING' ? 'handover' : 'successors'

export const shortAddress = ({ local_part }: PersonalAddress): string => `${local_part}@`

export const fullAddress = (address: PersonalAddress): string => `${shortAddress(address)}${address.domain ?? ''}`

export interface ChangedLine {
  id: string
  name: string
  number: string
  /** The leaver's own. */
  isDirect: boolean
  stays: WhoStays
}

/** "the Front desk line"; a name that ends in "line" stays as it is. */
const withLine = (name: string) => (/\bline$/i.test(name) ? name : `${name} line`)

interface Leaving {
  first: string
  lineNames: readonly string[]
  changed: readonly ChangedLine[]
  addresses: readonly PersonalAddress[]
  nameOf: (userId: string | null) => string
}

/** What happens when someone is removed. */
export const removalEffects = ({ first, lineNames, changed, addresses, nameOf }: Leaving): string[] => [
  `${first} is signed out of Kivo on every device.`,
  ...(lineNames.length > 0 ? [`${first} stops getting calls and texts from ${andList(lineNames.map(withLine))}.`] : []),
  ...changed.map(({ name, number, isDirect, stays: others }) => {
    // A line without a name or number is described by the part it has, with no stray space.
    const line = [name, number].filter(Boolean).join(' ')
    const stays = isDirect && `${first}’s direct line, ${line}, stays with the practice and becomes a shared line.`
    // The sentence before has already named a direct line, so “it” is enough there.
    const which = isDirect ? 'it' : line
    const silence = {
      nobody: `Nobody else answers ${which} yet, so calls go to voicemail until you choose who answers.`,
      silent: `Nobody else on ${which} has a device that rings now, so its calls may then reach nobody.`,
      someone: null,
    }[others]
    // A direct line that nobody answers gives two sentences, and one that others answer gives only
    // the first. A shared line with 'someone' would give an empty bullet, so the caller must leave
    // those out.
    return [stays, silence].filter((text) => !!text).join(' ')
  }),
  ...addresses.map(
    (address) => `${fullAddress(address)} goes to ${nameOf(address.successor_sub)}, with its past emails.`,
  ),
  `You can invite ${first} again later.`,
]
