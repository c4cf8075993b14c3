/*
 * Shows the fixed text saying that this computer can't call 911.
 */
import './e911.css'
import { EMERGENCY_TEXT } from '#shared/calls/emergencyWording.ts'

export const SignedOutEmergencyNote = () => (
  <p className="kivo-e911-note" role="note">
    {EMERGENCY_TEXT.cannotCall}
  </p>
)
