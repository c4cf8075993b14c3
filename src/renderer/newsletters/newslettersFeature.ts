import { kivoConfig } from '#renderer/data/practice/kivoConfig.ts'
import type { Feature } from '#renderer/frame/shell/feature.ts'

import { newNewsletterPath } from './addresses.ts'

export const newslettersFeature: Feature = {
  pages: { NewslettersPage: () => import('./page/NewslettersPage.tsx') },
  navSigns: () => import('./useNavSigns.ts'),
  needs: async (thing) => (await import('./newsletterNeeds.ts')).newsletterNeeds(thing),
  searchData: async ({ admin }) => {
    if (!admin || !kivoConfig.practiceScope) return {}
    const { enabled } = await window.kivo.mailingLists.newsletterState()
    return { newNewsletterPath: enabled ? newNewsletterPath() : null }
  },
}
