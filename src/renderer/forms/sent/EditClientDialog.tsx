import { useState } from 'react'

import { reloadQueries } from '#renderer/data/queryClient.ts'
import { useAction } from '#renderer/data/useAction.ts'
import { ClientDetailsFields } from '#renderer/forms/send/ClientDetailsFields.tsx'
import { useFieldErrors } from '#renderer/forms/send/useFieldErrors.ts'
import { normalEmail, validateClient } from '#shared/formsSending.ts'
import type { SentDetail } from '#shared/formsSent.ts'
import { Dialog } from '#ui/dialogs/Dialog.tsx'
import { phoneFieldText } from '#ui/PhoneField.tsx'
import { useToast } from '#ui/useToast.ts'

import { isEnded, isLive } from './sentWords.ts'
import { SENT_KEY } from './useSentList.ts'

const COPY = {
  completed: 'These forms are done, so the email stays as it is. You can still fix the name or mobile.',
  ended: 'Changing the email turns off the old link. Reactivate to send a new one to the new address.',
  live: 'Changing the email turns off the old link and sends a new one to the new address.',
  emailLocked: 'Completed forms keep the email they were sent to.',
  newLink: 'A new link goes here. The old one stops working.',
}

export function EditClientDialog({ detail, onClose }: { detail: SentDetail; onClose: () => void }) {
  const toast = useToast()
  const [client, setClient] = useState({
    name: detail.recipient_name,
    email: detail.recipient_email,
    phone: phoneFieldText(detail.recipient_phone ?? ''),
  })
  const errors = useFieldErrors(validateClient(client))
  const save = useAction(() => errors.submit(window.kivo.formsSent.editRecipient(detail.id, client)), {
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
  const sendsNewLink = isLive(detail) && normalEmail(client.email) !== normalEmail(detail.recipient_email)

  return (
    <Dialog
      title="Edit client details"
      onClose={onClose}
      busy={save.busy}
      error={!errors.atField && save.error}
      action={{ label: sendsNewLink ? 'Save and send new link' : 'Save', onClick: () => errors.check() && save.run() }}
    >
      <p className="kivo-dialog__text">{completed ? COPY.completed : isEnded(detail) ? COPY.ended : COPY.live}</p>
      <ClientDetailsFields
        client={client}
        onChange={setClient}
        errors={errors}
        emailDisabled={completed}
        emailHint={completed ? COPY.emailLocked : sendsNewLink ? COPY.newLink : undefined}
      />
    </Dialog>
  )
}
