/*
 * Lets the practice correct the name, email and mobile of somebody who was sent forms, and warns
 * what a new email does to the link. The details as they were on opening stay fixed as the
 * baseline: edits are measured against them, both to tell whether a new link is made and to save.
 * Saving checks the fields, reads the send again, lays the edits over it and sends the result. A
 * refusal goes to its field if it names one, otherwise below the form.
 */
import { useState } from 'react'

import { useEmailPaused } from '#renderer/data/practice/useEmailPaused.ts'
import { beforeSending } from '#renderer/data/reading/failure.ts'
import { reloadQueries } from '#renderer/data/reading/queryClient.ts'
import { editedSince } from '#renderer/data/saving/editedSince.ts'
import { useAction } from '#renderer/data/saving/useAction.ts'
import { ClientDetailsFields } from '#renderer/forms/send/ClientDetailsFields.tsx'
import { SEND_LINK_YOURSELF } from '#renderer/forms/send/invitation.ts'
import { useFieldErrors } from '#renderer/forms/send/useFieldErrors.ts'
import { normalEmail, validateClient } from '#shared/forms/formsSending.ts'
import type { ClientDetails, SentDetail } from '#shared/forms/formsSent.ts'
import { Dialog } from '#ui/dialogs/Dialog.tsx'
import { phoneFieldText } from '#ui/PhoneField.tsx'
import { useToast } from '#ui/useToast.ts'

import { isEnded, isLive, tabOf } from './sentWords.ts'
import { readDetail, SENT_KEY } from './useSentList.ts'

const COPY = {
  completed: 'These forms are done, so the email stays as it is. You can still fix the name or mobile.',
  ended: 'Changing the email turns off the old link. Reactivate to send a new one to the new address.',
  live: 'Changing the email turns off the old link and sends a new one to the new address.',
  overdue: 'These forms are past due, so a new link may not open. Change the due date first, then the email.',
  emailLocked: 'Completed forms keep the email they were sent to.',
  newLink: 'A new link goes here. The old one stops working.',
  paused: `Changing the email turns off the old link and makes a new one. ${SEND_LINK_YOURSELF}`,
  oldLinkOff: 'The old link stops working.',
  saved: `Details saved. The old link no longer works. ${SEND_LINK_YOURSELF}`,
}

const clientOf = ({ recipient_name, recipient_email, recipient_phone }: SentDetail): ClientDetails => ({
  name: recipient_name,
  email: recipient_email,
  phone: phoneFieldText(recipient_phone ?? ''),
})

/**
 * The order matters, as the first match wins: whether email is paused only counts for a send that
 * is neither done, ended nor past due.
 */
function textOf(detail: SentDetail, emailPaused: boolean): string {
  if (detail.status === 'completed') return COPY.completed
  if (isEnded(detail)) return COPY.ended
  if (tabOf(detail, Date.now()) !== 'waiting') return COPY.overdue
  return emailPaused ? COPY.paused : COPY.live
}

interface EditClientDialogProps {
  detail: SentDetail
  /** The client's address in Contacts, where it isn't the one that the forms went to. */
  newAddress?: string | null | undefined
  onClose: () => void
}

export function EditClientDialog({ detail, newAddress, onClose }: EditClientDialogProps) {
  const toast = useToast()
  // Set once and never updated, so a reload of the send while the dialog is open doesn't change
  // what counts as an edit.
  const [opened] = useState(() => clientOf(detail))
  // The new address goes only into the edited copy, so it counts as an edit and can be saved
  // without typing. Null leaves the old one in place.
  const [client, setClient] = useState({ ...opened, ...(newAddress && { email: newAddress }) })
  // Until the setting is known, email counts as not paused.
  const emailPaused = useEmailPaused() === true
  // Compares normalized addresses, so a difference that normalEmail removes doesn't announce a new
  // link.
  const makesNewLink = isLive(detail) && normalEmail(client.email) !== normalEmail(opened.email)
  const errors = useFieldErrors(validateClient(client))

  /** A colleague may have corrected the email meanwhile, and the old one would get a new link. */
  async function saveEdits() {
    // Later spreads win: the newest details come first and the edits go on top. If a colleague
    // changed the email and only the name was edited here, the colleague's email is kept.
    const newest = clientOf(await beforeSending(readDetail(detail.id)))
    return window.kivo.formsSent.editRecipient(detail.id, { ...newest, ...editedSince(client, opened) })
  }

  const save = useAction(() => errors.submit(saveEdits()), {
    check: SENT_KEY,
    inline: true,
    failure: 'The details weren’t saved. Check your connection and try again.',
    onDone({ notice, warning }) {
      onClose()
      // Comes before the service's own notice and warning, because nobody else will send the new
      // link now. It stays for 10 seconds, so that it can be read.
      if (emailPaused && makesNewLink) toast.warning(COPY.saved, { seconds: 10 })
      else if (warning) toast.warning(notice, { seconds: 10 })
      else toast.success(notice)
      // Not awaited: the dialog is already closed, and the lists catch up by themselves.
      void reloadQueries(SENT_KEY)
    },
  })
  const completed = detail.status === 'completed'
  const linkHint = emailPaused ? COPY.oldLinkOff : COPY.newLink

  return (
    <Dialog
      title="Edit client details"
      onClose={onClose}
      busy={save.busy}
      error={!errors.atField && save.error}
      action={{
        label: makesNewLink && !emailPaused ? 'Save and send new link' : 'Save',
        // The check comes first, so a field with an error gets the focus and no request goes out.
        onClick: () => errors.check() && save.run(),
      }}
    >
      <p className="kivo-dialog__text">{textOf(detail, emailPaused)}</p>
      <ClientDetailsFields
        client={client}
        onChange={setClient}
        errors={errors}
        emailDisabled={completed}
        emailHint={completed ? COPY.emailLocked : makesNewLink ? linkHint : undefined}
      />
    </Dialog>
  )
}
