/*
 * Sends, lists and revokes invites to the practice, and removes its members, through requests to
 * the service. Each operation waits for the session first, so a rejected session stops it before
 * anything is sent. The writes throw unless the service confirms them, and an invite whose answer
 * was lost is looked up in the list of open ones.
 */
import type { LogEvent } from '#main/core/logEvent.ts'
import type { ApiRequest } from '#main/core/signedInRequest.ts'
import type { PracticeInvite } from '#shared/lines.ts'
import { listOf, recordOf, textOrNull } from '#shared/read.ts'

import { failure, idInPath } from './lineAnswers.ts'
import { inviteFromApi } from './lineRecords.ts'

export interface PracticeInvitesDeps {
  request: ApiRequest
  session: () => Promise<unknown>
  info: LogEvent
}

export function createPracticeInvites({ request, session, info }: PracticeInvitesDeps) {
  async function inviteToPractice(
    address: string,
    givenRole?: string | null,
    lineIds: string[] = [],
  ): Promise<{ ok: true }> {
    await session()
    const email = address.trim().toLowerCase()
    // An empty role falls back as well as a missing one: '' becomes 'clinician', and 'Admin'
    // becomes 'admin'.
    const role = (givenRole || 'clinician').toLowerCase()
    const lines = lineIds.filter(Boolean)
    // Without a usable line id the field is left out altogether, not sent as an empty list.
    const body = { email, role, ...(lines.length > 0 ? { line_ids: lines } : {}) }
    const answer = await request('/practice/invites', { method: 'POST', body })
    // An unknown outcome may still have reached the service. The comparison relies on the address
    // having been trimmed and lowercased above.
    const wasSent = answer.outcome === 'unknown' && (await listInvites()).some((invite) => invite.email === email)
    if (answer.outcome !== 'done' && !wasSent) {
      const message = textOrNull(recordOf(recordOf(answer.data).error).message)
      // The service's own message wins, as it can name the reason; the general failure stands in
      // when there is none.
      throw message ? new Error(message) : failure('invite_failed', answer)
    }
    info('practice_invite_sent', { email, role, line_count: lines.length })
    return { ok: true }
  }

  async function listInvites(): Promise<PracticeInvite[]> {
    await session()
    const { outcome, data } = await request('/invites?status=OPEN')
    // A failed read gives an empty list, so a lost invite that can't be looked up counts as not
    // sent.
    return outcome === 'done' ? listOf(recordOf(data).invites).map(inviteFromApi) : []
  }

  async function revokeInvite(inviteId: string): Promise<{ ok: true }> {
    await session()
    const answer = await request(`/invites/${idInPath(inviteId)}/revoke`, { method: 'POST' })
    if (answer.outcome !== 'done') throw failure('revoke_failed', answer)
    return { ok: true }
  }

  async function removePracticeMember(userId: string): Promise<{ ok: true }> {
    await session()
    const answer = await request(`/practice/members/${idInPath(userId)}`, { method: 'DELETE' })
    if (answer.outcome !== 'done') throw failure('remove_failed', answer)
    return { ok: true }
  }

  return { inviteToPractice, listInvites, revokeInvite, removePracticeMember }
}
