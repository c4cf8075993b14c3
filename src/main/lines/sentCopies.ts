import { bodyOrThrow } from '#main/core/api/bodyOrThrow.ts'
import { linePath } from '#main/core/api/paths.ts'
import type { ServiceClock } from '#main/core/api/serviceClockCore.ts'
import type { ApiRequest } from '#main/core/signedInRequest.ts'
import { recordOf, textOf, textOrNull } from '#shared/values/read.ts'

import { pageFromApi, type EnvelopePage } from './feed/feedRecords.ts'
import type { OpenSealed } from './feed/openSealed.ts'

export interface SentCopiesDeps {
  request: ApiRequest
  openSealedForLine: OpenSealed['openSealedForLine']
  serviceClock: Pick<ServiceClock, 'now' | 'earliestAt'>
}

export interface SentCopy {
  to: string
  body: string
  telnyx_message_id: string | null
}

/** The service puts a copy of every text on the line's feed, which tells what went out when a response was lost. */
export function createSentCopies({ request, openSealedForLine, serviceClock }: SentCopiesDeps) {
  async function readPage(lineId: string, cursor: string | null): Promise<EnvelopePage> {
    const query = cursor ? `?limit=50&cursor=${encodeURIComponent(cursor)}` : '?limit=50'
    const usable = (data: unknown) => Array.isArray(recordOf(data).items)
    const answer = await request(linePath(lineId, `/envelopes${query}`), { usable })
    return pageFromApi(bodyOrThrow('sent_copies_failed', answer), lineId, serviceClock.now())
  }

  /** The texts that the line has sent since a local time. Rejects when a page, or a text on it, can't be read. */
  return async (lineId: string, sentAt: number): Promise<SentCopy[]> => {
    const copies: SentCopy[] = []
    let cursor: string | null = null
    do {
      const { items, next }: EnvelopePage = await readPage(lineId, cursor)
      // The service may round its times down to whole seconds.
      const since = Math.floor(serviceClock.earliestAt(sentAt) / 1000) * 1000
      for (const { type, meta, created_at, ciphertext_b64, key_version } of items) {
        if (created_at < since || type !== 'sms_message' || meta.direction === 'inbound' || !ciphertext_b64) continue
        const text = recordOf(openSealedForLine(lineId, { ciphertext_b64 }, key_version))
        const to = textOrNull(text.to_number)
        if (to && (text.direction ?? meta.direction) === 'outbound')
          copies.push({ to, body: textOf(text.body), telnyx_message_id: textOrNull(text.telnyx_message_id) })
      }
      const passedSince = items.some((item) => item.created_at < since && !item.backfilled)
      cursor = passedSince || next === cursor ? null : next
    } while (cursor)
    return copies
  }
}

export type SentCopies = ReturnType<typeof createSentCopies>
