import { sameEmail } from '#shared/clients/sameEmail.ts'
import type { ServerLine } from '#shared/lines/lines.ts'
import type { PracticeUser } from '#shared/team/team.ts'
import { listOf, recordOf, textOf } from '#shared/values/read.ts'

export interface LinePerson {
  /** All entries of the person on the line's list, which may name them by id and again by email. */
  ids: string[]
  /** By which their devices name them. */
  userId: string
  name: string
  email: string | null
  /** As the service gives it. */
  role: string
  isMe: boolean
}

export interface LinePeople {
  people: LinePerson[]
  owner: LinePerson | undefined
  /** The rest of the practice. */
  others: PracticeUser[]
}

/** Who is on a line, each person once. */
export function linePeople(members: ServerLine['members'], users: readonly PracticeUser[], myEmail = ''): LinePeople {
  const found = new Map<string, LinePerson>()
  for (const entry of listOf(members)) {
    const { user_id, role: given } = recordOf(entry)
    const [id, role] = [textOf(user_id), textOf(given) || 'member']
    const user = users.find((one) => one.user_id === id || sameEmail(one.email, id))
    const email = user?.email ?? (id.includes('@') ? id : null)
    const key = user?.user_id ?? id
    const known = found.get(key)
    found.set(key, {
      ids: [...(known?.ids ?? []), id],
      userId: key,
      name: user?.name || email?.split('@')[0] || id,
      email,
      role: known && role !== 'owner' ? known.role : role,
      isMe: sameEmail(email, myEmail),
    })
  }
  const people = [...found.values()]
  return {
    people,
    owner: people.find(({ role }) => role === 'owner'),
    others: users.filter(({ user_id }) => !found.has(user_id)),
  }
}
