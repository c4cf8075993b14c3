// Setting up two-step sign-in inside the application.

export const AUTHENTICATOR_APPS = ['Google Authenticator', 'Microsoft Authenticator', 'Authy']

export const MFA_ENROLLMENT_COPY = {
  step1: {
    title: 'Get an authenticator app on your phone',
    primaryAction: 'Next',
    secondaryAction: 'I already have one',
  },
  step2: {
    title: 'Scan this code with your authenticator app',
    manualEntry: "Can't scan? Enter code manually",
    primaryAction: 'Next',
  },
  step3: { title: 'Enter the code from your app', primaryAction: 'Verify' },
  success: {
    title: "You're verified",
    subtitle: 'A backup recovery kit has been sent to your email',
    primaryAction: 'Continue',
  },
}

export interface MfaSetUpData {
  /** What the QR code holds. */
  qrCodeUrl: string
  /** The same, to be typed. */
  secretKey: string
}

/**
 * A wrong code is an answer with `success: false`, while a rejected promise means the call itself
 * failed; `verify` words the two differently.
 */
export interface MfaService {
  generateSecret: () => Promise<MfaSetUpData>
  verifyAndEnroll: (code: string) => Promise<{ success: boolean; error?: string }>
  emailRecoveryCodes: () => Promise<unknown>
  upgradeSession: () => Promise<unknown>
}

/**
 * The order matters: 'next' and 'back' move by index through this list.
 */
const STEPS = ['get_app', 'scan_qr', 'enter_code', 'success'] as const
export type EphiGateStep = (typeof STEPS)[number]

export interface EphiGateState {
  visible: boolean
  step: EphiGateStep
  qrData: MfaSetUpData | null
  error: string | null
  loading: boolean
}

/**
 * Used for opening as well as closing, so an earlier secret or error never shows up in a new run.
 */
export const INITIAL_GATE_STATE: EphiGateState = {
  visible: false,
  step: 'get_app',
  qrData: null,
  error: null,
  loading: false,
}

export type EphiGateAction =
  | { type: 'open' | 'close' | 'next' | 'back' | 'skip_to_scan' | 'complete' }
  /** The set-up data are there, so the person who still reads about the apps can scan the code. */
  | { type: 'ready_to_scan' }
  | { type: 'set_qr'; data: MfaSetUpData }
  | { type: 'set_error'; error: string }
  | { type: 'set_loading'; loading: boolean }

/**
 * Stays put at both ends: 'back' from 'get_app' looks up index -1 and 'next' from 'success' index
 * 4, both undefined, so the given step is returned.
 */
const stepFrom = (step: EphiGateStep, by: number): EphiGateStep => STEPS[STEPS.indexOf(step) + by] ?? step

export function ephiGateReducer(state: EphiGateState, action: EphiGateAction): EphiGateState {
  switch (action.type) {
    case 'open':
      return { ...INITIAL_GATE_STATE, visible: true }
    case 'close':
      return INITIAL_GATE_STATE
    case 'next':
      return { ...state, step: stepFrom(state.step, 1), error: null }
    case 'back':
      return { ...state, step: stepFrom(state.step, -1), error: null }
    case 'skip_to_scan':
      return { ...state, step: 'scan_qr', error: null }
    case 'ready_to_scan':
      // Moves on only from 'get_app'. If the secret arrives when the person is already on
      // 'scan_qr' or beyond, the step is left alone.
      return state.step === 'get_app' ? { ...state, step: 'scan_qr', error: null } : state
    case 'set_qr':
      return { ...state, qrData: action.data }
    case 'set_error':
      // Ends the loading too, but keeps the step and `qrData`, so the person can try again where
      // they are.
      return { ...state, error: action.error, loading: false }
    case 'set_loading':
      return { ...state, loading: action.loading }
    case 'complete':
      return { ...state, step: 'success', loading: false, error: null }
    default:
      return state
  }
}

/**
 * The guard `scanning` lives in this closure, so it holds only while the caller keeps the same
 * actions object; a new object on each render would allow parallel fetches.
 */
export function createGateActions(service: MfaService, dispatch: (action: EphiGateAction) => void) {
  const setLoading = (loading: boolean) => dispatch({ type: 'set_loading', loading })
  const setError = (error: string) => dispatch({ type: 'set_error', error })

  let scanning: Promise<void> | null = null
  /** One at a time: the service checks the code against the secret that it made last. */
  const startScan = () => (scanning ??= fetchSecret().finally(() => (scanning = null)))

  async function fetchSecret(): Promise<void> {
    setLoading(true)
    try {
      // The data must be in the state before 'ready_to_scan' shows the step that needs them.
      dispatch({ type: 'set_qr', data: await service.generateSecret() })
      dispatch({ type: 'ready_to_scan' })
    } catch {
      setError('Couldn’t start two-factor setup. Please try again.')
    }
    setLoading(false)
  }

  async function verify(code: string): Promise<void> {
    // An empty text is no error.
    setError('')
    // Has to follow `setError`, because 'set_error' switches loading off.
    setLoading(true)
    try {
      // An empty `error` text falls back to the general message as well, since '' would show as no
      // error.
      const { success, error } = await service.verifyAndEnroll(code)
      if (success) {
        // Not awaited, and its failure is swallowed: the mail with the recovery codes must not
        // hold up or undo an accepted code.
        void service.emailRecoveryCodes().catch(() => {})
        // Awaited before 'complete', so the session is already upgraded when the success step
        // appears.
        await service.upgradeSession()
        dispatch({ type: 'complete' })
      } else setError(error || 'Invalid code. Please try again.')
    } catch {
      setError('Verification failed. Please try again.')
    }
    setLoading(false)
  }

  return {
    open: () => dispatch({ type: 'open' }),
    close: () => dispatch({ type: 'close' }),
    skipToScan: () => dispatch({ type: 'skip_to_scan' }),
    startScan,
    // Relative, not absolute: it reaches 'enter_code' only from 'scan_qr'; from 'get_app' it would
    // stop at 'scan_qr'.
    moveToEnterCode: () => dispatch({ type: 'next' }),
    verify,
    finish: () => dispatch({ type: 'close' }),
  }
}
