import './dangerDialog.css'
import { useState, type ReactNode } from 'react'

import { workErrText } from '#ui/errText.ts'

import { Dialog } from './Dialog.tsx'

export interface DangerDialogProps {
  title: ReactNode
  lede?: ReactNode
  /** What will happen, a sentence each. */
  bullets: readonly string[]
  keepLabel: string
  confirmLabel: string
  busyLabel?: string
  /** Until what will happen is known. */
  disabled?: boolean
  onClose: () => void
  /** Resolves false when nothing came of it; `onDone` isn't called then. */
  run: () => Promise<unknown>
  onDone?: () => void
  /** The sentence for a failure. */
  errorText?: (error: unknown) => string
  extra?: ReactNode
}

/** Asks before something that is hard to take back, and stays open when it fails. */
export function DangerDialog({
  title,
  lede,
  bullets,
  keepLabel,
  confirmLabel,
  busyLabel = 'Working…',
  disabled = false,
  onClose,
  run,
  onDone,
  errorText = workErrText,
  extra,
}: DangerDialogProps) {
  const [busy, setBusy] = useState(false)
  const [failure, setFailure] = useState<string | null>(null)

  async function confirm() {
    setBusy(true)
    setFailure(null)
    try {
      if ((await run()) === false) setBusy(false)
      else onDone?.()
    } catch (error) {
      setFailure(errorText(error))
      setBusy(false)
    }
  }

  return (
    <Dialog
      title={title}
      width={520}
      busy={busy}
      error={failure}
      cancelLabel={keepLabel}
      action={{ label: confirmLabel, busyLabel, danger: true, disabled, onClick: confirm }}
      closeOnOutsideClick
      onClose={onClose}
    >
      <div className="kivo-flow-stack">
        {lede && <p>{lede}</p>}
        <ul className="kivo-danger-dialog__bullets">
          {bullets.map((bullet) => (
            <li key={bullet}>{bullet}</li>
          ))}
        </ul>
        {extra}
      </div>
    </Dialog>
  )
}
