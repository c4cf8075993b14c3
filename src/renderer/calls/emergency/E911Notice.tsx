import './e911.css'
import { useEffect, useSyncExternalStore } from 'react'

import { e911NoticeFor } from '#shared/emergencyWording.ts'

import { e911Addresses } from './e911Addresses.ts'

/** Says which address a call to 911 or 933 sends; nothing for other numbers. */
export function E911Notice({ code, lineId }: { code: string | null; lineId: string | null }) {
  const address = useSyncExternalStore(e911Addresses.subscribe, () => e911Addresses.forLine(lineId))
  useEffect(() => void e911Addresses.refresh(), [])
  const text = e911NoticeFor(code ?? '', address)
  if (!text) return null
  return (
    <p className="kivo-e911-notice" role="note">
      {text}
    </p>
  )
}
