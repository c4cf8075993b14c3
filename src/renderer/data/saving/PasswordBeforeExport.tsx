import { useState } from 'react'

import { Dialog } from '#ui/dialogs/Dialog.tsx'
import { PasswordField } from '#ui/PasswordField.tsx'

export interface PasswordBeforeExportProps {
  title: string
  text: string
  confirmLabel: string
  /** For a failure that has nothing to do with the password. */
  failureText: string
  /** Resolves whether the file was saved, which closes the dialog. Rejects with "incorrect_password" for a wrong one. */
  run: (password: string) => Promise<boolean>
  onClose: () => void
}

const PASSWORD_FAILURES: [RegExp, string][] = [
  [/incorrect_password/, 'Incorrect password'],
  [/UNLOCK_LOCKED_OUT/, 'Too many wrong passwords. Wait a few minutes, then try again.'],
  [/LINE_KEYS_UNAVAILABLE|PASSWORD_CHECK_/, 'Kivo couldn’t check your password. Check your connection and try again.'],
]

/** Asks for the account password before something about a client is saved to an unencrypted file. */
export function PasswordBeforeExport({
  title,
  text,
  confirmLabel,
  failureText,
  run,
  onClose,
}: PasswordBeforeExportProps) {
  const [password, setPassword] = useState('')
  const [busy, setBusy] = useState(false)
  const [error, setError] = useState<string | null>(null)

  async function submit() {
    setBusy(true)
    setError(null)
    try {
      if (await run(password)) onClose()
    } catch (failure) {
      setError(PASSWORD_FAILURES.find(([code]) => code.test(String(failure)))?.[1] ?? failureText)
    }
    setPassword('')
    setBusy(false)
  }

  return (
    <Dialog
      title={title}
      width={440}
      busy={busy}
      error={error}
      action={{ label: confirmLabel, disabled: password === '', onClick: submit }}
      onClose={onClose}
    >
      <p className="kivo-dialog__text">{text}</p>
      <PasswordField
        autoFocus
        autoComplete="current-password"
        placeholder="Your password"
        aria-label="Your password"
        readOnly={busy}
        value={password}
        onChange={(event) => setPassword(event.target.value)}
      />
    </Dialog>
  )
}
