import { kivoConfig } from '#renderer/data/kivoConfig.ts'
import type { Feature } from '#renderer/frame/shell/feature.ts'

export const formsFeature: Feature = {
  pages: {
    FormsInboxPage: () => import('./inbox/FormsInboxPage.tsx'),
    FormsSentPage: () => import('./sent/FormsSentPage.tsx'),
    PacketsPage: () => import('./packets/PacketsPage.tsx'),
  },
  parts: { SendFormsProvider: () => import('./send/SendFormsProvider.tsx') },
  needs: async ({ kind, id }) => {
    if (kind !== 'form' || !kivoConfig.practiceScope) return []
    const packets = await window.kivo.formsPackets.list()
    return packets
      .filter(({ items }) => items.some(({ form_id }) => form_id === id))
      .map(({ bundle_id, name }) => ({
        text: `The packet “${name}” contains it.`,
        path: `/forms/packets/${encodeURIComponent(bundle_id)}`,
      }))
  },
  searchData: async () => {
    if (!kivoConfig.practiceScope) return {}
    const { forms } = await window.kivo.forms.list()
    return { forms: forms.map(({ form_id, name, is_enabled }) => ({ id: form_id, name, live: is_enabled })) }
  },
}
