import { useEffect, useEffectEvent, useState } from 'react'

import { useLiveRefresh } from '#renderer/data/reading/useLiveRefresh.ts'
import { useAction } from '#renderer/data/saving/useAction.ts'
import { isAbsence, type BulkText } from '#shared/messages/bulkTexts.ts'
import { peopleCount } from '#shared/values/words.ts'
import { createLatest } from '#ui/createLatest.ts'
import { useConfirm } from '#ui/dialogs/useConfirm.ts'
import { useToast } from '#ui/useToast.ts'

import { GROUP_POLL_MS, isUnderWay, reloadGroupTexts } from './useGroupTexts.ts'

const DONE_TEXT = { cancel: 'Cancelled.', resume: 'Sending again.' }

/** Keeps an open group text up to date, and cancels or resumes it. */
export function useGroupTextDetail(item: BulkText, onChanged: (item: BulkText) => void) {
  const toast = useToast()
  const confirm = useConfirm()
  const [startRead] = useState(createLatest)

  /** A failed read leaves the shown copy; the next one tries again. */
  async function refresh() {
    const isLatest = startRead()
    const answer = await window.kivo.bulkTexts.get(item.id).catch(() => null)
    if (!answer?.ok || !isLatest()) return
    onChanged(answer.bulk_text)
    // Today names those whom it left out, once it is done.
    if (answer.bulk_text.status !== item.status) void reloadGroupTexts()
  }
  const refreshNow = useEffectEvent(refresh)
  useEffect(() => void refreshNow(), [item.id])
  // Sent texts and replies both arrive as "sms" events.
  useLiveRefresh(refresh, { signals: ['sms'], pollMs: isUnderWay(item) && GROUP_POLL_MS })

  const change = useAction((what: keyof typeof DONE_TEXT) => window.kivo.bulkTexts[what](item.id), {
    check: refresh,
    onDone: ({ bulk_text }, what) => {
      // A read that started earlier would bring the old status back.
      startRead()
      onChanged(bulk_text)
      // Today names those whom it leaves out.
      void reloadGroupTexts()
      toast.success(DONE_TEXT[what])
    },
  })

  async function cancel() {
    const { status, counts, remaining, send_at, moment, cancel: visits, cancelled_appointments: gone } = item
    // It may have begun since it was last read.
    const isAhead = Date.parse(send_at ?? '') > Date.now()
    const unsent =
      counts.sent > 0
        ? `${peopleCount(remaining)} who haven’t had it yet won’t get it. Texts already sent stay sent.`
        : isAhead
          ? 'Nobody will get it.'
          : 'Whoever hasn’t had it yet won’t get it.'
    // One that stopped before its first text has cancelled nothing.
    const isBooked = status === 'paused' && visits.state === 'pending' && !gone.count
    const text = [
      unsent,
      visits.requested &&
        !isAhead &&
        (isBooked ? 'Their visits stay booked.' : 'Their visits stay cancelled, so somebody has to call them.'),
      isAbsence(moment) &&
        'If it closed a day, that day stays closed: for bookings, and for calls if it closed the whole practice.',
    ]
    const confirmed = await confirm({
      title: 'Cancel this group text?',
      text: text.filter(Boolean).join(' '),
      confirmLabel: 'Cancel group text',
      cancelLabel: 'Keep it',
      danger: true,
    })
    if (confirmed) change.run('cancel')
  }

  return { busy: change.busy, cancel: () => void cancel(), resume: () => change.run('resume') }
}
