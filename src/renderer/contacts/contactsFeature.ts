/*
 * Hands the shell the loaders of the contact pages, of the search data and of the contact needs,
 * each behind a dynamic import that runs when its function is called.
 */
import type { Feature } from '#renderer/frame/shell/feature.ts'

export const contactsFeature: Feature = {
  pages: {
    ContactsPage: () => import('./ContactsPage.tsx'),
    LineContactsPage: () => import('./lineOnly/LineContactsPage.tsx'),
    ContactPage: () => import('./lineOnly/ContactPage.tsx'),
    AuditLogPage: () => import('./activityLog/AuditLogPage.tsx'),
  },
  searchData: async () => (await import('./searchedContacts.ts')).searchedContacts(),
  needs: async () => (await import('./contactNeeds.ts')).contactNeeds,
}
