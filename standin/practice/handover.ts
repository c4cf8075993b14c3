import { refuse, type Answer } from '#standin/router.ts'
import type { World } from '#standin/world.ts'

/** An e-mail address that belongs to one person. */
interface PersonalAddress {
  sender_id: string
  practiceId: string
  sub: string
  local_part: string
  domain: string | null
  successor_sub: string | null
  handover_complete: boolean
}

export const personalAddresses = (world: World) => world.feature<PersonalAddress[]>('personalAddresses', () => [])

/** Why a member can't leave yet, or null. */
export function handoverRefusal(
  world: World,
  practiceId: string,
  sub: string,
  withoutHandover: boolean,
): Answer | null {
  const theirs = personalAddresses(world).filter((one) => one.practiceId === practiceId && one.sub === sub)
  if (theirs.some((one) => !one.successor_sub)) return refuse(409, 'SUCCESSOR_REQUIRED')
  if (!withoutHandover && theirs.some((one) => !one.handover_complete)) return refuse(409, 'HANDOVER_PENDING')
  for (const address of theirs) address.sub = address.successor_sub ?? ''
  return null
}
