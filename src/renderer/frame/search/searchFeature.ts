/*
 * Registers the search palette as a part that is imported on demand.
 */
import type { Feature } from '#renderer/frame/shell/feature.ts'

export const searchFeature: Feature = {
  parts: { SearchPalette: () => import('./SearchPalette.tsx') },
}
