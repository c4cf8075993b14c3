/*
 * Shows the state of the recovery code and its key backup, with the links that fit that state, and
 * opens the dialogs for typing or making a code. The status is loaded from the bridge and loaded
 * again after a success, when the parent is told too. The row for older keys sits below and looks
 * after itself.
 */
import './recoveryCodeRow.css'
import { useState } from 'react'

import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { SettingsRow } from '#ui/page/SettingsRow.tsx'
import { StatusTag } from '#ui/StatusTag.tsx'

import { NewCodeModal } from './NewCodeModal.tsx'
import { OlderKeysRow } from './OlderKeysRow.tsx'
import { RecoveryCodeEntryModal } from './RecoveryCodeEntryModal.tsx'
import { RECOVERY_COPY, rowText } from './recoveryCopy.ts'

/** The recovery code in the sign-in settings, and whether it also brings back the person's keys. */
export function RecoveryCodeRow({ onSaved }: { onSaved: () => void }) {
  const status = useLoad({ key: ['account', 'keyBackup'], load: () => window.kivo.recoveryCodes.backupStatus() })
  // Until the status is there, the row has the neutral text and offers only "New code".
  const { state = 'unknown', codeOrigin = null } = status.data ?? {}
  // With state "off", an origin of "device" gives "Turn on" and "New code"; an origin of null
  // gives only the link for a first code.
  const hasNone = state === 'off' && !codeOrigin
  const [dialog, setDialog] = useState<'enable' | 'confirm' | 'new' | null>(null)

  const close = () => setDialog(null)
  // A code made on another computer meanwhile would stop working without a word.
  const askForNew = () => {
    // The dialog opens without waiting. If the reload finds a code, `hasNone` turns false and the
    // open dialog changes to the text that warns about the current one.
    void status.reload()
    setDialog('new')
  }
  // Serves all three dialogs, as typing, confirming and making a code can each change the status.
  const done = () => {
    close()
    void status.reload()
    onSaved()
  }

  return (
    <>
      <SettingsRow
        label={RECOVERY_COPY.rowTitle}
        description={rowText({ state, codeOrigin })}
        control={
          <div className="kivo-recovery-code-row">
            {(state === 'on' || state === 'behind') && <StatusTag tone="tint">Backup on</StatusTag>}
            {state === 'off' && !hasNone && <LinkButton onClick={() => setDialog('enable')}>Turn on</LinkButton>}
            {state === 'changed' && <LinkButton onClick={() => setDialog('confirm')}>Type code</LinkButton>}
            <LinkButton onClick={askForNew}>{hasNone ? RECOVERY_COPY.firstAction : 'New code'}</LinkButton>
          </div>
        }
      />
      <OlderKeysRow />
      {dialog === 'new' && <NewCodeModal isFirst={hasNone} onClose={close} onDone={done} />}
      {dialog && dialog !== 'new' && <RecoveryCodeEntryModal mode={dialog} onClose={close} onDone={done} />}
    </>
  )
}
