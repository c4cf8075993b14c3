/*
 * Hands the shell the line pages, their needs and the closed-line reminder, each behind a dynamic
 * import so its code loads on demand.
 */
import type { Feature } from '#renderer/frame/shell/feature.ts'

export const linesFeature: Feature = {
  pages: {
    LinesPage: () => import('./list/LinesPage.tsx'),
    LinePage: () => import('./line/LinePage.tsx'),
    PortOutRoute: () => import('./moves/PortOutRoute.tsx'),
  },
  needs: async () => (await import('./lineNeeds.ts')).lineNeeds,
  parts: { ClosedLineReminder: () => import('./closed/ClosedLineReminder.tsx') },
}
