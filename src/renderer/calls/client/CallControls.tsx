import { useEffect } from 'react'

import { startRingtone, stopRingtone } from '#renderer/calls/sound/ringtone.ts'
import { isRingingHere } from '#shared/calls/calls.ts'
import { useToast } from '#ui/useToast.ts'

import { listenToCard } from './listenToCard.ts'
import { telnyxBridge } from './telnyxBridge.ts'
import { useActiveCall } from './useActiveCall.ts'

/** Mounted on every screen: lines stay logged in behind all of them, so a ring has to be heard and "End call" to hang up. */
export function CallControls() {
  const toast = useToast()
  useEffect(() => listenToCard(telnyxBridge, (text) => toast.error(text, { seconds: 10 })), [toast])

  const ringing = useActiveCall(isRingingHere)
  useEffect(() => {
    if (!ringing) return
    startRingtone().catch(reportError)
    return stopRingtone
  }, [ringing])

  return null
}
