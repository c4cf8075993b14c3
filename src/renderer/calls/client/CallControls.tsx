import { useEffect } from 'react'

import { useToast } from '#ui/useToast.ts'

import { listenToCard } from './listenToCard.ts'
import { telnyxBridge } from './telnyxBridge.ts'

/** Mounted on every screen: wherever 911 can be called, "End call" has to hang up. */
export function CallControls() {
  const toast = useToast()
  useEffect(() => listenToCard(telnyxBridge, (text) => toast.error(text, { seconds: 10 })), [toast])
  return null
}
