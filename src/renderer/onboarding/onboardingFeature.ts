/*
 * Offers the onboarding gate and wizard through dynamic imports, so that the code of each is
 * loaded only when its function is called.
 */
import type { Feature } from '#renderer/frame/shell/feature.ts'

export const onboardingFeature: Feature = {
  parts: {
    OnboardingGate: () => import('./gate/OnboardingGate.tsx'),
    OnboardingWizard: () => import('./wizard/OnboardingWizard.tsx'),
  },
}
