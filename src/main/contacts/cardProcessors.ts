/*
 * Applies contact cards and deletions from a line's feed to the cards kept here. Both kinds of
 * item go through one wrapper, which opens the sealed content, hands it to the work for that kind,
 * and tells the screens if something new was stored. Failures are logged there too, and either
 * reported as unreadable or passed on.
 */
import type { LogEvent } from '#main/core/logEvent.ts'
import type { FeedProcessor } from '#main/lines/feed/feedProcessors.ts'
import type { OpenSealed } from '#main/lines/feed/openSealed.ts'
import { numberOrNull, recordOf, textOrNull } from '#shared/values/read.ts'

import { cardPayloadFrom } from './cardRecords.ts'
import type { ContactCards } from './cardsCore.ts'

export interface CardProcessorsDeps {
  cards: Pick<ContactCards, 'upsertFromSync' | 'deleteFromSync' | 'noteHeld'>
  open: OpenSealed['openSealedForLine']
  /** Tells the screens, which show a card's name wherever its number stands. */
  changed: () => void
  warn: LogEvent
}

/** Cards that other computers of a line made, changed or deleted. They may come in any order. */
export function createCardProcessors({ cards, open, changed, warn }: CardProcessorsDeps) {
  function reading(
    failed: string,
    work: (content: unknown, ...item: Parameters<FeedProcessor>) => ReturnType<FeedProcessor>,
  ) {
    const process: FeedProcessor = async (item, context) => {
      const { line_id, ciphertext_b64, key_version, envelope_id } = item
      if (!ciphertext_b64) return null
      // Tells the two kinds of failure apart. If opening fails, the item counts as unreadable; if
      // storing fails afterwards, the error goes on to the caller, because the content itself was
      // readable.
      let isOpen = false
      try {
        const content = open(line_id, { ciphertext_b64 }, key_version)
        isOpen = true
        const result = await work(content, item, context)
        if (result === 'new') changed()
        return result
      } catch (error) {
        warn(failed, { envelope_id, error: String(error) })
        if (isOpen) throw error
        return 'unreadable'
      }
    }
    return process
  }

  return {
    contact_card: reading('line_sync_contact_card_failed', async (content, item, { practiceId, isCurrent }) => {
      const card = cardPayloadFrom(content, item.created_at)
      if (!card) return null
      const result = await cards.upsertFromSync(practiceId, card, isCurrent)
      // The feed already has this very version, so the card needn't be sent to that line. The
      // session is checked again because it may have ended during the store.
      if (result === 'known' && isCurrent()) cards.noteHeld(card.phone_norm, item.line_id)
      return result
    }),
    contact_delete: reading('line_sync_contact_delete_failed', async (content, item, { practiceId, isCurrent }) => {
      const { phone_norm, deleted_at } = recordOf(content)
      const phone = textOrNull(phone_norm)
      // A deletion without a time takes that of its feed item, so cards changed after it survive.
      const at = numberOrNull(deleted_at) ?? item.created_at
      return phone ? cards.deleteFromSync(practiceId, phone, at, isCurrent) : null
    }),
  }
}
