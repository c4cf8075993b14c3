import type { Feature } from '#renderer/frame/shell/feature.ts'

export const scheduleFeature: Feature = {
  pages: { SchedulePage: () => import('./SchedulePage.tsx') },
  needs: async (thing) => (await import('./scheduleNeeds.ts')).scheduleNeeds(thing),
}
