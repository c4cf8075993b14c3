import './recoveryDialog.css'
import { Button, Modal } from 'antd'

import { RecoveryCodeField } from './RecoveryCodeField.tsx'
import { RECOVERY_COPY as COPY } from './recoveryCopy.ts'
import { useCodeEntry } from './useCodeEntry.ts'

const MODES = {
  enable: {
    title: COPY.enableTitle,
    text: COPY.enableText,
    action: COPY.enableAction,
    send: (code: string) => window.kivo.recoveryCodes.enableBackup(code),
  },
  restore: {
    title: COPY.restoreTitle,
    text: COPY.restoreText,
    action: COPY.restoreAction,
    send: (code: string) => window.kivo.recoveryCodes.restoreKeys(code),
  },
  confirm: {
    title: COPY.confirmTitle,
    text: COPY.confirmText,
    action: COPY.confirmAction,
    send: (code: string) => window.kivo.recoveryCodes.confirmBackup(code),
  },
}

export interface RecoveryCodeEntryModalProps {
  mode: keyof typeof MODES
  onClose: () => void
  /** The caller closes the dialog. */
  onDone: () => void
}

export function RecoveryCodeEntryModal({ mode, onClose, onDone }: RecoveryCodeEntryModalProps) {
  const { title, text, action, send } = MODES[mode]
  const { field, busy, complete, submit } = useCodeEntry({ send, onDone })
  return (
    <Modal
      open
      title={title}
      width={440}
      closable={!busy}
      keyboard={!busy}
      mask={{ closable: !busy }}
      onCancel={onClose}
      footer={
        <>
          <Button onClick={onClose} disabled={busy}>
            Cancel
          </Button>
          <Button type="primary" onClick={() => submit()} disabled={busy || !complete}>
            {busy ? 'Checking…' : action}
          </Button>
        </>
      }
    >
      <form className="kivo-recovery-dialog" onSubmit={submit}>
        <p>{text}</p>
        <RecoveryCodeField {...field} />
      </form>
    </Modal>
  )
}
