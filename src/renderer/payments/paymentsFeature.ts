import type { Feature } from '#renderer/frame/shell/feature.ts'

export const paymentsFeature: Feature = {
  navSigns: () => import('./useNavSigns.ts'),
}
