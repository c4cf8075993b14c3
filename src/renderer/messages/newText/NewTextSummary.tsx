/*
 * Shows how a text to many ended, who won't get it, and a way to cancel the texts that were
 * scheduled. Cancelling asks first, then runs over the ids from the summary, and its result takes
 * the place of the title.
 */
import { useState } from 'react'

import { useAction } from '#renderer/data/saving/useAction.ts'
import { cancelManyNotice } from '#renderer/messages/texting/sendTexts.ts'
import { reloadConversations } from '#renderer/messages/useConversations.ts'
import { peopleCount } from '#shared/values/words.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { useConfirm } from '#ui/dialogs/useConfirm.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { useToast } from '#ui/useToast.ts'

import { SkippedList } from './SkippedList.tsx'
import type { SendSummary } from './useSendNewText.ts'

export interface NewTextSummaryProps {
  summary: SendSummary
  label: (phone: string) => string
  onDone: () => void
}

/** After a text to many: who was left out, and the way to take scheduled texts back. */
export function NewTextSummary({ summary, label, onDone }: NewTextSummaryProps) {
  const { leftOut, lineId, scheduled, scheduledIds } = summary
  const toast = useToast()
  const confirm = useConfirm()
  // Null until a cancellation succeeds. After that its words replace the title and the cancel link
  // disappears, so it can't be run a second time.
  const [cancelledText, setCancelledText] = useState<string | null>(null)

  const cancel = useAction(() => window.kivo.messages.cancelScheduledMany(lineId, scheduledIds), {
    failure: 'Couldn’t reach Kivo. They will still go out unless you try again.',
    onDone(counts) {
      const { ok, text } = cancelManyNotice(counts)
      // Runs before `ok` is looked at, so the conversations are brought up to date after an
      // unsuccessful answer too.
      void reloadConversations()
      // Leaves `cancelledText` null, which keeps the link in place for another try.
      if (!ok) return toast.error(text)
      toast.success(text)
      // With `alreadySent` at 2, “Nobody will get it” would be untrue, so the heading repeats the
      // notice with the counts.
      setCancelledText(counts.alreadySent > 0 ? text : 'Cancelled. Nobody will get it.')
    },
  })

  async function cancelAll() {
    const confirmed = await confirm({
      title: scheduledIds.length === 1 ? 'Cancel this text?' : `Cancel these ${scheduledIds.length} texts?`,
      text: 'Nobody on this text will get it.',
      confirmLabel: 'Cancel texts',
      cancelLabel: 'Keep them',
      danger: true,
    })
    // Going back from the dialog leaves the schedule as it was.
    if (confirmed) cancel.run()
  }

  return (
    <>
      <div className="kivo-new-text__row">
        <p className="kivo-new-text__heading" role="status">
          {cancelledText ?? summary.title}
        </p>
        {cancelledText === null && scheduledIds.length > 0 && (
          <LinkButton tone="urgent" disabled={cancel.busy} onClick={() => void cancelAll()}>
            Cancel these texts
          </LinkButton>
        )}
      </div>
      {leftOut.length > 0 && (
        <div className="kivo-new-text__field">
          <p className="kivo-new-text__label">{peopleCount(leftOut.length)} won’t get it</p>
          <SkippedList people={leftOut} label={label} scheduled={scheduled} />
        </div>
      )}
      <div>
        <ActionButton look="filled" autoFocus onClick={onDone}>
          Done
        </ActionButton>
      </div>
    </>
  )
}
