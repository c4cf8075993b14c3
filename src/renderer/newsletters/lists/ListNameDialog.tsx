/*
 * Creates a mailing list or renames one, with its description, in the same form. What a save
 * returns becomes the stored record, and later saves are compared with it. A name that draws a
 * warning is already saved by then, so a second screen offers to keep it or to go back to the
 * form. The parent hears through onSaved once the name is accepted.
 */
import { Button, Input } from 'antd'
import { useState } from 'react'

import { editedSince } from '#renderer/data/saving/editedSince.ts'
import { useAction } from '#renderer/data/saving/useAction.ts'
import { putList, reloadMailingLists } from '#renderer/messages/useMailingLists.ts'
import { LIST_LIMITS, type MailingList } from '#shared/email/mailingLists.ts'
import { Dialog } from '#ui/dialogs/Dialog.tsx'
import { Field, Fields } from '#ui/Field.tsx'

import { CARE_WORD_WARNING, nameProblem } from './listWords.ts'

interface ListNameDialogProps {
  /** The list to rename; null makes a new one. */
  list: MailingList | null
  onClose: () => void
  onSaved: (list: MailingList) => void
}

/** Names a list. The service may warn about a name that it has saved all the same. */
export function ListNameDialog({ list, onClose, onSaved }: ListNameDialogProps) {
  const [name, setName] = useState(list?.name ?? '')
  const [description, setDescription] = useState(list?.description ?? '')
  const [tried, setTried] = useState(false)
  // The record as last saved, or null before a new list exists. After the first save it is set for
  // a new list too, so going back to change a warned name updates that list instead of creating a
  // second one.
  const [stored, setStored] = useState(list)
  const [warned, setWarned] = useState(false)
  const problem = nameProblem(name)

  // A description of nothing but spaces is sent as null, and both texts are trimmed before they
  // are compared or sent.
  const fields = { name: name.trim(), description: description.trim() || null }
  /** Of a list that exists only what differs, so that a colleague's change to the other field stays. */
  const changes = stored ? editedSince(fields, stored) : fields

  const saving = useAction(
    async () => {
      const { mailingLists } = window.kivo
      // An existing list gets just the changed fields, and a new one gets both.
      const answer = await (stored ? mailingLists.update(stored.list_id, changes) : mailingLists.create(fields))
      // It may have been saved all the same.
      if (!answer.ok) void reloadMailingLists()
      return answer
    },
    {
      check: null,
      inline: true,
      onDone: ({ list: saved, warnings }) => {
        putList(saved)
        // Must be set along with the warning: the warning screen needs a stored list to show, and
        // its Keep button hands that list to the parent.
        setStored(saved)
        setDescription(saved.description ?? '')
        // With the warning the dialog stays open and onSaved waits for the user's choice. Without
        // it the dialog's work is done.
        if (warnings.includes('LIST_NAME_CARE_WORD')) setWarned(true)
        else onSaved(saved)
      },
    },
  )

  // If nothing differs from the stored record, no request is sent and the list counts as saved.
  // This happens, for example, when someone chooses Change name after a warning and then presses
  // Save with the same name.
  function submit() {
    setTried(true)
    if (problem) return
    if (stored && Object.keys(changes).length === 0) onSaved(stored)
    else saving.run()
  }

  // Follows the prop and not the stored record, so a new list keeps the title 'New list' after its
  // first save, though its button then reads 'Save'.
  const title = list ? 'Rename list' : 'New list'
  // Closing this screen counts as keeping the name, because the list is saved already and the
  // parent must still hear of it.
  if (warned && stored) {
    const keep = () => onSaved(stored)
    return (
      <Dialog
        title={title}
        onClose={keep}
        footer={
          <>
            <Button onClick={() => setWarned(false)}>Change name</Button>
            <Button type="primary" onClick={keep}>
              Keep this name
            </Button>
          </>
        }
      >
        <p role="alert">{CARE_WORD_WARNING} The list is saved with this name.</p>
      </Dialog>
    )
  }
  return (
    <Dialog
      title={title}
      busy={saving.busy}
      action={{ label: stored ? 'Save' : 'Create list', busyLabel: 'Saving…', onClick: submit }}
      onClose={onClose}
    >
      <Fields>
        <Field label="Name" announce error={(tried && problem) || saving.error}>
          {(control) => (
            <Input
              {...control}
              autoFocus
              placeholder="Monthly newsletter"
              maxLength={LIST_LIMITS.name}
              value={name}
              onChange={({ target }) => {
                // The service's error shows under this field, so typing here clears it.
                setName(target.value)
                saving.clear()
              }}
            />
          )}
        </Field>
        <Field label="Description (optional)" hint="Shown to people when they confirm.">
          {(control) => (
            <Input
              {...control}
              placeholder="News and tips, once a month"
              maxLength={LIST_LIMITS.description}
              value={description}
              onChange={({ target }) => setDescription(target.value)}
            />
          )}
        </Field>
      </Fields>
    </Dialog>
  )
}
