import { linePath } from '#main/core/api/lineAnswers.ts'
import { dataOf, type ApiRequest } from '#main/core/signedInRequest.ts'
import { recordOf, textOrNull } from '#shared/read.ts'

import { pageFromApi } from './feed/feedRecords.ts'
import type { OpenSealed } from './feed/openSealed.ts'

export interface SentCopiesDeps {
  request: ApiRequest
  openSealedForLine: OpenSealed['openSealedForLine']
  now: () => number
}

/** The service puts a copy of every text on the line's feed, which tells what went out when its answer was lost. */
export function createSentCopies({ request, openSealedForLine, now }: SentCopiesDeps) {
  return async (lineId: string, body: string, since: number) => {
    const copies: { to: string; telnyx_message_id: string | null }[] = []
    let cursor: string | null = null
    do {
      const query: string = cursor ? `?limit=50&cursor=${encodeURIComponent(cursor)}` : '?limit=50'
      const page = pageFromApi(dataOf(await request(linePath(lineId, `/envelopes${query}`))), lineId, now())
      const recent = page.items.filter((item) => item.created_at >= since)
      for (const { type, ciphertext_b64, key_version } of recent) {
        if (type !== 'sms_message' || !ciphertext_b64) continue
        const text = openedText(() => openSealedForLine(lineId, { ciphertext_b64 }, key_version))
        const to = textOrNull(text.to_number)
        if (text.direction === 'outbound' && text.body === body && to)
          copies.push({ to, telnyx_message_id: textOrNull(text.telnyx_message_id) })
      }
      cursor = recent.length === page.items.length ? page.next : null
    } while (cursor)
    return copies
  }
}

/** Without its key a text proves nothing. */
function openedText(open: () => unknown): Record<string, unknown> {
  try {
    return recordOf(open())
  } catch {
    return {}
  }
}

export type SentCopies = ReturnType<typeof createSentCopies>
