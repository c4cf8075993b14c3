/*
 * Loads the page and its needs on demand, through dynamic imports.
 */
import type { Feature } from '#renderer/frame/shell/feature.ts'

export const formBuilderFeature: Feature = {
  pages: { MyFormsPage: () => import('./myForms/MyFormsPage.tsx') },
  needs: async () => (await import('./formNeeds.ts')).formNeeds,
}
