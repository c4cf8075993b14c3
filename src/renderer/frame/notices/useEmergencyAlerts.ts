/*
 * Collects emergency alerts from the signal envelopes and keeps the latest few in component state.
 * Names aren't stored with them but joined in from the practice's users at each render, so an
 * alert can show before its name is known.
 */
import { useEffect, useState } from 'react'

import { usePracticeUsers } from '#renderer/data/practice/usePracticeUsers.ts'

const ALERTS_KEPT = 3

export interface EmergencyAlert {
  key: string
  code: '911' | '933'
  lineId: string | null
  bySub: string | null
  /** Null until it is known: the alert never waits for it. */
  name: string | null
}

/** The 911 calls that colleagues made while the shell was open, newest first. */
export function useEmergencyAlerts(): { alerts: EmergencyAlert[]; dismiss: (key: string) => void } {
  const [heard, setHeard] = useState<Omit<EmergencyAlert, 'name'>[]>([])
  const { data: users } = usePracticeUsers(heard.some(({ bySub }) => bySub))

  // The listener stays for the life of the component, and what `onEnvelope` returns is React's
  // cleanup.
  useEffect(
    () =>
      window.kivo.signal.onEnvelope((event) => {
        if (event.type !== 'emergency-alert') return
        const { envelopeId, code, lineId, bySub } = event
        const key = envelopeId ?? `${lineId ?? ''}:${Date.now()}`
        // A known key returns the same array, so a repeat changes nothing. With c, b, a kept, a
        // new d gives d, c, b.
        setHeard((before) =>
          before.some((alert) => alert.key === key)
            ? before
            : [{ key, code, lineId, bySub }, ...before].slice(0, ALERTS_KEPT),
        )
      }),
    [],
  )

  return {
    alerts: heard.map((alert) => ({ ...alert, name: users?.find((one) => one.user_id === alert.bySub)?.name ?? null })),
    dismiss: (key) => setHeard((before) => before.filter((alert) => alert.key !== key)),
  }
}
