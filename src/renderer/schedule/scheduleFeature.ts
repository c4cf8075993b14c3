/*
 * Loads the page and its needs through dynamic imports, on demand.
 */
import type { Feature } from '#renderer/frame/shell/feature.ts'

export const scheduleFeature: Feature = {
  pages: { SchedulePage: () => import('./SchedulePage.tsx') },
  needs: async () => (await import('./scheduleNeeds.ts')).scheduleNeeds,
}
