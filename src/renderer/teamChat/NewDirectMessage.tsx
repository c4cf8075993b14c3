/*
 * Asks whom to write to. The list is open from the start, and picking a name is the whole choice,
 * with no button to confirm it. The owner gets the person's id and has to close the dialog itself.
 */
import { Select } from 'antd'

import type { TeamChatPerson } from '#shared/team/teamChat.ts'
import { Dialog } from '#ui/dialogs/Dialog.tsx'

interface NewDirectMessageProps {
  people: readonly TeamChatPerson[]
  onChoose: (userId: string) => void
  onClose: () => void
}

export function NewDirectMessage({ people, onChoose, onClose }: NewDirectMessageProps) {
  return (
    <Dialog title="New direct message" width={420} onClose={onClose}>
      <Select
        autoFocus
        defaultOpen
        showSearch
        style={{ width: '100%' }}
        optionFilterProp="label"
        aria-label="Choose someone on your team"
        placeholder="Choose someone on your team"
        options={people.map(({ id, name }) => ({ value: id, label: name }))}
        onChange={onChoose}
      />
    </Dialog>
  )
}
