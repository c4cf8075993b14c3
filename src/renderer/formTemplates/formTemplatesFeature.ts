/*
 * Registers the templates page, whose code is imported when its loader is called.
 */
import type { Feature } from '#renderer/frame/shell/feature.ts'

export const formTemplatesFeature: Feature = {
  pages: { TemplatesPage: () => import('./TemplatesPage.tsx') },
}
