/*
 * Warns of texts that still wait to go to the given numbers, and cancels them on request. The
 * texts are read for all the numbers at once, without the automatic ones, and grouped into one
 * notice for each phone. After cancelling, the list is read again, and a notice without texts
 * disappears.
 */
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { useAction } from '#renderer/data/saving/useAction.ts'
import { formatPhone, phoneKey } from '#shared/clients/phone.ts'
import type { CancelAnswer } from '#shared/messages/messages.ts'
import { formatDate, timeLabel } from '#shared/time/day.ts'
import { groupBy } from '#shared/values/groupBy.ts'
import { andList } from '#shared/values/words.ts'
import { LinkButton } from '#ui/LinkButton.tsx'

import { scheduledTo } from './scheduledTo.ts'

/** A visit's own reminders end with it. */
const readWritten = async (phones: readonly string[]) =>
  (await scheduledTo(phones)).filter(({ automatic }) => !automatic)

type Scheduled = Awaited<ReturnType<typeof readWritten>>

/** Names the texts that are still scheduled to these numbers, and offers to cancel them. */
export function ScheduledTexts({ phones }: { phones: readonly string[] }) {
  const { data = [], reload } = useLoad({
    key: ['messages', 'scheduledTo', phones],
    load: () => readWritten(phones),
    enabled: phones.length > 0,
    live: { signals: ['sms'] },
  })
  return [...groupBy(data, ({ phone }) => phoneKey(phone))].map(([key, texts]) => (
    <ToOnePhone key={key} texts={texts} onCancelled={reload} />
  ))
}

function ToOnePhone({ texts, onCancelled }: { texts: Scheduled; onCancelled: () => Promise<void> }) {
  async function cancelAll(): Promise<CancelAnswer> {
    try {
      // One after the other, and the first refusal ends it: if the second of three is refused, the
      // first is cancelled and the third was never tried.
      for (const { id } of texts) {
        const answer = await window.kivo.messages.cancelScheduled(id)
        if (!answer.ok) return answer
      }
      return { ok: true }
    } finally {
      // Also runs after a refusal or an error, since some of the texts may be gone by then and the
      // notice has to name those that are left.
      await onCancelled()
    }
  }
  const cancel = useAction(cancelAll, { failure: 'Couldn’t cancel it. Try again.' })
  // A text without a send time is named by when it was created. Sorting comes before formatting,
  // because the labels wouldn't sort by time.
  const times = texts
    .map(({ send_at, created_at }) => send_at ?? created_at)
    .toSorted((one, other) => one - other)
    .map((at) => `${formatDate(at, 'weekdayMonthDay')}, ${timeLabel(at)}`)
  const [subject, go] = texts.length > 1 ? ['Texts', 'go'] : ['A text', 'goes']
  return (
    <p className="kivo-text-quiet" role="status">
      {subject} scheduled for {andList(times)} still {go} to {formatPhone(texts[0]?.phone)}.{' '}
      <LinkButton disabled={cancel.busy} onClick={cancel.run}>
        {texts.length > 1 ? 'Cancel the texts' : 'Cancel the text'}
      </LinkButton>
    </p>
  )
}
