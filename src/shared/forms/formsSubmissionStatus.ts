/*
 * Turns an unchecked page of submission statuses into typed items, and settles which status holds
 * when this computer and the service disagree. An entry without a usable id is dropped, without
 * failing its page.
 */
import { listOf, numberOrNull, oneOf, recordOf, textOrNull, textsIn } from '#shared/values/read.ts'

// Statuses and tags that the practice's automations set on the service.
import type { SubmissionStatus } from './formsInbox.ts'

const MAX_TAGS = 20
const MAX_TAG_LEN = 60

export interface SubmissionStatusItem {
  submission_id: string
  status: 'new' | 'closed' | 'spam' | null
  tags: string[]
  status_updated_at: number | null
}

/**
 * Tags that differ only in case count once: "VIP" then "vip" gives just "VIP". Order of first
 * appearance is kept.
 */
export function cleanTags(value: unknown): string[] {
  const tags = new Map<string, string>()
  for (const tag of textsIn(value).map((text) => text.trim().slice(0, MAX_TAG_LEN)))
    if (tag && tags.size < MAX_TAGS && !tags.has(tag.toLowerCase())) tags.set(tag.toLowerCase(), tag)
  return [...tags.values()]
}

export function readStatusPage(body: unknown) {
  const page = recordOf(body)
  // Null means a malformed page, as distinct from a valid page without items.
  if (!Array.isArray(page.items)) return null
  const items = listOf(page.items)
    .map(recordOf)
    .flatMap(({ submission_id: id, status, tags, status_updated_at: at }): SubmissionStatusItem[] => {
      const submission_id = textOrNull(id)
      if (!submission_id) return []
      const status_updated_at = numberOrNull(typeof at === 'string' ? Date.parse(at) : at)
      return [
        { submission_id, status: oneOf(['new', 'closed', 'spam'], status), tags: cleanTags(tags), status_updated_at },
      ]
    })
  const nextSince = textOrNull(page.next_since)
  // `hasMore` is true only with a cursor, so paging can't go on without one.
  return { items, nextSince, hasMore: page.has_more === true && nextSince !== null }
}

/** What a person chose stands, unless the service is known to have changed the status afterwards. */
export function mergedStatus(
  local: { status: SubmissionStatus; changedAt: number | null },
  server: Pick<SubmissionStatusItem, 'status' | 'status_updated_at'>,
): SubmissionStatus {
  // A tie or a missing service time keeps the local choice: changed at 100, the service needs at
  // least 101.
  if (local.changedAt !== null && (server.status_updated_at ?? -Infinity) <= local.changedAt) return local.status
  if (server.status === 'spam') return 'spam'
  // "closed" moves only "new" to "done".
  return server.status === 'closed' && local.status === 'new' ? 'done' : local.status
}
