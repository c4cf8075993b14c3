/*
 * Registers Today's page, providers and navigation signs as functions that import their module
 * only when called.
 */
import type { Feature } from '#renderer/frame/shell/feature.ts'

export const todayFeature: Feature = {
  pages: { TodayPage: () => import('./page/TodayPage.tsx') },
  parts: {
    NeedYouProvider: () => import('./needYou/NeedYouProvider.tsx'),
    PracticeTodosProvider: () => import('./todos/PracticeTodosProvider.tsx'),
  },
  navSigns: () => import('./useNavSigns.ts'),
}
