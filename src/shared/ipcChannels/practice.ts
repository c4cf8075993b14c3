/*
 * Declares the calls for practice settings, team members, quick replies, users and parts of the
 * `lines` area, as one exported object per area. An entry ties a channel name to a small function
 * that packs positional arguments into one payload with named keys, and `gives` states the type of
 * the answer. Those keys are the contract with whoever handles the channel, so renaming one here
 * means renaming it there too. The types are erased when the code is built: an answer isn't
 * checked against them here.
 */
import type { PictureFile } from '#shared/files/pictureFile.ts'
import type { QuickRepliesState, QuickReply } from '#shared/messages/quickReplies.ts'
import type { BusinessDetails } from '#shared/practice/businessDetails.ts'
import type { MailingAddress, MailingAddressInfo } from '#shared/practice/mailingAddress.ts'
import type {
  DeviceRemoval,
  MemberDevice,
  MemberRemoval,
  PersonalAddress,
  PersonalAddresses,
  PracticeInvite,
  PracticeUser,
  Successor,
  TeamInvite,
  TeamMember,
  TeamRole,
} from '#shared/team/team.ts'
import type { Newest } from '#shared/values/newest.ts'

import { asGiven, call } from './define.ts'

/**
 * A bare string is wrapped under a key, so `setSlug('north')` sends `{ slug: 'north' }`.
 * `uploadLogo` names only the type of its picture and declares no key around it.
 */
export const practice = {
  setTimezone: call('PRACTICE_SET_TIMEZONE', (timezone: string) => ({ timezone })).gives<void>(),
  /** Resolves with the slug now in force. */
  setSlug: call('PRACTICE_SET_SLUG', (slug: string) => ({ slug })).gives<{ practice_slug: string }>(),
  uploadLogo: call('PRACTICE_LOGO_UPLOAD', asGiven<PictureFile>).gives<{ url: string }>(),
  removeLogo: call('PRACTICE_LOGO_REMOVE').gives<void>(),
}

/**
 * `removeMember` turns its option into a strict boolean: without `options`, or with an empty
 * object, the payload still carries `completeWithoutHandover: false`, so finishing without a
 * handover has to be asked for outright. It has its own channel and reports a `MemberRemoval`,
 * while `remove` resolves with nothing. `nameSuccessors` sends the assignments for one person
 * together in one call.
 */
export const team = {
  members: call('TEAM_MEMBERS').gives<TeamMember[]>(),
  invites: call('TEAM_INVITES').gives<TeamInvite[]>(),
  invite: call('TEAM_INVITE', (email: string, role: TeamRole, lineIds: string[]) => ({
    email,
    role,
    lineIds,
  })).gives<void>(),
  resendInvite: call('TEAM_RESEND_INVITE', (inviteId: string) => ({ inviteId })).gives<void>(),
  cancelInvite: call('TEAM_CANCEL_INVITE', (inviteId: string) => ({ inviteId })).gives<void>(),
  setRole: call('TEAM_SET_ROLE', (userId: string, role: TeamRole) => ({ userId, role })).gives<void>(),
  remove: call('TEAM_REMOVE', (userId: string) => ({ userId })).gives<void>(),
  removeMember: call('TEAM_REMOVE_MEMBER', (userId: string, options?: { completeWithoutHandover?: boolean }) => ({
    userId,
    completeWithoutHandover: options?.completeWithoutHandover === true,
  })).gives<MemberRemoval>(),
  personalAddresses: call('TEAM_PERSONAL_ADDRESSES', (userId: string) => ({ userId })).gives<PersonalAddresses>(),
  nameSuccessors: call('TEAM_NAME_SUCCESSORS', (userId: string, assignments: Successor[]) => ({
    userId,
    assignments,
  })).gives<PersonalAddress[]>(),
  resetTwoStep: call('TEAM_RESET_TWO_STEP', (userId: string) => ({ userId })).gives<void>(),
  sendPasswordReset: call('TEAM_SEND_PASSWORD_RESET', (userId: string) => ({ userId })).gives<void>(),
  memberDevices: call('TEAM_MEMBER_DEVICES', (userId: string) => ({ userId })).gives<MemberDevice[]>(),
  removeMemberDevice: call('TEAM_REMOVE_MEMBER_DEVICE', (userId: string, deviceId: string) => ({
    userId,
    deviceId,
  })).gives<DeviceRemoval>(),
}

/**
 * `update` needs both label and body, so a caller that changes one passes the other along
 * unchanged. It resolves with nothing, whereas `create` hands back the new reply.
 */
export const quickReplies = {
  list: call('QUICK_REPLIES_LIST').gives<QuickReply[]>(),
  create: call('QUICK_REPLIES_CREATE', (label: string, body: string) => ({ label, body })).gives<QuickReply>(),
  update: call('QUICK_REPLIES_UPDATE', (id: string, label: string, body: string) => ({
    id,
    label,
    body,
  })).gives<void>(),
  remove: call('QUICK_REPLIES_REMOVE', (id: string) => ({ id })).gives<void>(),
  reorder: call('QUICK_REPLIES_REORDER', (ids: Newest<string[]>) => ({ ids })).gives<void>(),
  state: call('QUICK_REPLIES_STATE').gives<QuickRepliesState>(),
}

/**
 * `ok` can only be true in this type, so a failed reset has no value of its own in the answer.
 * `team.resetTwoStep` uses another channel and gives no count of sessions.
 */
export const users = {
  list: call('USERS_LIST').gives<PracticeUser[]>(),
  resetMfa: call('USERS_RESET_MFA', (userId: string) => ({ userId })).gives<{ ok: true; sessions_revoked: number }>(),
}

/** Methods of the area `lines`. */
export const lines = {
  inviteToPractice: call('PRACTICE_INVITE_MEMBER', (email: string, role: string, lineIds?: string[]) => ({
    email,
    role,
    lineIds,
  })).gives<{ ok: true }>(),
  listInvites: call('USERS_LIST_INVITES').gives<PracticeInvite[]>(),
  revokeInvite: call('USERS_REVOKE_INVITE', (inviteId: string) => ({ inviteId })).gives<{ ok: true }>(),
  /** A refused read is handed back as it came. */
  getBusinessInfo: call('LINES_GET_BUSINESS_INFO'),
  saveBusinessInfo: call('LINES_SAVE_BUSINESS_INFO', asGiven<Partial<BusinessDetails>>).gives<void>(),
  /** Null where the service has no mailing addresses. */
  getMailingAddress: call('LINES_GET_MAILING_ADDRESS').gives<MailingAddressInfo | null>(),
  saveMailingAddress: call('LINES_SAVE_MAILING_ADDRESS', asGiven<Newest<MailingAddress>>).gives<MailingAddressInfo>(),
  removeMailingAddress: call('LINES_REMOVE_MAILING_ADDRESS').gives<MailingAddressInfo>(),
}
