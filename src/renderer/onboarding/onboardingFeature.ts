import type { Feature } from '#renderer/frame/shell/feature.ts'

export const onboardingFeature: Feature = {
  parts: { OnboardingWizard: () => import('./wizard/OnboardingWizard.tsx') },
}
