import { idInPath } from '#main/core/api/lineAnswers.ts'
import type { LogEvent } from '#main/core/logEvent.ts'
import { dataOf, type ApiRequest, type ServiceAnswer } from '#main/core/signedInRequest.ts'
import type { DeviceRemoval } from '#shared/ipcChannels/practice.ts'
import { errorCodeIn, errorMessageIn, oneOf, recordOf } from '#shared/read.ts'

export interface TeamDeps {
  request: ApiRequest
  warn: LogEvent
}

/** The practice's invites, and its members' devices. */
export function createTeam({ request, warn }: TeamDeps) {
  function failureOf({ outcome, status, data }: ServiceAnswer, fallback: string): Error {
    warn('team_request_failed', { status, code: errorCodeIn(data) })
    if (outcome === 'unknown') return new Error('UNKNOWN')
    return new Error((outcome === 'refused' && errorMessageIn(data)) || fallback)
  }

  async function resendInvite(inviteId: string): Promise<void> {
    const answer = await request(`/practice/invites/${idInPath(inviteId)}/resend`, { method: 'POST' })
    if (answer.outcome !== 'done') throw failureOf(answer, 'Could not resend the invite')
  }

  async function cancelInvite(inviteId: string): Promise<void> {
    const answer = await request('/practice/invites/revoke', { method: 'POST', body: { invite_id: inviteId } })
    if (answer.outcome !== 'done') throw failureOf(answer, 'Could not cancel the invite')
  }

  async function removeMemberDevice(userId: string, deviceId: string): Promise<DeviceRemoval> {
    const devicesPath = `/practice/members/${idInPath(userId)}/devices`
    const answer = await request(`${devicesPath}/${idInPath(deviceId)}/remove`, { method: 'POST' })
    const { removed, emailed, scope } = recordOf(dataOf(answer))
    const removal = { removed: true, emailed: emailed === true, scope: oneOf(['practice', 'device'] as const, scope) }
    if (removed === true) return removal
    // A lost phone must never be reported as removed while it is still there.
    if (answer.outcome === 'done' || answer.outcome === 'unknown') {
      const { devices } = recordOf(dataOf(await request(devicesPath)))
      if (Array.isArray(devices) && !devices.some((device) => recordOf(device).device_id === deviceId)) return removal
    }
    throw failureOf(answer, 'Could not remove this device')
  }

  return { resendInvite, cancelInvite, removeMemberDevice }
}
