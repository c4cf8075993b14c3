/*
 * Tells why a try was refused. A running lock-out, with its countdown, goes before an error, and
 * with neither nothing is rendered.
 */
import './lockAlert.css'
import { waitText, type UnlockLockout } from './useUnlockLockout.ts'

export function LockAlert({ lockout, error }: { lockout: UnlockLockout; error: string | null }) {
  const { lockedUntil, secondsLeft } = lockout
  if (!lockedUntil && !error) return null
  return (
    <p className="kivo-lock-alert" role="alert">
      {lockedUntil ? 'Too many tries.' : error}
      {lockedUntil && <span className="kivo-lock-alert__wait">Try again in {waitText(secondsLeft)}</span>}
    </p>
  )
}
