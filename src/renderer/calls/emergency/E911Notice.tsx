import './e911.css'
import { useEffect, useSyncExternalStore } from 'react'

import { useLiveRefresh } from '#renderer/data/reading/useLiveRefresh.ts'
import { EMERGENCY_TEXT, e911NoticeFor } from '#shared/calls/emergencyWording.ts'

import { e911Addresses } from './e911Addresses.ts'

interface E911NoticeProps {
  code: string | null
  /**
   * Undefined until it is known. The line may have an address of its own, so the notice only keeps its place. Null if there
   * is none to call from.
   */
  lineId: string | null | undefined
}

/** Says which address a call to 911 or 933 sends; nothing for other numbers. */
export function E911Notice({ code, lineId }: E911NoticeProps) {
  const address = useSyncExternalStore(e911Addresses.subscribe, () => e911Addresses.forLine(lineId ?? null))
  useEffect(() => void e911Addresses.refresh(), [])
  // A lock screen may stand for days.
  useLiveRefresh(() => e911Addresses.refresh(), {})
  const text = e911NoticeFor(code ?? '', address)
  if (!text) return null
  return (
    <p className="kivo-e911-notice" role="note" data-waiting={lineId === undefined}>
      {lineId === null ? EMERGENCY_TEXT.cannotCall : text}
    </p>
  )
}
