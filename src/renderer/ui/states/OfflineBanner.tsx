import '#ui/banner.css'
import './offline.css'
import { EMERGENCY_COPY } from '#shared/calls/emergencyWording.ts'

import { useOnline } from './useOnline.ts'

export function OfflineBanner() {
  if (useOnline()) return null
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
