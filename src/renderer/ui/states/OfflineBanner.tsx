import '#ui/banner.css'
import './offline.css'
import { EMERGENCY_COPY } from '#shared/calls/emergencyWording.ts'

import { useOnline } from './useOnline.ts'

/** The computer only knows whether it has a network, and not whether the internet is down behind it: `isCutOff`. */
export function OfflineBanner({ isCutOff }: { isCutOff: boolean }) {
  const online = useOnline()
  if (online && !isCutOff) return null
  return (
    <div
      className="kivo-banner kivo-banner--neutral kivo-banner--emergency kivo-offline"
      role="status"
      data-slot="offline"
    >
      <span className="kivo-banner__dot" aria-hidden />
      <div className="kivo-banner__text">
        <div className="kivo-banner__body">{EMERGENCY_COPY.offline.text}</div>
      </div>
    </div>
  )
}
