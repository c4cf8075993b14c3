/*
 * Asks for the new password when the one this computer knows is outdated. The banner opens a
 * dialog, the dialog unlocks with what was typed, and the result says whether the recovery screen
 * has to follow. The outdated flag is loaded once and then kept current by a subscription.
 */
import { useState } from 'react'

import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { useAction } from '#renderer/data/saving/useAction.ts'
import { Banner } from '#ui/Banner.tsx'
import { Dialog } from '#ui/dialogs/Dialog.tsx'
import { PasswordField } from '#ui/PasswordField.tsx'

import { NEW_PASSWORD_COPY as COPY } from './keysCopy.ts'

/** After a password change elsewhere this computer can't make keys, such as the one due when a member leaves a line. */
export function NewPasswordBanner({ onRecoveryNeeded }: { onRecoveryNeeded: () => void }) {
  const [asking, setAsking] = useState(false)
  const { data: outdated, set } = useLoad({
    key: ['keys', 'passwordOutdated'],
    load: () => window.kivo.lineKeys.passwordOutdated(),
    live: { subscribe: (changed) => window.kivo.lineKeys.onPasswordOutdated(changed) },
  })
  // Also covers the time before the first answer, when there is no data yet, so the banner doesn't
  // flash up.
  if (!outdated) return null

  function unlocked(recoveryNeeded: boolean) {
    // Hides the banner at once, without waiting for the subscription to report it.
    set(false)
    // The component stays mounted while it renders null, so asking would otherwise still be true
    // and the dialog would spring open with the next outdated password.
    setAsking(false)
    if (recoveryNeeded) onRecoveryNeeded()
  }

  return (
    <>
      <Banner action={COPY.bannerAction} onAction={() => setAsking(true)}>
        {COPY.banner}
      </Banner>
      {asking && <NewPasswordDialog onUnlocked={unlocked} onClose={() => setAsking(false)} />}
    </>
  )
}

/** Resolves whether the recovery screen is needed, as it is after a forgotten password. */
async function unlockAgain(password: string): Promise<boolean> {
  const { lineKeys, lineSync } = window.kivo
  // Has to come first: if it rejects, no sync starts and the error shows in the dialog. The sync
  // after it isn't awaited, so a slow or failed one neither holds up nor undoes the unlocking.
  await lineKeys.initialize(password)
  // Makes the rotations that have been waiting.
  lineSync.syncAll().catch(reportError)
  // Asked only after the new password has been taken. The answer reaches unlocked by way of
  // onDone.
  return (await lineKeys.recoveryState()).needed
}

interface NewPasswordDialogProps {
  onUnlocked: (recoveryNeeded: boolean) => void
  onClose: () => void
}

function NewPasswordDialog({ onUnlocked, onClose }: NewPasswordDialogProps) {
  const [password, setPassword] = useState('')
  const unlock = useAction(() => unlockAgain(password), {
    check: null,
    inline: true,
    codes: COPY.failures,
    onDone: onUnlocked,
  })

  return (
    <Dialog
      title={COPY.title}
      width={440}
      busy={unlock.busy}
      error={unlock.error}
      action={{ label: COPY.action, disabled: password === '', onClick: unlock.run }}
      onClose={onClose}
    >
      <p className="kivo-dialog__text">{COPY.text}</p>
      <PasswordField
        autoFocus
        autoComplete="current-password"
        placeholder={COPY.label}
        aria-label={COPY.label}
        readOnly={unlock.busy}
        value={password}
        onChange={(event) => setPassword(event.target.value)}
      />
    </Dialog>
  )
}
