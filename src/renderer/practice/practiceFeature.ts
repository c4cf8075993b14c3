/*
 * Maps section names to functions that import them, so that loading this map doesn't by itself
 * load the sections' modules.
 */
import type { Feature } from '#renderer/frame/shell/feature.ts'

export const practiceFeature: Feature = {
  sections: {
    PracticeDetailsSection: () => import('./details/PracticeDetailsSection.tsx'),
    BrandSection: () => import('./brand/BrandSection.tsx'),
    CallingSection: () => import('./calling/CallingSection.tsx'),
    MessagingSection: () => import('./messaging/MessagingSection.tsx'),
    TeamSection: () => import('./team/TeamSection.tsx'),
  },
}
