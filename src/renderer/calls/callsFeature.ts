/*
 * Maps names to functions that call `import()`, so listing a section, page or part here loads
 * nothing: its module is requested when its function is called.
 */
import type { Feature } from '#renderer/frame/shell/feature.ts'

export const callsFeature: Feature = {
  sections: {
    SoundsSection: () => import('./settings/SoundsSection.tsx'),
    ShortcutsSection: () => import('./settings/ShortcutsSection.tsx'),
  },
  pages: { CallsPage: () => import('./list/CallsPage.tsx') },
  parts: {
    CallControls: () => import('./client/CallControls.tsx'),
    RingService: () => import('./ring/RingService.tsx'),
    RingOnlyStoppedBanner: () => import('./ring/RingOnlyStoppedBanner.tsx'),
    CallOverlay: () => import('./dialer/CallOverlay.tsx'),
  },
}
