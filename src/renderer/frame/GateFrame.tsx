import './gateFrame.css'
import type { ReactNode } from 'react'

import { LockEmergency } from '#renderer/calls/emergency/LockEmergency.tsx'

/** A screen before the shell, with the way to call 911 at the window's foot. */
export const GateFrame = ({ canCall = true, children }: { canCall?: boolean; children: ReactNode }) => (
  <div className="kivo-gate-frame">
    <div className="kivo-gate-frame__screen">{children}</div>
    <footer className="kivo-gate-frame__foot">
      <LockEmergency on={canCall} tone="page" />
    </footer>
  </div>
)
