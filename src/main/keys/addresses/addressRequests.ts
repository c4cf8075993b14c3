/*
 * Builds address paths and turns unchecked answers about the practice's people and sending
 * addresses into typed values, all through a passed request function. A failed read of the people
 * gives null, so callers can tell it from an empty practice; a failed read of the addresses gives
 * an empty map or set.
 */
import { idInPath } from '#main/core/api/paths.ts'
import { succeeded } from '#main/core/api/succeeded.ts'
import type { KeyRequest } from '#main/keys/keyRequest.ts'
import { listOf, recordOf, textOrNull } from '#shared/values/read.ts'

export interface Member {
  sub: string
  role: string
}

export const senderPath = (senderId: string, rest: string): string => `/email/senders/${idInPath(senderId)}/${rest}`

export async function readMembers(request: KeyRequest): Promise<Member[] | null> {
  const answer = await request('/team/people')
  const { people } = recordOf(succeeded(answer) ? answer.data : null)
  if (!Array.isArray(people)) return null
  // Someone without a usable id is dropped. A missing role becomes '', which isManagingRole
  // answers with false.
  return people.map(recordOf).flatMap(({ user_id, role }) => {
    const sub = textOrNull(user_id)
    return sub ? [{ sub, role: typeof role === 'string' ? role.toLowerCase() : '' }] : []
  })
}

async function senderRows(request: KeyRequest): Promise<Record<string, unknown>[]> {
  const answer = await request('/email/senders')
  return succeeded(answer) ? listOf(recordOf(answer.data).senders).map(recordOf) : []
}

const senderIdOf = (row: Record<string, unknown>) => textOrNull(row.sender_id) ?? textOrNull(row.id) ?? ''

/** Who owns each personal address. */
export const readOwners = async (request: KeyRequest): Promise<Map<string, string>> =>
  new Map(
    (await senderRows(request)).flatMap((row) => {
      const owner = textOrNull(row.owner_sub)
      // A row without a kind counts as personal; a practice address is left out even when it names
      // an owner.
      return owner && (row.kind ?? 'personal') === 'personal' ? [[senderIdOf(row), owner]] : []
    }),
  )

/** The addresses that nobody can read any more. */
export const readWithoutReader = async (request: KeyRequest): Promise<Set<string>> =>
  new Set(
    (await senderRows(request)).filter(({ no_reader }) => no_reader && typeof no_reader === 'object').map(senderIdOf),
  )
