/*
 * Asks for an older password and tries to open the keys with it. A failure is shown inside the
 * dialog, which stays open for another try, and a success goes to onDone.
 */
import { useState } from 'react'

import { useAction } from '#renderer/data/saving/useAction.ts'
import { Dialog } from '#ui/dialogs/Dialog.tsx'
import { PasswordField } from '#ui/PasswordField.tsx'

import { OLD_PASSWORD_COPY as COPY } from './keysCopy.ts'

/** Takes a password from before a reset, which still opens the keys that were made under it. */
export function OldPasswordDialog({ onDone, onClose }: { onDone: () => void; onClose: () => void }) {
  const [password, setPassword] = useState('')
  const open = useAction(() => window.kivo.lineKeys.openOlder(password), {
    check: null,
    inline: true,
    codes: COPY.failures,
    onDone,
  })
  // Only an empty password is held back here, with no minimum length as on the unlock screen. The
  // field is read-only while busy, so what it shows stays what was sent.
  return (
    <Dialog
      title={COPY.title}
      width={440}
      busy={open.busy}
      error={open.error}
      action={{ label: COPY.action, disabled: password === '', onClick: open.run }}
      onClose={onClose}
    >
      <p className="kivo-dialog__text">{COPY.text}</p>
      <PasswordField
        autoFocus
        autoComplete="off"
        placeholder={COPY.label}
        aria-label={COPY.label}
        readOnly={open.busy}
        value={password}
        onChange={(event) => setPassword(event.target.value)}
      />
    </Dialog>
  )
}
