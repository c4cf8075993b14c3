/*
 * Guards a destructive action behind a typed text. Each keystroke is compared with the expected
 * text, and only a match enables the dialog's action. Confirming locks the field until the
 * caller's work settles, and the caller then closes the dialog through the open property or passes
 * an error to show.
 */
import './confirm.css'
import { Input } from 'antd'
import { useId, useState, type ReactNode } from 'react'

import { Dialog } from './Dialog.tsx'

export interface ConfirmDangerProps {
  open: boolean
  title: ReactNode
  consequences: readonly string[]
  consequencesTitle?: string
  /** What has to be typed, letter for letter. */
  confirmText: string
  /** For a text that needn't be typed letter for letter. */
  field?: { label: string; placeholder: string; matches: (typed: string, confirmText: string) => boolean }
  confirmLabel: string
  cancelLabel?: string
  busyLabel?: string
  /** Beneath the field. */
  hint?: string
  error?: ReactNode
  /** The dialog stays open until the caller closes it, so that a failure can be tried again. */
  onConfirm: (typed: string) => unknown
  onCancel: () => void
  extra?: ReactNode
}

export function ConfirmDanger({
  open,
  title,
  consequences,
  consequencesTitle = 'What happens',
  confirmText,
  field,
  confirmLabel,
  cancelLabel,
  busyLabel,
  hint,
  error,
  onConfirm,
  onCancel,
  extra,
}: ConfirmDangerProps) {
  const fieldId = useId()
  const [typed, setTyped] = useState('')
  const [busy, setBusy] = useState(false)
  const [wasOpen, setWasOpen] = useState(open)
  // Setting state while rendering makes React start over before it draws the children, so the old
  // text never flashes up as it could with an effect. Only the step from closed to open clears it.
  if (open !== wasOpen) {
    setWasOpen(open)
    if (open) setTyped('')
  }
  // The default check ignores spaces at the ends but not case. A custom check gets the text as
  // typed.
  const matches = field ? field.matches(typed, confirmText) : typed.trim() === confirmText

  async function confirm() {
    setBusy(true)
    try {
      // The text goes out untrimmed, so " DELETE " arrives with its spaces.
      await onConfirm(typed)
    } finally {
      // Runs after a failure too, which unlocks the field for another try.
      setBusy(false)
    }
  }

  return (
    <Dialog
      open={open}
      title={<span className="kivo-confirm__title">{title}</span>}
      width={500}
      className="kivo-confirm"
      busy={busy}
      error={error}
      cancelLabel={cancelLabel}
      action={{ label: confirmLabel, busyLabel, danger: true, disabled: !matches, onClick: confirm }}
      closeOnOutsideClick
      onClose={onCancel}
    >
      <div className="kivo-confirm__what">
        {consequencesTitle && <p className="kivo-confirm__what-title">{consequencesTitle}</p>}
        <ul className="kivo-confirm__list">
          {consequences.map((consequence) => (
            <li key={consequence}>{consequence}</li>
          ))}
        </ul>
      </div>
      {extra}
      <label className="kivo-confirm__label" htmlFor={fieldId}>
        {field?.label ?? `Type ${confirmText} to confirm`}
      </label>
      <Input
        autoFocus
        placeholder={field?.placeholder}
        id={fieldId}
        value={typed}
        disabled={busy}
        autoComplete="off"
        spellCheck={false}
        onChange={(event) => setTyped(event.target.value)}
      />
      {hint && <p className="kivo-text-quiet kivo-confirm__hint">{hint}</p>}
    </Dialog>
  )
}
