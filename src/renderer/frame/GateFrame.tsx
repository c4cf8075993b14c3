import './gateFrame.css'
import type { ReactNode } from 'react'

import { LockEmergency } from '#renderer/calls/emergency/LockEmergency.tsx'

interface GateFrameProps {
  canCall?: boolean
  /** The screen reaches the window's edges, and scrolls by itself. */
  fills?: boolean
  children: ReactNode
}

/** A screen before the shell, with the way to call 911 at the window's foot. */
export const GateFrame = ({ canCall = true, fills = false, children }: GateFrameProps) => (
  <div className="kivo-gate-frame">
    <div className="kivo-gate-frame__screen" data-fills={fills}>
      {children}
    </div>
    <footer className="kivo-gate-frame__foot">
      <LockEmergency on={canCall} tone="page" />
    </footer>
  </div>
)
