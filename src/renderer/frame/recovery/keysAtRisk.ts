import { RECOVERY_COPY } from './recoveryCopy.ts'

/** Whether a new code was refused because the present one alone still opens some keys. */
export const wouldLoseKeys = (error: unknown): boolean => String(error).includes('keys_only_in_backup')

/** What the person would never read again, in words. */
export async function keysAtRisk(): Promise<string[]> {
  const [{ onlyInBackup }, lines] = await Promise.all([
    window.kivo.recoveryCodes.backupStatus(),
    window.kivo.lines.listKnown(),
  ])
  const losses = onlyInBackup.map(({ scope_type, scope_id, elsewhere }) => {
    if (scope_type === 'inbox') return RECOVERY_COPY.lostInbox
    if (elsewhere) return RECOVERY_COPY.lostElsewhere
    if (scope_type === 'practice') return RECOVERY_COPY.lostPractice
    return RECOVERY_COPY.lostLine(lines.find((line) => line.id === scope_id)?.display_name)
  })
  return [...new Set(losses)]
}
