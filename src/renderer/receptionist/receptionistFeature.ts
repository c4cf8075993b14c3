import type { Feature } from '#renderer/frame/shell/feature.ts'

export const receptionistFeature: Feature = {
  sections: {
    WebsiteChatSection: () => import('./chat/WebsiteChatSection.tsx'),
  },
}
