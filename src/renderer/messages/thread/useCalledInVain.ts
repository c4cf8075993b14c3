import { useEffect, useEffectEvent, useRef } from 'react'

import { samePhone } from '#shared/clients/phone.ts'
import { TALK_S } from '#shared/messages/waiting.ts'

/**
 * Returns whether the newest call to the client, while their texts were open, may have reached only a mailbox. Whoever goes
 * to another page during the call can't tell yet: then `onVain` runs once it has ended that way.
 */
export function useCalledInVain(phone: string, onVain: () => unknown): () => boolean {
  const wasInVain = useRef(false)
  const tell = useEffectEvent(onVain)

  useEffect(() => {
    let isGoingOn = false
    let hasLeft = false
    const stop = window.kivo.callManager.onStateChange((_delivery, call) => {
      if (call?.direction !== 'outbound' || !samePhone(call.remoteNumber, phone)) return
      isGoingOn = call.endedAt === null
      wasInVain.current = !isGoingOn && (call.answeredAt === null || call.duration < TALK_S)
      if (!hasLeft || isGoingOn) return
      stop()
      if (wasInVain.current) tell()
    })
    return () => {
      hasLeft = true
      if (!isGoingOn) stop()
    }
  }, [phone])
  return () => wasInVain.current
}
