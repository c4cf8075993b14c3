import { dataOf } from '#main/core/signedInRequest.ts'
import { isRecordObject, recordOf } from '#shared/values/read.ts'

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

  /** False when the service couldn't be reached. */
  async function sync(isCurrent: () => boolean): Promise<boolean> {
    const answer = await request('/team/read')
    const before = readAt
    if (!isCurrent()) return true
    const told = recordOf(recordOf(dataOf(answer)).threads)
    merge(dataOf(answer))
    if (!before && readAt) changed()
    if (answer.outcome !== 'done') return answer.outcome === 'refused'
    // The request that was to tell of these has failed.
    const untold = [...(readAt ?? [])].filter(([thread, at]) => at > (Date.parse(String(told[thread])) || 0))
    return untold.length === 0 || tell(untold, isCurrent)
  }

  async function tell(markers: [thread: string, at: number][], isCurrent: () => boolean): Promise<boolean> {
    const threads = Object.fromEntries(markers.map(([thread, at]) => [thread, new Date(at).toISOString()]))
    const answer = await request('/team/read', { method: 'PUT', body: { threads } })
    if (isCurrent()) merge(dataOf(answer))
    return answer.outcome === 'done' || answer.outcome === 'refused'
  }

  async function markRead(thread: string, at: number, isCurrent: () => boolean): Promise<boolean> {
    if ((readAt?.get(thread) ?? 0) >= at) return true
    readAt?.set(thread, at)
    const isTold = await tell([[thread, at]], isCurrent)
    if (isCurrent()) changed()
    return isTold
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
