import { Input } from 'antd'
import { useState } from 'react'

import { Hint, Stack } from '#renderer/lineDialogs/FormParts.tsx'
import { Dialog } from '#ui/dialogs/Dialog.tsx'

const MAX_LENGTH = 320

export interface EditedMessage {
  text: string
  note?: string
  save: (text: string) => void
}

export function MessageEditor({ message, onClose }: { message: EditedMessage; onClose: () => void }) {
  const [text, setText] = useState(message.text)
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
      <Stack>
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
      </Stack>
    </Dialog>
  )
}
