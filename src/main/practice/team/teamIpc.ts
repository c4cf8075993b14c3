import { z } from 'zod'

import { checkedByFirstIssue, memberId, type HandlersOf } from '#main/ipc/handlers.ts'
import type { team } from '#shared/ipcChannels/practice.ts'

const service = async () => (await import('./teamService.ts')).teamService
const invite = z.object({ inviteId: memberId })

export const teamHandlers: HandlersOf<Pick<typeof team, 'resendInvite' | 'cancelInvite' | 'removeMemberDevice'>> = {
  TEAM_RESEND_INVITE: checkedByFirstIssue(invite, async ({ inviteId }) => (await service()).resendInvite(inviteId)),
  TEAM_CANCEL_INVITE: checkedByFirstIssue(invite, async ({ inviteId }) => (await service()).cancelInvite(inviteId)),
  TEAM_REMOVE_MEMBER_DEVICE: checkedByFirstIssue(
    z.object({ userId: memberId, deviceId: z.string() }),
    async ({ userId, deviceId }) => (await service()).removeMemberDevice(userId, deviceId),
  ),
}
