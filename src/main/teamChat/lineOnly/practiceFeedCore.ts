import { setImmediate as nextTurn } from 'node:timers/promises'

import { dataOf, hasAnswered, type ApiRequest } from '#main/core/signedInRequest.ts'
import { sealedMessageFromApi } from '#main/teamChat/teamChatRecords.ts'
import { dmPeer, threadKind, threadTarget } from '#shared/team/teamChat.ts'
import { DAY_MS } from '#shared/time/day.ts'
import { recordOf } from '#shared/values/read.ts'

import type { TeamReader } from './teamMessagesStore.ts'

const PAGES = 50
const FIRST_READ_MS = 30 * DAY_MS

export interface PracticeFeedDeps {
  request: ApiRequest
  practiceKeys: { newestHeld: () => number | null; open: (ciphertextB64: string, version: number) => unknown }
  colleagues: () => Promise<{ user_id: string; email: string }[]>
  now: () => number
}

/** An item as on a line's feed, opened. */
type Take = (item: Record<string, unknown>, open: () => unknown) => Promise<void>
/** Called with a whole list: what is stored since then, and not in it, was deleted. */
type RemoveUnlisted = (from: number, ids: string[]) => void

/** Colleagues with the practice build write to channels and to each other on the practice's feed, by user id. */
export function createPracticeFeed({ request, practiceKeys, colleagues, now }: PracticeFeedDeps) {
  let cursor: string | null = null

  /** False when it has to be repeated. */
  async function read(
    me: TeamReader & { isCurrent: () => boolean },
    take: Take,
    removeUnlisted: RemoveUnlisted,
  ): Promise<boolean> {
    if (practiceKeys.newestHeld() === null) return true
    const first = now() - FIRST_READ_MS
    let at = cursor
    const listed: string[] | null = at === null ? [] : null
    let emails: Map<string, string> | undefined
    for (let pages = 0; pages < PAGES; pages += 1) {
      const from = at ?? `${new Date(first).toISOString()}|`
      const answer = await request(`/team/feed?limit=200&cursor=${encodeURIComponent(from)}`)
      const { items, has_more } = recordOf(dataOf(answer))
      if (!Array.isArray(items)) return hasAnswered(answer)
      for (const item of items.flatMap((value) => sealedMessageFromApi(value) ?? [])) {
        const { message_id, created_at, key_version, ciphertext_b64, sender_id, thread } = item
        // A newer key is on its way.
        if ((key_version ?? 1) > (practiceKeys.newestHeld() ?? 0)) return false
        emails ??= new Map((await colleagues()).map(({ user_id, email }) => [user_id, email]))
        // The list that stands in for the service's has ids in place of addresses, and an answer to an id reaches nobody.
        if ((emails.get(me.sub) ?? me.sub) === me.sub) return false
        const emailOf = (id: string | null) => emails?.get(id ?? '') || id
        const isDirect = threadKind(thread ?? '') === 'dm'
        const peer = sender_id === me.sub ? emailOf(dmPeer(thread ?? '', me.sub)) : me.email
        const to = isDirect ? { recipient_id: peer } : { channel_id: threadTarget(thread ?? '') }
        await take({ message_id, created_at, ...to }, () => ({
          ...recordOf(practiceKeys.open(ciphertext_b64, key_version ?? 1)),
          sender_id: emailOf(sender_id),
        }))
        // Each stored message waits for the disk; a page of them in one turn would hold up a ringing call.
        await nextTurn()
        if (!me.isCurrent()) return true
        const next = `${created_at}|${message_id}`
        // Otherwise another read is ahead, or the next one has to begin anew.
        if (cursor === at) cursor = next
        at = next
        listed?.push(message_id)
      }
      if (has_more === true) continue
      if (listed && me.isCurrent()) removeUnlisted(first, listed)
      return true
    }
    return false
  }

  return { read, /** The next read lists everything anew. */ clear: () => void (cursor = null) }
}
