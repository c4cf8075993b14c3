import { reloadQueries } from '#renderer/data/reading/queryClient.ts'
import { useLiveRefresh } from '#renderer/data/reading/useLiveRefresh.ts'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import type { BulkText } from '#shared/messages/bulkTexts.ts'

/** How often a group text is read again while it is under way. */
export const GROUP_POLL_MS = 8000

export const GROUP_TEXTS = { key: ['messages', 'groupTexts'] as const, load: () => window.kivo.bulkTexts.list() }
const NONE: BulkText[] = []

export const isUnderWay = ({ status }: BulkText) => status === 'scheduled' || status === 'sending'

export const reloadGroupTexts = () => reloadQueries(GROUP_TEXTS.key)

/** Null until the server has answered. A failed read is no answer, so it is asked again. */
export function useBulkAvailable(): boolean | null {
  const { data, reload } = useLoad({ ...GROUP_TEXTS, freshMs: Infinity })
  useLiveRefresh(reload, {}, data === undefined)
  return data?.available ?? null
}

export function useGroupTexts(showing: boolean) {
  const { data, failed, stale, reload, set } = useLoad({ ...GROUP_TEXTS, enabled: showing })
  const groupTexts = data ? (data.available ? data.items : NONE) : null
  useLiveRefresh(
    reload,
    groupTexts?.some(({ status }) => status === 'sending') ? { pollMs: GROUP_POLL_MS } : {},
    showing,
  )

  /** Replaces the group text in its place, or puts a new one first. */
  function put(item: BulkText): void {
    if (!data) return set({ available: true, items: [item] })
    set((list) => {
      const items = list.available ? list.items : []
      const known = items.some(({ id }) => id === item.id)
      return {
        available: true,
        items: known ? items.map((one) => (one.id === item.id ? item : one)) : [item, ...items],
      }
    })
  }

  return { groupTexts, failed, stale, reload, put }
}
