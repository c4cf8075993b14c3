/*
 * Offers a time to one person on the waitlist or removes them, and keeps the list and a note about
 * the outcome in step. Both actions settle their failures into a value, so `onDone` handles
 * success and failure alike and puts either into the single `note`, where a newer one replaces the
 * last.
 */
import { useState } from 'react'

import { settle } from '#renderer/data/reading/failure.ts'
import type { Load } from '#renderer/data/reading/useLoad.ts'
import { useAction } from '#renderer/data/saving/useAction.ts'
import { useSendOnce } from '#renderer/schedule/useSendOnce.ts'
import type { WaitlistEntry } from '#shared/schedule/schedule.ts'

import { OFFER_STOPPED, offerToOneAttempt, type OfferedToOne } from './offerAttempts.ts'
import { offerNotTextedText } from './waitlistRules.ts'

const OFFER_WORDS = {
  failure: 'Couldn’t offer the time. Try again.',
  codes: { ...OFFER_STOPPED, UNKNOWN: 'Kivo can’t tell whether the offer went out. It checks before offering again.' },
}

export type WaitlistActions = ReturnType<typeof useWaitlistActions>

/** Each change is applied to the list as it is by then, so quick changes don't undo each other. */
export function useWaitlistActions(waitlist: Pick<Load<WaitlistEntry[]>, 'set' | 'reload'>) {
  const [note, setNote] = useState<{ id: string; tone: 'ok' | 'error'; text: string } | null>(null)
  const [offering, setOffering] = useState<WaitlistEntry | null>(null)
  const sendOnce = useSendOnce<OfferedToOne>()

  // An entry missing from the map stays as it is, while one mapped to false is still marked as
  // offered, just without a text.
  function markOffered(textedById: ReadonlyMap<string, boolean>) {
    const offered_at = new Date().toISOString()
    waitlist.set((entries) =>
      entries.map((entry) => {
        const texted = textedById.get(entry.id)
        // `offer_texted` never goes back to false here: after a texted offer, a second one without
        // a text leaves it true.
        return texted === undefined
          ? entry
          : { ...entry, status: 'offered', offered_at, offer_texted: entry.offer_texted || texted }
      }),
    )
  }

  const offer = useAction(
    (entry: WaitlistEntry, text: boolean) =>
      settle(() => sendOnce(entry.id, () => offerToOneAttempt(entry, text)), OFFER_WORDS),
    {
      keyOf: ({ id }) => id,
      onDone: (settled, { id }, text) => {
        // If another person's offer was opened in the meantime, it stays open.
        setOffering((entry) => (entry?.id === id ? null : entry))
        // Comes before the outcome is looked at, so the list is read again after a failure too.
        void waitlist.reload()
        if (settled.failure) return setNote({ id, tone: 'error', text: settled.failure.text })
        const { texted, reason } = settled.result
        markOffered(new Map([[id, texted]]))
        // The reason matters only if a text was asked for. Otherwise null selects the general
        // "Marked as offered" words.
        setNote({ id, tone: 'ok', text: texted ? 'Texted a booking link.' : offerNotTextedText(text ? reason : null) })
      },
    },
  )

  const remove = useAction(
    (id: string) =>
      settle(() => window.kivo.schedule.removeWaitlist(id), { failure: 'Couldn’t remove them. Try again.' }),
    {
      keyOf: (id) => id,
      onDone: ({ failure }, id) => {
        // The entry leaves the list only once its removal has succeeded. After a failure, the
        // reload shows what is really there.
        if (!failure) return waitlist.set((entries) => entries.filter((entry) => entry.id !== id))
        setNote({ id, tone: 'error', text: failure.text })
        void waitlist.reload()
      },
    },
  )

  return { note, offering, setOffering, offer, markOffered, remove }
}
