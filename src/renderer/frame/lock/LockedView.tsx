/*
 * Renders the locked card for one way in, PIN or password, with Touch ID beside it where the
 * computer has it. What is typed goes to `lock.submit`, which decides about errors and whether the
 * field is emptied; this component holds just the text and whether the password reset is open.
 * Switching the way goes through `lock.show`, which changes the view, and `LockScreen` uses the
 * view as key, so the component is then mounted anew.
 */
import { useEffect, useRef, useState, type FormEvent } from 'react'

import './lockedView.css'
import { ForgotPassword } from '#renderer/frame/unlock/ForgotPassword.tsx'
import { FORGOT_PASSWORD_COPY } from '#renderer/frame/unlock/keysCopy.ts'
import { useTypedPassword } from '#renderer/frame/unlock/useTypedPassword.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { FingerprintIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { BrandMoment } from '#ui/moments/BrandMoment.tsx'
import { PasswordField } from '#ui/PasswordField.tsx'

import { LockAlert } from './LockAlert.tsx'
import { LOCK_COPY, ROLE_CHANGED_LOCK_TEXT } from './lockCopy.ts'
import type { Lock } from './useLock.ts'

/**
 * Spread onto the password field by `way`, so the keys must match its values. The placeholder
 * doubles as the field's accessible name.
 */
const FIELD = {
  pin: { placeholder: 'Enter your PIN', inputMode: 'numeric', maxLength: 6, revealable: false },
  password: { placeholder: 'Enter your password' },
} as const

export interface LockedViewProps {
  lock: Lock
  way: 'pin' | 'password'
  /**
   * May turn true after mounting, as `LockScreen` passes on whether typing has paused.
   */
  takesFocus: boolean
  userEmail: string
  onSignOut: () => void
}

/**
 * `forgot` has three values: undefined at first, true while the reset is open, false once it was
 * closed. The link takes the focus just for false, so it gets the focus back after closing but
 * doesn't steal it from the field on first show.
 */
export function LockedView({ lock, way, takesFocus, userEmail, onSignOut }: LockedViewProps) {
  const [text, setText] = useTypedPassword()
  /** Undefined until someone has opened it. */
  const [forgot, setForgot] = useState<boolean>()
  const { ways, busy, lockout, endReason } = lock
  const lockedOut = lockout.lockedUntil !== null
  // Touch ID under way doesn't shut the field, though `lock.submit` ignores a try until it is
  // over. The submit button is disabled by a lock-out alone and otherwise just marked busy.
  const disabled = busy === 'form' || lockedOut

  const field = useRef<HTMLInputElement>(null)
  // `autoFocus` covers a field that mounts when focus is already allowed; this covers permission
  // that comes later.
  useEffect(() => {
    if (takesFocus) field.current?.focus()
  }, [takesFocus])

  async function submit(event: FormEvent) {
    event.preventDefault()
    // True after an unlock or a wrong try. An unreachable service gives false, so the person can
    // try again without typing the password anew.
    if (await lock.submit(way, text)) setText('')
  }

  return (
    <>
      <BrandMoment name="unlock-disc" />
      <h1 className="kivo-locked-view__title">{LOCK_COPY.locked}</h1>
      <p>{endReason === 'role_changed' ? ROLE_CHANGED_LOCK_TEXT : LOCK_COPY[way]}</p>
      {userEmail && <p className="kivo-locked-view__who">{userEmail}</p>}
      <LockAlert lockout={lockout} error={lock.error} />
      {ways.touchId && (
        <ActionButton
          large
          className="kivo-locked-view__button"
          disabled={lockedOut}
          aria-busy={busy === 'touchId'}
          onClick={lock.touchId}
        >
          <FingerprintIcon size={18} />
          Unlock with Touch ID
        </ActionButton>
      )}
      <form className="kivo-locked-view" onSubmit={(event) => void submit(event)}>
        <PasswordField
          // A field loses the focus while it is disabled, so it is mounted anew.
          key={disabled ? 'shut' : 'open'}
          ref={field}
          {...FIELD[way]}
          aria-label={FIELD[way].placeholder}
          size="large"
          value={text}
          autoComplete="off"
          autoFocus={takesFocus}
          disabled={disabled}
          onChange={({ target }) => setText(target.value)}
        />
        <ActionButton
          type="submit"
          look="filled"
          large
          className="kivo-locked-view__button"
          disabled={lockedOut}
          aria-busy={busy === 'form'}
        >
          Unlock
        </ActionButton>
      </form>
      {/* Without it, people would sign out to reset their password, and that deletes the only keys that still open. */}
      {way === 'password' && !forgot && (
        <LinkButton autoFocus={forgot === false} onClick={() => setForgot(true)}>
          {FORGOT_PASSWORD_COPY.link}
        </LinkButton>
      )}
      {forgot && <ForgotPassword onClose={() => setForgot(false)} />}
      {way === 'pin' && <LinkButton onClick={() => lock.show('password')}>Use password instead</LinkButton>}
      {way === 'password' && ways.pin && <LinkButton onClick={() => lock.show('pin')}>Use PIN instead</LinkButton>}
      <LinkButton onClick={onSignOut}>Sign out</LinkButton>
    </>
  )
}
