/*
 * Maps three notice components to dynamic imports, so each module loads only once its function is
 * called.
 */
import type { Feature } from '#renderer/frame/shell/feature.ts'

export const noticesFeature: Feature = {
  parts: {
    ClosedPracticeScreen: () => import('./ClosedPracticeScreen.tsx'),
    IncidentBanner: () => import('./IncidentBanner.tsx'),
    ShellNotices: () => import('./ShellNotices.tsx'),
  },
}
