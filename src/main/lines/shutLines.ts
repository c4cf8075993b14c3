import type { WhoIsSignedIn } from '#main/keys/signedIn.ts'
import type { DeviceLink } from '#shared/account/keyApi.ts'
import type { LineRecord, ShutLine } from '#shared/lines/lines.ts'
import { lineLabel } from '#shared/values/placeText.ts'

export interface ShutLinesDeps {
  list: (practiceId?: string | null) => LineRecord[]
  /** Of these lines, those whose key this computer lacks. */
  withoutKey: (lineIds: readonly string[]) => Promise<string[]>
  /** Brings up to date which lines the person is on. */
  readMemberships: () => Promise<unknown>
  whoIsSignedIn: WhoIsSignedIn
  needsApproval: () => boolean
  cannotReceive: () => boolean
  waitsForKeys: () => boolean
  /** The devices that hold a line's key. */
  linksOf: (lineId: string) => Promise<DeviceLink[]>
}

/** Tells which of the person's lines nobody can read on this computer yet, and who could send their keys. */
export function createShutLines({
  list,
  withoutKey,
  readMemberships,
  whoIsSignedIn,
  needsApproval,
  cannotReceive,
  waitsForKeys,
  linksOf,
}: ShutLinesDeps) {
  /** Only those who run the practice see a line that nobody is on, and they look after it. */
  const lookedAfter = (practiceId?: string | null) =>
    list(practiceId).filter(({ mine, unattended }) => mine === true || unattended)

  async function listShut(practiceId?: string | null): Promise<ShutLine[]> {
    const shut = await withoutKey(lookedAfter(practiceId).map(({ id }) => id))
    if (shut.length === 0) return []
    // An owner sees every line, and has no key for those of others.
    await readMemberships()
    const me = await whoIsSignedIn()
    return Promise.all(
      lookedAfter(practiceId)
        .filter(({ id }) => shut.includes(id))
        .map(async (line) => {
          const links = await linksOf(line.id).catch(() => null)
          const holders = links?.filter(
            ({ scope_id, status, device_id }) =>
              scope_id === line.id && status === 'active' && device_id !== me?.deviceId,
          )
          const names = holders?.flatMap(({ sub, display_name }) => (sub === me?.sub ? [] : (display_name ?? [])))
          return {
            id: line.id,
            name: lineLabel(line),
            ...(line.unattended && { unattended: true }),
            needsApproval: needsApproval(),
            cannotReceive: cannotReceive(),
            waitsForKeys: waitsForKeys(),
            onOwnDevice: holders?.some(({ sub }) => sub === me?.sub) ?? false,
            colleagues: names ? [...new Set(names)] : null,
          }
        }),
    )
  }

  return { listShut }
}
