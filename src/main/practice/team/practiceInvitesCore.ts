/*
 * Sends, lists and revokes practice invites for the signed-in person. Sending and revoking share
 * one helper, which gets a path, a failure code and a way to word the error. Listing makes its
 * request directly, because a refusal there means an empty list instead of an error, and then maps
 * each row to the shared invite type.
 */
import { asApiError, byStatus, inWords } from '#main/core/api/bodyOrThrow.ts'
import { createAsk, type AskDeps } from '#main/core/api/createAsk.ts'
import { idInPath } from '#main/core/api/paths.ts'
import type { LogEvent } from '#main/core/logEvent.ts'
import type { PracticeInvite } from '#shared/team/team.ts'
import { idOf, listOf, recordOf, textOf, textOrNull } from '#shared/values/read.ts'

export interface PracticeInvitesDeps extends AskDeps {
  info: LogEvent
}

export function createPracticeInvites({ request, requireSession, info }: PracticeInvitesDeps) {
  const ask = createAsk({ request, requireSession })

  async function inviteToPractice(
    address: string,
    givenRole?: string | null,
    lineIds: string[] = [],
  ): Promise<{ ok: true }> {
    const email = address.trim().toLowerCase()
    // Null, undefined and an empty role all become 'clinician'; a given 'ADMIN' is sent as
    // 'admin'.
    const role = (givenRole || 'clinician').toLowerCase()
    const lines = lineIds.filter(Boolean)
    // The field is left out when no line id remains: ['', 'a'] sends ['a'], while [''] sends no
    // line_ids.
    const body = { email, role, ...(lines.length > 0 ? { line_ids: lines } : {}) }
    await ask('/practice/invites', 'invite_failed', inWords, { method: 'POST', body })
    info('practice_invite_sent', { email, role, line_count: lines.length })
    return { ok: true }
  }

  async function listInvites(): Promise<PracticeInvite[]> {
    // Listing doesn't go through ask, so it has to require the session itself.
    await requireSession()
    const answer = await request('/invites?status=OPEN')
    // Who may not see invites sees none; a list that couldn't be read isn't an empty one.
    if (answer.outcome === 'refused') return []
    if (answer.outcome !== 'done') throw asApiError('invites_list_failed', answer)
    return listOf(recordOf(answer.data).invites).map(inviteFromApi)
  }

  async function revokeInvite(inviteId: string): Promise<{ ok: true }> {
    await ask(`/invites/${idInPath(inviteId)}/revoke`, 'revoke_failed', byStatus, { method: 'POST' })
    return { ok: true }
  }

  return { inviteToPractice, listInvites, revokeInvite }
}

function inviteFromApi(value: unknown): PracticeInvite {
  const invite = recordOf(value)
  // intended_email wins over email. With neither, the result has no email key at all.
  const email = textOrNull(invite.intended_email) ?? textOrNull(invite.email)
  return {
    invite_id: idOf(invite.invite_id) ?? idOf(invite.id) ?? '',
    ...(email ? { email } : {}),
    role: textOrNull(invite.role) ?? 'CLINICIAN',
    status: textOrNull(invite.status) ?? 'OPEN',
    created_at: textOf(invite.created_at),
    expires_at: textOf(invite.expires_at),
  }
}
