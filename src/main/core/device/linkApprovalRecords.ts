import type { ApiResponse } from '#main/core/api/makeClient.ts'
import type { ApproverDevice, WaitingFor } from '#shared/account/deviceLinks.ts'
import {
  booleanOrNull,
  errorIn,
  isRecordObject,
  listOf,
  oneOf,
  recordOf,
  textOr,
  textOrNull,
} from '#shared/values/read.ts'

/** The keys that an approval hands over. */
export type ApprovalScope = 'line' | 'practice'

export interface LinkApprovalDetail {
  /** Only the recovery code can approve. */
  recoveryRequired: boolean
  /** Null when unknown. */
  approvers: ApproverDevice[] | null
  memberCanApprove: boolean | null
}

const isConflict = ({ status, data }: ApiResponse, code: string) => status === 409 && errorIn(data).code === code

export const isLinkApprovalRequired = (answer: ApiResponse) => isConflict(answer, 'LINK_APPROVAL_REQUIRED')
export const isPracticeRequired = (answer: ApiResponse) => isConflict(answer, 'PRACTICE_REQUIRED')

/** The service puts these fields into the body, its link or its error; the first one found wins. */
export function approvalDetailFrom(data: unknown, ownDeviceId: string | null): LinkApprovalDetail {
  const body = recordOf(data)
  const places = [body, recordOf(body.link), recordOf(recordOf(body.error).details)]
  const member = (name: string) => places.find((place) => name in place)?.[name]
  return {
    recoveryRequired: member('recovery_required') === true,
    approvers: approverDevicesFrom(member('approvers'), ownDeviceId),
    memberCanApprove: booleanOrNull(member('member_can_approve')),
  }
}

function approverDevicesFrom(raw: unknown, ownDeviceId: string | null): ApproverDevice[] | null {
  if (!Array.isArray(raw) || !raw.every(isRecordObject)) return null
  return raw.flatMap((device) => {
    const id = textOrNull(device.device_id)
    if (!id || id === ownDeviceId) return []
    const { device_name: name, platform, last_seen_at: seen } = device
    return [
      {
        device_id: id,
        device_name: textOr(name, null),
        platform: textOr(platform, null),
        last_seen_at: textOr(seen, null),
      },
    ]
  })
}

export function waitingForFrom(raw: unknown): WaitingFor[] {
  return listOf(raw)
    .filter(isRecordObject)
    .slice(0, 5)
    .map((device) => ({
      device_name: textOr(device.device_name, null),
      platform: textOr(device.platform, null),
      last_used_at: textOr(device.last_used_at, null),
    }))
}

export function isNoApprover(link: unknown): boolean {
  return recordOf(link).no_approver === true
}

/** Which keys a new or recovered member's computer waits for; null when it waits for none, or for no one. */
export function invitedApprovalScope(link: unknown): ApprovalScope | null {
  const { standing, needs_approval: needs } = recordOf(link)
  if (!oneOf(['first_device', 'recovered'], standing) || isNoApprover(link)) return null
  if (listOf(recordOf(needs).line_ids).length > 0) return 'line'
  return recordOf(needs).practice === true ? 'practice' : null
}

export function otherDeviceApprovalScope(link: unknown): ApprovalScope {
  const { line_ids: lines, practice } = recordOf(recordOf(link).needs_approval)
  return Array.isArray(lines) && lines.length === 0 && practice === true ? 'practice' : 'line'
}
