/*
 * Manages a practice's team through the signed-in request. Readings share a helper that throws
 * unless the answer is done. Most writes share another, which after a lost answer or a 404 can
 * read the current state to see whether the change was made. Removals that count as done start a
 * key replacement in the background. Thrown errors carry a sentence for the screen, except that a
 * write reports UNKNOWN or NOT_SENT when its answer was lost or it never left.
 */
import { idInPath } from '#main/core/api/paths.ts'
import { warnOf, type LogEvent } from '#main/core/logEvent.ts'
import { dataOf, type ApiRequest, type ServiceAnswer, type ServiceCall } from '#main/core/signedInRequest.ts'
import {
  HANDOVER_CODES,
  type DeviceRemoval,
  type MemberDevice,
  type MemberRemoval,
  type PersonalAddress,
  type PersonalAddresses,
  type Successor,
  type TeamInvite,
  type TeamMember,
  type TeamRole,
} from '#shared/team/team.ts'
import { apiErrorText } from '#shared/values/apiErrorText.ts'
import { errorCodeIn, errorMessageIn, oneOf } from '#shared/values/read.ts'

import { addressesFrom, deviceRemovalFrom, devicesFrom, invitesFrom, membersFrom, wasAccepted } from './teamRecords.ts'

export interface TeamDeps {
  request: ApiRequest
  /**
   * Null or a rejection only means that no member is marked as oneself; the list still loads.
   */
  mySub: () => Promise<string | null>
  /** Somebody lost access: replaces the keys that the service has flagged. */
  replaceKeys: () => Promise<unknown>
  warn: LogEvent
}

/** The answer was lost, or what the change is about isn't there: an earlier attempt or a colleague may have done it. */
const mayBeDone = ({ outcome, status }: ServiceAnswer) => outcome === 'unknown' || status === 404

/**
 * Shaped like an error of the service, so apiErrorText can word it the same way.
 */
const INVITE_ACCEPTED = {
  code: 'INVITE_ACCEPTED',
  message: 'This invite was accepted a moment ago. To end their access, remove them from the team.',
}

/**
 * Only userId is prepared for the path here. A caller that puts another id into rest must pass it
 * through idInPath first, as removeMemberDevice does.
 */
const memberPath = (userId: string, rest = '') => `/practice/members/${idInPath(userId)}${rest}`

/** The practice's people, its invites, and its members' devices. */
export function createTeam({ request, mySub, replaceKeys, warn }: TeamDeps) {
  /** With the sentence for the screen: the service's own, else the operation's. */
  function failureOf({ outcome, status, data }: ServiceAnswer, failure: string): Error {
    const code = errorCodeIn(data)
    warn('team_request_failed', { status, code })
    // The service's own sentence is used only for a refusal, and not for NO_SESSION, where the
    // operation's sentence stands.
    const own = outcome === 'refused' && code !== 'NO_SESSION' ? errorMessageIn(data) : null
    // With a status of 500 this gives 'Couldn’t load invites (HTTP 500)'; with status 0 nothing is
    // added.
    const message = own ?? (status >= 400 ? `${failure} (HTTP ${status})` : failure)
    return new Error(apiErrorText('team', status, { error: { code, message } }))
  }

  /** The same for a write, which may have been carried out although nobody heard of it. */
  function failureOfWrite(answer: ServiceAnswer, failure: string): Error {
    // Called before the outcome is looked at because it also logs the failure, even when its error
    // is then replaced.
    const error = failureOf(answer, failure)
    if (answer.outcome === 'unknown') return new Error('UNKNOWN')
    // A request that wasn't sent but has a status other than 0 keeps its full sentence.
    return answer.outcome === 'notSent' && answer.status === 0 ? new Error('NOT_SENT') : error
  }

  async function read(path: string, failure: string): Promise<unknown> {
    const answer = await request(path, { usable: (data) => data !== null })
    if (answer.outcome !== 'done') throw failureOf(answer, failure)
    return answer.data
  }

  /** `isDone` reads whether the change was made, whatever the answer says. */
  async function change(
    path: string,
    call: ServiceCall,
    failure: string,
    isDone: () => Promise<boolean> = async () => false,
  ): Promise<unknown> {
    // The call is spread last, so POST is just the default and setRole's PATCH or remove's DELETE
    // wins.
    const answer = await request(path, { method: 'POST', ...call })
    if (answer.outcome === 'done') return answer.data
    // A check that fails counts as not done, so the caller hears about the write and not about the
    // check. When the check confirms the change, null stands in for the answer's data.
    if (mayBeDone(answer) && (await isDone().catch(() => false))) return null
    throw failureOfWrite(answer, failure)
  }

  const members = async (): Promise<TeamMember[]> =>
    membersFrom(await read('/practice/users', 'Couldn’t load your team'), await mySub().catch(() => null))
  const invites = async (): Promise<TeamInvite[]> =>
    invitesFrom(await read('/practice/invites', 'Couldn’t load invites'))
  // Rejects when the list can't be read, so a failed reading doesn't pass for a departure.
  const isGone = async (userId: string) => !(await members()).some((member) => member.user_id === userId)

  /** In the background: what the service seals from now on must not reach whoever has left. */
  function afterRemoval<Result>(result: Result): Result {
    // Not awaited: the removal is reported at once, and a failed replacement is logged without
    // turning it into a failure.
    replaceKeys().catch(warnOf(warn, 'team_key_replacement_failed'))
    return result
  }

  async function invite(address: string, role: TeamRole, lineIds: string[]): Promise<void> {
    const email = address.trim().toLowerCase()
    // Spreading false adds nothing, so line_ids is missing when no line was chosen.
    const body = { email, role, ...(lineIds.length > 0 && { line_ids: lineIds }) }
    // No check is given, so a lost answer rejects with UNKNOWN, although the invite may have gone
    // out.
    await change('/practice/invites', { body }, 'Couldn’t send the invite')
  }

  async function cancelInvite(inviteId: string): Promise<void> {
    const body = { invite_id: inviteId }
    // An accepted invite is no longer listed either, but whoever accepted it has access.
    let accepted = false
    // Runs only after a lost answer or a 404. Besides its result it leaves accepted set, which the
    // catch below needs to choose the error.
    async function isCancelled(): Promise<boolean> {
      const listed = await read('/practice/invites', 'Couldn’t load invites')
      accepted = wasAccepted(listed, inviteId)
      return !accepted && invitesFrom(listed).every((one) => one.invite_id !== inviteId)
    }
    await change('/practice/invites/revoke', { body }, 'Couldn’t cancel the invite', isCancelled).catch(
      (error: unknown) => {
        // The write's own error passes through unless the list showed the invite as accepted.
        throw accepted ? new Error(apiErrorText('team', 409, { error: INVITE_ACCEPTED })) : error
      },
    )
  }

  async function setRole(userId: string, role: TeamRole): Promise<void> {
    const path = `/practice/users/${idInPath(userId)}/role`
    // After a lost answer, the role that the member has now decides, whoever set it. The list
    // gives roles in lower case, so the comparison needs role in lower case too.
    await change(path, { method: 'PATCH', body: { role } }, 'Couldn’t change the role', async () =>
      (await members()).some((member) => member.user_id === userId && member.role === role),
    )
  }

  // Obstacles that the screen can act on come back as ok: false with a code; other failures throw.
  // The order matters: hand-over codes and being offline are sorted out before the look at the
  // team.
  async function removeMember(userId: string, completeWithoutHandover: boolean): Promise<MemberRemoval> {
    const answer = await request(memberPath(userId), {
      method: 'DELETE',
      ...(completeWithoutHandover && { body: { complete_without_handover: true } }),
    })
    if (answer.outcome === 'done') return afterRemoval({ ok: true })
    // Only codes listed in HANDOVER_CODES are returned. Another 409, such as LAST_OWNER, falls
    // through and throws.
    const code = answer.status === 409 ? oneOf(HANDOVER_CODES, errorCodeIn(answer.data)) : null
    if (code) return { ok: false, code }
    if (answer.outcome === 'notSent' && answer.status === 0) return { ok: false, code: 'offline' }
    // A 404 alone doesn't prove the removal: the person must also be missing from a newly read
    // list. If that reading fails, the original failure is thrown.
    if (mayBeDone(answer) && (await isGone(userId).catch(() => false))) return afterRemoval({ ok: true })
    throw failureOfWrite(answer, 'Couldn’t remove this person')
  }

  async function personalAddresses(userId: string): Promise<PersonalAddresses> {
    const answer = await request(memberPath(userId, '/personal-addresses'), { usable: (data) => data !== null })
    // A practice without e-mail has nothing to hand over; the removal itself still refuses if there is.
    if (answer.status === 404) return { state: 'ok', addresses: [] }
    if (answer.outcome === 'done') return { state: 'ok', addresses: addressesFrom(answer.data) }
    // A failed answer becomes a state instead of an error, so the screen can tell it from an empty
    // list.
    return { state: answer.status === 0 ? 'offline' : 'error' }
  }

  async function nameSuccessors(userId: string, assignments: Successor[]): Promise<PersonalAddress[]> {
    const answer = await request(memberPath(userId, '/successors'), { method: 'POST', body: { assignments } })
    if (answer.outcome === 'done') return addressesFrom(answer.data)
    // Only a lost answer is checked by reading the addresses again; a refusal throws without a
    // second request.
    const shown = answer.outcome === 'unknown' ? await personalAddresses(userId) : null
    const isNamed = ({ sender_id, successor_sub }: Successor) =>
      shown?.state === 'ok' &&
      shown.addresses.some((one) => one.sender_id === sender_id && one.successor_sub === successor_sub)
    // Address and successor must both match for each assignment. If two were sent and only one is
    // found, the call throws UNKNOWN.
    if (shown?.state === 'ok' && assignments.every(isNamed)) return shown.addresses
    throw failureOfWrite(answer, 'Couldn’t name who gets these addresses')
  }

  const memberDevices = async (userId: string): Promise<MemberDevice[]> =>
    devicesFrom(await read(memberPath(userId, '/devices'), 'Couldn’t load their devices'))

  async function removeMemberDevice(userId: string, deviceId: string): Promise<DeviceRemoval> {
    const path = memberPath(userId, `/devices/${idInPath(deviceId)}/remove`)
    const answer = await request(path, { method: 'POST' })
    // What the body says about removed counts, not the outcome, because a finished answer can
    // still say that the device stayed.
    const removal = deviceRemovalFrom(dataOf(answer))
    if (removal.removed) return afterRemoval(removal)
    // A lost phone must never be reported as removed while it is still there.
    if (answer.outcome === 'done' || mayBeDone(answer)) {
      // Null stands for an unreadable list and fails the next condition, while an empty list
      // passes it: no devices left means that this one is gone.
      const devices = await memberDevices(userId).catch(() => null)
      if (devices?.every((device) => device.device_id !== deviceId)) return afterRemoval({ ...removal, removed: true })
    }
    throw failureOfWrite(answer, 'Couldn’t remove this device')
  }

  return {
    members,
    invites,
    invite,
    // A lost answer rejects with UNKNOWN; nothing is sent a second time here.
    resendInvite: async (inviteId: string) =>
      void (await change(`/practice/invites/${idInPath(inviteId)}/resend`, {}, 'Couldn’t resend the invite')),
    cancelInvite,
    setRole,
    // Unlike removeMember, this throws on a hand-over code as on other refusals, and resolves to
    // undefined.
    remove: async (userId: string) =>
      afterRemoval(
        void (await change(memberPath(userId), { method: 'DELETE' }, 'Couldn’t remove this person', () =>
          isGone(userId),
        )),
      ),
    removeMember,
    personalAddresses,
    nameSuccessors,
    // Without a check to read the result back, a 404 or a lost answer is reported as a failure.
    resetTwoStep: async (userId: string) =>
      void (await change(memberPath(userId, '/reset-mfa'), {}, 'Couldn’t reset two-step sign-in')),
    memberDevices,
    removeMemberDevice,
    sendPasswordReset: async (userId: string) =>
      void (await change(memberPath(userId, '/send-password-reset'), {}, 'Couldn’t send the reset email')),
  }
}
