import type { LogEvent } from '#main/core/logEvent.ts'
import { zeroEntries, zeroKeys, type HeldScopeKeys, type KeyScope, type ScopeKeyEntry } from '#main/keys/keyScope.ts'

import { createSealedCopies, parseStoreName, storeName, type SealedCopiesDeps } from './sealedCopies.ts'

const PERSIST_AFTER_MS = 250

export interface KeptKeysDeps extends SealedCopiesDeps {
  practiceId: () => Promise<string | null>
  scopes: readonly KeyScope[]
  /** Every key held now, as copies that are zeroed here. */
  held: () => HeldScopeKeys[]
  clearScopes: () => void
  mayPersist: () => boolean
  info: LogEvent
}

/** Keeps the keys of all scopes in the system's keychain, and puts them back at the next launch. */
export function createKeptKeys(deps: KeptKeysDeps) {
  const { scopes, info } = deps
  const copies = createSealedCopies(deps)
  let launchRestore: { practiceId: string; result: Promise<number>; failed: boolean } | null = null
  /** Incremented by every stop, which cancels a restore in progress. */
  let stops = 0
  /** Wipes under way, during which nothing is put back or stored. */
  let wipes = 0
  /** The copies that this run has read or written. Any other may be the last one of its key, and is never removed. */
  const known = new Set<string>()
  let persistTimer: NodeJS.Timeout | undefined
  let persistChain: Promise<unknown> = Promise.resolve()

  async function restore(): Promise<number> {
    const practiceId = await deps.practiceId()
    if (!practiceId || scopes.length === 0 || wipes > 0) return 0
    const before = launchRestore
    if (before?.practiceId === practiceId && !before.failed) return before.result
    // Another practice's keys must not be stored under this one's name.
    if (before && before.practiceId !== practiceId) deps.clearScopes()
    const run = { practiceId, result: Promise.resolve(0), failed: false }
    launchRestore = run
    run.result = restoreNow(practiceId).catch((error: unknown) => {
      run.failed = true
      info('key_vault_restore_failed', { error: String(error) })
      return 0
    })
    return run.result
  }

  async function restoreNow(practiceId: string): Promise<number> {
    const stopsBefore = stops
    const stillWanted = () => stops === stopsBefore && launchRestore?.practiceId === practiceId
    const groups = new Map<string, { scopeType: string; scopeId: string; names: string[]; keys: ScopeKeyEntry[] }>()
    for (const entry of await copies.list(practiceId)) {
      const { scopeType, scopeId, version, name, value } = entry
      try {
        const key = await copies.open(entry, value)
        const group = groups.get(`${scopeType}::${scopeId}`) ?? { scopeType, scopeId, names: [], keys: [] }
        group.keys.push(key)
        group.names.push(name)
        groups.set(`${scopeType}::${scopeId}`, group)
      } catch (error) {
        info('key_vault_restore_entry_failed', { scope_type: scopeType, version, error: String(error) })
      }
    }

    let versions = 0
    for (const { scopeType, scopeId, names, keys } of groups.values()) {
      try {
        const scope = scopes.find(({ type }) => type === scopeType)
        if (!scope) info('key_vault_restore_unknown_scope', { scope_type: scopeType })
        else if (stillWanted()) {
          keys.sort((one, other) => other.key_version - one.key_version)
          versions += scope.restore(scopeId, keys, practiceId)
          for (const name of names) known.add(name)
        }
      } catch (error) {
        info('key_vault_restore_scope_failed', { scope_type: scopeType, error: String(error) })
      } finally {
        zeroEntries(keys)
      }
    }
    if (versions > 0) info('key_vault_restored', { versions, scopes: groups.size })
    return versions
  }

  async function persistNow(): Promise<number> {
    const practiceId = await deps.practiceId()
    if (!practiceId || wipes > 0 || !deps.mayPersist()) return 0
    await restore()
    const existing = await copies.list(practiceId)
    const existingNames = new Set(existing.map(({ name }) => name))
    if (launchRestore?.practiceId !== practiceId) return 0

    const held = deps.held()
    const reported = new Set(held.map((entry) => entry.scope_type))
    const names = held.flatMap(({ scope_type: scopeType, scope_id: scopeId, keys }) =>
      keys.map((key) => ({ key, name: { practiceId, scopeType, scopeId, version: key.key_version } })),
    )
    const wanted = new Set(names.map(({ name }) => storeName(name)))
    const missing = names
      .filter(({ name }) => parseStoreName(storeName(name)) && !existingNames.has(storeName(name)))
      .map(({ name, key }) => copies.prepare(name, key))
    zeroKeys(held)

    try {
      for (const { name, write } of missing) {
        await write()
        known.add(name)
      }
      for (const { name, scopeType } of existing)
        if (!wanted.has(name) && reported.has(scopeType) && known.has(name)) await copies.remove(name)
    } finally {
      for (const { drop } of missing) drop()
    }
    if (missing.length > 0) info('key_vault_persisted', { written: missing.length, held: wanted.size })
    return missing.length
  }

  function persist(): Promise<number> {
    const run = persistChain.then(persistNow).catch((error: unknown) => {
      info('key_vault_persist_failed', { error: String(error) })
      return 0
    })
    persistChain = run
    return run
  }

  function changed(): void {
    persistTimer ??= setTimeout(() => {
      persistTimer = undefined
      void persist()
    }, PERSIST_AFTER_MS)
  }

  /** Stores at once what `changed` would have stored in a moment. */
  async function flush(): Promise<void> {
    if (persistTimer) {
      clearTimeout(persistTimer)
      persistTimer = undefined
      void persist()
    }
    await persistChain
  }

  function stop(): void {
    stops += 1
    clearTimeout(persistTimer)
    persistTimer = undefined
  }

  /** Removes every practice's copies, and returns how many. */
  async function wipe(): Promise<number> {
    launchRestore = null
    wipes += 1
    try {
      await persistChain
      known.clear()
      let [removed, kept] = [0, 0]
      for (const { name } of await copies.list()) {
        // One entry that can't be deleted must not stop the others from being deleted.
        await copies.remove(name).then(
          () => (removed += 1),
          () => (kept += 1),
        )
      }
      if (kept > 0) throw new Error('key_vault_wipe_incomplete')
      return removed
    } finally {
      wipes -= 1
    }
  }

  return {
    restore,
    /** The keychain may hold keys that it failed to list. */
    mayHoldMore: () => launchRestore?.failed === true,
    persist,
    changed,
    flush,
    stop,
    wipe,
  }
}
