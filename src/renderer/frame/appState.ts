/** Which one screen fills the window. */
export type AppState =
  | 'loading'
  | 'auth_required'
  | 'renew_required'
  | 'device_key_error'
  | 'session_error'
  | 'practice_selection'
  | 'link_approval'
  | 'unlock_required'
  | 'keys_recovery'
  | 'onboarding'
  | 'ready'

const RING_STATES: readonly AppState[] = ['unlock_required', 'link_approval', 'keys_recovery', 'onboarding', 'ready']
const SIGNED_OUT: readonly AppState[] = ['auth_required', 'renew_required']
const NO_CALLS_FROM: readonly AppState[] = [...SIGNED_OUT, 'loading', 'practice_selection']

export const isSignedOut = (state: AppState): boolean => SIGNED_OUT.includes(state)

/** Someone is signed in but hasn't reached the shell yet. */
export const isBeforeShell = (state: AppState): boolean =>
  !isSignedOut(state) && !['loading', 'session_error', 'ready'].includes(state)

/** Whether this computer listens for calls. Without a sign-in, some keep ringing for their practice's lines. */
export const ringsAt = (state: AppState, ringOnly: boolean): boolean =>
  RING_STATES.includes(state) || (ringOnly && isSignedOut(state))

/** Only a signed-in person has a line to call from, and one practice to call for. A new practice first gets a line. */
export const canCall911 = (state: AppState, hasSession: boolean, gotFirstLine: boolean): boolean =>
  hasSession && !NO_CALLS_FROM.includes(state) && (state !== 'onboarding' || gotFirstLine)

export const legalGateShows = (state: AppState): boolean => !isSignedOut(state)

export const showsLaunchDone = (from: AppState, to: AppState): boolean => from === 'unlock_required' && to === 'ready'

export const practiceSelectionAllowed = (state: AppState, locked: boolean): boolean => state === 'ready' && !locked
