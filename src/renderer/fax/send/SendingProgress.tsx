/*
 * Follows sent faxes to their outcome and shows one of them in a window. The watch list says which
 * faxes are awaited, and the shared fax list supplies their current state; an effect compares the
 * two whenever either changes. A settled fax leaves the watch list, and a delivered one is
 * announced by a toast. The window is independent of this, so closing it doesn't stop the
 * watching.
 */
import { Button } from 'antd'
import { useEffect, useEffectEvent } from 'react'

import { useStore } from '#renderer/data/kept/createStore.ts'
import { FAX_COPY, FAX_WORDS } from '#renderer/fax/model/faxCopy.ts'
import { faxFailureText, pagesText } from '#renderer/fax/model/faxWords.ts'
import { useDownloadConfirmation } from '#renderer/fax/model/useFaxAction.ts'
import { useFaxes } from '#renderer/fax/model/useFaxes.ts'
import { formatPhone } from '#shared/clients/phone.ts'
import { isSending, type FaxRecord } from '#shared/practice/fax.ts'
import { dots } from '#shared/values/words.ts'
import { Dialog } from '#ui/dialogs/Dialog.tsx'
import { KivoProgress } from '#ui/loaders/KivoProgress.tsx'
import { useToast } from '#ui/useToast.ts'

import { watchedFaxes, type SendingNote } from './sendWatch.ts'

const DELIVERED_NOTE_SECONDS = 12

interface SendingProgressProps {
  /** The fax in the sending window, as the service accepted it. */
  shown: { note: SendingNote; fax: FaxRecord } | null
  onClose: () => void
}

/**
 * Falls back to general words when there is no page text.
 */
const pagesWord = ({ pages }: FaxRecord) => pagesText(pages) ?? 'the fax'

export function SendingProgress({ shown, onClose }: SendingProgressProps) {
  const toast = useToast()
  const { items } = useFaxes()
  const watched = useStore(watchedFaxes)
  const download = useDownloadConfirmation()

  // An effect event sees the latest toast and download without making them dependencies that would
  // run the effect again.
  const settle = useEffectEvent((note: SendingNote, fax: FaxRecord) => {
    // Removed first, by identity, so a later run can't announce the same fax twice. The filter
    // makes a new array, which leaves the one being looped over intact.
    watchedFaxes.set((notes) => notes.filter((other) => other !== note))
    // A failed fax gets no toast here; it just stops being watched.
    if (fax.status !== 'delivered') return
    const action = { label: FAX_COPY.downloadConfirmation, onClick: () => download.run(fax.id) }
    toast.success(
      dots(`Fax delivered to ${note.toName ?? (formatPhone(fax.number) || 'the office')}`, pagesWord(fax)),
      {
        key: 'fax delivered',
        seconds: DELIVERED_NOTE_SECONDS,
        ...(fax.hasConfirmation && { action }),
      },
    )
  })
  useEffect(() => {
    for (const note of watched) {
      // A fax that isn't in the list yet stays watched until a later update brings it.
      const fax = items.find(({ id }) => id === note.faxId)
      if (fax && !isSending(fax)) settle(note, fax)
    }
  }, [watched, items])

  // The list's record is newer, so it wins; the accepted one fills in until the list has it.
  const fax = shown && (items.find(({ id }) => id === shown.note.faxId) ?? shown.fax)
  // On delivery the window goes away by itself and the toast takes over.
  if (!shown || !fax || fax.status === 'delivered') return null
  const { toName, client } = shown.note
  const recipient = dots(toName ?? 'Fax', formatPhone(fax.number))
  const failed = fax.status === 'failed'
  const close = (
    <Button autoFocus onClick={onClose}>
      Close
    </Button>
  )
  return (
    <Dialog
      title={failed ? FAX_WORDS.didntGoThrough : `Sending ${pagesWord(fax)}…`}
      centered
      closeButton={false}
      footer={close}
      onClose={onClose}
    >
      <p className="kivo-dialog__text">{recipient}</p>
      {failed ? (
        <p role="alert">{faxFailureText(fax)} It’s in Faxes › Sent with Send again.</p>
      ) : (
        <KivoProgress
          label={FAX_WORDS.sending}
          value={0}
          total={null}
          hint={`${FAX_COPY.sendingHint} You can close this; we’ll tell you when it’s delivered${client ? `, and the confirmation lands in ${client}’s story` : ''}.`}
        />
      )}
    </Dialog>
  )
}
