/*
 * One dialog for three uses of a recovery code, which differ only in their words and in the bridge
 * call that takes the code. `useCodeEntry` holds the typed code, its checks and the errors; this
 * component joins it to the field and the button.
 */
import './recoveryDialog.css'
import { Dialog } from '#ui/dialogs/Dialog.tsx'

import { RecoveryCodeField } from './RecoveryCodeField.tsx'
import { RECOVERY_COPY as COPY } from './recoveryCopy.ts'
import { useCodeEntry } from './useCodeEntry.ts'

/**
 * A new entry here becomes a valid `mode` by itself, since the prop's type is taken from these
 * keys.
 */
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
  // `busy` isn't reset after a success, so a caller whose `onDone` leaves the dialog open would
  // leave it busy.
  const { field, busy, complete, submit } = useCodeEntry({ send, onDone })
  return (
    <Dialog
      title={title}
      width={440}
      busy={busy}
      action={{ label: action, busyLabel: 'Checking…', disabled: !complete, onClick: () => submit() }}
      onClose={onClose}
    >
      <div className="kivo-recovery-dialog">
        <p>{text}</p>
        <RecoveryCodeField {...field} />
      </div>
    </Dialog>
  )
}
