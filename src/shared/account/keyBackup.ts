/** Who made the person's recovery code; null when they have none. */
export type CodeOrigin = 'device' | 'server' | null

export interface KeyBackupStatus {
  /** "changed": renewed elsewhere, so that the code must be typed here. "behind": it lacks keys that are held here. */
  state: 'unknown' | 'off' | 'changed' | 'behind' | 'on'
  updatedAt: string | null
  codeOrigin: CodeOrigin
  /** Keys that this computer lacks. A new recovery code loses them, so the person is asked first. */
  onlyInBackup: {
    scope_type: string
    scope_id: string
    /** Of another practice, or of a line that this computer doesn't know. */
    elsewhere: boolean
  }[]
}

/** `versions`: how many keys, or after a restore how many lines and inboxes, it was about. */
export type KeyBackupAnswer = { ok: true; versions: number } | { ok: false; reason: string; retryAt?: number }

/** Whether the keys wait for the way back after a forgotten password, and whether a backup can bring them. */
export interface RecoveryState {
  needed: boolean
  backup: 'yes' | 'no' | 'unknown'
}
