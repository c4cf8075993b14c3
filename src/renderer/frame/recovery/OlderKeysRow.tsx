/*
 * A settings row that appears only while older keys are reported shut, with three ways to open
 * them: the old password, a recovery code or another device. Each link opens its own dialog.
 * Success in any of them closes it and loads the state again, so the row goes away once nothing is
 * shut.
 */
import { useState } from 'react'

import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { ApprovalDialog } from '#renderer/frame/link/ApprovalDialog.tsx'
import { OldPasswordDialog } from '#renderer/frame/unlock/OldPasswordDialog.tsx'
import { LinkButton } from '#ui/LinkButton.tsx'
import { SettingsRow } from '#ui/page/SettingsRow.tsx'

import { RecoveryCodeEntryModal } from './RecoveryCodeEntryModal.tsx'
import { RECOVERY_COPY as COPY } from './recoveryCopy.ts'

/** The way back to what is older, for whoever has new keys since a forgotten password. */
export function OlderKeysRow() {
  const { data: areShut, reload } = useLoad({
    key: ['account', 'olderKeys'],
    load: () => window.kivo.lineKeys.olderAreShut(),
  })
  // One value for all three dialogs, so no two can be open together.
  const [asking, setAsking] = useState<'password' | 'code' | 'device' | null>(null)
  // Nothing shows before the answer is there either, as `areShut` is undefined then.
  if (!areShut) return null

  const close = () => setAsking(null)
  // Closes first and doesn't wait for the reload; cancelling a dialog skips the reload, as nothing
  // has changed.
  const done = () => {
    close()
    void reload()
  }
  return (
    <>
      <SettingsRow
        label={COPY.olderTitle}
        description={COPY.olderText}
        control={
          <div className="kivo-recovery-code-row">
            <LinkButton onClick={() => setAsking('password')}>{COPY.olderPassword}</LinkButton>
            <LinkButton onClick={() => setAsking('code')}>{COPY.label}</LinkButton>
            <LinkButton onClick={() => setAsking('device')}>{COPY.olderDevice}</LinkButton>
          </div>
        }
      />
      {asking === 'password' && <OldPasswordDialog onDone={done} onClose={close} />}
      {asking === 'device' && <ApprovalDialog onApproved={done} onClose={close} />}
      {asking === 'code' && <RecoveryCodeEntryModal mode="restore" onDone={done} onClose={close} />}
    </>
  )
}
