import type { SessionContext } from '#shared/session.ts'

export interface AppShellProps {
  session: SessionContext
  onLogout: () => void
  /** Runs the start-up check again. */
  onSessionCheck: () => void
}

export const AppShell = ({ session }: AppShellProps) => <main>{session.user_email}: Not built yet</main>
