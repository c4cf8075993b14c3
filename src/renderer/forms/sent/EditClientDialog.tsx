import { useState } from 'react'

import { useEmailPaused } from '#renderer/data/practice/useEmailPaused.ts'
import { beforeSending } from '#renderer/data/reading/failure.ts'
import { reloadQueries } from '#renderer/data/reading/queryClient.ts'
import { editedSince } from '#renderer/data/saving/editedSince.ts'
import { useAction } from '#renderer/data/saving/useAction.ts'
import { ClientDetailsFields } from '#renderer/forms/send/ClientDetailsFields.tsx'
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
  paused:
    'Kivo has paused your practice’s email, so a new link wouldn’t arrive. The email stays as it is until that’s cleared. You can still fix the name or mobile.',
}

const clientOf = ({ recipient_name, recipient_email, recipient_phone }: SentDetail): ClientDetails => ({
  name: recipient_name,
  email: recipient_email,
  phone: phoneFieldText(recipient_phone ?? ''),
})

function textOf(detail: SentDetail, keepsLink: boolean): string {
  if (detail.status === 'completed') return COPY.completed
  if (keepsLink) return COPY.paused
  if (isEnded(detail)) return COPY.ended
  return tabOf(detail, Date.now()) === 'waiting' ? COPY.live : COPY.overdue
}

interface EditClientDialogProps {
  detail: SentDetail
  /** The client's address in Contacts, where it isn't the one that the forms went to. */
  newAddress?: string | null | undefined
  onClose: () => void
}

export function EditClientDialog({ detail, newAddress, onClose }: EditClientDialogProps) {
  const toast = useToast()
  const [opened] = useState(() => clientOf(detail))
  const [edited, setClient] = useState({ ...opened, ...(newAddress && { email: newAddress }) })
  // A changed email turns off the old link, and the email with the new one wouldn't arrive.
  const keepsLink = useEmailPaused() === true && isLive(detail)
  const client = keepsLink ? { ...edited, email: opened.email } : edited
  const errors = useFieldErrors(validateClient(client))

  /** A colleague may have corrected the email meanwhile, and the old one would get a new link. */
  async function saveEdits() {
    const newest = clientOf(await beforeSending(readDetail(detail.id)))
    return window.kivo.formsSent.editRecipient(detail.id, { ...newest, ...editedSince(client, opened) })
  }

  const save = useAction(() => errors.submit(saveEdits()), {
    check: SENT_KEY,
    inline: true,
    failure: 'The details weren’t saved. Check your connection and try again.',
    onDone({ notice, warning }) {
      onClose()
      if (warning) toast.warning(notice, { seconds: 10 })
      else toast.success(notice)
      void reloadQueries(SENT_KEY)
    },
  })
  const completed = detail.status === 'completed'
  const sendsNewLink = isLive(detail) && normalEmail(client.email) !== normalEmail(opened.email)

  return (
    <Dialog
      title="Edit client details"
      onClose={onClose}
      busy={save.busy}
      error={!errors.atField && save.error}
      action={{ label: sendsNewLink ? 'Save and send new link' : 'Save', onClick: () => errors.check() && save.run() }}
    >
      <p className="kivo-dialog__text">{textOf(detail, keepsLink)}</p>
      <ClientDetailsFields
        client={client}
        onChange={setClient}
        errors={errors}
        emailDisabled={completed || keepsLink}
        emailHint={completed ? COPY.emailLocked : sendsNewLink ? COPY.newLink : undefined}
      />
    </Dialog>
  )
}
