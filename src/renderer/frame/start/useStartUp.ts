import { startTransition, useEffect, useEffectEvent, useState } from 'react'

import { telnyxBridge } from '#renderer/calls/client/telnyxBridge.ts'
import { whenNoCallRuns } from '#renderer/calls/client/useActiveCall.ts'
import { ringLines } from '#renderer/calls/ring/ringLines.ts'
import { usePageEvent } from '#renderer/data/kept/pageEvents.ts'
import { resetPage } from '#renderer/data/kept/resets.ts'
import { isBeforeShell, practiceSelectionAllowed } from '#renderer/frame/appState.ts'
import { isWrongPassword, refreshLines, unlockErrorText, unlockKeys } from '#renderer/frame/unlock/unlockKeys.ts'
import type { SessionContext } from '#shared/account/session.ts'
import { beforeLeaving } from '#ui/beforeLeaving.ts'
import { createLatest } from '#ui/createLatest.ts'

import { practiceSelection, decideOpened, decideStart, failedState, type StartScreen } from './decideStart.ts'
import { startCalls, type StartCalls } from './startCalls.ts'

const RECHECK_MS = 30_000

/** Holds which screen fills the window, and everything that changes it. */
export function useStartUp(getSession: StartCalls['getSession']) {
  const [screen, setScreen] = useState<StartScreen>({ state: 'loading' })
  const [session, setSession] = useState<SessionContext | null>(null)
  const [ringOnly, setRingOnly] = useState(false)
  const [handledFlow, setHandledFlow] = useState<string | null>(null)
  const [unlocking, setUnlocking] = useState(false)
  const [unlockError, setUnlockError] = useState<string | null>(null)
  // A slow older check never overwrites what came after it, a sign-out for instance.
  const [startRun] = useState(createLatest)
  const { state } = screen

  function show(next: StartScreen) {
    startRun()
    setScreen(next)
  }

  function enter(next: StartScreen) {
    // Keys that were open may have been shut since, and the pages still hold what they read.
    if (next.state === 'keys_recovery') resetPage({ samePractice: true })
    // In pieces, so that what the shell asks for first is read while the rest of it is drawn. The screen for the password
    // comes at once: it takes over what has been typed.
    if (next.state === 'ready') startTransition(() => setScreen(next))
    else setScreen(next)
  }

  function check() {
    const isLatest = startRun()
    return decideStart({ ...startCalls, getSession }).then((started) => {
      if (!isLatest()) return
      setSession(started.session)
      setRingOnly(started.ringOnly)
      enter(started.screen)
    })
  }

  async function openUnlocked() {
    if (!session) return checkSession()
    const isLatest = startRun()
    const next = await decideOpened(startCalls, session).catch((error: unknown) => ({ state: failedState(error) }))
    if (isLatest()) enter(next)
  }

  function checkSession() {
    setScreen({ state: 'loading' })
    return check()
  }

  /** If the session has ended since the screen appeared, no password can help. */
  async function checkUnlessSignedIn() {
    const stays = await startCalls.getSession().catch(() => session)
    if (!stays) await checkSession()
  }

  /** The shell warns before the sign-in ends, and locks then. */
  async function takeRenewedSession() {
    const renewed = await startCalls.getSession().catch(() => null)
    if (renewed) setSession(renewed)
  }

  async function handleUnlock(password: string) {
    const isLatest = startRun()
    setUnlocking(true)
    setUnlockError(null)
    try {
      if (await unlockKeys(password)) await takeRenewedSession()
      // A check that began meanwhile may have found the keys still closed.
      await (isLatest() ? openUnlocked() : check())
      void refreshLines().catch(() => {})
    } catch (error) {
      setUnlockError(unlockErrorText(error))
      if (!isWrongPassword(error)) void checkUnlessSignedIn()
    }
    // Not before the shell is there.
    startTransition(() => setUnlocking(false))
  }

  /** Rejects when this computer could not sign out; the screen then stays. */
  async function handleLogout() {
    const { auth, callManager } = window.kivo
    await beforeLeaving()
    await callManager.end().catch(() => {})
    telnyxBridge.destroy()
    await auth.cancelFlow().catch(() => {})
    try {
      await auth.logout()
    } catch (error) {
      ringLines.restart()
      throw error
    }
    // A reload of the lines may have logged them in again meanwhile.
    telnyxBridge.destroy()
    resetPage()
    setSession(null)
    setRingOnly(false)
    show({ state: 'auth_required' })
  }

  /** Without reloading the page, which a busy browser may leave undone while clients' data is still on it. */
  function startOver() {
    telnyxBridge.destroy()
    resetPage()
    setSession(null)
    setRingOnly(false)
    void checkSession()
  }
  usePageEvent('kivo:erased', startOver)

  function signedIn(flowId: string) {
    setHandledFlow(flowId)
    void checkSession()
  }

  function cancelPracticeSelection() {
    void window.kivo.auth.cancelFlow().catch(() => {})
    show({ state: 'auth_required' })
  }

  /** The screen stays during the check: someone may be typing their password there already. */
  async function runAfterLegalAccepted() {
    if (state === 'ready') return
    await window.kivo.auth.upgradeSession().catch(() => {})
    await check()
  }

  const practiceSelectionIfOpen = useEffectEvent(async () => {
    const lock = await window.kivo.session.isLocked().catch(() => null)
    if (!practiceSelectionAllowed(state, lock?.locked !== false)) return
    const isLatest = startRun()
    const picker = await practiceSelection(startCalls)
    if (picker && isLatest()) setScreen(picker)
  })
  /** The picker takes the place of the shell, and choosing a practice would end the call. */
  const practiceSelectionAfterCall = useEffectEvent(async () => {
    await whenNoCallRuns()
    await practiceSelectionIfOpen()
  })
  const previousSignedOut = useEffectEvent(() => {
    telnyxBridge.destroy()
    setRingOnly(false)
    resetPage()
  })
  const idleLockLifted = useEffectEvent(async () => {
    const approval = await startCalls.approvalStatus().catch(() => null)
    if (approval?.practiceRequired) await practiceSelectionAfterCall()
  })
  /** The shell has its own lock screen for this; before it, only a new check leads on. */
  const sessionEnded = useEffectEvent(() => {
    if (isBeforeShell(state)) void checkSession()
  })
  const checkQuietly = useEffectEvent(check)

  useEffect(() => {
    void checkQuietly()
    const { auth, session: lock } = window.kivo
    const removers = [
      auth.onPreviousSignedOut(() => previousSignedOut()),
      auth.onPracticeRequired(() => void practiceSelectionAfterCall()),
      lock.onLocked((reason) => reason === 'session_ended' && sessionEnded()),
      lock.onUnlocked(() => void idleLockLifted()),
    ]
    return () => {
      for (const remove of removers) remove()
    }
  }, [])

  // After a failed check the work goes on by itself as soon as the service answers or this computer's fault is over.
  useEffect(() => {
    if (state !== 'session_error' && state !== 'device_key_error') return
    const again = () => void checkQuietly()
    const timer = window.setInterval(again, RECHECK_MS)
    window.addEventListener('online', again)
    const stopListening = window.kivo.computerHealth.onChange(again)
    return () => {
      stopListening()
      window.clearInterval(timer)
      window.removeEventListener('online', again)
    }
  }, [state])

  return {
    screen,
    session,
    ringOnly,
    unlocking,
    unlockError,
    checkSession,
    openUnlocked,
    handleUnlock,
    handleLogout,
    signedIn,
    handledFlow,
    cancelPracticeSelection,
    runAfterLegalAccepted,
    openShell: () => show({ state: 'ready' }),
    openWithoutKeys: () => show({ state: 'ready', keysShut: true }),
  }
}
