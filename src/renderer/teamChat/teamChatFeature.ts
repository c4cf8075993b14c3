/*
 * Registers team chat's pages and navigation signs, each imported only when its function is
 * called.
 */
import type { Feature } from '#renderer/frame/shell/feature.ts'

export const teamChatFeature: Feature = {
  pages: {
    TeamChatPage: () => import('./TeamChatPage.tsx'),
    TeamMessagesPage: () => import('./lineOnly/TeamMessagesPage.tsx'),
  },
  navSigns: () => import('./useNavSigns.ts'),
}
