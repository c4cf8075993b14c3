import { readSettingsSnapshot } from '#shared/account/settingsSnapshot.ts'
import { isEmailPaused } from '#shared/email/emailSettings.ts'

export interface EmailFact {
  setUp: boolean
  isPaused: boolean
}

/** For the list with which a new practice starts: null where e-mail isn't offered, or nobody can tell. */
export async function emailFact(): Promise<EmailFact | null> {
  const snapshot = await window.kivo.settings.getSnapshot().catch(() => null)
  if (!readSettingsSnapshot(snapshot).flags.email_enabled) return null
  const answer = await window.kivo.emailSettings.get().catch(() => null)
  if (answer?.state !== 'ok') return null
  return { setUp: answer.settings.status !== 'not_set_up', isPaused: isEmailPaused(answer.settings) }
}
