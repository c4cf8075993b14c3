/*
 * Hands newsletters to the shell as loaders, so the page, signs and needs are imported when asked
 * for.
 */
import { kivoConfig } from '#renderer/data/practice/kivoConfig.ts'
import type { Feature } from '#renderer/frame/shell/feature.ts'

import { newNewsletterPath } from './addresses.ts'

export const newslettersFeature: Feature = {
  pages: { NewslettersPage: () => import('./page/NewslettersPage.tsx') },
  navSigns: () => import('./useNavSigns.ts'),
  needs: async () => (await import('./newsletterNeeds.ts')).newsletterNeeds,
  searchData: async ({ admin }) => {
    // This check comes before the state is read, so others than admins cause no request.
    if (!admin || !kivoConfig.practiceScope) return {}
    const { enabled } = await window.kivo.mailingLists.newsletterState()
    return { newNewsletterPath: enabled ? newNewsletterPath() : null }
  },
}
