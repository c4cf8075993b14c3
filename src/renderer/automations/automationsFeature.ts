/*
 * Registers the automations page; the page and its needs load only when asked for.
 */
import type { Feature } from '#renderer/frame/shell/feature.ts'

export const automationsFeature: Feature = {
  pages: { AutomationsPage: () => import('./AutomationsPage.tsx') },
  needs: async () => (await import('./automationNeeds.ts')).automationNeeds,
}
