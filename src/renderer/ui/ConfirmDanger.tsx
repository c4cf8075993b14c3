/*
 * Asks for a text to be typed before something destructive can run. The typed text unlocks the
 * confirm button, and while onConfirm is pending each way of closing the dialog is locked. The
 * caller owns `open`: it has to close the dialog after success, since finishing only ends the busy
 * state.
 */
import './confirm.css'
import { Button, Input, Modal, type InputRef } from 'antd'
import { useId, useRef, useState, type ReactNode } from 'react'

export interface ConfirmDangerProps {
  open: boolean
  title: ReactNode
  /**
   * Each sentence is also its React key, so no two may be the same.
   */
  consequences: readonly string[]
  consequencesTitle?: string
  /** What has to be typed, letter for letter. */
  confirmText: string
  confirmLabel: string
  /** The dialog stays open until the caller closes it, so that a failure can be tried again. */
  onConfirm: () => void | Promise<void>
  onCancel: () => void
  extra?: ReactNode
}

export function ConfirmDanger({
  open,
  title,
  consequences,
  consequencesTitle = 'What happens',
  confirmText,
  confirmLabel,
  onConfirm,
  onCancel,
  extra,
}: ConfirmDangerProps) {
  const fieldId = useId()
  const field = useRef<InputRef>(null)
  const [typed, setTyped] = useState('')
  const [busy, setBusy] = useState(false)
  const [wasOpen, setWasOpen] = useState(open)
  // Comparing with the previous `open` during rendering empties the field before the reopened
  // dialog is shown, so an earlier confirmation can't carry over.
  if (open !== wasOpen) {
    setWasOpen(open)
    if (open) setTyped('')
  }
  // Spaces around the typed text are forgiven, but case isn't: for "Main line", " Main line "
  // matches and "main line" doesn't.
  const matches = typed.trim() === confirmText

  async function confirm() {
    // Enter in the field comes here without passing the disabled button, so both conditions are
    // checked again.
    if (!matches || busy) return
    setBusy(true)
    try {
      await onConfirm()
    } finally {
      // Runs after a failure too, which unlocks the dialog for another try with the text still
      // typed.
      setBusy(false)
    }
  }

  return (
    <Modal
      open={open}
      title={<span className="kivo-confirm__title">{title}</span>}
      width={500}
      rootClassName="kivo-confirm"
      afterOpenChange={(isOpen) => isOpen && field.current?.focus()}
      onCancel={() => !busy && onCancel()}
      keyboard={!busy}
      mask={{ closable: !busy }}
      closable={{ disabled: busy }}
      footer={[
        <Button key="cancel" disabled={busy} onClick={onCancel}>
          Cancel
        </Button>,
        <Button key="confirm" type="primary" danger disabled={!matches} loading={busy} onClick={() => void confirm()}>
          {confirmLabel}
        </Button>,
      ]}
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
        Type {confirmText} to confirm
      </label>
      <Input
        ref={field}
        id={fieldId}
        value={typed}
        disabled={busy}
        autoComplete="off"
        spellCheck={false}
        onChange={(event) => setTyped(event.target.value)}
        onPressEnter={() => void confirm()}
      />
    </Modal>
  )
}
