export type OnboardingStepId = 'practice_setup' | 'baa_acceptance' | 'mfa_enrollment' | 'complete'

export interface OnboardingStep {
  step: OnboardingStepId
}

/** In this build people set their practice up in the browser, so nothing is left to do here. */
export const ONBOARDING_STEP: OnboardingStep = { step: 'complete' }

const STEP_COPY = {
  practice_setup: {
    title: 'Set up your practice',
    subtitle: 'This takes less than a minute',
    action: 'Continue',
  },
  baa_acceptance: {
    title: 'Your HIPAA agreement',
    subtitle: 'One quick signature to keep patient data protected',
    action: 'Accept & continue',
  },
}

export const getStepCopy = (step: keyof typeof STEP_COPY) => STEP_COPY[step]
