export type UpdateChoice = 'now' | 'tonight' | 'later'

export interface UpdateStatus {
  status:
    | 'idle'
    | 'checking'
    | 'available'
    | 'not_available'
    | 'downloading'
    | 'downloaded'
    | 'installing'
    | 'error'
    | 'disabled'
  lastCheckedAt: number | null
  version: string | null
  error: 'platform' | 'check_failed' | 'download_failed' | null
  currentVersion: string | null
  /** How many checks the person has asked for in this run. */
  userCheck: number
  interactive: boolean
  errorDuring: 'check' | 'download' | null
  onCall: boolean
  restartQueued: boolean
  unfinishedVersion: string | null
  /** How often the banner was asked to show again, even if it was dismissed for the day. */
  bannerReveal: number
  plan: { choice: 'auto' | 'manual' | 'tonight' | 'later'; installAt: number | null; remindAt: number | null } | null
  releaseNotes: string | null
  autoOvernight: boolean
  waitingFor: 'call' | 'sending' | 'uploading' | 'in_use' | 'needs_admin' | null
  needsAdmin: boolean
  progress?: { percent: number; transferred: number; total: number; bytesPerSecond: number }
}
