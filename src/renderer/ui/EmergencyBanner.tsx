/*
 * Shows the shared emergency wording for one slot in the attention style of the banner, with no
 * way to dismiss it. The text always comes from EMERGENCY_COPY.
 */
import './banner.css'
import { EMERGENCY_COPY, type EmergencySlot } from '#shared/calls/emergencyWording.ts'

import { LinkButton } from './LinkButton.tsx'

export interface EmergencyBannerProps {
  slot: EmergencySlot
  action?: string | undefined
  onAction?: (() => void) | undefined
}

export function EmergencyBanner({ slot, action, onAction }: EmergencyBannerProps) {
  const copy: { text: string; action?: string } = EMERGENCY_COPY[slot]
  // The caller's label wins over the one in the wording. Neither shows without onAction, so no
  // button is drawn that does nothing.
  const label = action ?? copy.action
  return (
    <div className="kivo-banner kivo-banner--attention kivo-banner--emergency" role="status" data-slot={slot}>
      <span className="kivo-banner__dot" aria-hidden />
      <div className="kivo-banner__text">
        <div className="kivo-banner__body">{copy.text}</div>
      </div>
      {label && onAction && (
        <LinkButton className="kivo-banner__action" onClick={onAction}>
          {label}
        </LinkButton>
      )}
    </div>
  )
}
