/*
 * Stands in the way after a password reset until the keys are back or the person goes on without
 * them. A recovery code, another computer's request and the folded options are offered side by
 * side, and whichever succeeds first goes through the same done function. Signing out and
 * continuing bypass it.
 */
import { keysAreBack } from '#renderer/frame/recovery/OlderKeysNotice.tsx'
import { RecoveryCodeField } from '#renderer/frame/recovery/RecoveryCodeField.tsx'

import './keyRecovery.css'
import { useCodeEntry } from '#renderer/frame/recovery/useCodeEntry.ts'
import type { KeyRecovery } from '#renderer/frame/start/decideStart.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { KeyRecoveryIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'

import { AskedByOther } from './AskedByOther.tsx'
import { KEY_RECOVERY_COPY as COPY, recoveryErrorText } from './keyRecoveryCopy.ts'
import { KeyRecoveryOptions } from './KeyRecoveryOptions.tsx'
import { KeyScreen } from './KeyScreen.tsx'

export interface KeyRecoveryScreenProps {
  state: KeyRecovery
  /** The keys are back. */
  onDone: () => void
  /** The person goes on without them. */
  onContinue: () => void
  onLogout: () => void
}

/**
 * Only a plain 'no' hides the code field; any other value of backup leaves it on offer. The same
 * answer goes to the options as mayHaveCode, where it adds a warning before beginning anew.
 */
const showCodeEntry = ({ backup }: KeyRecovery): boolean => backup !== 'no'

/** After a password was reset: the keys are still under the old one. */
export function KeyRecoveryScreen({ state, onDone, onContinue, onLogout }: KeyRecoveryScreenProps) {
  const takesCode = showCodeEntry(state)
  function done() {
    // Set before onDone, which may take this screen away. Continuing without the keys doesn't set
    // it.
    keysAreBack.set(true)
    onDone()
  }
  return (
    <KeyScreen
      picture={<KeyRecoveryIcon size={26} />}
      title={COPY.title}
      links={<LinkButton onClick={onLogout}>{COPY.signOut}</LinkButton>}
    >
      <p>{takesCode ? COPY.text : COPY.noBackupText}</p>
      {takesCode && <RestoreWithCode onDone={done} />}
      <AskedByOther onDone={done} />
      <KeyRecoveryOptions mayHaveCode={takesCode} onDone={done} onContinue={onContinue} />
    </KeyScreen>
  )
}

const restoreKeys = (code: string) => window.kivo.recoveryCodes.restoreKeys(code)

function RestoreWithCode({ onDone }: { onDone: () => void }) {
  // The form calls submit with an event and the button calls it without one, so it has to work
  // both ways. The button also waits for complete, which useCodeEntry works out from the field.
  const { field, busy, complete, submit } = useCodeEntry({ send: restoreKeys, errorText: recoveryErrorText, onDone })
  return (
    <form className="kivo-flow-stack" onSubmit={submit}>
      <RecoveryCodeField {...field} />
      <ActionButton look="filled" large disabled={busy || !complete} aria-busy={busy} onClick={() => submit()}>
        {busy ? COPY.submitting : COPY.submit}
      </ActionButton>
    </form>
  )
}
