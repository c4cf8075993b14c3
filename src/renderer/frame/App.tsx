/*
 * Turns the state that useStartUp reports into the one screen that fills the window, and keeps
 * calls, updates, terms and notices mounted beside it. The screens' callbacks lead back into the
 * start-up, often through checkSession, and the state that comes out of it picks the next screen.
 * A failed start with a matching computer trouble goes before the switch in renderContent, and so
 * does an onboarding step that isn't complete. Whether 911 can be called is worked out once per
 * render and handed to both the gate frames and the terms dialog.
 */
import { useEffect, useLayoutEffect, useState, type ReactNode } from 'react'

import { ONBOARDING_STEP } from '#renderer/onboarding/gate/stepCopy.ts'
import { useOnboardingState } from '#renderer/onboarding/gate/useOnboardingState.ts'
import { keepsNothingUp } from '#shared/account/computerTrouble.ts'
import { beforeLeaving } from '#ui/beforeLeaving.ts'

import { canCall911, isSignedOut, legalGateShows, ringsAt } from './appState.ts'
import { GateFrame } from './GateFrame.tsx'
import { LegalAcceptanceGate } from './gates/LegalAcceptanceGate.tsx'
import { LinkApprovalScreen } from './link/LinkApprovalScreen.tsx'
import { LockScreen } from './lock/LockScreen.tsx'
import { PracticePicker } from './practice/PracticePicker.tsx'
import { pages, parts } from './routes.tsx'
import { AppShell } from './shell/AppShell.tsx'
import { PROVIDERS } from './shell/feature.ts'
import { watchLock } from './shell/lockWatch.ts'
import { navRequests } from './shell/navRequests.ts'
import { Part } from './shell/Part.tsx'
import { PartGuard } from './shell/PartGuard.tsx'
import { AppGuard } from './start/AppGuard.tsx'
import { GetStartedPage } from './start/GetStartedPage.tsx'
import { LaunchDone } from './start/LaunchDone.tsx'
import { LaunchScreen } from './start/LaunchScreen.tsx'
import { SignOutNotice } from './start/SignOutNotice.tsx'
import type { StartCalls } from './start/startCalls.ts'
import { DeviceKeyError, SessionError } from './start/StartProblem.tsx'
import { useSignOut } from './start/useSignOut.ts'
import { useStartUp } from './start/useStartUp.ts'
import { TroubleBanner } from './trouble/TroubleBanner.tsx'
import { TroubleScreen } from './trouble/TroubleScreen.tsx'
import { useComputerTroubles } from './trouble/useComputerTroubles.ts'
import { removeEarlyUnlock } from './unlock/earlyUnlock.ts'
import { KeyRecoveryScreen } from './unlock/KeyRecoveryScreen.tsx'
import { KeysShutProvider } from './unlock/KeysShutProvider.tsx'
import { UnlockScreen } from './unlock/UnlockScreen.tsx'

/**
 * The wait after the launch, in milliseconds, that keeps the slow first date formatting out of the
 * first screen's way.
 */
const FIRST_DATE_MS = 200

/** The root of the screens: shows the one that the start-up has come to. */
export function App({ getSession }: { getSession: StartCalls['getSession'] }) {
  const start = useStartUp(getSession)
  // The screens sign out through this hook instead of calling start.handleLogout, so that
  // SignOutNotice can show how far it has come and offer to sign out anyway.
  const { step: signOutStep, signOut, signOutAnyway, dismiss } = useSignOut(start.handleLogout)
  useEffect(() => navRequests.listen(), [])
  useEffect(() => watchLock(), [])
  useEffect(() => {
    const { onQuitting, readyToQuit } = window.kivo.system
    // readyToQuit is called only after beforeLeaving has resolved, so the work that has to end
    // before the window goes isn't cut short.
    return onQuitting(() => void beforeLeaving().then(readyToQuit))
  }, [])
  useEffect(() => {
    // The shell can't draw without its providers, so they load while the person is still unlocking.
    for (const name of PROVIDERS) parts[name].preload()
    // It has to be listening when the first "Call" is pressed.
    parts.CallOverlay.preload()
  }, [])
  const { screen, session } = start
  /** The practice that got its first line in the setup. */
  const [withFirstLine, setWithFirstLine] = useState<string | null>(null)
  const onboarding = useOnboardingState(session)
  // A boolean rather than the state itself, so the effects that depend on it run when 'loading'
  // ends and not again at each later change of screen.
  const launched = screen.state !== 'loading'
  useEffect(() => {
    // The first page loads while the password is being typed, but not at the cost of the launch.
    if (!launched) return
    pages.TodayPage.preload()
    // The first date that is written takes longer than all others together.
    const timer = window.setTimeout(() => new Date().toLocaleDateString('en-US'), FIRST_DATE_MS)
    return () => window.clearTimeout(timer)
  }, [launched])
  // A layout effect runs once the new screen is in the DOM but before the browser paints, so the
  // early unlock disappears in the same frame in which the real screen appears.
  useLayoutEffect(() => {
    if (launched) removeEarlyUnlock()
  }, [launched])
  // Takes no arguments and drops the promise, so it can serve as a plain callback for screens that
  // report different things.
  const checkSession = () => void start.checkSession()

  const health = useComputerTroubles({ restart: checkSession, signOut })
  const startFailed = screen.state === 'session_error' || screen.state === 'device_key_error'
  // Only a failed start lets a trouble take the whole window: the first one for which
  // keepsNothingUp is false. In other states this stays undefined and the troubles go to the
  // banner.
  const blocking = startFailed ? health.troubles.find((trouble) => !keepsNothingUp(trouble)) : undefined

  // The practice's id is compared, not a flag: a line brought for practice A doesn't count once
  // the session belongs to practice B. Without a session the result is false whatever the
  // comparison gives.
  const canCall = canCall911(screen.state, session !== null, withFirstLine === session?.practice_id)
  const gated = (content: ReactNode) => <GateFrame canCall={canCall}>{content}</GateFrame>

  function renderContent() {
    if (blocking)
      return gated(<TroubleScreen {...health} trouble={blocking} onRetry={checkSession} onLogout={signOut} />)
    const opened = screen.state === 'onboarding' || screen.state === 'ready'
    // This stands before the switch, so neither the setup nor the shell is mounted until the step
    // is 'complete'. The earlier states, such as unlocking, pass by it.
    if (ONBOARDING_STEP.step !== 'complete' && opened && session)
      return gated(
        <Part
          name="OnboardingGate"
          props={{
            step: ONBOARDING_STEP,
            session,
            loading: onboarding.loading,
            // The refresh waits for the session check, so it follows the outcome of that check
            // instead of racing it.
            onComplete: () => void start.checkSession().then(onboarding.refresh),
          }}
        />,
      )
    // There is a case for each AppState and no default; a state added without a case would leave
    // the window empty.
    switch (screen.state) {
      // This screen and the next two come without a GateFrame: canCall911 is false in their
      // states, so there would be no call to offer at the foot.
      case 'loading':
        return <LaunchScreen />
      case 'auth_required':
        return <GetStartedPage handledFlow={start.handledFlow} onSuccess={start.signedIn} />
      case 'renew_required':
        return <LockScreen userEmail="" keepDrafts onUnlock={checkSession} onSignOut={signOut} />
      case 'device_key_error':
        return gated(<DeviceKeyError onRetry={checkSession} onLogout={signOut} />)
      case 'session_error':
        return gated(<SessionError onRetry={checkSession} onLogout={signOut} />)
      // The frame stays although 911 is off here, because no practice has been chosen yet to call
      // for.
      case 'practice_selection':
        return gated(
          <PracticePicker
            practices={screen.practices}
            onSelect={checkSession}
            onCancel={start.cancelPracticeSelection}
          />,
        )
      case 'link_approval':
        return gated(
          <LinkApprovalScreen
            why={screen.why}
            recoveryRequired={screen.recoveryRequired}
            onLinked={() => void start.openUnlocked()}
            onLogout={signOut}
          />,
        )
      case 'unlock_required':
        return gated(
          <UnlockScreen
            email={session?.user_email ?? ''}
            onUnlock={(password) => void start.handleUnlock(password)}
            onLogout={signOut}
            loading={start.unlocking}
            error={start.unlockError}
          />,
        )
      case 'keys_recovery':
        return gated(
          <KeyRecoveryScreen
            state={screen.recovery}
            onDone={start.openShell}
            onContinue={start.openWithoutKeys}
            onLogout={signOut}
          />,
        )
      case 'onboarding':
        return (
          session && (
            <GateFrame canCall={canCall} fills>
              <Part
                name="OnboardingWizard"
                props={{
                  session,
                  // Turns canCall on while the state is still 'onboarding', so 911 works for the
                  // rest of the setup.
                  onLine: () => setWithFirstLine(session.practice_id),
                  onComplete: checkSession,
                  onLogout: signOut,
                }}
              />
            </GateFrame>
          )
        )
      case 'ready':
        return (
          session && (
            <KeysShutProvider shut={screen.keysShut === true} onRecover={start.openUnlocked}>
              <AppShell session={session} storedLines={screen.lines} onLogout={signOut} onSessionCheck={checkSession} />
            </KeysShutProvider>
          )
        )
    }
  }

  // The siblings of renderContent keep their place in the tree when the screen changes. From
  // 'unlock_required' to 'ready', for example, ringsAt is true on both sides, so RingService isn't
  // remounted in between.
  return (
    <>
      <Part name="CallControls" props={{}} />
      {ringsAt(screen.state, start.ringOnly) && <Part name="RingService" props={{}} />}
      {/* A screen that breaks leaves the ring service running. */}
      <AppGuard>{renderContent()}</AppGuard>
      {legalGateShows(screen.state) && (
        <PartGuard label="The review of updated terms">
          <LegalAcceptanceGate
            canCall={canCall}
            onDecline={signOut}
            onAccepted={() => void start.runAfterLegalAccepted()}
          />
        </PartGuard>
      )}
      <Part name="UpdateRequiredGate" props={{ signedIn: !isSignedOut(screen.state) }} />
      <Part name="UpdateToasts" props={{}} />
      <Part name="RingOnlyStoppedBanner" props={{}} />
      {!blocking && <TroubleBanner {...health} />}
      <SignOutNotice step={signOutStep} onDismiss={dismiss} onSignOutAnyway={signOutAnyway} />
      <LaunchDone state={screen.state} />
    </>
  )
}
