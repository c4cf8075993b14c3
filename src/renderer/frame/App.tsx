import { useEffect, type ReactNode } from 'react'

import { canCall911, legalGateShows } from './appState.ts'
import { GateFrame } from './GateFrame.tsx'
import { LegalAcceptanceGate } from './gates/LegalAcceptanceGate.tsx'
import { LinkApprovalScreen } from './link/LinkApprovalScreen.tsx'
import { LockScreen } from './lock/LockScreen.tsx'
import { PracticePicker } from './practice/PracticePicker.tsx'
import { AppShell } from './shell/AppShell.tsx'
import { navRequests } from './shell/navRequests.ts'
import { GetStartedPage } from './start/GetStartedPage.tsx'
import { LaunchDone } from './start/LaunchDone.tsx'
import { LaunchScreen } from './start/LaunchScreen.tsx'
import { OnboardingWizard } from './start/OnboardingWizard.tsx'
import { SignOutNotice } from './start/SignOutNotice.tsx'
import type { StartCalls } from './start/startCalls.ts'
import { DeviceKeyError, SessionError } from './start/StartProblem.tsx'
import { useSignOut } from './start/useSignOut.ts'
import { useStartUp } from './start/useStartUp.ts'
import { KeyRecoveryScreen } from './unlock/KeyRecoveryScreen.tsx'
import { UnlockScreen } from './unlock/UnlockScreen.tsx'

/** The root of the screens: shows the one that the start-up has come to. */
export function App({ getSession }: { getSession: StartCalls['getSession'] }) {
  const start = useStartUp(getSession)
  const { step: signOutStep, signOut, dismiss } = useSignOut(start.handleLogout)
  useEffect(() => navRequests.listen(), [])
  const { screen, session } = start
  const checkSession = () => void start.checkSession()

  const canCall = canCall911(screen.state, session !== null)
  const gated = (content: ReactNode) => <GateFrame canCall={canCall}>{content}</GateFrame>

  function renderContent() {
    switch (screen.state) {
      case 'loading':
        return <LaunchScreen />
      case 'auth_required':
        return <GetStartedPage heardFlow={start.heardFlow} onSuccess={start.signedIn} />
      case 'renew_required':
        return <LockScreen userEmail="" keepDrafts onUnlock={checkSession} onSignOut={signOut} />
      case 'device_key_error':
        return gated(<DeviceKeyError onRetry={checkSession} onLogout={signOut} />)
      case 'session_error':
        return gated(<SessionError onRetry={checkSession} onLogout={signOut} />)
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
        return gated(<KeyRecoveryScreen state={screen.recovery} onDone={start.openShell} onLogout={signOut} />)
      case 'onboarding':
        return gated(<OnboardingWizard onLogout={signOut} />)
      case 'ready':
        return session && <AppShell session={session} onLogout={signOut} onSessionCheck={checkSession} />
    }
  }

  return (
    <>
      {renderContent()}
      {legalGateShows(screen.state) && (
        <LegalAcceptanceGate
          canCall={canCall}
          onDecline={signOut}
          onAccepted={() => void start.runAfterLegalAccepted()}
        />
      )}
      <SignOutNotice step={signOutStep} onDismiss={dismiss} />
      <LaunchDone state={screen.state} />
    </>
  )
}
