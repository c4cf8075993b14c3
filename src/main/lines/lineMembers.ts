import { byStatus } from '#main/core/api/bodyOrThrow.ts'
import { idInPath, linePath } from '#main/core/api/paths.ts'
import type { LinesStore } from '#main/core/database/linesStore.ts'
import type { ActiveSession } from '#main/core/lateBound.ts'
import { warnOf, type LogEvent } from '#main/core/logEvent.ts'
import { tokenSub } from '#main/core/session/sessionClaims.ts'
import type { ApiRequest, ServiceAnswer } from '#main/core/signedInRequest.ts'
import { recordOf, textOf } from '#shared/values/read.ts'

import { memberRecord } from './lineRecords.ts'

export interface LineMembersDeps {
  request: ApiRequest
  requireSession: () => Promise<unknown>
  epochGuard: () => () => boolean
  store: LinesStore
  keys: {
    wrapKeyForMember: (lineId: string, userId: string) => Promise<void>
    rotateLineKeypair: (lineId: string) => Promise<unknown>
  }
  /** A development build works on without a service that knows its lines. */
  packaged: () => boolean
  now: () => number
  info: LogEvent
  warn: LogEvent
  error: LogEvent
}

/** Who is on a line. Who may change that is the service's to decide. */
export function createLineMembers({
  request,
  requireSession,
  store,
  keys,
  now,
  info,
  warn,
  error,
  ...deps
}: LineMembersDeps) {
  async function addMember(lineId: string, userId: string, role = 'member'): Promise<void> {
    const isCurrent = deps.epochGuard()
    await change('line_add_member_failed', async () => {
      const answer = await request(linePath(lineId, '/members'), { method: 'POST', body: { user_id: userId, role } })
      return (await isSettled(answer, lineId, userId, true)) ? null : answer
    })
    const ids = { line_id: lineId, user_id: userId }
    await keys
      .wrapKeyForMember(lineId, userId)
      .catch((error: unknown) => warn('line_key_wrap_deferred', { ...ids, reason: String(error) }))
    if (isCurrent()) store.addMember(memberRecord(lineId, userId, role, now()))
    info('line_member_added', ids)
  }

  /** Without `keyRotated` the service keeps the line flagged, and the next computer that can rotate it does. */
  async function removeMember(lineId: string, userId: string): Promise<{ keyRotated: boolean }> {
    await change('line_remove_member_failed', async () => {
      const path = linePath(lineId, `/members/${idInPath(userId)}`)
      const answer = await request(path, { method: 'DELETE' })
      return (await isSettled(answer, lineId, userId, false)) ? null : answer
    })
    const ids = { line_id: lineId, user_id: userId }
    store.removeMember(lineId, userId)
    const rotated = await keys.rotateLineKeypair(lineId).catch(warnOf(error, 'line_key_rotation_failed', ids))
    info('line_member_removed', ids)
    return { keyRotated: rotated !== undefined }
  }

  /** Runs the request, and returns its error if any. */
  async function change(tag: string, run: () => Promise<ServiceAnswer | null>): Promise<void> {
    try {
      await requireSession()
      const failed = await run()
      if (failed) throw byStatus(tag, failed)
    } catch (error) {
      if (deps.packaged()) throw error
    }
  }

  /** The member list settles a lost response, and shows whether someone who wasn't found is already off the line. */
  async function isSettled(answer: ServiceAnswer, lineId: string, userId: string, onLine: boolean): Promise<boolean> {
    if (answer.outcome !== 'unknown' && answer.status !== 404) return answer.outcome === 'done'
    return (await membership(request, lineId, [userId])) === onLine
  }

  return { listMembers: store.members, addMember, removeMember }
}

/** Whether someone is a member of a line; null when it can't be determined. */
export async function membership(request: ApiRequest, lineId: string, names: string[]): Promise<boolean | null> {
  const { outcome, data } = await request(linePath(lineId, '/members'))
  const { members } = recordOf(data)
  return outcome === 'done' && Array.isArray(members) ? isAmong(members, names) : null
}

/** What a line's members may call the signed-in person: by id or by email. Null when that isn't known. */
export function namesOf(session: ActiveSession | null): string[] | null {
  const sub = tokenSub(session?.token)
  return sub ? [sub, ...(session?.userEmail ? [session.userEmail] : [])] : null
}

export const isAmong = (members: unknown[], names: string[]): boolean =>
  members.some((member) => names.includes(textOf(recordOf(member).user_id)))
