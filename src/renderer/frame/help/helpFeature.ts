/*
 * Registers the help page, whose dynamic import loads it on demand.
 */
import type { Feature } from '#renderer/frame/shell/feature.ts'

export const helpFeature: Feature = {
  pages: { HelpPage: () => import('./HelpPage.tsx') },
}
