/*
 * Registers the Faxes page, the send host, navigation signs and search data, each imported when
 * its function is called.
 */
import type { Feature } from '#renderer/frame/shell/feature.ts'

export const faxFeature: Feature = {
  pages: { FaxesPage: () => import('./FaxesPage.tsx') },
  parts: { SendFaxHost: () => import('./send/SendFaxHost.tsx') },
  navSigns: () => import('./useNavSigns.ts'),
  searchData: async () => (await import('./searchedFaxes.ts')).searchedFaxes(),
}
