/*
 * Registers the forms pages, the provider for sending and the forms' search data, with the modules
 * loaded on demand.
 */
import { kivoConfig } from '#renderer/data/practice/kivoConfig.ts'
import type { Feature } from '#renderer/frame/shell/feature.ts'

export const formsFeature: Feature = {
  pages: {
    FormsInboxPage: () => import('./inbox/FormsInboxPage.tsx'),
    FormsSentPage: () => import('./sent/FormsSentPage.tsx'),
    PacketsPage: () => import('./packets/PacketsPage.tsx'),
  },
  parts: { SendFormsProvider: () => import('./send/SendFormsProvider.tsx') },
  // Imported inside the function, so that registering the feature doesn't load it.
  needs: async () => (await import('./sendingNeeds.ts')).sendingNeeds,
  searchData: async () => {
    // Without a practice scope the bridge isn't asked and no forms are offered to the search.
    if (!kivoConfig.practiceScope) return {}
    const { forms } = await window.kivo.forms.list()
    return { forms: forms.map(({ form_id, name, is_enabled }) => ({ id: form_id, name, live: is_enabled })) }
  },
}
