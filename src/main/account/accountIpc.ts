/*
 * Maps the account channels to the code that answers them. Handlers with an argument pass through
 * checked, which pairs a schema with the function that receives the value. Two small requests are
 * made right here; the rest goes to the profile, practice security and account request services.
 * The first two of these are imported on demand, while accountRequests is loaded with this module
 * because its methods are used directly as handlers.
 */
import { z } from 'zod'

import { bodyOrThrow, byStatus } from '#main/core/api/bodyOrThrow.ts'
import { getActiveSession } from '#main/core/lateBound.ts'
import { requireSession } from '#main/core/session/currentSession.ts'
import { signedInRequest } from '#main/core/signedInRequest.ts'
import { checked, pictureFile, strings, type HandlersOf } from '#main/ipc/handlers.ts'
import type { Areas } from '#shared/ipcChannels/index.ts'
import { listOf, recordOf } from '#shared/values/read.ts'

import { accountRequests } from './accountRequestsService.ts'

/**
 * The import runs on the first call that needs it; later calls get the same module from the cache,
 * so its state is kept between them.
 */
const profileMe = async () => (await import('./profileService.ts')).profileMe
const practiceSecurity = async () => (await import('./practiceSecurityService.ts')).practiceSecurityService

/** The password change is handled with the keys, which it wraps anew. */
type AccountAreas = Pick<Areas, 'devices' | 'me' | 'help' | 'account' | 'practiceSecurity'> & {
  /**
   * Leaving the key out of the type makes the compiler expect the password handler elsewhere, not
   * in this table.
   */
  profile: Omit<Areas['profile'], 'changePassword'>
}

export const accountHandlers: HandlersOf<AccountAreas> = {
  DEVICES_LIST: async () => {
    // Without a token the answer is an empty list and no request is made, so signed-out screens
    // get no error from here.
    if (!(await getActiveSession.run())?.token) return { devices: [] }
    const answer = await signedInRequest('/devices?app_id=kivo_line')
    return { devices: listOf(recordOf(bodyOrThrow('devices_list', answer)).devices) }
  },

  ME_UPDATE: checked(strings('first_name', 'last_name', 'display_name'), async (profile) => {
    // Awaited before the PATCH, so that a rejection here stops the write from being sent.
    await requireSession()
    const answer = await signedInRequest('/me', { method: 'PATCH', body: profile })
    return bodyOrThrow('profile_update_failed', answer, byStatus)
  }),

  ME_AVATAR_UPLOAD: checked(pictureFile, async (file) => (await profileMe()).uploadAvatar(file)),
  ME_AVATAR_REMOVE: async () => (await profileMe()).removeAvatar(),
  ME_MOBILE: async () => (await profileMe()).mobile(),
  ME_MOBILE_SEND: checked(strings('phone'), async ({ phone }) => (await profileMe()).sendMobileCode(phone)),
  ME_MOBILE_VERIFY: checked(strings('code'), async ({ code }) => (await profileMe()).verifyMobileCode(code)),
  ME_DEVICES: async () => (await profileMe()).devices(),
  ME_DEVICE_SIGN_OUT: checked(strings('deviceId'), async ({ deviceId }) => (await profileMe()).signOutDevice(deviceId)),
  ME_SIGN_OUT_OTHERS: async () => (await profileMe()).signOutOthers(),

  ACCOUNT_DELETE_STATUS: accountRequests.deletionStatus,
  ACCOUNT_DELETE_REQUEST: accountRequests.requestDeletion,
  PRACTICE_CLOSE_STATUS: accountRequests.closeStatus,
  PRACTICE_CLOSE_REQUEST: checked(strings('confirmName'), ({ confirmName }) =>
    accountRequests.requestClose(confirmName),
  ),

  // The practice security methods are reached through the loader on each call, so opening the app
  // doesn't load them.
  PRACTICE_SECURITY_TWO_STEP: async () => (await practiceSecurity()).twoStep(),
  PRACTICE_SECURITY_ACTIVITY: checked(z.object({ before: z.string().nullable() }), async ({ before }) =>
    (await practiceSecurity()).activity(before || null),
  ),
  PRACTICE_SECURITY_RETENTION: async () => (await practiceSecurity()).retentionDays(),

  HELP_DIAGNOSTICS: accountRequests.diagnostics,
  STATUS_NOTICE: accountRequests.notice,
}
