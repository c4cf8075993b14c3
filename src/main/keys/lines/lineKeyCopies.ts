/*
 * Asks the service for the wrapped line keys and turns each kind of response into a
 * LineKeysAnswer, updating the shared approval state on the way. Refusals about approval or
 * practice are sorted out first, then other errors, and only a successful response reaches the
 * parsing of copies. The last parsed list stays in memory with its owner, to bridge a spell in
 * which the service can't judge this computer; one timer then asks for another try.
 */
import type { ApiResponse } from '#main/core/api/makeClient.ts'
import type { linkApproval } from '#main/core/device/linkApproval.ts'
import {
  approvalDetailFrom,
  invitedApprovalScope,
  isLinkApprovalRequired,
  isNoApprover,
  isPracticeRequired,
  otherDeviceApprovalScope,
} from '#main/core/device/linkApprovalRecords.ts'
import { warnOf, type LogEvent } from '#main/core/logEvent.ts'
import { isInconclusive } from '#main/keys/keyRequest.ts'
import type { LinkScope } from '#main/keys/links/linkRevokedCore.ts'
import type { SignedIn } from '#main/keys/signedIn.ts'
import type { WrappedPrivateKey } from '#shared/account/keyApi.ts'
import { errorIn, errorCodeIn, listOf, numberOrNull, recordOf, textOf, textOrNull } from '#shared/values/read.ts'

/**
 * Bounds for the wait before a retry: a retry_after of 2 becomes 5, 3600 becomes 600, and a
 * missing, zero or negative one becomes 30.
 */
const RETRY_SECONDS = { least: 5, usual: 30, most: 600 }

export interface WrappedLineKey {
  line_id: string
  key_version: number
  public_key_b64: string
  wrapped_private_key: WrappedPrivateKey
}

export interface LineKeysAnswer {
  copies: WrappedLineKey[]
  /** The service didn't list the copies, so finding none proves nothing. */
  failed: boolean
  /** The service couldn't determine this computer's approval either. */
  standingUnknown?: true
}

/**
 * Returns a list of one or none, so that flatMap drops an entry without line id, nonce or
 * ciphertext and keeps the rest.
 */
function wrappedLineKeyFromApi(value: unknown): WrappedLineKey[] {
  const copy = recordOf(value)
  const [line_id, nonce, ciphertext] = [copy.line_id, copy.nonce, copy.ciphertext].map(textOrNull)
  if (!line_id || !nonce || !ciphertext) return []
  const public_key_b64 = textOf(copy.public_key_b64)
  // A copy without a version counts as version 1, as listedKeys also assumes for the current key.
  const key_version = numberOrNull(copy.key_version) ?? 1
  return [{ line_id, key_version, public_key_b64, wrapped_private_key: { nonce, ciphertext } }]
}

export interface LineKeyCopiesDeps {
  approval: Pick<typeof linkApproval, 'mark' | 'clear' | 'isRequired' | 'markPracticeRequired'>
  noteLinkRevoked: (deviceId: string, scope: LinkScope) => Promise<unknown>
  clearIdentityRetiredNote: () => void
  /** The service couldn't judge this computer a while ago, and can be asked again. */
  retry: () => Promise<void>
  info: LogEvent
  warn: LogEvent
}

/**
 * The person's line keys as the service holds them, wrapped under the password. Every read also notes what the service
 * says of this computer's approval.
 */
export function createLineKeyCopies(deps: LineKeyCopiesDeps) {
  const { approval, info, warn } = deps
  let last: { sub: string | null; copies: WrappedLineKey[] } | null = null
  let retryTimer: NodeJS.Timeout | undefined

  function retryIn(seconds: number): void {
    // While a timer is pending, a further call changes nothing, not even the delay. The handle is
    // emptied before the retry runs, so that the retry can schedule the next one.
    retryTimer ??= setTimeout(() => {
      retryTimer = undefined
      deps.retry().catch(warnOf(warn, 'line_keys_standing_retry_failed'))
    }, seconds * 1000)
    // A waiting retry doesn't keep the process running.
    retryTimer.unref()
  }

  /** Rejects when no response came. */
  async function fetchLineKeys(me: SignedIn): Promise<LineKeysAnswer> {
    const answer = await me.request('/users/me/line-keys')
    const { status, data } = answer
    if (status === 0) throw new Error('LINE_KEYS_UNAVAILABLE')
    if (status === 503 && errorCodeIn(answer.data) === 'STANDING_CHECK_UNAVAILABLE') return standingUnknown(me, data)
    if (isLinkApprovalRequired(answer)) return approvalRequired(me, answer)
    if (isPracticeRequired(answer)) {
      approval.clear()
      approval.markPracticeRequired(true)
      info('line_keys_practice_required', {})
      return { copies: [], failed: false }
    }

    approval.markPracticeRequired(false)
    if (status >= 400) {
      // A 409 leaves a noted approval requirement standing; other error statuses that get this far
      // clear it.
      if (status !== 409 && approval.isRequired()) {
        approval.clear()
        info('line_keys_link_approval_cleared', { status })
      }
      return { copies: [], failed: isInconclusive(answer) }
    }
    // Comes before the key list is checked, so the standing is noted even when the response holds
    // no list.
    noteStanding(me, recordOf(data).link)
    const { keys } = recordOf(data)
    if (!Array.isArray(keys)) return { copies: [], failed: data === null }
    last = { sub: me.sub, copies: keys.flatMap(wrappedLineKeyFromApi) }
    return { copies: last.copies, failed: false }
  }

  function standingUnknown({ sub }: SignedIn, data: unknown): LineKeysAnswer {
    const after = numberOrNull(recordOf(errorIn(data).details).retry_after)
    const seconds = after && after > 0 ? after : RETRY_SECONDS.usual
    const delay = Math.min(Math.max(seconds, RETRY_SECONDS.least), RETRY_SECONDS.most)
    retryIn(delay)
    approval.clear()
    // Remembered copies go only to the same sub; after a switch of person the list is empty.
    const copies = last && last.sub === sub ? last.copies : []
    info('line_keys_standing_unavailable', { retry_after_s: Math.round(delay), cached: copies.length })
    // Not marked as failed, so listedKeys carries on with the remembered copies instead of
    // throwing.
    return { copies, failed: false, standingUnknown: true }
  }

  function approvalRequired({ deviceId }: SignedIn, { data }: ApiResponse): LineKeysAnswer {
    const scope = otherDeviceApprovalScope(recordOf(data).link)
    const detail = approvalDetailFrom(data, deviceId)
    approval.mark('other_device', scope, detail)
    // Null in the log means that no approvers were given, 0 that the list was empty.
    const approvers = detail.approvers?.length ?? null
    info('line_keys_link_approval_required', { scope, recovery_required: detail.recoveryRequired, approvers })
    return { copies: [], failed: false }
  }

  function noteStanding({ deviceId }: SignedIn, link: unknown): void {
    if (isNoApprover(link)) info('line_keys_no_approver_first_device', {})
    // Revoked all at once, so that none of them opens in this pass.
    for (const scope_id of listOf(recordOf(link).unlinked_line_ids).map(textOrNull)) {
      if (deviceId && scope_id) deps.noteLinkRevoked(deviceId, { scope_type: 'line', scope_id }).catch(logNoteFailure)
    }
    const scope = invitedApprovalScope(link)
    if (scope) {
      approval.mark('invited', scope)
      info('line_keys_invited_approval_required', { scope })
    } else {
      // Without an invited scope, a successful read lifts any earlier approval mark.
      approval.clear()
      deps.clearIdentityRetiredNote()
    }
  }

  const logNoteFailure = (error: unknown) => warn('link_revoked_note_failed', { error: String(error) })

  return {
    fetchLineKeys,
    forget: () => {
      last = null
      clearTimeout(retryTimer)
      // Without this, retryIn would take the cancelled timer for a pending one and never schedule
      // again.
      retryTimer = undefined
    },
  }
}
