import { idInPath } from '#main/core/api/paths.ts'
import { succeeded } from '#main/core/api/succeeded.ts'
import type { linkApproval } from '#main/core/device/linkApproval.ts'
import { approvalDetailFrom, waitingForFrom, type ApprovalScope } from '#main/core/device/linkApprovalRecords.ts'
import { warnOf, type LogEvent } from '#main/core/logEvent.ts'
import { normalizeRecoveryCode, recoveryCodeHash } from '#main/keys/backup/recoveryCode.ts'
import type { WhoIsSignedIn } from '#main/keys/signedIn.ts'
import type {
  ApprovalStatus,
  ApproverDevice,
  OtherDevice,
  OwnLinkProgress,
  OwnLinkRequest,
  RecoverAnswer,
} from '#shared/account/deviceLinks.ts'
import { DESKTOP_PLATFORM } from '#shared/account/devices.ts'
import { MINUTE_MS } from '#shared/time/day.ts'
import {
  errorCodeIn,
  errorMessageIn,
  listOf,
  numberOrNull,
  recordOf,
  textOf,
  textOr,
  textOrNull,
} from '#shared/values/read.ts'

import { inPractice, orFail, type InPractice } from './linkFailure.ts'
import { scopeEntry, type LinkRevoked } from './linkRevokedCore.ts'

export interface OwnLinkDeps {
  whoIsSignedIn: WhoIsSignedIn
  appId: () => string
  /** Makes this computer's identity for a practice when it has none. */
  ensureDeviceKeypair: (practiceId: string) => Promise<{ deviceId: string; publicKeyB64: string }>
  identityRetiredNote: () => 'other_account' | null
  clearIdentityRetiredNote: () => void
  computerName: () => Promise<string | null>
  approval: typeof linkApproval
  practiceIsMissing: () => boolean
  linkRevoked: Pick<LinkRevoked['linkRevoked'], 'remove'>
  /** Imports the keys of a line or of the practice that are sealed to this computer; null when they are for another. */
  importSealed: Record<
    'line' | 'practice',
    (id: string, ciphertextB64: string, practiceId: string) => Promise<number | null>
  >
  /** Which keys to ask for. */
  scope: () => Promise<ApprovalScope>
  /** Opens every key scope again with the password key in memory. */
  reopenKeys: () => Promise<void>
  /** Asks the service for this computer's approval state, and updates the local mark. */
  readStanding: () => Promise<unknown>
  signing: { prepareRequest: () => Promise<void>; noteRecovered: () => void }
  now: () => number
  info: LogEvent
  warn: LogEvent
}

const otherDevice = (row: Record<string, unknown>): OtherDevice => ({
  device_name: textOr(row.device_name, null),
  platform: textOr(row.platform, null),
})

/** Whether a device in the service's list could approve another one. */
const couldApproveRow = (row: Record<string, unknown>) =>
  row.status !== 'revoked' && row.usable !== false && row.holds_links !== false

/** A computer that was set up anew can't have been in use so recently under its old identity. */
const IN_USE_MS = 5 * MINUTE_MS
/** After so many polls, the service is asked whether this computer still needs an approval. */
const POLLS_TO_LOOK = 5

const refusal = (code: string, message: string): RecoverAnswer => ({ ok: false, code, message })

/**
 * The new computer's side: requests approval, lists who can give it, and imports the keys or uses the recovery code.
 */
export function createOwnLink(deps: OwnLinkDeps) {
  const { approval, info, warn } = deps
  const signedIn = () => inPractice(deps.whoIsSignedIn)
  let polls = 0

  function approvalStatus(): ApprovalStatus {
    const required = approval.isRequired()
    return {
      required,
      reason: approval.reason(),
      why: required ? deps.identityRetiredNote() : null,
      recoveryRequired: required && approval.detail().recoveryRequired,
      practiceRequired: approval.practiceRequired() || deps.practiceIsMissing(),
    }
  }

  async function requestOwn(): Promise<OwnLinkRequest> {
    const { practiceId, request } = await signedIn()
    const { deviceId, publicKeyB64 } = await deps.ensureDeviceKeypair(practiceId)
    await deps.signing.prepareRequest()
    const body = {
      app_id: deps.appId(),
      scope_type: await deps.scope().catch(approval.scope),
      device_id: deviceId,
      device_public_key_b64: publicKeyB64,
      scopes_requested: [],
    }
    const answer = recordOf(orFail('request_own', await request('/link-requests', { method: 'POST', body }), warn))
    if (!textOrNull(answer.request_id)) throw new Error('REQUEST_UNREADABLE')
    info('device_link_requested_own', { request_id: answer.request_id })
    return withApprovers(answer, deviceId)
  }

  async function withApprovers(answer: Record<string, unknown>, deviceId: string): Promise<OwnLinkRequest> {
    const told = approvalDetailFrom(answer, deviceId)
    const recorded = approval.detail()
    const approvers = told.approvers ?? recorded.approvers ?? (await approverDevicesFromList())
    const name = (await deps.computerName().catch(() => null))?.trim().toLowerCase()
    // Many new computers are called like the one that they replace, which stands beside them and can approve them.
    const isThis = ({ platform, device_name, last_seen_at }: ApproverDevice) =>
      platform === DESKTOP_PLATFORM &&
      Boolean(name) &&
      device_name?.trim().toLowerCase() === name &&
      !(Date.parse(last_seen_at ?? '') > deps.now() - IN_USE_MS)
    return {
      ...(answer as unknown as OwnLinkRequest),
      waiting_for: waitingForFrom(answer.waiting_for),
      approver_devices: approvers?.map((device) => ({ ...device, this_computer: isThis(device) })) ?? null,
      member_can_approve: told.memberCanApprove ?? recorded.memberCanApprove,
      recovery_required: told.recoveryRequired || recorded.recoveryRequired,
    }
  }

  /** The person's other devices that could approve; null when the list can't be fetched. */
  async function otherRows(): Promise<Record<string, unknown>[] | null> {
    try {
      const { request, deviceId } = await signedIn()
      const { status, data } = await request('/devices')
      const { devices } = recordOf(data)
      if (status !== 200 || !Array.isArray(devices)) return null
      return devices.map(recordOf).filter((row) => textOrNull(row.device_id) && row.device_id !== deviceId)
    } catch {
      return null
    }
  }

  async function approverDevicesFromList(): Promise<ApproverDevice[] | null> {
    const rows = await otherRows()
    // Older services don't say who holds keys.
    if (!rows?.every((row) => typeof row.holds_links === 'boolean')) return null
    return rows
      .filter((row) => couldApproveRow(row) && row.holds_links === true)
      .map((row) => ({
        device_id: String(row.device_id),
        ...otherDevice(row),
        last_seen_at: textOr(row.last_seen_at, null),
      }))
  }

  async function otherDevices(): Promise<OtherDevice[] | null> {
    return (await otherRows())?.filter(couldApproveRow).map(otherDevice) ?? null
  }

  async function pollOwn(requestId: string): Promise<OwnLinkProgress> {
    const me = await signedIn()
    if (!me.deviceId) throw new Error('This computer is not registered')
    const answer = await me.request(`/link-requests/${idInPath(requestId)}`)
    const found = recordOf(orFail('poll_own', answer, warn))
    const status = textOrNull(found.status)
    if (!status) throw new Error('REQUEST_UNREADABLE')
    const request: OwnLinkProgress['request'] = { ...found, waiting_for: waitingForFrom(found.waiting_for) }
    if (status !== 'consumed') {
      const isOver = ['denied', 'expired'].includes(status) || !(await needsNoApproval())
      if (isOver) return { status, request, imported: 0 }
      await cancelOwn(requestId).catch(warnOf(warn, 'device_link_cancel_failed'))
      await reopenKeys()
      return { status: 'consumed', request, imported: 0 }
    }

    const sealed = listOf(found.sealed_keys).map(recordOf)
    let imported = 0
    for (const { scope_type, scope_id, ciphertext_b64 } of sealed) {
      if (scope_type !== 'line' && scope_type !== 'practice') continue
      try {
        if (await deps.importSealed[scope_type](textOf(scope_id), textOf(ciphertext_b64), me.practiceId)) imported += 1
      } catch (error) {
        warn('device_link_own_import_failed', { scope_type, scope_id, error: String(error) })
      }
    }
    if (me.ended()) throw new Error('SESSION_ENDED_MEANWHILE')
    noteLinked()
    for (const { scope_type, scope_id } of sealed)
      deps.linkRevoked.remove(me.deviceId, scopeEntry({ scope_type: String(scope_type), scope_id: String(scope_id) }))
    await reopenKeys()
    info('device_link_own_approved', { request_id: requestId, imported })
    return { status, request, imported }
  }

  /** Whoever could approve may have been removed meanwhile, and nobody else would ever answer. */
  async function needsNoApproval(): Promise<boolean> {
    if (!approval.isRequired()) return false
    polls += 1
    if (polls % POLLS_TO_LOOK !== 0) return false
    await deps.readStanding().catch(warnOf(warn, 'device_link_standing_unknown'))
    return !approval.isRequired()
  }

  function noteLinked(): void {
    approval.clear()
    deps.clearIdentityRetiredNote()
  }

  /** The service now serves the password-wrapped copies that it withheld. */
  const reopenKeys = () => deps.reopenKeys().catch(warnOf(warn, 'device_link_reopen_failed'))

  async function cancelOwn(requestId: string): Promise<void> {
    const { request } = await signedIn()
    await request(`/link-requests/${idInPath(requestId)}/deny`, { method: 'POST' })
  }

  /** Links this computer when no other device is at hand. Only a hash of the code leaves it. */
  async function recover(typedCode: string, options: { removeOtherDevices?: boolean } = {}): Promise<RecoverAnswer> {
    const code = normalizeRecoveryCode(typedCode)
    if (!code) return refusal('invalid_format', 'Enter the 16 letters and numbers of your recovery code.')
    const removeOthers = options.removeOtherDevices === true
    const me = await signedIn()
    const { deviceId } = await deps.ensureDeviceKeypair(me.practiceId)
    const body = {
      device_id: deviceId,
      recovery_code_verifier: recoveryCodeHash(code),
      remove_other_devices: removeOthers,
    }
    const answer = await me.request('/device-links/recover', { method: 'POST', body })
    const { status, data } = answer
    if (!succeeded(answer)) {
      if (status === 403 && errorCodeIn(answer.data) === 'RECOVERY_CODE_INVALID')
        return refusal('wrong_code', 'That recovery code doesn’t match. Check it and try again.')
      if (status === 429) return refusal('rate_limited', 'Too many tries. Wait 15 minutes and try again.')
      if (!(await linkedAnyway(me, status))) {
        const message = errorMessageIn(data)
        return refusal('failed', message ?? 'Couldn’t link this computer. Try again.')
      }
    }

    noteLinked()
    const { removed_devices, kept_devices, standing } = recordOf(succeeded(answer) ? data : null)
    const removed = numberOrNull(removed_devices) ?? 0
    const kept = Array.isArray(kept_devices)
      ? kept_devices
          .map(recordOf)
          .filter((row) => typeof row.device_id === 'string' && row.device_id !== deviceId && couldApproveRow(row))
          .map(otherDevice)
      : null
    const mode = removeOthers ? 'remove_others' : 'keep_others'
    info('device_link_recovered', { removed, kept: kept?.length ?? null, mode, standing: textOr(standing, null) })
    deps.signing.noteRecovered()
    await reopenKeys()
    return { ok: true, removed, kept }
  }

  /** The service may have accepted the code even though no response came, and some codes work only once. */
  async function linkedAnyway({ ended }: InPractice, status: number): Promise<boolean> {
    if ((status !== 0 && status < 500) || !approval.isRequired()) return false
    const asked = await deps.readStanding().then(
      () => true,
      () => false,
    )
    return asked && !ended() && !approval.isRequired()
  }

  return { approvalStatus, requestOwn, pollOwn, cancelOwn, recover, otherDevices }
}
