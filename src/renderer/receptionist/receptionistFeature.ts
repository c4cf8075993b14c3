/*
 * Tells the app's shell which pages, parts, sections and removal checks the receptionist has. Each
 * entry wraps an `import()`, so its module loads only when the entry is called.
 */
import type { Feature } from '#renderer/frame/shell/feature.ts'

export const receptionistFeature: Feature = {
  pages: { ChatbotPage: () => import('./websiteChats/ChatbotPage.tsx') },
  parts: {
    AiTab: () => import('./tab/AiTab.tsx'),
    CallScreeningSheet: () => import('./screening/CallScreeningSheet.tsx'),
  },
  navSigns: () => import('./websiteChats/useNavSigns.ts'),
  // `needs` hands over the export itself, where the other entries hand over the whole module.
  needs: async () => (await import('./receptionistNeeds.ts')).receptionistNeeds,
  sections: {
    KnowledgeSection: () => import('./knowledge/KnowledgeSection.tsx'),
    WebsiteChatSection: () => import('./chat/WebsiteChatSection.tsx'),
  },
}
