import { linePath } from '#main/core/api/paths.ts'
import { succeeded } from '#main/core/api/succeeded.ts'
import { sameKey } from '#main/core/crypto/base64.ts'
import { zero } from '#main/core/crypto/secretBytes.ts'
import { warnOf, type LogEvent } from '#main/core/logEvent.ts'
import type { ScopeKeyEntry } from '#main/keys/keyScope.ts'
import type { SignedIn } from '#main/keys/signedIn.ts'
import type { KeyVault } from '#main/keys/vault/keyVaultCore.ts'
import { numberOrNull, recordOf, textOrNull } from '#shared/values/read.ts'

import { mayStoreCopies, type WrappingVault } from './keySalt.ts'
import type { LineKeyCache } from './lineKeyCache.ts'
import type { LineKeysAnswer, WrappedLineKey } from './lineKeyCopies.ts'

export const publicKeyOf = (line: Record<string, unknown>) =>
  textOrNull(line.public_key_b64) ?? textOrNull(line.line_public_key_b64)

export interface LineKeyImportDeps {
  signedIn: () => Promise<SignedIn>
  vault: WrappingVault & Pick<KeyVault, 'unwrap'>
  cache: LineKeyCache
  fetchLineKeys: (me: SignedIn) => Promise<LineKeysAnswer>
  selfDeclare: (lineIds: string[]) => Promise<number>
  backUpSoon: () => void
  /** Whoever approved this computer has keys from before the person's fresh start. */
  olderApproved: () => void
  info: LogEvent
  warn: LogEvent
}

/** Line keys that come from elsewhere: from another device, or from the backup under the recovery code. */
export function createLineKeyImport(deps: LineKeyImportDeps) {
  const { signedIn, vault, cache, fetchLineKeys, backUpSoon, info, warn } = deps
  /** Versions whose copy on the service is known to be under the present password. */
  const stored = new Set<string>()
  /** Versions that wait for an approval of this computer. */
  const shut = new Set<string>()
  const storedName = (lineId: string, version: number) => `${lineId}::${version}`

  async function importLineKey(
    lineId: string,
    keys: ScopeKeyEntry[],
    isApproved = false,
  ): Promise<{ kept: number; stored: number }> {
    const me = await signedIn()
    const held = new Set(cache.getAllKeypairs(lineId).map(({ version }) => version))
    const isHeld = (key: ScopeKeyEntry) => held.has(key.key_version)
    const isShut = (key: ScopeKeyEntry) => !isApproved && shut.has(storedName(lineId, key.key_version))
    if (keys.every((key) => isHeld(key) || isShut(key))) return keepAndStore(me, lineId, keys.filter(isHeld))
    const unknown = { current: null, named: new Map<number, string>(), open: [] }
    const listed = await listedKeys(me, lineId).catch(() => unknown)
    // A copy that the present password doesn't open, though it opens every later one, is from before a fresh start.
    const open = [...held, ...listed.open]
    for (const { key_version } of keys)
      if (listed.named.has(key_version) && open.length > 0 && open.every((one) => one > key_version))
        if (isApproved) deps.olderApproved()
        else shut.add(storedName(lineId, key_version))
    // Anyone who knows this computer's public key could seal a "newer" key to it, and client data would then be sealed
    // to that key.
    const welcome = keys.filter((key) => {
      if (isHeld(key) || isShut(key)) return isHeld(key)
      const { key_version, pub } = key
      if (listed.named.has(key_version)) return sameKey(pub, listed.named.get(key_version))
      return listed.current === null ? held.size === 0 : key_version < listed.current
    })
    return keepAndStore(me, lineId, welcome)
  }

  /** The public keys that the service names for a line's versions; what it says of the current one wins. */
  async function listedKeys(
    me: SignedIn,
    lineId: string,
  ): Promise<{ current: number | null; named: Map<number, string>; open: number[] }> {
    const { copies, failed } = await fetchLineKeys(me)
    if (failed) throw new Error('LINE_KEYS_UNAVAILABLE')
    const ofLine = copies.filter((copy) => copy.line_id === lineId)
    const named = new Map(ofLine.map((copy) => [copy.key_version, copy.public_key_b64]))
    const open = ofLine.filter(isOpen).map((copy) => copy.key_version)
    const answer = await me.request(linePath(lineId))
    const line = recordOf(answer.data)
    const publicKeyB64 = succeeded(answer) ? publicKeyOf(line) : null
    if (!publicKeyB64) return { current: null, named, open }
    const current = numberOrNull(line.key_version) ?? 1
    return { current, named: named.set(current, publicKeyB64), open }
  }

  function isOpen({ wrapped_private_key }: WrappedLineKey): boolean {
    try {
      zero(vault.unwrap(wrapped_private_key))
      return true
    } catch {
      return false
    }
  }

  /** Into memory, and to the service under the present password where that is known. */
  async function keepAndStore(
    me: SignedIn,
    lineId: string,
    keys: ScopeKeyEntry[],
  ): Promise<{ kept: number; stored: number }> {
    const count = { kept: 0, stored: 0 }
    let news = false
    const isStored = (key: ScopeKeyEntry) => stored.has(storedName(lineId, key.key_version))
    const mayStore = !keys.every(isStored) && (await mayStoreCopies(me.request, vault))
    for (const key of keys) {
      const { key_version, pub } = key
      const kept = cache.cacheLineKeypair(lineId, key)
      if (kept === 'refused') {
        warn('line_key_import_refused', { line_id: lineId, key_version })
        continue
      }
      count.kept += 1
      news ||= kept === 'added'
      if (!isStored(key) && mayStore) {
        const body = { ...vault.wrap(key.priv), key_version, public_key_b64: pub }
        const answer = await me.request(linePath(lineId, '/members/me/wrapped-key'), { method: 'POST', body })
        if (succeeded(answer)) {
          stored.add(storedName(lineId, key_version))
          news = true
        } else warn('line_key_copy_refused', { line_id: lineId, key_version, status: answer.status })
      }
      if (isStored(key)) count.stored += 1
    }
    if (news) {
      info('line_key_imported', { line_id: lineId, versions: keys.map((key) => key.key_version) })
      backUpSoon()
    }
    return count
  }

  async function importFromBackup(lineId: string, keys: ScopeKeyEntry[]): Promise<number> {
    if (!vault.canWrap()) throw new Error('line_key_locked')
    const me = await signedIn()
    const { named } = await listedKeys(me, lineId)
    const known = keys.filter(({ key_version, pub }) => {
      const fits = sameKey(pub, named.get(key_version))
      if (!fits) warn('line_key_backup_mismatch', { line_id: lineId, key_version })
      return fits
    })
    if (known.length === 0) return 0
    const { stored: count } = await keepAndStore(me, lineId, known)
    deps.selfDeclare([lineId]).catch(warnOf(warn, 'line_key_backup_self_declare_failed'))
    return count
  }

  return {
    importLineKey,
    importFromBackup,
    noteStored: (lineId: string, version: number) => void stored.add(storedName(lineId, version)),
    forgetStored: () => {
      stored.clear()
      shut.clear()
    },
  }
}
