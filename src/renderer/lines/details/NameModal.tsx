/*
 * Edits a line's name in a small dialog and saves it to the server. The typed text stays local
 * until Save, which sends it trimmed; after success the caller gets the new name first and then
 * the dialog closes. A failure leaves it open with the text intact.
 */
import { Input } from 'antd'
import { useState } from 'react'

import { useAction } from '#renderer/data/saving/useAction.ts'
import { LINE_NAME_MAX, type ServerLine } from '#shared/lines/lines.ts'
import { Dialog } from '#ui/dialogs/Dialog.tsx'
import { Fields } from '#ui/Field.tsx'
import { Hint } from '#ui/Hint.tsx'

/**
 * Shared by the name, owner and caller ID dialogs, so one set of props can serve all three.
 */
export interface DetailModalProps {
  line: ServerLine
  /** Gets the fields that changed. */
  onSaved: (fields: Partial<ServerLine>) => void
  onClose: () => void
}

export function NameModal({ line, onSaved, onClose }: DetailModalProps) {
  const [name, setName] = useState(line.display_name)
  const save = useAction((display_name: string) => window.kivo.lines.update(line.id, { display_name }), {
    failure: 'Couldn’t save. Try again.',
    check: ['lines'],
    inline: true,
    // Passes on the name that was sent, not the line that came back.
    onDone(_line, display_name) {
      onSaved({ display_name })
      onClose()
    },
  })
  return (
    <Dialog
      title="Line name"
      centered
      onClose={onClose}
      busy={save.busy}
      error={save.error}
      action={{ label: 'Save', disabled: !name.trim(), onClick: () => save.run(name.trim()) }}
    >
      <Fields>
        <Input
          autoFocus
          aria-label="Line name"
          maxLength={LINE_NAME_MAX}
          value={name}
          onChange={({ target }) => setName(target.value)}
        />
        <Hint>Only your team sees it.</Hint>
      </Fields>
    </Dialog>
  )
}
