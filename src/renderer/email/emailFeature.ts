/*
 * Each section sits behind its own dynamic import, so its code is loaded when its function is
 * called.
 */
import type { Feature } from '#renderer/frame/shell/feature.ts'

export const emailFeature: Feature = {
  sections: {
    EmailSettingsSection: () => import('./settings/EmailSettingsSection.tsx'),
    AddressesSection: () => import('./addresses/AddressesSection.tsx'),
    TemplatesSection: () => import('./templates/TemplatesSection.tsx'),
  },
}
