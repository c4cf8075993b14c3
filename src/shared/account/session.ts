/** Stands in place of a practice for a person who has none yet. */
export const ONBOARDING_PRACTICE = '__onboarding__'

/** Whoever a development run's made-up messages are from. */
export const DEMO_USER = 'user_demo_therapist'

export const practiceOrNull = (practiceId: string | null | undefined): string | null =>
  practiceId === ONBOARDING_PRACTICE ? null : practiceId || null

/** The signed-in person and practice as the screens see them. */
export interface SessionContext {
  user_email: string
  user_name?: string
  practice_id: string
  practice_name: string
  practice_slug?: string
  practice_role?: string
  practice_roles?: string[]
  products: string[]
  /** "active" once the practice's agreement on protected health information is in force. */
  baa_status: string
  session_expires_at: number | null
  practice_display_name?: string
}

export interface PracticeChoice {
  id: string
  name: string
  slug?: string
  role: string
  products: string[]
  baa_status: string
}

/** A sign-in in the browser that has begun. */
export interface DeviceCodeStart {
  userCode: string
  deviceCode: string
  verificationUrl: string
  interval?: number
}

/** What has become of it so far. */
export type DevicePollResult =
  | { status: 'pending'; debug: string; interval?: number }
  | { status: 'authorized'; token: string }
  | { status: 'practice_selection_required'; practices: PracticeChoice[] }
  | { status: 'error'; error: string }

export interface AuthFlowStatus {
  status: 'idle' | 'pending' | 'authorized' | 'practice_selection_required' | 'error' | 'aborted'
  /** The portal opens in the person's browser, never in a window of ours. */
  windowOpen: false
  canResume: boolean
  error?: string
  requestId?: string
  userCode?: string
}

/** Why the screens are locked. */
export type LockReason =
  | 'idle_timeout'
  | 'system_suspend'
  | 'os_lock_screen'
  | 'session_ended'
  | 'locked_at_quit'
  | 'idle_at_quit'

/** Why the last session ended, where the person didn't end it. */
export type SessionEndReason = 'recovered_with_code' | 'role_changed' | 'signed_out' | 'device_erased'

export type RenewStatus = 'renewed' | 'wrong_password' | 'refused' | 'offline' | 'cancelled' | 'unavailable'
