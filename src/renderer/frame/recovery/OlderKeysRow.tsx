import { useState } from 'react'

import { useLoad } from '#renderer/data/reading/useLoad.ts'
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
  const [asking, setAsking] = useState<'password' | 'code' | null>(null)
  if (!areShut) return null

  const close = () => setAsking(null)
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
          </div>
        }
      />
      {asking === 'password' && <OldPasswordDialog onDone={done} onClose={close} />}
      {asking === 'code' && <RecoveryCodeEntryModal mode="restore" onDone={done} onClose={close} />}
    </>
  )
}
