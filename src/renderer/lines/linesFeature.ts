import type { Feature } from '#renderer/frame/shell/feature.ts'

export const linesFeature: Feature = {
  parts: { ClosedLineReminder: () => import('./closed/ClosedLineReminder.tsx') },
  navSigns: () => import('./closed/useNavSigns.ts'),
}
