import type { NavSigns } from '#renderer/frame/shell/feature.ts'
import { useWebContacts } from '#renderer/messages/website/useWebChats.ts'

/** Visitors of the website who left their details, and whom nobody has looked at. */
export const useNavSigns = (): NavSigns => ({
  counts: { 'website-chat': useWebContacts().data?.filter(({ is_new }) => is_new).length ?? 0 },
})
