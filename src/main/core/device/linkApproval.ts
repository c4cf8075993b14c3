import { createListeners } from '#main/core/async/listeners.ts'

import type { ApprovalScope, LinkApprovalDetail } from './linkApprovalRecords.ts'

export type ApprovalReason = 'other_device' | 'invited'

const EMPTY_DETAIL: LinkApprovalDetail = { recoveryRequired: false, approvers: null, memberCanApprove: null }

const UNMARKED = {
  required: false,
  reason: 'other_device' as ApprovalReason,
  scope: 'line' as ApprovalScope,
  detail: EMPTY_DETAIL,
  practiceRequired: false,
}

const ended = createListeners()
const invited = createListeners()
let state = UNMARKED

/** Whether this computer must be approved before it can open its keys, as the service last said. */
export const linkApproval = {
  /**
   * "other_device": another of the person's devices, or the recovery code, approves. "invited": a key holder of the
   * practice hands over the keys that a new or recovered member's computer lacks.
   */
  mark: (
    reason: ApprovalReason = 'other_device',
    scope: ApprovalScope = 'line',
    detail: Partial<LinkApprovalDetail> = {},
  ) => {
    const isNew = !state.required || state.reason !== reason
    state = { ...state, required: true, reason, scope, detail: { ...EMPTY_DETAIL, ...detail } }
    if (isNew && reason === 'invited') invited.tell()
  },
  markPracticeRequired: (practiceRequired: boolean) => {
    state = { ...state, practiceRequired }
  },
  /** Not the end of a session: a transient error also clears the mark, and pending link requests continue. */
  clear: () => {
    state = UNMARKED
  },
  sessionEnded: () => ended.tell(),
  onSessionEnded: (listener: () => void) => void ended.add(listener),
  /** When it turns out that this computer waits for an invited member's keys. */
  onInvited: (listener: () => void) => void invited.add(listener),
  isRequired: () => state.required,
  reason: () => state.reason,
  scope: () => state.scope,
  detail: () => state.detail,
  practiceRequired: () => state.practiceRequired,
}
