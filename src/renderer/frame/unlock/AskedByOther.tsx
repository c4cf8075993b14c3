/*
 * Looks every few seconds for another computer that waits for its keys, and offers its code for
 * confirming. Once that is confirmed, the same polling turns to this computer's own state and
 * calls onDone when recovery is no longer needed. It renders nothing while nobody asks.
 */
import { useState } from 'react'

import { VerificationCode } from '#renderer/account/devices/VerificationCode.tsx'
import { useAction } from '#renderer/data/saving/useAction.ts'
import type { PendingLinkRequest } from '#shared/account/deviceLinks.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { usePolling } from '#ui/usePolling.ts'

import { KEY_RECOVERY_COPY as COPY } from './keyRecoveryCopy.ts'

const POLL_MS = 4000

/**
 * Another computer of the person waits at this screen too. Confirming its code opens that one, which then has the keys
 * stored under the new password, and so opens this one.
 */
export function AskedByOther({ onDone }: { onDone: () => void }) {
  const [asking, setAsking] = useState<PendingLinkRequest | null>(null)
  const [confirmed, setConfirmed] = useState(false)
  const { deviceLinks, lineKeys } = window.kivo
  const confirm = useAction((requestId: string) => deviceLinks.reopenOther(requestId), {
    check: null,
    inline: true,
    // Confirming doesn't finish this screen: it only switches what the polling looks for, since
    // the keys still have to arrive here.
    onDone: () => setConfirmed(true),
  })

  usePolling(async () => {
    // The last entry of the list is the one shown. An empty list gives undefined, which becomes
    // null, so a request that has gone also vanishes from the screen at the next look.
    if (!confirmed) return setAsking((await deviceLinks.listShutToo()).at(-1) ?? null)
    const { needed } = await lineKeys.recheckRecovery()
    if (!needed) onDone()
  }, POLL_MS)

  if (confirmed) return <p role="status">{COPY.confirmed}</p>
  if (!asking) return null
  return (
    <section className="kivo-key-recovery__asked" aria-label={COPY.askedTitle}>
      <h2 className="kivo-key-recovery__asked-title">{COPY.askedTitle}</h2>
      <p>{COPY.askedText}</p>
      <VerificationCode code={asking.verification_code} />
      <ActionButton look="filled" busy={confirm.busy} onClick={() => confirm.run(asking.request_id)}>
        {COPY.confirm}
      </ActionButton>
      {confirm.error && <p role="alert">{confirm.error}</p>}
    </section>
  )
}
