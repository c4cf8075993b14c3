/*
 * Hosts the dialog for writing a fax and the progress window that follows it. A request waits in a
 * slot that is emptied on mount and again on each open event, and becomes an opening with its own
 * key. When the dialog reports a sent fax, the opening is closed, the fax goes into the shared
 * list and onto the watch list, and the progress part takes over. Warnings from sending are shown
 * as toasts once nothing covers the page.
 */
import { lazy, Suspense, useEffect, useState } from 'react'

import { useStore } from '#renderer/data/kept/createStore.ts'
import { usePageEvent } from '#renderer/data/kept/pageEvents.ts'
import { reloadFaxes, upsertFax } from '#renderer/fax/model/useFaxes.ts'
import type { PartProps } from '#renderer/frame/shell/feature.ts'
import type { FaxRecord, SentFax } from '#shared/practice/fax.ts'
import { useCovered } from '#ui/theme/covered.ts'
import { useToast } from '#ui/useToast.ts'

import { OPEN_SEND_FAX_EVENT, takeFaxStart, type FaxStart } from './openSendFax.ts'
import { sendWarnings, warnOfSend, watchedFaxes, type SendingNote } from './sendWatch.ts'

/**
 * React's lazy expects a default export, so the named one is wrapped. The code loads when the
 * dialog is first rendered.
 */
const SendFaxDialog = lazy(async () => ({ default: (await import('./SendFaxDialog.tsx')).SendFaxDialog }))
const SendingProgress = lazy(async () => ({ default: (await import('./SendingProgress.tsx')).SendingProgress }))

interface Opening {
  /**
   * New for each opening, so a second request replaces the dialog instead of reusing its draft.
   */
  key: string
  start: FaxStart
}

const openingOf = (start: FaxStart | null): Opening | null => start && { key: crypto.randomUUID(), start }

function useSendWarnings() {
  const [toast, covered, warnings] = [useToast(), useCovered(), useStore(sendWarnings)]
  useEffect(() => {
    // Warnings stay in the store while covered; the effect runs again when that changes.
    if (covered || warnings.length === 0) return
    // Emptied before showing, so the next run finds nothing and no text appears twice.
    sendWarnings.reset()
    for (const text of warnings) toast.error(text, { seconds: 12 })
  }, [toast, covered, warnings])
}

/** Answers `openSendFax` from anywhere, and follows each fax that is sent until it is delivered or fails. */
export function SendFaxHost({ practiceName }: PartProps['SendFaxHost']) {
  useSendWarnings()
  // A request may have come before this part had loaded.
  const [opening, setOpening] = useState(() => openingOf(takeFaxStart()))
  const [shown, setShown] = useState<{ note: SendingNote; fax: FaxRecord } | null>(null)
  const watching = useStore(watchedFaxes, (notes) => notes.length > 0)
  // An event without a waiting start opens an empty dialog, whereas on mount no start means no
  // dialog.
  usePageEvent(OPEN_SEND_FAX_EVENT, () => setOpening(openingOf(takeFaxStart() ?? {})))

  function onSent(from: Opening, { fax, attachFailed }: SentFax, toName: string | null) {
    const client = from.start.client?.name ?? null
    // Without the attachment the client is left out, so the progress window doesn't promise a
    // confirmation in that client's story.
    const note = { faxId: fax.id, toName, client: attachFailed ? null : client }
    // The answer closes only the dialog that it was sent from.
    setOpening((current) => (current === from ? null : current))
    // Puts the fax into the list at once, without waiting for the reload.
    upsertFax(fax)
    void reloadFaxes()
    // A fax that has already failed has no outcome to wait for, but is still shown below.
    if (fax.status !== 'failed') watchedFaxes.set((notes) => [...notes, note])
    setShown({ note, fax })
    if (attachFailed && client) {
      warnOfSend(`The fax is on its way, but it couldn’t be attached to ${client}. Attach it again in Faxes › Sent.`)
    }
  }

  return (
    <>
      <Suspense>
        {opening && (
          <SendFaxDialog
            key={opening.key}
            start={opening.start}
            practice={practiceName || 'Your practice'}
            onClose={() => setOpening(null)}
            onSent={(sent, toName) => onSent(opening, sent, toName)}
          />
        )}
      </Suspense>
      <Suspense>
        {/* The window waits while another fax is being written, so that it doesn't take the focus from it. */}
        {(watching || shown) && <SendingProgress shown={opening ? null : shown} onClose={() => setShown(null)} />}
      </Suspense>
    </>
  )
}
