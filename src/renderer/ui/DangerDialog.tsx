/*
 * Shows a confirmation that is open for as long as it is mounted, so the caller opens and closes
 * it by rendering it or not. Confirming awaits `run`: a rejection is shown in the dialog, which
 * can then be tried again or closed, and success is handed to onDone.
 */
import './dangerDialog.css'
import { Button, Modal } from 'antd'
import { useState, type ReactNode } from 'react'

import { errText } from './errText.ts'
import { useFocusBack } from './useFocusBack.ts'

export interface DangerDialogProps {
  title: ReactNode
  lede?: ReactNode
  /** What will happen, a sentence each. */
  bullets: readonly string[]
  keepLabel: string
  confirmLabel: string
  onClose: () => void
  /**
   * Has to reject in order to count as failed; a resolved value is ignored, whatever it says.
   */
  run: () => Promise<unknown>
  onDone: () => void
  extra?: ReactNode
}

/** Asks before something that is hard to take back, and stays open when it fails. */
export function DangerDialog({
  title,
  lede,
  bullets,
  keepLabel,
  confirmLabel,
  onClose,
  run,
  onDone,
  extra,
}: DangerDialogProps) {
  useFocusBack()
  const [busy, setBusy] = useState(false)
  const [failure, setFailure] = useState<string | null>(null)

  async function confirm() {
    if (busy) return
    setBusy(true)
    setFailure(null)
    try {
      await run()
    } catch (error) {
      setFailure(errText(error))
      // Unlocked on failure alone. After success the buttons stay locked until the caller takes
      // the dialog away, so `run` can't start twice.
      setBusy(false)
      return
    }
    // Outside the try, so an error thrown by onDone isn't shown as a failure of `run`.
    onDone()
  }

  return (
    <Modal
      open
      title={title}
      onCancel={() => !busy && onClose()}
      keyboard={!busy}
      mask={{ closable: !busy }}
      closable={{ disabled: busy }}
      footer={[
        <Button key="keep" disabled={busy} onClick={onClose}>
          {keepLabel}
        </Button>,
        <Button key="confirm" type="primary" danger disabled={busy} aria-busy={busy} onClick={() => void confirm()}>
          {busy ? 'Working…' : confirmLabel}
        </Button>,
      ]}
    >
      <div className="kivo-danger-dialog">
        {lede && <p>{lede}</p>}
        <ul className="kivo-danger-dialog__bullets">
          {bullets.map((bullet) => (
            <li key={bullet}>{bullet}</li>
          ))}
        </ul>
        {extra}
        {failure && (
          <p className="kivo-danger-dialog__failure" role="alert">
            {failure}
          </p>
        )}
      </div>
    </Modal>
  )
}
