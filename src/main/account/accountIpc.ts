import { bodyOrThrow, byStatus } from '#main/core/api/bodyOrThrow.ts'
import { getActiveSession } from '#main/core/lateBound.ts'
import { requireSession } from '#main/core/session/currentSession.ts'
import { signedInRequest } from '#main/core/signedInRequest.ts'
import type { HandlersOf } from '#main/ipc/handlers.ts'
import type { Areas } from '#shared/ipcChannels/index.ts'
import { listOf, recordOf, textOf, textOrNull } from '#shared/read.ts'

import { accountRequests } from './accountRequestsService.ts'

const profileMe = async () => (await import('./profileService.ts')).profileMe
const practiceSecurity = async () => (await import('./practiceSecurityService.ts')).practiceSecurityService

/** The password change is handled with the keys, which it wraps anew. */
type AccountAreas = Pick<Areas, 'devices' | 'me' | 'help' | 'account' | 'practiceSecurity'> & {
  profile: Omit<Areas['profile'], 'changePassword'>
}

export const accountHandlers: HandlersOf<AccountAreas> = {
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

  ME_AVATAR_UPLOAD: async ({ mime, dataB64 }) =>
    (await profileMe()).uploadAvatar({ mime: textOf(mime), dataB64: textOf(dataB64) }),
  ME_AVATAR_REMOVE: async () => (await profileMe()).removeAvatar(),
  ME_MOBILE: async () => (await profileMe()).mobile(),
  ME_MOBILE_SEND: async ({ phone }) => (await profileMe()).sendMobileCode(textOf(phone)),
  ME_MOBILE_VERIFY: async ({ code }) => (await profileMe()).verifyMobileCode(textOf(code)),
  ME_DEVICES: async () => (await profileMe()).devices(),
  ME_DEVICE_SIGN_OUT: async ({ deviceId }) => (await profileMe()).signOutDevice(textOf(deviceId)),
  ME_SIGN_OUT_OTHERS: async () => (await profileMe()).signOutOthers(),

  ACCOUNT_DELETE_STATUS: accountRequests.deletionStatus,
  ACCOUNT_DELETE_REQUEST: accountRequests.requestDeletion,
  PRACTICE_CLOSE_STATUS: accountRequests.closeStatus,
  PRACTICE_CLOSE_REQUEST: ({ confirmName }) => accountRequests.requestClose(textOf(confirmName)),

  PRACTICE_SECURITY_TWO_STEP: async () => (await practiceSecurity()).twoStep(),
  PRACTICE_SECURITY_ACTIVITY: async ({ before }) => (await practiceSecurity()).activity(textOrNull(before)),
  PRACTICE_SECURITY_RETENTION: async () => (await practiceSecurity()).retentionDays(),

  HELP_DIAGNOSTICS: accountRequests.diagnostics,
  STATUS_NOTICE: accountRequests.notice,
}
