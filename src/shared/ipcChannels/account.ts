import type {
  AccountDevice,
  ActivityPage,
  CloseRequest,
  DeletionRequest,
  DeletionStatus,
  MobileStatus,
  TwoStepMember,
} from '#shared/account/account.ts'
import type { SupportDiagnostics } from '#shared/files/diagnosticsFields.ts'
import type { PictureFile } from '#shared/files/pictureFile.ts'

import { asGiven, call } from './define.ts'

export interface Incident {
  title: string
  body: string
  started_at: string
}

interface OwnName {
  first_name: string
  last_name: string
  display_name: string
}

export const me = {
  update: call('ME_UPDATE', asGiven<OwnName>),
}

export const profile = {
  uploadAvatar: call('ME_AVATAR_UPLOAD', asGiven<PictureFile>).gives<{ url: string | null }>(),
  removeAvatar: call('ME_AVATAR_REMOVE').gives<void>(),
  mobile: call('ME_MOBILE').gives<MobileStatus | null>(),
  sendMobileCode: call('ME_MOBILE_SEND', (phone: string) => ({ phone })).gives<void>(),
  verifyMobileCode: call('ME_MOBILE_VERIFY', (code: string) => ({ code })).gives<{ phone_e164: string | null }>(),
  devices: call('ME_DEVICES').gives<AccountDevice[] | null>(),
  signOutDevice: call('ME_DEVICE_SIGN_OUT', (deviceId: string) => ({ deviceId })).gives<void>(),
  signOutOthers: call('ME_SIGN_OUT_OTHERS').gives<number>(),
  changePassword: call('ME_PASSWORD_CHANGE', (current: string, next: string) => ({ current, next })).gives<{
    keysRewrapped: boolean
  }>(),
}

export const devices = {
  list: call('DEVICES_LIST').gives<{ devices: unknown[] }>(),
}

export const account = {
  deletionStatus: call('ACCOUNT_DELETE_STATUS').gives<DeletionStatus | null>(),
  requestDeletion: call('ACCOUNT_DELETE_REQUEST').gives<DeletionRequest>(),
  closeStatus: call('PRACTICE_CLOSE_STATUS').gives<CloseRequest | null>(),
  requestClose: call('PRACTICE_CLOSE_REQUEST', (confirmName: string) => ({ confirmName })).gives<CloseRequest>(),
}

export const practiceSecurity = {
  twoStep: call('PRACTICE_SECURITY_TWO_STEP').gives<TwoStepMember[]>(),
  activity: call('PRACTICE_SECURITY_ACTIVITY', (before?: string | null) => ({
    before: before ?? null,
  })).gives<ActivityPage>(),
  retentionDays: call('PRACTICE_SECURITY_RETENTION').gives<number | null>(),
}

export const help = {
  notice: call('STATUS_NOTICE').gives<Incident | null>(),
  diagnostics: call('HELP_DIAGNOSTICS').gives<SupportDiagnostics>('help with signing in; holds nothing about clients'),
}
