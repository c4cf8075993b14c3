import type { ReactNode } from 'react'

import { canCall911, legalGateShows } from './appState.ts'
import { GateFrame } from './GateFrame.tsx'
import { LegalAcceptanceGate } from './gates/LegalAcceptanceGate.tsx'
import { PracticePicker } from './practice/PracticePicker.tsx'
import { AppShell } from './shell/AppShell.tsx'
import { LaunchScreen } from './start/LaunchScreen.tsx'
import { useStartUp } from './start/useStartUp.ts'

export function App() {
  const start = useStartUp()
  const { screen, session } = start
  const signOut = () => void start.signOut()
  const checkSession = () => void start.checkSession()
  const gated = (content: ReactNode) => (
    <GateFrame canCall={canCall911(screen.state, session !== null)}>{content}</GateFrame>
  )

  function renderContent() {
    switch (screen.state) {
      case 'loading':
        return <LaunchScreen />
      case 'practice_selection':
        return gated(
          <PracticePicker
            practices={screen.practices}
            onSelect={checkSession}
            onCancel={start.cancelPracticeSelection}
          />,
        )
      case 'ready':
        return session && <AppShell session={session} onLogout={signOut} onSessionCheck={checkSession} />
      case 'auth_required':
      case 'renew_required':
      case 'device_key_error':
      case 'session_error':
      case 'link_approval':
      case 'unlock_required':
      case 'keys_recovery':
      case 'onboarding':
        return gated(<p>{screen.state}: Not built yet</p>)
    }
  }

  return (
    <>
      {renderContent()}
      {legalGateShows(screen.state) && (
        <LegalAcceptanceGate onDecline={signOut} onAccepted={() => void start.termsAccepted()} />
      )}
    </>
  )
}
