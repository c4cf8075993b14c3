/*
 * Collects the keys of the inbox, practice and line managers into one list of scopes for the
 * backup, and deals the scopes of an opened backup back to the managers. Both ways use the same
 * scope form, in which the type picks the manager and the id tells lines apart.
 */
import type { LogEvent } from '#main/core/logEvent.ts'
import type { InboxKeyManager } from '#main/keys/inbox/inboxKeyManagerCore.ts'
import type { LineKeyOperations } from '#main/keys/keyOperations.ts'
import type { HeldScopeKeys } from '#main/keys/keyScope.ts'
import type { PracticeKeyManager } from '#main/keys/practice/practiceKeyManagerCore.ts'

export interface BackedUpKeys {
  inboxKeys: Pick<InboxKeyManager, 'sub' | 'ready' | 'entries' | 'importFromBackup'>
  practiceKeys: Pick<PracticeKeyManager, 'status' | 'entries' | 'importFromBackup'>
  lineKeys: Pick<LineKeyOperations, 'backupEntries' | 'importFromBackup'>
}

/** Copies of every key that the backup holds, which the caller zeroes. */
export function heldForBackup({ inboxKeys, practiceKeys, lineKeys }: BackedUpKeys): HeldScopeKeys[] {
  // Without a sub or a practiceId there is no id to file the keys under, so that scope is left
  // out.
  const [sub, { practiceId }] = [inboxKeys.sub(), practiceKeys.status()]
  const scopes = [
    ...(sub ? [{ scope_type: 'inbox', scope_id: sub, keys: inboxKeys.entries() }] : []),
    ...(practiceId ? [{ scope_type: 'practice', scope_id: practiceId, keys: practiceKeys.entries() }] : []),
    ...lineKeys.backupEntries(),
  ]
  // An empty list therefore means that no key is held at all, which replaceBackup answers with
  // "locked" instead of storing an empty backup.
  return scopes.filter(({ keys }) => keys.length > 0)
}

export interface RestoredScopes {
  /** Of how many scopes at least one key was stored. */
  restored: number
  /** Those that can be tried again. */
  failed: HeldScopeKeys[]
}

/** Hands each scope to its own manager. */
export async function restoreFromBackup(
  scopes: readonly HeldScopeKeys[],
  { inboxKeys, practiceKeys, lineKeys }: BackedUpKeys,
  warn: LogEvent,
): Promise<RestoredScopes> {
  const result: RestoredScopes = { restored: 0, failed: [] }
  for (const scope of scopes) {
    const { scope_type, scope_id, keys } = scope
    // Caught per scope, so one failure doesn't keep the later scopes from being stored.
    try {
      const stored =
        scope_type === 'inbox'
          ? await inboxKeys.importFromBackup(keys)
          : scope_type === 'practice'
            ? await practiceKeys.importFromBackup(keys)
            : await lineKeys.importFromBackup(scope_id, keys)
      // A scope whose import stores nothing without throwing counts neither as restored nor as
      // failed, so it isn't tried again.
      if (stored > 0) result.restored += 1
    } catch (error) {
      result.failed.push(scope)
      warn('key_backup_scope_restore_failed', { scope_type, error: String(error) })
    }
  }
  return result
}
