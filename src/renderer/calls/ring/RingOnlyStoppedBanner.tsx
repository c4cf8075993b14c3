/*
 * Shows a banner asking for a new sign-in while calls don't ring here, from one question at mount
 * and the pushes that follow it.
 */
import './ringOnlyStopped.css'
import { useEffect, useState } from 'react'

import { Banner } from '#ui/Banner.tsx'

const RING_ONLY_STOPPED_COPY = {
  title: 'Calls aren’t ringing on this computer',
  banner: 'Sign in to Kivo again so your calls ring on this computer.',
}

function useRingOnlyStopped(): boolean {
  const [first, setFirst] = useState(false)
  // Null until the first push. From then on a push wins, false included, even over a first answer
  // that arrives later.
  const [pushed, setPushed] = useState<boolean | null>(null)
  useEffect(() => {
    const { callManager } = window.kivo
    callManager.ringOnlyStopped().then(
      ({ stopped }) => setFirst(stopped),
      () => setFirst(false),
    )
    return callManager.onRingOnlyStopped(({ stopped }) => setPushed(stopped))
  }, [])
  return pushed ?? first
}

export function RingOnlyStoppedBanner() {
  if (!useRingOnlyStopped()) return null
  return (
    <div className="kivo-ring-only-stopped">
      <Banner title={RING_ONLY_STOPPED_COPY.title}>{RING_ONLY_STOPPED_COPY.banner}</Banner>
    </div>
  )
}
