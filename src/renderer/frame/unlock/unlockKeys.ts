import { KEYS_COPY } from './keysCopy.ts'

/**
 * Opens the keys with the password, and resolves with whether that also renewed the session. Rejects with the main
 * process's reason; later steps may fail without harm.
 */
export async function unlockKeys(password: string): Promise<boolean> {
  const { lineKeys, session } = window.kivo
  await lineKeys.initialize(password)
  const renewal = await session.renewWithPassword(password).catch(() => null)
  await session.unlock().catch(() => {})
  return renewal?.status === 'renewed'
}

export const isWrongPassword = (error: unknown): boolean => /INVALID_PASSWORD|UNLOCK_LOCKED_OUT/.test(String(error))

export const unlockErrorText = (error: unknown): string =>
  String(error).includes('KEY_SALT_UNAVAILABLE')
    ? KEYS_COPY.unreachable
    : 'Incorrect password or key error. Please try again.'

export async function refreshLines(): Promise<void> {
  const { lines, lineSync } = window.kivo
  await lines.refresh().catch(() => {})
  for (const { id } of await lines.list()) void lineSync.sync(id).catch(() => {})
}
