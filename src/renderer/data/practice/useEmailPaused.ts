import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { isEmailPaused } from '#shared/email/emailSettings.ts'

/** Undefined while nobody can tell. */
export async function readEmailPaused(): Promise<boolean | undefined> {
  const email = await window.kivo.emailSettings.get().catch(() => null)
  return email?.state === 'ok' ? isEmailPaused(email.settings) : undefined
}

/** Whether Kivo has stopped the practice's email. Undefined while nobody can tell. */
export const useEmailPaused = (): boolean | undefined =>
  useLoad({
    key: ['email', 'paused'],
    load: async () => (await readEmailPaused()) ?? null,
    live: { pollMs: false },
  }).data ?? undefined
