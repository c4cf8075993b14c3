/*
 * Asks for a new email address and has a confirmation link sent to it. The dialog has two faces:
 * the form, and once the request succeeds, a notice that names both addresses. Nothing here
 * changes the address in use, so the old one stays the sign-in until the link is opened.
 */
import { Input } from 'antd'
import { useState } from 'react'

import { useAction } from '#renderer/data/saving/useAction.ts'
import { Dialog } from '#ui/dialogs/Dialog.tsx'
import { Fields } from '#ui/Field.tsx'

const TITLE = 'Change your email'
const ADDRESS = /^[^\s@]+@[^\s@]+\.[^\s@]+$/
const MAX_ADDRESS_LENGTH = 254

export function EmailModal({ current, onClose }: { current: string; onClose: () => void }) {
  const [typed, setTyped] = useState('')
  const [sent, setSent] = useState(false)
  // The trimmed form is what gets checked, sent and shown, so a pasted space does no harm.
  const address = typed.trim()
  const valid = ADDRESS.test(address) && address.toLowerCase() !== current.toLowerCase()
  const send = useAction(() => window.kivo.auth.changeEmail(address), {
    check: ['account'],
    inline: true,
    onDone: () => setSent(true),
  })

  if (sent) {
    return (
      <Dialog
        title={TITLE}
        width={440}
        cancelLabel={null}
        action={{ label: 'Done', onClick: onClose }}
        onClose={onClose}
      >
        <Fields>
          <p role="status">
            We sent a link to <strong>{address}</strong>. Open it to finish. Until then you sign in with {current}.
          </p>
        </Fields>
      </Dialog>
    )
  }
  return (
    <Dialog
      title={TITLE}
      width={440}
      busy={send.busy}
      error={send.error}
      action={{ label: 'Send confirmation', busyLabel: 'Sending…', disabled: !valid, onClick: send.run }}
      onClose={onClose}
    >
      <Fields>
        <p>You sign in with {current} today. We’ll send a link to the new address to confirm it.</p>
        <Input
          type="email"
          aria-label="New email"
          placeholder="New email"
          autoFocus
          maxLength={MAX_ADDRESS_LENGTH}
          readOnly={send.busy}
          value={typed}
          onChange={({ target }) => setTyped(target.value)}
        />
      </Fields>
    </Dialog>
  )
}
