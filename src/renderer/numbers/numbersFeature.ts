import type { Feature } from '#renderer/frame/shell/feature.ts'

/** What the line-only build shows in place of the lines and the settings. */
export const numbersFeature: Feature = {
  pages: {
    NumbersPage: () => import('./page/NumbersPage.tsx'),
    SettingsPage: () => import('./settings/SettingsPage.tsx'),
  },
}
