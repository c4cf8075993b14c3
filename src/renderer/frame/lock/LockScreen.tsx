import './lockScreen.css'
import { useEffect, useEffectEvent, useRef } from 'react'

import { LockEmergency } from '#renderer/calls/emergency/LockEmergency.tsx'
import { clearAllDrafts } from '#renderer/data/saving/drafts.ts'
import { cx } from '#ui/cx.ts'
import { BrandMoment } from '#ui/moments/BrandMoment.tsx'

import { LOCK_COPY } from './lockCopy.ts'
import { LockedView } from './LockedView.tsx'
import { OtherAccountView } from './OtherAccountView.tsx'
import { SignedOutView } from './SignedOutView.tsx'
import { useLock, type LockCallbacks } from './useLock.ts'
import { useReSignIn } from './useReSignIn.ts'
import { useTypingPaused } from './useTypingPaused.ts'

export interface LockScreenProps extends LockCallbacks {
  /** May be empty. */
  userEmail: string
  onSignOut: () => void
  /** Only after the sign-in has ended: then the person goes on where they stopped. */
  keepDrafts?: boolean
}

/** Covers the window while Kivo is locked, and offers every way back in. */
export function LockScreen({ userEmail, onSignOut, keepDrafts = false, ...callbacks }: LockScreenProps) {
  const lock = useLock(callbacks)
  const signIn = useReSignIn(lock.signedInAgain)
  const typingPaused = useTypingPaused()
  const card = useRef<HTMLElement>(null)

  const dropDrafts = useEffectEvent(() => !keepDrafts && clearAllDrafts())
  useEffect(() => void dropDrafts(), [])

  // Without a field, the card takes the focus: a button would react to the next key of an unfinished sentence.
  useEffect(() => {
    if (lock.view === 'signed_out') card.current?.focus()
  }, [lock.view])

  function content() {
    if (lock.view === 'opening')
      return (
        <>
          <BrandMoment name="unlock-disc" />
          <p role="status">{LOCK_COPY.opening}</p>
        </>
      )
    if (lock.view !== 'signed_out')
      return (
        <LockedView
          key={lock.view}
          lock={lock}
          way={lock.view}
          takesFocus={typingPaused}
          userEmail={userEmail}
          onSignOut={onSignOut}
        />
      )
    if (signIn.step === 'different_account')
      return <OtherAccountView userEmail={userEmail} onSignOut={onSignOut} onTryAgain={signIn.back} />
    return <SignedOutView lock={lock} signIn={signIn} userEmail={userEmail} onSignOut={onSignOut} />
  }

  return (
    <div
      className="kivo-lock-screen"
      // A press beside the card leaves the focus in its field.
      onMouseDown={(event) => event.target === event.currentTarget && event.preventDefault()}
    >
      <main
        ref={card}
        className={cx('kivo-lock-screen__card', lock.view === 'opening' && 'kivo-lock-screen__card--opening')}
        tabIndex={-1}
      >
        {content()}
      </main>
      <footer className="kivo-lock-screen__emergency">
        <LockEmergency on={lock.view !== 'signed_out' && !lock.noSession} />
      </footer>
    </div>
  )
}
