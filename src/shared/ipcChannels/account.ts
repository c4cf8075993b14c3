import type { SupportDiagnostics } from '#shared/diagnosticsFields.ts'
import type { PictureFile } from '#shared/pictureFile.ts'

import { asGiven, call } from './define.ts'

export interface Incident {
  title: string
  body: string
  started_at: string
}

export const me = {
  update: call('ME_UPDATE', asGiven<unknown>),
}

export const profile = {
  uploadAvatar: call('ME_AVATAR_UPLOAD', asGiven<PictureFile>),
  removeAvatar: call('ME_AVATAR_REMOVE'),
  mobile: call('ME_MOBILE'),
  sendMobileCode: call('ME_MOBILE_SEND', (phone: string) => ({ phone })),
  verifyMobileCode: call('ME_MOBILE_VERIFY', (code: string) => ({ code })),
  devices: call('ME_DEVICES'),
  signOutDevice: call('ME_DEVICE_SIGN_OUT', (deviceId: string) => ({ deviceId })),
  signOutOthers: call('ME_SIGN_OUT_OTHERS'),
  changePassword: call('ME_PASSWORD_CHANGE', (current: string, next: string) => ({ current, next })).gives<{
    keysRewrapped: boolean
  }>(),
}

export const devices = {
  list: call('DEVICES_LIST').gives<{ devices: unknown[] }>(),
  revoke: call('DEVICES_REVOKE', (deviceId: string) => ({ deviceId })).gives<void>(),
}

export const account = {
  deletionStatus: call('ACCOUNT_DELETE_STATUS'),
  requestDeletion: call('ACCOUNT_DELETE_REQUEST'),
  closeStatus: call('PRACTICE_CLOSE_STATUS'),
  requestClose: call('PRACTICE_CLOSE_REQUEST', (confirmName: string) => ({ confirmName })),
}

export const practiceSecurity = {
  twoStep: call('PRACTICE_SECURITY_TWO_STEP'),
  activity: call('PRACTICE_SECURITY_ACTIVITY', (before?: string | null) => ({ before: before ?? null })),
  retentionDays: call('PRACTICE_SECURITY_RETENTION'),
}

export const help = {
  notice: call('STATUS_NOTICE').gives<Incident | null>(),
  diagnostics: call('HELP_DIAGNOSTICS').gives<SupportDiagnostics>('help with signing in; holds nothing about clients'),
}
