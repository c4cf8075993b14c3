import { bodyOrThrow, byStatus } from '#main/core/api/bodyOrThrow.ts'
import { getActiveSession } from '#main/core/lateBound.ts'
import { requireSession } from '#main/core/session/requireSession.ts'
import { signedInRequest } from '#main/core/signedInRequest.ts'
import type { HandlersOf } from '#main/ipc/handlers.ts'
import type { Areas } from '#shared/ipcChannels/index.ts'
import { listOf, recordOf } from '#shared/read.ts'

import { accountRequests } from './accountRequestsService.ts'

export const accountHandlers: HandlersOf<Pick<Areas, 'devices' | 'me' | 'help'>> = {
  DEVICES_LIST: async () => {
    if (!(await getActiveSession.run())?.token) return { devices: [] }
    const answer = await signedInRequest('/devices?app_id=kivo_line')
    return { devices: listOf(recordOf(bodyOrThrow('devices_list', answer)).devices) }
  },

  DEVICES_REVOKE: async ({ deviceId }) => {
    const path = `/devices/${encodeURIComponent(deviceId)}/revoke`
    bodyOrThrow('devices_revoke', await signedInRequest(path, { method: 'POST' }))
  },

  ME_UPDATE: async (profile) => {
    await requireSession()
    const answer = await signedInRequest('/me', { method: 'PATCH', body: profile })
    return bodyOrThrow('profile_update_failed', answer, byStatus)
  },

  HELP_DIAGNOSTICS: accountRequests.diagnostics,
  STATUS_NOTICE: accountRequests.notice,
}
