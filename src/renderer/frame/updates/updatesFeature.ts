/*
 * Registers three update parts by name, each imported only when its loader is called.
 */
import type { Feature } from '#renderer/frame/shell/feature.ts'

export const updatesFeature: Feature = {
  parts: {
    UpdateRequiredGate: () => import('./UpdateRequiredGate.tsx'),
    UpdateToasts: () => import('./UpdateToasts.tsx'),
    UpdateBanner: () => import('./UpdateBanner.tsx'),
  },
}
