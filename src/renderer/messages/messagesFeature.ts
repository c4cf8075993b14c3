// Loaded at start for its reset: a pause stored by an earlier run must not outlive a practice switch.
import './texting/textingPause.ts'
import type { Feature } from '#renderer/frame/shell/feature.ts'
import { plural } from '#shared/words.ts'

export const messagesFeature: Feature = {
  pages: { MessagesPage: () => import('./MessagesPage.tsx') },
  needs: async (thing) => {
    const scheduled = thing.kind === 'line' ? await window.kivo.messages.countScheduled(thing.id) : 0
    if (scheduled === 0) return []
    return [{ text: `${plural(scheduled, 'text')} that you scheduled from it won’t go out.`, path: '/messages' }]
  },
  navSigns: () => import('./useNavSigns.ts'),
  searchData: async (shell) => (await import('./searchedConversations.ts')).searchedConversations(shell),
}
