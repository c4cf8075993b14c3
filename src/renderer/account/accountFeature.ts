/*
 * Registers the account pages, settings sections, needs and settings search with the shell.
 * Everything sits behind a dynamic import, so loading this object doesn't load the screens.
 */
import type { Feature } from '#renderer/frame/shell/feature.ts'

export const accountFeature: Feature = {
  pages: { SettingsShell: () => import('./settings/SettingsShell.tsx') },
  sections: {
    ProfileSection: () => import('./profile/ProfileSection.tsx'),
    SignInSection: () => import('./devices/SignInSection.tsx'),
    NotificationsSection: () => import('./notifications/NotificationsSection.tsx'),
    SecuritySection: () => import('./security/SecuritySection.tsx'),
    DataSection: () => import('./dataAndBaa/DataSection.tsx'),
  },
  // The import runs when the shell calls this, not at registration.
  needs: async () => (await import('./profile/profileNeeds.ts')).profileNeeds,
  searchData: async ({ admin }) => (await import('./settings/searchedSettings.ts')).searchedSettings(admin),
}
