import type { Feature } from '#renderer/frame/shell/feature.ts'

export const newslettersFeature: Feature = {
  navSigns: () => import('./useNavSigns.ts'),
}
