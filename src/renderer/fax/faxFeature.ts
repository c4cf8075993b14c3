import type { Feature } from '#renderer/frame/shell/feature.ts'

export const faxFeature: Feature = {
  parts: { SendFaxHost: () => import('./send/SendFaxHost.tsx') },
  navSigns: () => import('./useNavSigns.ts'),
  searchData: async () => (await import('./searchedFaxes.ts')).searchedFaxes(),
}
