/*
 * Offers an optional note to the transfer team, folded behind a link until it is wanted.
 */
import { Input } from 'antd'
import { useState } from 'react'

import { Field } from '#ui/Field.tsx'
import { LinkButton } from '#ui/LinkButton.tsx'

import type { KeepNumberState } from './useKeepNumber.ts'

/**
 * The text area stops accepting characters at this length.
 */
const NOTE_MAX = 2000

export function NoteField({ keep: { flow, edit } }: { keep: KeepNumberState }) {
  const { note } = flow.forms
  // Read once, on mounting: an existing note starts open, and emptying it later doesn't fold the
  // field away under the cursor.
  const [open, setOpen] = useState(note !== '')
  if (!open) {
    return (
      <div>
        <LinkButton onClick={() => setOpen(true)}>Add a note for the transfer team</LinkButton>
      </div>
    )
  }
  return (
    <Field label="Note for the transfer team (optional)">
      {(control) => (
        <Input.TextArea
          {...control}
          autoFocus
          autoSize={{ minRows: 2, maxRows: 6 }}
          maxLength={NOTE_MAX}
          value={note}
          onChange={({ target }) => edit({ note: target.value })}
        />
      )}
    </Field>
  )
}
