import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { DEMO_USER } from '#shared/account/session.ts'
import { isWholeTeam } from '#shared/clients/contacts.ts'
import { myLines, type LineRecord } from '#shared/lines/lines.ts'
import { MINUTE_MS } from '#shared/time/day.ts'

export interface TeamMember {
  /** By which messages name them. */
  id: string
  /** By which the service names the members of a channel. */
  userId: string
  name: string
  role: string | null
  /** Those of the person's lines that they are on, too, or may be. A direct message reaches them on no other. */
  lineIds: readonly string[]
}

export interface Team {
  /** Every id under which the signed-in person is known. */
  myIds: readonly string[]
  members: readonly TeamMember[]
  /** Whether everybody is listed, so that whoever isn't has left. */
  isWhole: boolean
}

/** Lines name their members by id only, so without the practice's people the last good answer stays. */
async function readTeam(lineIds: readonly string[], email: string): Promise<Team> {
  const { users, lines } = window.kivo
  const myIds = new Set([email, DEMO_USER].filter(Boolean))
  const members = new Map<string, TeamMember>()
  const listed = new Set<string>()
  const ofLines = await Promise.all(lineIds.map((lineId) => lines.listMembers(lineId).catch(() => [])))
  const linesOf = (...ids: string[]) =>
    lineIds.filter((_id, at) => !ofLines[at]?.length || ofLines[at].some(({ user_id }) => ids.includes(user_id)))
  const everybody = await users.list()
  const isWhole = isWholeTeam(everybody)
  for (const user of everybody) {
    if (myIds.has(user.email ?? '') || myIds.has(user.user_id)) {
      myIds.add(user.user_id)
      if (user.email) myIds.add(user.email)
    }
    const name = user.name || user.email?.split('@')[0] || user.user_id
    // Messages name people by their addresses.
    const id = user.email || user.user_id
    members.set(id, { id, userId: user.user_id, name, role: user.role, lineIds: linesOf(user.email, user.user_id) })
    listed.add(id).add(user.user_id)
  }
  for (const { user_id: id, role } of ofLines.flat())
    if (!isWhole && !listed.has(id)) members.set(id, { id, userId: id, name: id, role, lineIds: linesOf(id) })
  return { myIds: [...myIds], members: [...members.values()].filter(({ id }) => !myIds.has(id)), isWhole }
}

export function useTeamMembers(lines: readonly LineRecord[], email: string): Team {
  // An owner sees the lines of others too, but can't read what colleagues write on them.
  const lineIds = myLines(lines).map(({ id }) => id)
  const { data } = useLoad({
    key: ['teamChat', 'team', email, lineIds],
    load: () => readTeam(lineIds, email),
    // A new colleague may write at once.
    live: { signals: ['team-messages'], pollMs: 5 * MINUTE_MS },
  })
  return data ?? { myIds: [email], members: [], isWhole: false }
}
