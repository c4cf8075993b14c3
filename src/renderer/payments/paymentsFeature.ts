/*
 * Hooks payments into the shell, with each part behind a dynamic import that waits until it is
 * asked for.
 */
import type { Feature } from '#renderer/frame/shell/feature.ts'

export const paymentsFeature: Feature = {
  pages: { PaymentsPage: () => import('./page/PaymentsPage.tsx') },
  sections: { PaymentsSettings: () => import('./account/PaymentsSettings.tsx') },
  navSigns: () => import('./useNavSigns.ts'),
  needs: async () => (await import('./paymentNeeds.ts')).paymentNeeds,
}
