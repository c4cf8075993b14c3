/*
 * Maps the current step to its screen and hands that screen the one handler it needs. It holds no
 * state: the caller moves on by passing another `step` once a handler has done its work. The
 * screens draw only with the `ui` kit they are given.
 */
import { BaaAcceptanceScreen, type BaaAcceptanceScreenProps } from './BaaAcceptanceScreen.tsx'
import type { MfaService } from './ephiGate.ts'
import { EphiGateOverlay } from './EphiGateOverlay.tsx'
import type { ScreenKit } from './gateScreenKit.tsx'
import { PracticeSetupScreen, type PracticeSetupScreenProps } from './PracticeSetupScreen.tsx'
import type { OnboardingStep } from './stepCopy.ts'

export interface OnboardingStepGateProps {
  ui: ScreenKit
  step: OnboardingStep
  handlers: {
    onPracticeSetup: PracticeSetupScreenProps['onSubmit']
    onBaaAcceptance: BaaAcceptanceScreenProps['onSubmit']
    onMfaComplete: () => void
  }
  /** Without a service, two-step sign-in is set up elsewhere. */
  config: { mfaService?: MfaService }
}

export function OnboardingStepGate({ ui, step, handlers, config: { mfaService } }: OnboardingStepGateProps) {
  switch (step.step) {
    case 'practice_setup':
      return <PracticeSetupScreen ui={ui} onSubmit={handlers.onPracticeSetup} />
    case 'baa_acceptance':
      return <BaaAcceptanceScreen ui={ui} onSubmit={handlers.onBaaAcceptance} />
    case 'mfa_enrollment':
      // Without a service the step renders null and `onMfaComplete` can't fire from here, so the
      // caller has to deal with this step itself.
      return mfaService ? <EphiGateOverlay ui={ui} mfaService={mfaService} onComplete={handlers.onMfaComplete} /> : null
    case 'complete':
      return null
  }
}
