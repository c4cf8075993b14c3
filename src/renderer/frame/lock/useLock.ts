import { useEffect, useEffectEvent, useState } from 'react'

import { KEYS_COPY } from '#renderer/frame/unlock/keysCopy.ts'
import type { SessionContext, SessionEndReason } from '#shared/account/session.ts'

import { LOCK_COPY } from './lockCopy.ts'
import { useUnlockLockout } from './useUnlockLockout.ts'

/** How long the form waits for the service to say that the sign-in has ended. */
const SESSION_WAIT_MS = 300

export interface LockCallbacks {
  /** `context` is new after a renewal or another sign-in. */
  onUnlock: (context?: SessionContext) => void
}

async function findWays() {
  const { auth, session, pin, biometric } = window.kivo
  // A service that can't be reached says nothing about the sign-in: the PIN still opens.
  const staysSignedIn = auth.getSession().then(
    (context) => context !== null,
    () => true,
  )
  const [renewal, canPrompt, hasPin] = await Promise.all([
    session.renewalAvailable().catch(() => ({ available: false, method: null, due: false })),
    biometric.canPrompt().then(
      ({ available }) => available,
      () => false,
    ),
    pin.has().then(
      ({ has_pin }) => has_pin,
      () => false,
    ),
  ])
  const soon = new Promise<boolean>((resolve) => window.setTimeout(() => resolve(true), SESSION_WAIT_MS))
  return { renewal, canPrompt, hasPin, signedIn: await Promise.race([staysSignedIn, soon]), staysSignedIn }
}

type Found = Awaited<ReturnType<typeof findWays>>

/** Every way back in but the browser's, and which of them this computer has. */
export function useLock({ onUnlock }: LockCallbacks) {
  const lockout = useUnlockLockout()
  const [view, setView] = useState<'opening' | 'pin' | 'password' | 'signed_out'>('opening')
  const [ways, setWays] = useState({ pin: false, touchId: false, passwordRenews: false, renewOffered: false })
  const [noSession, setNoSession] = useState(false)
  const [endReason, setEndReason] = useState<SessionEndReason | null>(null)
  const [busy, setBusy] = useState<'touchId' | 'form' | null>(null)
  const [error, setError] = useState<string | null>(null)
  const { auth, session, pin, biometric } = window.kivo

  const signedOut = view === 'signed_out'
  const showSignedOut = (renewOffered = false) => {
    setWays((known) => ({ ...known, renewOffered }))
    setView('signed_out')
  }

  /**
   * The main process opens the lock; it refuses while a lock-out runs. If the password has shut the keys, this screen
   * stays until the start-up check shows another one.
   */
  async function doUnlock(fresh: boolean) {
    const { keysShut } = await session.unlock()
    if (!keysShut) await finish(fresh)
  }

  async function finish(fresh: boolean) {
    const context = fresh ? await auth.getSession().catch(() => null) : null
    void lockout.refresh()
    onUnlock(context ?? undefined)
  }

  async function tryBiometricUnlock(): Promise<boolean> {
    if (lockout.lockedUntil) return false
    setBusy('touchId')
    try {
      const answer = await biometric.prompt('Unlock Kivo')
      if (answer.ok) await doUnlock(answer.renewed === true)
      else if (answer.signedOut) showSignedOut()
      else if (answer.offline) setError(LOCK_COPY.renewalUnreachable)
      return answer.ok
    } catch {
      return false
    } finally {
      setBusy(null)
    }
  }

  async function handlePinUnlock(digits: string): Promise<boolean> {
    await pin.verify(digits)
    await doUnlock(false)
    return true
  }

  /** Resolves with whether the lock opened; rejects with the main process's reason. */
  async function handlePasswordUnlock(password: string): Promise<boolean> {
    if (ways.passwordRenews) {
      const { status } = await session.renewWithPassword(password)
      if (status === 'wrong_password') throw new Error('INVALID_CREDENTIALS')
      if (status === 'renewed') {
        setNoSession(false)
        await doUnlock(true)
        return true
      }
      if (noSession) {
        if (status === 'offline') throw new Error('RENEWAL_UNREACHABLE')
        setWays((known) => ({ ...known, passwordRenews: false }))
        throw new Error('No active session')
      }
    }
    await auth.verifyPassword(password)
    await doUnlock(false)
    return true
  }

  /** Resolves with whether the field should be emptied. */
  async function submit(way: 'pin' | 'password', text: string): Promise<boolean> {
    if (lockout.lockedUntil || busy) return false
    if (!text) {
      setError(way === 'pin' ? 'Enter your PIN' : 'Enter your password')
      return false
    }
    setBusy('form')
    setError(null)
    try {
      return await (way === 'pin' ? handlePinUnlock(text) : handlePasswordUnlock(text))
    } catch (failure) {
      const { text: told, wrong } = failedUnlock(way, String(failure))
      if (told) setError(told)
      else showSignedOut()
      if (wrong && (await lockout.refresh()) !== null) setError(null)
      return wrong
    } finally {
      setBusy(null)
    }
  }

  const begin = useEffectEvent(async ({ renewal, canPrompt, hasPin, signedIn, staysSignedIn }: Found) => {
    const passwordRenews = renewal.method === 'password'
    setWays({ pin: hasPin, touchId: canPrompt, passwordRenews, renewOffered: false })
    setNoSession(!signedIn)
    if (passwordRenews && (!signedIn || renewal.due)) return setView('password')
    if (!signedIn) {
      showSignedOut(renewal.available)
      if (renewal.available) await tryBiometricUnlock()
      return
    }
    if (canPrompt && (await tryBiometricUnlock())) return
    setView((shown) => (shown === 'opening' ? (hasPin ? 'pin' : 'password') : shown))
    if (await staysSignedIn) return
    setNoSession(true)
    if (passwordRenews) setView('password')
    else showSignedOut(renewal.available)
  })

  useEffect(() => {
    let wanted = true
    void findWays().then((found) => (wanted ? begin(found) : undefined))
    return () => {
      wanted = false
    }
  }, [])

  // A removed computer knows so only once it is erased.
  useEffect(() => {
    const ask = () =>
      window.kivo.session.endReason().then(
        ({ reason }) => setEndReason(reason),
        () => {},
      )
    void ask()
    return window.kivo.session.onErased(() => void ask())
  }, [signedOut])

  return {
    view,
    ways,
    noSession,
    endReason,
    busy,
    lockout,
    // A lock-out replaces any earlier error.
    error: lockout.lockedUntil ? null : error,
    clearError: () => setError(null),
    show: (next: 'pin' | 'password') => {
      setError(null)
      setView(next)
    },
    submit,
    touchId: () => {
      setError(null)
      void tryBiometricUnlock()
    },
    /** The main process has opened the lock already. */
    signedInAgain: () => void finish(true),
  }
}

export type Lock = ReturnType<typeof useLock>

/** The message for a refused try; without one, the session has ended. Only a wrong try empties the field. */
export function failedUnlock(way: 'pin' | 'password', reason: string): { text: string | null; wrong: boolean } {
  if (way === 'pin') return { text: 'Incorrect PIN', wrong: true }
  if (reason.includes('No active session')) return { text: null, wrong: false }
  if (reason.includes('PASSWORD_CHECK_UNAVAILABLE')) return { text: LOCK_COPY.checkUnavailable, wrong: true }
  if (reason.includes('RENEWAL_UNREACHABLE')) return { text: LOCK_COPY.renewalUnreachable, wrong: false }
  if (reason.includes('INVALID_CREDENTIALS') || reason.includes('UNLOCK_LOCKED_OUT'))
    return { text: 'Incorrect password', wrong: true }
  return { text: KEYS_COPY.unreachable, wrong: false }
}
