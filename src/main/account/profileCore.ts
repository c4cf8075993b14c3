/*
 * Reads and changes the signed-in person's photo, mobile number and devices through the account
 * service. Reads pass through bodyOf and lasting changes through bodyOfWrite, which throw on
 * unusable answers; text, flags and counts are then checked by type. A photo takes three steps in
 * fixed order: initiate gives a grant, the bytes go to storage under it, and finalize makes the
 * photo count.
 */
import { idInPath } from '#main/core/api/paths.ts'
import { shortError, type LogEvent } from '#main/core/logEvent.ts'
import type { ApiRequest } from '#main/core/signedInRequest.ts'
import { photoProblem, type AccountDevice, type MobileStatus } from '#shared/account/account.ts'
import type { PictureFile } from '#shared/files/pictureFile.ts'
import { isRecordObject, listOf, numberOrNull, textOrNull } from '#shared/values/read.ts'

import { bodyOf, bodyOfWrite } from './accountAnswers.ts'

export interface ProfileDeps {
  request: ApiRequest
  /**
   * Failure may come as false or as a rejection; uploadAvatar treats both as not stored.
   */
  putToStorage: (grant: unknown, bytes: Uint8Array) => Promise<boolean>
  /**
   * Calling it marks the current session and returns a check that tells later whether that session
   * still holds.
   */
  epochGuard: () => () => boolean
  warn: LogEvent
}

/**
 * Only device_id is checked, so os stays unknown until devices() reads it, and the other fields
 * pass through as they came.
 */
const isDeviceRow = (row: unknown): row is Omit<AccountDevice, 'os'> & { os?: unknown } =>
  isRecordObject(row) && typeof row.device_id === 'string'

export function createProfile({ request, putToStorage, epochGuard, warn }: ProfileDeps) {
  const post = (path: string, body: object = {}) => request(path, { method: 'POST', body })

  async function uploadAvatar({ mime, dataB64 }: PictureFile): Promise<{ url: string | null }> {
    const bytes = Buffer.from(dataB64, 'base64')
    // The size is judged on the decoded bytes, as base64 is longer: 'AAAA' is 4 characters but 3
    // bytes.
    const problem = photoProblem(mime, bytes.length)
    if (problem) throw new Error(problem)
    // Taken before the first request, so that a sign-out during initiate or the upload is noticed
    // before finalize.
    const sameSession = epochGuard()
    const grant = bodyOf(await post('/me/avatar/initiate', { content_type: mime, size_bytes: bytes.length }))
    const stored = await putToStorage(grant, bytes).catch((error: unknown) => {
      warn('avatar_upload_failed', { error: shortError(error) })
      return false
    })
    // Finalized in a later session, the photo would become someone else's.
    if (!stored || !sameSession()) throw new Error('The photo didn’t upload. Try again.')
    return { url: textOrNull(bodyOfWrite(await post('/me/avatar/finalize', { gcs_path: grant.gcs_path })).url) }
  }

  async function mobile(): Promise<MobileStatus | null> {
    const answer = await request('/me/mobile')
    if (answer.status === 404) return null
    const body = bodyOf(answer)
    return {
      phone_e164: textOrNull(body.phone_e164),
      verified: body.verified === true,
      can_text_codes: body.can_text_codes === true,
    }
  }

  async function devices(): Promise<AccountDevice[] | null> {
    const answer = await request('/me/devices')
    if (answer.status === 404) return null
    return listOf(bodyOf(answer).devices)
      .filter(isDeviceRow)
      .map((row) => ({ ...row, os: textOrNull(row.os) }))
  }

  return {
    uploadAvatar,
    removeAvatar: async () => void bodyOfWrite(await request('/me/avatar', { method: 'DELETE' })),
    mobile,
    sendMobileCode: async (phone: string) => void bodyOfWrite(await post('/me/mobile/send-code', { phone })),
    verifyMobileCode: async (code: string) => ({
      phone_e164: textOrNull(bodyOfWrite(await post('/me/mobile/verify', { code })).phone_e164),
    }),
    devices,
    signOutDevice: async (deviceId: string) => void bodyOfWrite(await post(`/devices/${idInPath(deviceId)}/revoke`)),
    // A missing or unreadable count becomes 0, so 0 doesn't prove that no device was signed out.
    signOutOthers: async () => numberOrNull(bodyOfWrite(await post('/me/devices/sign-out-others')).signed_out) ?? 0,
  }
}
