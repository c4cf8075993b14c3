import { addressRecords, dropReaders, isHeldBy, withoutReader } from '#standin/email/addressKeyRecords.ts'
import { emailOf, type SenderRow } from '#standin/email/emailRecords.ts'
import { refuse, type Answer } from '#standin/router.ts'
import type { World } from '#standin/world.ts'

interface HandoverRecords {
  /** Who takes over an address, by its id. */
  successors: Record<string, string>
  /** Addresses whose keys a reader's phone has handed over. */
  byPhone: string[]
}

export const handoverRecords = (world: World) =>
  world.feature<HandoverRecords>('handovers', () => ({ successors: {}, byPhone: [] }))

export const addressesOf = (world: World, practiceId: string, sub: string): SenderRow[] =>
  emailOf(world, practiceId).senders.filter(({ kind, owner_sub }) => kind === 'personal' && owner_sub === sub)

/** An address with its successor, who must hold its keys before the owner can leave. */
export function handoverOf(world: World, practiceId: string, sender: SenderRow) {
  const { successors, byPhone } = handoverRecords(world)
  const successor = successors[sender.id] ?? null
  return {
    sender_id: sender.id,
    local_part: sender.local_part,
    domain: sender.domain,
    successor_sub: successor,
    handover_complete:
      successor !== null && (byPhone.includes(sender.id) || isHeldBy(world, practiceId, sender, successor)),
    no_reader: withoutReader(world, practiceId, sender),
  }
}

/** Gives the addresses of someone who leaves to their successors. Returns why that isn't possible yet, or null. */
export function handOverAddresses(
  world: World,
  practiceId: string,
  sub: string,
  withoutHandover: boolean,
): Answer | null {
  const theirs = addressesOf(world, practiceId, sub)
  const handovers = theirs.map((sender) => handoverOf(world, practiceId, sender))
  if (handovers.some(({ successor_sub }) => successor_sub === null)) return refuse(409, 'SUCCESSOR_REQUIRED')
  if (!withoutHandover && handovers.some(({ handover_complete }) => !handover_complete))
    return refuse(409, 'HANDOVER_PENDING')
  const { lists } = addressRecords(world)
  for (const sender of theirs) {
    sender.owner_sub = handoverRecords(world).successors[sender.id] ?? null
    // The new owner has to sign who reads it.
    lists[sender.id] = null
    dropReaders(world, practiceId, sender, [sub])
  }
  return null
}
