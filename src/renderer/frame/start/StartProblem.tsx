/*
 * Holds two screens for a start that can't go on, one for missing device keys and one for a failed
 * session check. Both offer a retry and a way to sign out, and leave both to the caller. Only the
 * first does work of its own, the repair, and it then hands over to the same retry.
 */
import { useState } from 'react'

import './startProblem.css'
import { TRY_AGAIN } from '#renderer/frame/recovery/recoveryCopy.ts'
import { KeyScreen } from '#renderer/frame/unlock/KeyScreen.tsx'
import { ActionButton } from '#ui/ActionButton.tsx'
import { AlertTriangleIcon, KivoMarkIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { useOnline } from '#ui/states/useOnline.ts'

import { SIGNED_OUT_OFFLINE_COPY } from './getStartedCopy.ts'

export interface StartProblemProps {
  onRetry: () => void
  onLogout: () => void
}

/** This computer has no key of its own yet at the service. */
export function DeviceKeyError({ onRetry, onLogout }: StartProblemProps) {
  // Goes from idle to running, and on to failed if the repair is rejected. Another press goes back
  // to running, which also takes the error message away.
  const [repair, setRepair] = useState<'idle' | 'running' | 'failed'>('idle')
  const repairing = repair === 'running'
  const startRepair = () => {
    setRepair('running')
    // A repair that succeeds calls onRetry and leaves the state at running, so the repair button
    // stays disabled until the caller shows something else. The plain Retry button works
    // throughout.
    window.kivo.auth.repairDeviceKeys().then(onRetry, () => setRepair('failed'))
  }
  return (
    <KeyScreen
      picture={<AlertTriangleIcon size={32} className="kivo-start-problem__urgent" />}
      title="Device setup required"
      links={<LinkButton onClick={onLogout}>Sign out</LinkButton>}
    >
      <p>We couldn't register this device. Repair device setup to continue.</p>
      {repair === 'failed' && <p role="alert">{TRY_AGAIN}</p>}
      <div className="kivo-start-problem__actions">
        <ActionButton look="filled" disabled={repairing} aria-busy={repairing} onClick={startRepair}>
          Repair device setup
        </ActionButton>
        <ActionButton onClick={onRetry}>Retry</ActionButton>
      </div>
    </KeyScreen>
  )
}

/** The session check failed. It is retried automatically, or at once with the button. */
export function SessionError({ onRetry, onLogout }: StartProblemProps) {
  // Read live, so the title, text, button and picture change in place when the network goes or
  // returns.
  const online = useOnline()
  // Offline, the cause is on this side, so the words are those of the signed-out offline page and
  // don't blame the service.
  const copy = online
    ? {
        title: 'Service temporarily unavailable',
        text: 'Kivo services are temporarily unavailable. Please try again in a moment.',
        action: 'Retry',
      }
    : SIGNED_OUT_OFFLINE_COPY
  return (
    <KeyScreen
      picture={
        online ? (
          <AlertTriangleIcon size={32} className="kivo-start-problem__attention" />
        ) : (
          <KivoMarkIcon variant="filled" size={44} className="kivo-start-problem__offline" />
        )
      }
      title={copy.title}
      links={<LinkButton onClick={onLogout}>Sign out</LinkButton>}
    >
      <p>{copy.text}</p>
      <div className="kivo-start-problem__actions">
        <ActionButton look="filled" onClick={onRetry}>
          {copy.action}
        </ActionButton>
      </div>
    </KeyScreen>
  )
}
