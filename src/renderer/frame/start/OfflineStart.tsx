/*
 * Tells a signed-out person that the network is gone and offers another try. The button looks busy
 * for a fixed time after a press, whatever onTryAgain finds and however fast.
 */
import { useEffect, useState } from 'react'

import './offlineStart.css'
import { ActionButton } from '#ui/ActionButton.tsx'
import { KivoMarkIcon } from '#ui/icons/icons.ts'

import { SIGNED_OUT_OFFLINE_COPY as COPY } from './getStartedCopy.ts'
import { StartView } from './StartView.tsx'

/**
 * Long enough for the press to be seen to do something, even if the check ends at once.
 */
const CHECKING_MS = 1200

/** The view changes by itself as soon as the network is back. */
export function OfflineStart({ onTryAgain }: { onTryAgain: () => void }) {
  const [checking, setChecking] = useState(false)
  useEffect(() => {
    if (!checking) return
    const timer = window.setTimeout(() => setChecking(false), CHECKING_MS)
    // Also clears the timer if the network returns and this view goes away before it fires.
    return () => window.clearTimeout(timer)
  }, [checking])
  const tryAgain = () => {
    setChecking(true)
    onTryAgain()
  }
  return (
    <StartView
      picture={<KivoMarkIcon variant="filled" size={44} className="kivo-offline-start" />}
      title={COPY.title}
      text={COPY.text}
    >
      <ActionButton look="filled" busy={checking} onClick={tryAgain}>
        {COPY.action}
      </ActionButton>
    </StartView>
  )
}
