import { bodyOrThrow } from '#main/core/bodyOrThrow.ts'
import { getActiveSession } from '#main/core/lateBound.ts'
import { requireSession } from '#main/core/requireSession.ts'
import { sessionStore } from '#main/core/sessionService.ts'
import { dataOf, signedInRequest } from '#main/core/signedInRequest.ts'
import { textsIn, type HandlersOf } from '#main/ipc/handlers.ts'
import type { lines } from '#shared/ipcChannels/lines.ts'
import { recordOf, textOrNull } from '#shared/read.ts'

import { linesService } from './linesService.ts'

export const lineHandlers: Partial<HandlersOf<typeof lines>> = {
  LINES_LIST: async () => {
    // A computer whose sign-in has ended may still ring for its lines, and shows them.
    const session = (await getActiveSession.run()) ?? (await sessionStore.getRingOnlySession().catch(() => null))
    return linesService.list(session?.practiceId)
  },
  LINES_GET: ({ lineId }) => linesService.get(lineId),
  LINES_REFRESH: () => {
    linesService.clearCallFromLines()
    return linesService.refreshFromServer()
  },
  LINES_UPDATE: ({ lineId, patch }) => linesService.update(lineId, patch),
  LINES_SET_STATUS: ({ lineId, status }) => linesService.setLineStatus(lineId, status),
  LINES_CALL_FROM: (options) => linesService.listCallFromLines({ emergency: options?.emergency === true }),

  LINES_LIST_MEMBERS: ({ lineId }) => linesService.listMembers(lineId),
  LINES_ADD_MEMBER: ({ lineId, userId, role }) => linesService.addMember(lineId, userId, role),
  LINES_REMOVE_MEMBER: ({ lineId, userId }) => linesService.removeMember(lineId, userId),
  PRACTICE_INVITE_MEMBER: ({ email, role, lineIds }) => {
    if (typeof email !== 'string' || !email.includes('@')) throw new Error('Valid email required')
    return linesService.inviteToPractice(email, role, textsIn(lineIds))
  },
  USERS_LIST_INVITES: () => linesService.listInvites(),
  USERS_REVOKE_INVITE: ({ inviteId }) => linesService.revokeInvite(inviteId),

  LINES_GET_SETTINGS: async ({ lineId }) => {
    await requireSession()
    const answer = await signedInRequest(`/lines/${encodeURIComponent(lineId)}`)
    if (answer.status === 404) return null
    const body = bodyOrThrow('line_settings', answer)
    return recordOf(body).data ?? body
  },

  LINES_TTS_PREVIEW: async ({ voice, text }) => {
    await requireSession()
    const spoken = text ? `&text=${encodeURIComponent(text)}` : ''
    const path = `/lines/tts-preview?voice=${encodeURIComponent(voice)}${spoken}`
    const { base64_audio, mime } = recordOf(dataOf(await signedInRequest(path)))
    const [audio, kind] = [textOrNull(base64_audio), textOrNull(mime)]
    return audio && kind ? { base64_audio: audio, mime: kind } : null
  },
}
