/*
 * Asks for the password at the start and hands it to onUnlock; the caller does the unlocking and
 * answers through loading and error. Keys typed before this screen was ready are taken over,
 * including an early submit. The lockout comes from useUnlockLockout and is read again after each
 * try, and it rules over the field, the button and the message. Help with a forgotten password
 * unfolds below the form.
 */
import { useEffect, useEffectEvent, useId, useLayoutEffect, useRef, useState } from 'react'

import './unlockScreen.css'
import { useUnlockLockout, waitText, type UnlockLockout } from '#renderer/frame/lock/useUnlockLockout.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { LinkButton } from '#ui/LinkButton.tsx'
import { BrandMoment } from '#ui/moments/BrandMoment.tsx'
import { PasswordField } from '#ui/PasswordField.tsx'

import { typedEarly } from './earlyUnlock.ts'
import { ForgotPassword } from './ForgotPassword.tsx'
import { FORGOT_PASSWORD_COPY, KEYS_COPY } from './keysCopy.ts'
import { KeyScreen } from './KeyScreen.tsx'
import { useTypedPassword } from './useTypedPassword.ts'

const MIN_PASSWORD_LENGTH = 8

export interface UnlockScreenProps {
  email: string
  onUnlock: (password: string) => void
  onLogout: () => void
  loading: boolean
  error: string | null
}

/**
 * Picks the one message to show, most pressing first: a running lockout, then an error from the
 * last try, then a password that is too short. Null means there is nothing to say.
 */
export function unlockProblem(password: string, error: string | null, lockout: UnlockLockout): string | null {
  const { lockedUntil, secondsLeft, triesLeft } = lockout
  if (lockedUntil) return `Too many tries. Try again in ${waitText(secondsLeft)}.`
  // Shown without a count of tries. The match is by text, so the caller has to pass this very
  // copy.
  if (error === KEYS_COPY.unreachable) return error
  // With triesLeft 1 the message ends in "(1 try left)", with 3 in "(3 tries left)".
  if (error) return `${error} (${triesLeft} ${triesLeft === 1 ? 'try' : 'tries'} left)`
  // An empty field isn't called short, so a fresh screen opens without a complaint. Five
  // characters bring the hint, eight clear it.
  const short = password !== '' && password.length < MIN_PASSWORD_LENGTH
  return short ? `Passwords are at least ${MIN_PASSWORD_LENGTH} characters.` : null
}

/** Asks for the password, which opens the person's keys once per start. */
export function UnlockScreen({ email, onUnlock, onLogout, loading, error }: UnlockScreenProps) {
  // Passing the function itself makes React call it as an initializer, so later renders keep the
  // first result instead of reading the early input again.
  const [early] = useState(typedEarly)
  const [password, setPassword] = useTypedPassword(early?.password)
  /** Undefined until someone has opened it. */
  const [forgot, setForgot] = useState<boolean>()
  const lockout = useUnlockLockout()
  const id = useId()
  const { lockedUntil, secondsLeft, refresh } = lockout
  const problem = unlockProblem(password, error, lockout)
  // The button, the form and the early submit all go by this one test. Seven characters fail it
  // and eight pass, unless a try is running or a lockout holds.
  const canSubmit = password.length >= MIN_PASSWORD_LENGTH && !loading && !lockedUntil

  const field = useRef<HTMLInputElement>(null)
  const takeOver = useEffectEvent(() => {
    if (early) field.current?.setSelectionRange(early.caret, early.caret)
    // An early Enter counts only if the password could be sent now. If it is too short or a
    // lockout is known, it stays in the field for the person to finish.
    if (early?.submitted && canSubmit) onUnlock(password)
  })
  // Before the next key arrives, which would otherwise land behind the caret.
  useLayoutEffect(() => takeOver(), [])

  // Runs on mounting and whenever a try has ended, so the tries left and the lockout match the
  // latest result. While a try is running it does nothing, as the outcome isn't known yet.
  useEffect(() => {
    if (!loading) void refresh()
  }, [loading, error, refresh])

  function buttonText() {
    // A lockout goes before loading here too, so the button agrees with the message above it.
    if (lockedUntil) return `Locked (${waitText(secondsLeft)})`
    return loading ? KEYS_COPY.unlocking : KEYS_COPY.unlock
  }

  return (
    <KeyScreen
      picture={<BrandMoment name="unlock-disc" />}
      title={KEYS_COPY.unlockTitle}
      links={
        <>
          {!forgot && (
            <LinkButton autoFocus={forgot === false} onClick={() => setForgot(true)}>
              {FORGOT_PASSWORD_COPY.link}
            </LinkButton>
          )}
          <LinkButton onClick={onLogout}>Sign out</LinkButton>
        </>
      }
    >
      <p>{KEYS_COPY.unlockText}</p>
      <form
        className="kivo-unlock-screen"
        onSubmit={(event) => {
          // Without this the browser would submit the form itself and load the page anew, losing
          // the state of the screen.
          event.preventDefault()
          if (canSubmit) onUnlock(password)
        }}
      >
        <label htmlFor={id}>{KEYS_COPY.passwordLabel}</label>
        <PasswordField
          ref={field}
          id={id}
          size="large"
          value={password}
          placeholder={KEYS_COPY.passwordLabel}
          autoComplete="current-password"
          autoFocus
          disabled={!!lockedUntil}
          aria-invalid={!!problem}
          aria-describedby={problem ? `${id}-problem` : `${id}-hint`}
          onChange={({ target }) => setPassword(target.value)}
        />
        <p id={`${id}-problem`} className="kivo-unlock-screen__problem" role="alert">
          {problem}
        </p>
        <ActionButton type="submit" look="filled" large disabled={!canSubmit} aria-busy={loading}>
          {buttonText()}
        </ActionButton>
      </form>
      <p id={`${id}-hint`}>Signed in as {email}</p>
      {forgot && <ForgotPassword onClose={() => setForgot(false)} />}
    </KeyScreen>
  )
}
