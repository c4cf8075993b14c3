/*
 * Loads the texts still scheduled to one number, lists when they go out, and cancels them together
 * on request. The list is loaded again after each attempt and on `sms` signals.
 */
import { CONTACTS_SPINE_COPY as COPY } from '#renderer/contacts/contactsCopy.ts'
import { scheduledTo } from '#renderer/contacts/scheduledTo.ts'
import { visitWhen } from '#renderer/contacts/story/storyWords.ts'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { useAction } from '#renderer/data/saving/useAction.ts'
import { formatPhone } from '#shared/clients/phone.ts'
import type { CancelAnswer } from '#shared/messages/messages.ts'
import { LinkButton } from '#ui/LinkButton.tsx'

/** Says what will still be texted to a number that the client is giving up, and offers to cancel it. */
export function ScheduledTexts({ phone }: { phone: string }) {
  const { data = [], reload } = useLoad({
    key: ['contacts', 'scheduledTo', phone],
    load: () => scheduledTo([phone]),
    live: { signals: ['sms'] },
  })
  async function cancelAll(): Promise<CancelAnswer> {
    try {
      // Cancels one after the other and stops at the first refusal, so those before it stay
      // cancelled.
      for (const { id } of data) {
        const answer = await window.kivo.messages.cancelScheduled(id)
        if (!answer.ok) return answer
      }
      return { ok: true }
    } finally {
      // Runs after a refusal or an error too, since some texts may be gone by then and the list
      // must show what is left.
      await reload()
    }
  }
  const cancel = useAction(cancelAll, { failure: 'Couldn’t cancel it. Try again.' })
  // Also covers the time before the first load, when `data` is still the empty default.
  if (data.length === 0) return null
  const times = data.map(({ send_at, created_at }) => send_at ?? created_at).toSorted((one, other) => one - other)
  return (
    <p className="kivo-text-quiet" role="status">
      {COPY.textsStay(
        times.map((at) => visitWhen(at)),
        formatPhone(phone),
      )}{' '}
      <LinkButton disabled={cancel.busy} onClick={cancel.run}>
        {data.length > 1 ? 'Cancel the texts' : 'Cancel the text'}
      </LinkButton>
    </p>
  )
}
