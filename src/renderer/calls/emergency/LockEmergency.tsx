import './e911.css'
import { useEffect, useState } from 'react'

import { EMERGENCY_TEXT } from '#shared/calls/emergencyWording.ts'
import { cx } from '#ui/cx.ts'
import { SirenIcon } from '#ui/icons/icons.ts'

import { E911Notice } from './E911Notice.tsx'
import { callEmergencyFrom, emergencyCallLine, lockEmergencyCode } from './placeEmergencyCall.ts'
import { SignedOutEmergencyNote } from './SignedOutEmergencyNote.tsx'

export interface LockEmergencyProps {
  /** Whether there is someone signed in who could call. */
  on?: boolean
  /** "overlay" stands on the dark of the lock screen. */
  tone?: 'overlay' | 'page'
}

/** The way to call 911 from every screen that keeps someone out of the shell. */
export const LockEmergency = ({ on = true, tone = 'overlay' }: LockEmergencyProps) => (
  <div className={cx('kivo-e911-lock', tone === 'page' && 'kivo-e911-lock--page')}>
    {on ? <EmergencyButton /> : <SignedOutEmergencyNote />}
  </div>
)

function EmergencyButton() {
  const code = lockEmergencyCode()
  const [lineId, setLineId] = useState<string | null>()
  const [calling, setCalling] = useState(false)
  const [error, setError] = useState<string | null>(null)

  useEffect(() => {
    void emergencyCallLine().then((line) => setLineId(line?.id ?? null))
  }, [])

  async function call() {
    setCalling(true)
    setError(null)
    // From the line whose address is shown.
    const result = await callEmergencyFrom(lineId ?? null, code)
    if (result.lineId) setLineId(result.lineId)
    if (!result.ok && !result.shown) setError(result.reason)
    setCalling(false)
  }

  return (
    <>
      <button type="button" className="kivo-e911-lock__button" disabled={calling} onClick={() => void call()}>
        <SirenIcon size={16} />
        {code === '911' ? EMERGENCY_TEXT.lockButton : EMERGENCY_TEXT.lockTestButton}
      </button>
      <E911Notice code={code} lineId={lineId} />
      {error && (
        <p className="kivo-e911-lock__error" role="alert">
          {error}
        </p>
      )}
    </>
  )
}
