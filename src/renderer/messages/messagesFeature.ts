// Loaded at start for its reset: a pause stored by an earlier run must not outlive a practice switch.
import './texting/textingPause.ts'
import type { Feature } from '#renderer/frame/shell/feature.ts'

export const messagesFeature: Feature = {
  pages: { MessagesPage: () => import('./MessagesPage.tsx') },
  needs: async () => (await import('./scheduledNeeds.ts')).scheduledNeeds,
  navSigns: () => import('./useNavSigns.ts'),
  searchData: async (shell) => (await import('./searchedConversations.ts')).searchedConversations(shell),
}
