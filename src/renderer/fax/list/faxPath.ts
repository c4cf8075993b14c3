/**
 * Translates between addresses under "/faxes" and a tab with an optional id. Received has no
 * segment: "sent/7" is a sent fax, "7" a received one, and "send" asks for sending.
 */
export type FaxTab = 'received' | 'sent' | 'contacts'

/** Reads what follows "/faxes/" in the address. */
export function faxPath(subPath = ''): { tab: FaxTab; id: string | undefined; send: boolean } {
  const [first, second] = subPath.split('/').filter(Boolean)
  if (first === 'sent' || first === 'contacts') return { tab: first, id: second, send: false }
  return { tab: 'received', id: first === 'send' ? undefined : first, send: first === 'send' }
}

export const tabPath = (tab: FaxTab, id?: string): string =>
  `/faxes${tab === 'received' ? '' : `/${tab}`}${id ? `/${encodeURIComponent(id)}` : ''}`
