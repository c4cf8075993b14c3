/*
 * Connects the team and invite channels to their services and describes the input that each
 * accepts. The TEAM channels lead to the team service, the other three to the practice invites
 * service, whose input is checked more loosely. Both come from one module, which is imported when
 * a handler first needs it and reused afterwards.
 */
import { z } from 'zod'

import { checked, memberId, strings, type HandlersOf } from '#main/ipc/handlers.ts'
import type { lines, team } from '#shared/ipcChannels/practice.ts'
import { isEmailAddress, TEAM_ROLES } from '#shared/team/team.ts'
import { RECORD_ID, textsIn } from '#shared/values/read.ts'

/**
 * The import sits inside the function, so loading the handlers doesn't by itself load the service
 * and all that it depends on.
 */
const service = async () => (await import('./teamService.ts')).teamService
const invites = async () => (await import('./teamService.ts')).practiceInvites

const role = z.enum(TEAM_ROLES, 'Choose Admin, Provider or Front desk')
/**
 * Trimming comes before the check, so spaces around an address don't make it invalid and don't
 * reach the service.
 */
const email = z.string('Enter a valid email').trim().refine(isEmailAddress, 'Enter a valid email')
/**
 * One to 50 assignments pass. An empty list, a longer one and a value that isn't a list give the
 * same sentence, while a bad sender_id gets its own.
 */
const successors = z
  .array(
    z.object({ sender_id: z.string('Invalid id').regex(RECORD_ID, 'Invalid id'), successor_sub: memberId }),
    'Choose who gets each address',
  )
  .min(1, 'Choose who gets each address')
  .max(50, 'Choose who gets each address')

const member = z.object({ userId: memberId })
/**
 * Invite ids are held to the same rule as member ids.
 */
const invite = z.object({ inviteId: memberId })

/**
 * Of the line channels, only these three are handled here.
 */
type Invites = Pick<typeof lines, 'inviteToPractice' | 'listInvites' | 'revokeInvite'>

/**
 * completeWithoutHandover may arrive as anything, but only a literal true counts: 'true' or 1 is
 * passed on as false, so a malformed value can't skip the hand-over. For TEAM_INVITE, lineIds goes
 * through textsIn before its entries are checked as ids.
 */
export const teamHandlers: HandlersOf<{ team: typeof team; lines: Invites }> = {
  // The listing channels take no input, so they have no schema.
  TEAM_MEMBERS: async () => (await service()).members(),
  TEAM_INVITES: async () => (await service()).invites(),
  TEAM_INVITE: checked(z.object({ email, lineIds: z.preprocess(textsIn, z.array(memberId)), role }), async (given) =>
    (await service()).invite(given.email, given.role, given.lineIds),
  ),
  TEAM_RESEND_INVITE: checked(invite, async ({ inviteId }) => (await service()).resendInvite(inviteId)),
  TEAM_CANCEL_INVITE: checked(invite, async ({ inviteId }) => (await service()).cancelInvite(inviteId)),
  TEAM_SET_ROLE: checked(member.extend({ role }), async (given) => (await service()).setRole(given.userId, given.role)),
  TEAM_REMOVE: checked(member, async ({ userId }) => (await service()).remove(userId)),
  TEAM_REMOVE_MEMBER: checked(
    member.extend({ completeWithoutHandover: z.unknown() }),
    async ({ userId, completeWithoutHandover }) =>
      (await service()).removeMember(userId, completeWithoutHandover === true),
  ),
  TEAM_PERSONAL_ADDRESSES: checked(member, async ({ userId }) => (await service()).personalAddresses(userId)),
  TEAM_NAME_SUCCESSORS: checked(
    z.object({ assignments: successors, userId: memberId }),
    async ({ userId, assignments }) => (await service()).nameSuccessors(userId, assignments),
  ),
  TEAM_RESET_TWO_STEP: checked(member, async ({ userId }) => (await service()).resetTwoStep(userId)),
  TEAM_SEND_PASSWORD_RESET: checked(member, async ({ userId }) => (await service()).sendPasswordReset(userId)),
  TEAM_MEMBER_DEVICES: checked(member, async ({ userId }) => (await service()).memberDevices(userId)),
  TEAM_REMOVE_MEMBER_DEVICE: checked(member.extend({ deviceId: z.string() }), async ({ userId, deviceId }) =>
    (await service()).removeMemberDevice(userId, deviceId),
  ),

  PRACTICE_INVITE_MEMBER: checked(
    z.object({
      email: z.string().includes('@', 'Valid email required'),
      role: z.string(),
      lineIds: z.array(z.string()).optional(),
    }),
    async (given) => (await invites()).inviteToPractice(given.email, given.role, given.lineIds ?? []),
  ),
  USERS_LIST_INVITES: async () => (await invites()).listInvites(),
  USERS_REVOKE_INVITE: checked(strings('inviteId'), async ({ inviteId }) => (await invites()).revokeInvite(inviteId)),
}
