/*
 * Edits one reply's words in a dialog. It keeps a draft of its own, so closing without Save drops
 * the edits, and it hands the result to the `save` function that came with the message.
 */
import { Input } from 'antd'
import { useState } from 'react'

import { Dialog } from '#ui/dialogs/Dialog.tsx'
import { Fields } from '#ui/Field.tsx'
import { Hint } from '#ui/Hint.tsx'

/**
 * Enforced by the text box while typing, and repeated in the hint's count.
 */
const MAX_LENGTH = 320

export interface EditedMessage {
  text: string
  note?: string
  save: (text: string) => void
}

export function MessageEditor({ message, onClose }: { message: EditedMessage; onClose: () => void }) {
  const [text, setText] = useState(message.text)
  // Trims the outer spaces, then closes without waiting for the save to finish. The button is
  // disabled for blank text, so `save` isn't given an empty string from here.
  function save() {
    message.save(text.trim())
    onClose()
  }
  return (
    <Dialog
      title="Message"
      centered
      onClose={onClose}
      action={{ label: 'Save', disabled: !text.trim(), onClick: save }}
    >
      <Fields>
        <Input.TextArea
          autoFocus
          aria-label="Message"
          autoSize={{ minRows: 3, maxRows: 6 }}
          maxLength={MAX_LENGTH}
          value={text}
          onChange={({ target }) => setText(target.value)}
        />
        <Hint>
          {text.length} of {MAX_LENGTH} characters. Sent as one text up to 160. {message.note}
        </Hint>
      </Fields>
    </Dialog>
  )
}
