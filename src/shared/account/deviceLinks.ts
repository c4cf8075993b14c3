/** A device whose holder can approve this computer. */
export interface ApproverDevice {
  device_id: string
  device_name: string | null
  platform: string | null
  last_seen_at: string | null
}

export interface WaitingFor {
  device_name: string | null
  platform: string | null
  last_used_at: string | null
}

/** Whether this computer must be approved before it gets any keys. */
export interface ApprovalStatus {
  required: boolean
  /** "invited": a key holder of the practice approves; else one of the person's own devices. */
  reason: 'other_device' | 'invited'
  /** Another account signed in here, so this computer is a new one to the service. */
  why: 'other_account' | null
  /** Only the recovery code can approve. */
  recoveryRequired: boolean
  practiceRequired: boolean
}

/** This computer's request to be approved, which the person compares by its code. */
export interface OwnLinkRequest {
  request_id: string
  status: string
  /** "withdrawn_by_recovery": the recovery code was used on another device. */
  deny_reason?: string
  verification_code: string
  code_expires_at?: string
  expires_at?: string
  approver_names?: string[]
  waiting_for: WaitingFor[]
  /** Null when unknown. */
  approver_devices: (ApproverDevice & { this_computer: boolean })[] | null
  member_can_approve: boolean | null
  recovery_required: boolean
}

export interface OwnLinkProgress {
  /** "consumed" once the keys have arrived; "denied" and "expired" end it too; everything else still waits. */
  status: string
  request: Partial<OwnLinkRequest>
  /** How many lines' keys arrived. */
  imported: number
}

/** Another device's pending link request, as the service describes it. */
export interface PendingLinkRequest {
  request_id: string
  scope_type: string
  /** Line ids; may be empty. */
  scopes_requested?: string[]
  requester_sub: string
  requester_name?: string | null
  device_id: string
  device_name?: string | null
  platform?: string | null
  device_public_key_b64: string
  device_signing_public_key_b64?: string | null
  verification_code: string
  code_expires_at?: string
  expires_at?: string
  created_at?: string
  /** For a request of the practice key: whether this computer holds it. */
  can_approve?: boolean
}

export interface OtherDevice {
  device_name: string | null
  platform: string | null
}

/** `kept` names the person's devices that stay linked; null when the service doesn't say. */
export type RecoverAnswer =
  | { ok: true; removed: number; kept: OtherDevice[] | null }
  | { ok: false; code: string; message: string }

/** How long a code still holds: "2:05". */
export function formatExpiry(time: string | null | undefined, now: number): string {
  const seconds = Math.max(0, Math.floor((Date.parse(time ?? '') - now) / 1000)) || 0
  return `${Math.floor(seconds / 60)}:${String(seconds % 60).padStart(2, '0')}`
}
