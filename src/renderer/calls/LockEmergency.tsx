import { cx } from '#ui/cx.ts'

import { SignedOutEmergencyNote } from './SignedOutEmergencyNote.tsx'

export interface LockEmergencyProps {
  /** Whether there is someone signed in who could call. */
  on?: boolean
  /** "overlay" stands on the dark of the lock screen. */
  tone?: 'overlay' | 'page'
}

/** Calling isn't built yet, so it offers no button and says what is true. */
export const LockEmergency = ({ tone = 'overlay' }: LockEmergencyProps) => (
  <div className={cx('kivo-e911-lock', tone === 'page' && 'kivo-e911-lock--page')}>
    <SignedOutEmergencyNote />
  </div>
)
