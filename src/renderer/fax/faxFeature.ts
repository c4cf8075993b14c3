import type { Feature } from '#renderer/frame/shell/feature.ts'

export const faxFeature: Feature = {
  navSigns: () => import('./useNavSigns.ts'),
  searchData: async () => (await import('./searchedFaxes.ts')).searchedFaxes(),
}
