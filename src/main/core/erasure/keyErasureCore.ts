import type { DeviceRowSnapshot } from '#main/core/device/deviceRowsStore.ts'
import type { LogEvent } from '#main/core/logEvent.ts'
import { KEYCHAIN_SERVICE, MASTER_KEY_PREFIX, type Keychain } from '#main/core/secrets/keychainCore.ts'
import { SCOPE_KEY_PREFIX } from '#main/core/secrets/keychainCore.ts'
import { ONBOARDING_PRACTICE } from '#shared/account/session.ts'

export interface KeyErasureDeps {
  keychain: Pick<Keychain, 'deletePassword' | 'findCredentials'>
  forgetPracticeKeys: (practiceId: string) => void
  compactDatabase: () => void
  snapshotDeviceRows: () => DeviceRowSnapshot
  recreateDatabase: (keep: DeviceRowSnapshot) => void
  info: LogEvent
  warn: LogEvent
}

/** Without its keys, whatever is left of a practice on this computer, in free pages or backups, is unreadable. */
export function createKeyErasure(deps: KeyErasureDeps) {
  const { keychain, info, warn } = deps

  /** Rejects when the keychain can't be listed. */
  async function practicesWithKeys(): Promise<string[]> {
    const practices = new Set<string>()
    for (const { account } of await keychain.findCredentials(KEYCHAIN_SERVICE)) {
      if (account.startsWith(MASTER_KEY_PREFIX)) practices.add(account.slice(MASTER_KEY_PREFIX.length))
      if (account.startsWith(SCOPE_KEY_PREFIX)) {
        practices.add(account.slice(SCOPE_KEY_PREFIX.length).split('::')[0] ?? '')
      }
    }
    return [...practices].filter((id) => id !== '' && id !== ONBOARDING_PRACTICE)
  }

  /**
   * Never rejects; the answer says whether every step succeeded. "revoke" makes the database anew with the device rows
   * given, or with those that it holds now.
   */
  async function cryptoErase(
    practiceIds: string[],
    mode: 'signout' | 'revoke',
    keep?: DeviceRowSnapshot,
  ): Promise<{ ok: boolean }> {
    const practices = [...new Set(practiceIds.filter(Boolean))]
    let ok = true
    const attempt = async <T>(name: string, practiceId: string | undefined, work: () => T | Promise<T>) => {
      try {
        return await work()
      } catch {
        ok = false
        warn('crypto_erase_failed', { practice_id: practiceId ?? null, step: name })
        return null
      }
    }

    const entries = await attempt('list_keys', practices[0], () => keychain.findCredentials(KEYCHAIN_SERVICE))
    for (const id of practices) {
      const remove = (account: string) => () => keychain.deletePassword(KEYCHAIN_SERVICE, account)
      await attempt('delete_master_key', id, remove(MASTER_KEY_PREFIX + id))
      for (const { account } of entries ?? []) {
        if (account.startsWith(`${SCOPE_KEY_PREFIX}${id}::`)) await attempt('delete_scope_key', id, remove(account))
      }
      deps.forgetPracticeKeys(id)
    }
    if (mode === 'signout') await attempt('compact_database', practices[0], deps.compactDatabase)
    else {
      await attempt('recreate_database', practices[0], () => deps.recreateDatabase(keep ?? deps.snapshotDeviceRows()))
    }
    if (ok) info('crypto_erased', { practices: practices.length, mode })
    return { ok }
  }

  return { practicesWithKeys, cryptoErase }
}
