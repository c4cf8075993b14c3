import { readSettingsSnapshot } from '#shared/settingsSnapshot.ts'

/** For the list with which a new practice starts: null where e-mail isn't offered, or nobody can tell. */
export async function emailFact(): Promise<{ setUp: boolean } | null> {
  const snapshot = await window.kivo.settings.getSnapshot().catch(() => null)
  if (!readSettingsSnapshot(snapshot).flags.email_enabled) return null
  const answer = await window.kivo.emailSettings.get().catch(() => null)
  return answer?.state === 'ok' ? { setUp: answer.settings.status !== 'not_set_up' } : null
}
