import { idInPath } from '#main/core/api/paths.ts'
import type { ApiRequest } from '#main/core/signedInRequest.ts'
import { listOf, recordOf, textOrNull } from '#shared/values/read.ts'

const PAGE_SIZE = 100

/** Faxes name their client by id. After a merge those of the dropped contact belong to the one that stayed. */
export function createMoveFaxes(request: ApiRequest) {
  async function theirs(clientId: string): Promise<string[]> {
    const found: string[] = []
    const seen = new Set<string>()
    for (let cursor: string | null = ''; cursor !== null && !seen.has(cursor);) {
      seen.add(cursor)
      const query = new URLSearchParams({ limit: String(PAGE_SIZE), ...(cursor ? { cursor } : {}) })
      const answer = await request(`/faxes?${query.toString()}`)
      // A practice without fax, or a member who may not see it.
      if (answer.outcome === 'refused') return []
      if (answer.outcome !== 'done') throw new Error(`faxes_not_read:${answer.status}`)
      const { items, next_cursor } = recordOf(answer.data)
      const faxes = listOf(items).map(recordOf)
      found.push(...faxes.filter((fax) => fax.contact_id === clientId).flatMap((fax) => textOrNull(fax.id) ?? []))
      cursor = textOrNull(next_cursor)
    }
    return found
  }

  return async function moveFaxes(fromId: string, toId: string): Promise<void> {
    for (const faxId of await theirs(fromId)) {
      const call = { method: 'PATCH', body: { contact_id: toId } }
      const { outcome, status } = await request(`/faxes/${idInPath(faxId)}`, call)
      if (outcome === 'unknown' || outcome === 'notSent') throw new Error(`fax_not_moved:${status}`)
    }
  }
}
