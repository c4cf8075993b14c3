/*
 * Tells the user how many submissions couldn’t be opened, and lists them with a reason each in a
 * dialog. The dialog is mounted only while it is open, so its list is requested on opening and not
 * with the page. Its one action asks for another try at opening them and then reloads the inbox.
 */
import { useState } from 'react'

import { Loaded } from '#renderer/data/reading/Loaded.tsx'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { useAction } from '#renderer/data/saving/useAction.ts'
import { shortWhen } from '#shared/time/day.ts'
import { dots, plural } from '#shared/values/words.ts'
import { Dialog } from '#ui/dialogs/Dialog.tsx'
import { LinkButton } from '#ui/LinkButton.tsx'
import { StatusDot } from '#ui/spine/StatusDot.tsx'

import { FORMS_INBOX_SPINE_COPY as COPY } from './inboxCopy.ts'
import { reloadInbox } from './useInbox.ts'

/**
 * The dialog sits outside the `count > 0` check on purpose. A retry that opens everything brings
 * the count to 0 and removes the line, but the dialog stays until the user closes it.
 */
export function FailuresLine({ count, now }: { count: number; now: number }) {
  const [open, setOpen] = useState(false)
  return (
    <>
      {count > 0 && (
        <p className="kivo-inbox-page__line" data-attention>
          <StatusDot tone="attention" />
          <span>{plural(count, 'submission')} couldn’t be opened</span>
          <LinkButton onClick={() => setOpen(true)}>Details</LinkButton>
        </p>
      )}
      {open && <FailuresDialog now={now} onClose={() => setOpen(false)} />}
    </>
  )
}

function FailuresDialog({ now, onClose }: { now: number; onClose: () => void }) {
  // An empty list is a normal result here, since a retry may have cleared it, and it is shown as
  // “None left.”
  const failures = useLoad({ key: ['forms', 'inbox', 'failures'], load: () => window.kivo.formsInbox.failures() })
  // The reload waits for the retry to resolve, so the inbox is read after the new attempt. A
  // rejected retry skips it and ends up as `retry.error`, which the dialog shows.
  const retry = useAction(() => window.kivo.formsInbox.retry().then(reloadInbox), {
    failure: COPY.failed,
    check: reloadInbox,
    inline: true,
  })
  return (
    <Dialog
      title="Submissions that could not be opened"
      cancelLabel="Close"
      action={{ label: retry.busy ? 'Trying…' : 'Try again', disabled: retry.busy, onClick: () => retry.run() }}
      error={retry.error}
      onClose={onClose}
    >
      <p>
        They’re kept on this computer and on the server, and they’re tried again when your inbox key changes. Unlocking
        with your password, or opening Kivo on another computer of yours, usually fixes it.
      </p>
      <Loaded from={failures} what="submissions">
        {(list) => (
          <ul className="kivo-inbox-page__failures">
            {list.length === 0 && <li>None left.</li>}
            {list.map(({ envelope_id, form_title, received_at, reason_text }) => (
              <li key={envelope_id}>
                <strong>{dots(form_title ?? 'Form submission', shortWhen(received_at, now))}</strong>
                {reason_text}
              </li>
            ))}
          </ul>
        )}
      </Loaded>
    </Dialog>
  )
}
