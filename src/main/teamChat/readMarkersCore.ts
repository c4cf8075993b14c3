import { dataOf } from '#main/core/signedInRequest.ts'
import { isRecordObject, recordOf } from '#shared/read.ts'

import type { TeamChatDeps } from './teamChatContext.ts'

/** How far the person has read each thread, in milliseconds, on whichever device. */
export function createReadMarkers({ request, changed }: Pick<TeamChatDeps, 'request' | 'changed'>) {
  /** Null until the service has told: nothing can be called unread before. */
  let readAt: Map<string, number> | null = null

  /** Markers of this computer may be later than those of a response that was already on its way. */
  function merge(data: unknown): void {
    const { threads } = recordOf(data)
    if (!isRecordObject(threads)) return
    readAt = new Map(readAt)
    for (const [thread, iso] of Object.entries(threads))
      readAt.set(thread, Math.max(Date.parse(String(iso)) || 0, readAt.get(thread) ?? 0))
  }

  async function sync(isCurrent: () => boolean): Promise<void> {
    const answer = await request('/team/read')
    const before = readAt
    if (!isCurrent()) return
    merge(dataOf(answer))
    if (!before && readAt) changed()
  }

  async function markRead(thread: string, at: number, isCurrent: () => boolean): Promise<void> {
    if ((readAt?.get(thread) ?? 0) >= at) return
    readAt?.set(thread, at)
    const threads = { [thread]: new Date(at).toISOString() }
    const answer = await request('/team/read', { method: 'PUT', body: { threads } })
    if (!isCurrent()) return
    merge(dataOf(answer))
    changed()
  }

  return {
    sync,
    markRead,
    known: () => readAt && Object.fromEntries(readAt),
    clear: () => {
      readAt = null
    },
  }
}
