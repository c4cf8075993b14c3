/*
 * Asks before deleting a mailing list and then removes it. The number of people on the list
 * decides how strict it is: with none, the button works at once, and with one or more the name
 * must match first. A removal that succeeds goes to onDeleted, while a failed one shows its error
 * in the dialog and reloads the lists.
 */
import { Input } from 'antd'
import { useId, useState } from 'react'

import { useAction } from '#renderer/data/saving/useAction.ts'
import { reloadMailingLists } from '#renderer/messages/useMailingLists.ts'
import type { MailingList } from '#shared/email/mailingLists.ts'
import { formatCount } from '#shared/values/words.ts'
import { Dialog } from '#ui/dialogs/Dialog.tsx'

import { peopleOn } from './listWords.ts'

interface DeleteListDialogProps {
  list: MailingList
  onClose: () => void
  onDeleted: () => void
}

/** A list with people on it goes only once its name has been typed. */
export function DeleteListDialog({ list, onClose, onDeleted }: DeleteListDialogProps) {
  const fieldId = useId()
  const [typed, setTyped] = useState('')
  const people = peopleOn(list)
  const deleting = useAction(
    async () => {
      // The typed name goes with the request when the list has people on it, and undefined when it
      // is empty. Both the typed and the real name are trimmed for the button's check, but
      // capitals must match.
      const answer = await window.kivo.mailingLists.remove(list.list_id, people > 0 ? typed.trim() : undefined)
      // It may be gone all the same.
      if (!answer.ok) void reloadMailingLists()
      // The failed answer is still handed on, so that useAction can show the error while the
      // reload runs unawaited.
      return answer
    },
    { check: null, inline: true, onDone: onDeleted },
  )
  // One person reads 'Its subscriber is deleted too', and five read 'Its 5 subscribers are deleted
  // too'.
  const who = people === 1 ? 'subscriber is' : `${formatCount(people)} subscribers are`
  return (
    <Dialog
      title={`Delete ${list.name}?`}
      busy={deleting.busy}
      error={deleting.error}
      action={{
        label: 'Delete list',
        busyLabel: 'Deleting…',
        danger: true,
        disabled: people > 0 && typed.trim() !== list.name.trim(),
        onClick: deleting.run,
      }}
      onClose={onClose}
    >
      <div className="kivo-field-list">
        <p>
          {people > 0 && `Its ${who} deleted too. Export the list first if you want to keep them. `}
          Forms that add people to it stop doing so.
        </p>
        {people > 0 && (
          <div className="kivo-field">
            <label className="kivo-field__label" htmlFor={fieldId}>
              Type <strong>{list.name}</strong> to delete it
            </label>
            <Input
              id={fieldId}
              autoFocus
              autoComplete="off"
              value={typed}
              onChange={({ target }) => {
                // Typing again takes away the error of the last attempt.
                setTyped(target.value)
                deleting.clear()
              }}
            />
          </div>
        )}
      </div>
    </Dialog>
  )
}
