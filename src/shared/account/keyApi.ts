import type { ApproverDevice } from './deviceLinks.ts'

// The key service as its clients rely on it. It sees public keys, and private keys only wrapped or sealed.
//
// What it does without being told: a password change takes effect whole or not at all, and is refused with
// KEYS_CHANGED when a copy is neither re-wrapped nor listed as unreadable; an approved practice key also comes as a
// practice-key update; a device is "pending" or not "linked" while it lacks the current version; a device that an
// administrator unlinked gets neither copies nor updates; a refreshed backup keeps the parts that weren't sent.

/** A private key's base64 encoding, encrypted with its owner's password key; both fields are standard base64. */
export interface WrappedPrivateKey {
  nonce: string
  ciphertext: string
}

/** The password typed at sign-in, sealed for the device code, so that the first unlock needs no second prompt. */
export interface DeviceTransfer extends WrappedPrivateKey {
  salt: string
}

/** A sealed box, in standard base64: anyone can seal, only the holder of the private key opens. */
export interface SealedPayload {
  ciphertext_b64: string
}

export interface KeyCopy extends WrappedPrivateKey {
  key_version: number
  public_key_b64: string
}

export interface LineKeyCopy extends KeyCopy {
  line_id: string
}

/** A public key with its private half under the maker's password. */
export interface NewKey {
  public_key_b64: string
  wrapped_private_key: WrappedPrivateKey
}

/** This computer's approval state for the keys of the person's lines. */
export interface LinkStanding {
  standing?: string
  no_approver?: boolean
  needs_approval?: { line_ids: string[]; practice: boolean }
  /** Lines that an administrator took from this computer. */
  unlinked_line_ids?: string[]
  approvers?: ApproverDevice[]
  recovery_required?: boolean
  member_can_approve?: boolean
}

/** The service's record that a device holds the keys of one scope. */
export interface DeviceLink {
  link_id: string
  scope_type: string
  scope_id: string
  device_id: string
  device_name: string | null
  platform: string | null
  /** Whose device it is, and how the practice calls them. */
  sub: string
  display_name: string | null
  /** "active" while it is in force. */
  status: string
  created_at: string
}

/** One of the person's computers and phones. */
export interface DeviceRow extends ApproverDevice {
  status: string
  usable: boolean
  holds_links: boolean
}

export interface TargetDevice {
  device_id: string
  sub: string
  public_key_b64: string
}

export interface KeyUpdate extends SealedPayload {
  device_id: string
  sub: string
}

export interface SealedScopeKey extends SealedPayload {
  scope_type: string
  scope_id: string
}

export interface LinkRequest {
  request_id: string
  status: string
  app_id: string
  scope_type: string
  device_id: string
  device_public_key_b64: string
  device_signing_public_key_b64: string | null
  requester_sub: string
  verification_code: string
  code_expires_at: string
  created_at?: string
}

export interface PracticeKeyRecord {
  public_key_b64: string
  key_version: number
  rotation_required: boolean
  rotation_reason: string | null
  created_at: string
}

export interface KeyBackupPart {
  scope_type: string
  scope_id: string
  key_versions: number[]
  sealed_b64: string
}

export interface KeyBackupKdf {
  alg: string
  opslimit: number
  memlimit: number
  salt_b64: string
}

/** Turns the backup on under a code of which the service learns only the hash. */
export interface KeyBackupRecord {
  code_hash: string
  kdf: KeyBackupKdf
  backup_public_key_b64: string
  parts: KeyBackupPart[]
}

/** What a recovery code opens. */
export type ServedKeyBackup = Omit<KeyBackupRecord, 'code_hash'>

export interface PasswordChangeBody {
  current_password: string
  new_password: string
  old_salt?: string
  new_salt?: string
  line_keys?: LineKeyCopy[]
  practice_keys?: KeyCopy[]
  inbox_keys?: KeyCopy[]
  unreadable?: {
    line_keys: { line_id: string; key_version: number }[]
    practice_keys: { key_version: number }[]
    inbox_keys: { key_version: number }[]
  }
}

/** States that a device belongs to a person. Another device of the person signs it, or the person's signing root. */
export interface ApprovalRecord {
  sub: string
  practice_id: string
  device_id: string
  /** Where other devices seal keys to. */
  device_public_key_b64: string
  device_signing_public_key_b64: string
  signer_kind: 'device' | 'person_root'
  signer_device_id: string | null
  issued_at: string
}

/** States that a person's signing root was replaced; a device of someone else vouches for it. */
export interface RootAttestation {
  sub: string
  practice_id: string
  old_root_public_key_b64: string | null
  new_root_public_key_b64: string
  attester_sub: string
  attester_device_id: string
  issued_at: string
}

export interface SignedApproval {
  record: ApprovalRecord
  signature_b64: string
}

interface SignedAttestation {
  record: RootAttestation
  signature_b64: string
}

export interface ListedApprovals {
  devices: {
    sub: string
    device_id: string
    state: string
    reason?: string
    record?: ApprovalRecord & { signature_b64: string; created_at: string }
  }[]
  roots: {
    sub: string
    version: number
    public_key_b64: string
    attestation?: SignedAttestation
    previous?: { version: number; public_key_b64: string; replaced_at: string; attestation?: SignedAttestation }[]
  }[]
}

/** A person's signing root; its private half is wrapped like every other key. */
export interface SigningRoot {
  public_key_b64: string
  wrapped_private: WrappedPrivateKey
}

/** Each call's body and the answer to it. An error is {error: {code, message, details}}. */
export interface KeyApi {
  'GET /users/me/key-salt': { answer: { salt: string } }
  'POST /users/me/key-salt': { body: { salt: string }; answer: { salt: string } }

  'GET /users/me/line-keys': { answer: { keys: LineKeyCopy[]; link: LinkStanding } }
  'POST /lines/:id/keypair': { body: NewKey; answer: { key_version: number; rotated: boolean } }
  'POST /lines/:id/members/me/wrapped-key': { body: KeyCopy; answer: object }
  'GET /lines/:id/linked-devices': { answer: { devices: TargetDevice[]; key_version: number } }
  'GET /lines/:id/members/:sub/devices': { answer: { devices: TargetDevice[]; key_version: number } }
  'GET /lines/:id/members/pending-devices': { answer: { devices: TargetDevice[]; key_version: number } }
  'POST /lines/:id/key-updates': { body: { key_version: number; updates: KeyUpdate[] }; answer: { count: number } }
  'GET /line-key-updates/me': { answer: { updates: (SealedPayload & { line_id: string })[] } }

  'POST /device-links/self': {
    body: { app_id: string; scope_type: string; device_id: string; scope_ids: string[] }
    answer: { links: DeviceLink[] }
  }
  'GET /device-links': { answer: { links: DeviceLink[] } }
  'POST /device-links/:id/revoke': { body: { reason: string }; answer: object }
  'POST /device-links/recover': {
    body: { device_id: string; recovery_code_verifier: string; remove_other_devices: boolean }
    answer: { removed_devices: number; kept_devices: DeviceRow[]; standing: string }
  }
  'POST /link-requests': {
    body: {
      app_id: string
      scope_type: string
      device_id: string
      device_public_key_b64: string
      scopes_requested: string[]
    }
    answer: LinkRequest & { waiting_for: unknown[]; approvers: ApproverDevice[] }
  }
  'GET /link-requests/:id': { answer: LinkRequest & { sealed_keys: SealedScopeKey[] } }
  'GET /link-requests/pending': { answer: { items: LinkRequest[] } }
  'POST /link-requests/:id/approve': { body: { sealed_keys: SealedScopeKey[] }; answer: { links: DeviceLink[] } }
  'POST /link-requests/:id/deny': { answer: object }
  'GET /devices': { answer: { devices: DeviceRow[] } }

  'GET /practice-key': {
    answer: { key: PracticeKeyRecord | null; wrapped_private_keys: KeyCopy[]; practice_unlinked: boolean }
  }
  'POST /practice-key': { body: NewKey & { device_id: string }; answer: { key_version: number } }
  'POST /practice-key/wrapped': { body: NewKey & { key_version: number }; answer: object }
  'POST /practice-key/rotate': { body: NewKey & { expected_version: number }; answer: { key_version: number } }
  'GET /practice-key/devices': { answer: { key_version: number; devices: (TargetDevice & { linked: boolean })[] } }
  'POST /practice-key/key-updates': { body: { key_version: number; updates: KeyUpdate[] }; answer: { count: number } }
  'GET /practice-key-updates/me': { answer: { updates: SealedPayload[] } }

  'GET /inbox-keys/me': {
    answer: { inbox_id: string; key_version: number; public_key_b64: string; wrapped_private_keys: KeyCopy[] }
  }
  'POST /inbox-keys': { body: NewKey & { device_id: string }; answer: { inbox_id: string; key_version: number } }
  'POST /inbox-keys/wrapped': { body: NewKey & { key_version: number }; answer: object }
  'GET /inbox-key-updates/me': { answer: { updates: SealedPayload[] } }

  'POST /me/password': { body: PasswordChangeBody; answer: { ok: boolean; keys_rewrapped: boolean } }
  'GET /me/key-backup': {
    answer: {
      exists: boolean
      current: boolean
      backup_public_key_b64?: string
      updated_at?: string
      parts?: Omit<KeyBackupPart, 'sealed_b64'>[]
      kdf?: KeyBackupKdf
    }
  }
  'PUT /me/key-backup': {
    body: KeyBackupRecord | { backup_public_key_b64: string; parts: KeyBackupPart[] }
    answer: object
  }
  'POST /me/key-backup/open': { body: { code_hash: string }; answer: ServedKeyBackup }
  'GET /me/recovery-code': { answer: { exists: boolean; origin: string | null } }
  'PUT /me/recovery-code': { body: { verifier: string }; answer: object }

  'POST /devices/:id/signing-key': { body: { signing_public_key_b64: string }; answer: { created: boolean } }
  'POST /devices/:id/approval': { body: SignedApproval; answer: object }
  'POST /devices/:id/approval/backfill': { body: SignedApproval; answer: object }
  'GET /practice/devices/approvals': { answer: ListedApprovals }
  'GET /users/me/signing-root': { answer: SigningRoot }
  'POST /users/me/signing-root': {
    body: SigningRoot & { rewrap?: { issued_at: string; signature_b64: string } }
    answer: object
  }
}

export type BodyOf<Call extends keyof KeyApi> = KeyApi[Call] extends { body: infer Body } ? Body : undefined
