/*
 * Asks who should get an address that nobody can read, and explains below the picker what each
 * choice leads to. Continue works only when the chosen person is the address owner; for anyone
 * else the text explains that the owner has to add them as a reader. The dialog sends nothing
 * itself and passes the owner's name to onDone.
 */
import { Select } from 'antd'
import { useState } from 'react'

import type { EmailSender } from '#shared/email/emailSenders.ts'
import type { TeamMember } from '#shared/team/team.ts'
import { Dialog } from '#ui/dialogs/Dialog.tsx'
import { Field, Fields } from '#ui/Field.tsx'

import { giveAddressText } from './addressCopy.ts'
import { nameOf, staffOf, type Viewer } from './addressRules.ts'

interface GiveModalProps {
  sender: EmailSender
  viewer: Viewer
  members: readonly TeamMember[]
  onClose: () => void
  /** The owner's computer makes the new key by itself. */
  onDone: (owner: string) => void
}

export function GiveModal({ sender, viewer, members, onClose, onDone }: GiveModalProps) {
  const { owner_sub, local_part } = sender
  const owner = owner_sub ? nameOf(owner_sub, members, viewer) : 'The address owner'
  // Starts on the owner if they are among the members. Otherwise it starts empty, as it does when
  // owner_sub is null, and Continue is disabled.
  const [picked, setPicked] = useState(members.some(({ user_id }) => user_id === owner_sub) ? owner_sub : null)
  // Sorted by the label on screen, so the viewer is filed under "You", not under their own name.
  const options = staffOf(members)
    .map(({ user_id }) => ({ value: user_id, label: nameOf(user_id, members, viewer) }))
    .toSorted((one, other) => one.label.localeCompare(other.label))
  return (
    <Dialog
      title={`Give ${local_part}@ to someone`}
      action={{ label: 'Continue', disabled: !picked || picked !== owner_sub, onClick: () => onDone(owner) }}
      onClose={onClose}
    >
      <Fields>
        <Field label={`Who should get ${local_part}@?`}>
          {(input) => (
            <Select {...input} placeholder="Choose someone" options={options} value={picked} onChange={setPicked} />
          )}
        </Field>
        {picked && <p>{giveAddressText(sender, owner, nameOf(picked, members, viewer))}</p>}
      </Fields>
    </Dialog>
  )
}
