/*
 * Gives the managers of line, practice, inbox and address keys one common shape, through which the
 * vault proves a password and opens, holds, restores and clears keys. A proof tries the service's
 * wrapped copies until one opens, and reports separately when the service gave no usable answer.
 * Keys that were stored locally come back through `restore`, which returns how many were accepted
 * and 0 for a scope that was unlinked from this computer. Managers that report a skipped rotation
 * as false have it turned into an error here.
 */
import { succeeded } from '#main/core/api/succeeded.ts'
import { zero } from '#main/core/crypto/secretBytes.ts'
import { isInconclusive } from '#main/keys/keyRequest.ts'
import type { CopiesProof, HeldScopeKeys, KeyScope, ScopeKeyEntry, Unwrap } from '#main/keys/keyScope.ts'
import type { LineKeyCache } from '#main/keys/lines/lineKeyCache.ts'
import type { LineKeyManager } from '#main/keys/lines/lineKeyManagerCore.ts'
import type { WhoIsSignedIn } from '#main/keys/signedIn.ts'
import type { WrappedPrivateKey } from '#shared/account/keyApi.ts'
import { listOf, recordOf, textOrNull } from '#shared/values/read.ts'

// Adapts each key manager to the key vault's scope interface.

interface Copies {
  copies: unknown[]
  /**
   * True when the answer settles nothing. An empty `copies` then doesn't mean that the person has
   * none.
   */
  failed: boolean
}

/** Whether one of the service's copies opens under the password in question. */
function proveCopies({ copies, failed }: Copies, unwrap: Unwrap): CopiesProof {
  // A copy without a nonce or ciphertext is left out of the count, so it can't make a password
  // look wrong.
  const wrapped = copies.flatMap((copy): WrappedPrivateKey[] => {
    const [nonce, ciphertext] = [textOrNull(recordOf(copy).nonce), textOrNull(recordOf(copy).ciphertext)]
    return nonce && ciphertext ? [{ nonce, ciphertext }] : []
  })
  // Stops at the first copy that opens. Only the fact that it opened matters, so the key is zeroed
  // at once.
  const opened = wrapped.some((copy) => {
    try {
      zero(unwrap(copy))
      return true
    } catch {
      return false
    }
  })
  // `opened` is a yes or no, not a count. Of three copies, one without a nonce and two that open,
  // the result is 2 wrapped and 1 opened.
  return { wrapped: wrapped.length, opened: opened ? 1 : 0, failed }
}

export const createCopiesAt =
  (whoIsSignedIn: WhoIsSignedIn) =>
  async (path: string): Promise<Copies> => {
    const answer = await (await whoIsSignedIn())?.request(path)
    // With nobody signed in there is nothing to ask for, which counts as an empty answer and not
    // as a failure.
    if (!answer) return { copies: [], failed: false }
    const copies = succeeded(answer) ? listOf(recordOf(answer.data).wrapped_private_keys) : []
    // Terms that wait to be accepted hold the copies back, and without them a reset password would count as a new person's.
    return { copies, failed: isInconclusive(answer) || answer.status === 428 }
  }

export interface ScopeDeps {
  copies: () => Promise<Copies>
  /** An administrator took this scope from this computer; the name is its type, ":" and its id. */
  isUnlinked: (entry: string) => boolean
  /** Starts what the keys open, without waiting for it. */
  afterOpen: () => void
}

export interface LineScopeDeps extends Pick<ScopeDeps, 'isUnlinked'> {
  manager: Pick<LineKeyManager, 'fetchLineKeys' | 'openLines' | 'rotateLine'>
  cache: LineKeyCache
  whoIsSignedIn: WhoIsSignedIn
}

export function lineScope({ manager, cache, whoIsSignedIn, isUnlinked }: LineScopeDeps): KeyScope {
  return {
    type: 'line',
    prove: async (unwrap) => {
      const me = await whoIsSignedIn()
      if (!me) return { wrapped: 0, opened: 0 }
      const { copies, failed } = await manager.fetchLineKeys(me)
      // `unwrap` is awaited only after the copies were requested, so deriving the key and asking
      // the service can overlap.
      return proveCopies({ copies: copies.map((copy) => copy.wrapped_private_key), failed }, await unwrap)
    },
    open: manager.openLines,
    held: cache.entries,
    // Counts the keys that the cache didn't refuse: three keys with one refused give 2.
    restore: (lineId, keys) =>
      isUnlinked(`line:${lineId}`) ? 0 : keys.filter((key) => cache.cacheLineKeypair(lineId, key) !== 'refused').length,
    rotate: manager.rotateLine,
    clear: cache.clearCaches,
  }
}

/** What a manager of the practice, inbox or address keys offers its scope. */
interface ScopeManager {
  unlock: () => Promise<unknown>
  clear: () => void
}

export interface PracticeScopeManager extends ScopeManager {
  status: () => { practiceId: string | null; keyVersion: number | null }
  /** Copies, which the caller zeroes. */
  entries: () => ScopeKeyEntry[]
  restore: (practiceId: string, keys: ScopeKeyEntry[]) => number
  /**
   * False when no rotation took place, which the scope turns into an error.
   */
  rotateNow: () => Promise<boolean>
}

export function practiceScope(manager: PracticeScopeManager, deps: ScopeDeps): KeyScope {
  return {
    type: 'practice',
    prove: async (unwrap) => proveCopies(await deps.copies(), await unwrap),
    // If the unlock rejects, `afterOpen` isn't reached, so nothing starts that would need the
    // keys.
    open: async () => {
      await manager.unlock()
      deps.afterOpen()
    },
    held: () => heldUnder('practice', manager.status().practiceId, manager.entries),
    restore: (practiceId, keys) => (deps.isUnlinked(`practice:${practiceId}`) ? 0 : manager.restore(practiceId, keys)),
    rotate: async () => {
      if (!(await manager.rotateNow())) throw new Error('practice_key_rotate_skipped')
      // The version is read after the rotation, and is 0 if the status has none.
      return { keyVersion: manager.status().keyVersion ?? 0 }
    },
    clear: manager.clear,
  }
}

export interface InboxScopeManager extends ScopeManager {
  sub: () => string | null
  /** Copies, which the caller zeroes. */
  entries: () => ScopeKeyEntry[]
  restore: (practiceId: string, sub: string, keys: ScopeKeyEntry[]) => number
}

/**
 * There is no `rotate` here, so a caller must expect that an inbox can't be rotated.
 */
export function inboxScope(manager: InboxScopeManager, deps: ScopeDeps): KeyScope {
  return {
    type: 'inbox',
    prove: async (unwrap) => proveCopies(await deps.copies(), await unwrap),
    open: async () => {
      await manager.unlock()
      deps.afterOpen()
    },
    held: () => heldUnder('inbox', manager.sub(), manager.entries),
    // An inbox is identified by `sub`, and the practice comes as the third argument. The manager
    // takes them the other way round.
    restore: (sub, keys, practiceId) => (deps.isUnlinked(`inbox:${sub}`) ? 0 : manager.restore(practiceId, sub, keys)),
    clear: manager.clear,
  }
}

export interface AddressScopeManager extends Pick<ScopeManager, 'clear'> {
  status: () => { addresses: { scope_key_id: string | null; key_version: number | null }[] }
  /** Copies, which the caller zeroes. */
  held: () => { scope_id: string; keys: ScopeKeyEntry[] }[]
  restore: (practiceId: string, scopeKeyId: string, keys: ScopeKeyEntry[]) => number
  rotateNow: (scopeKeyId: string) => Promise<boolean>
}

/** Address keys take no part in proving the password, and the unlock doesn't wait for them: they need many requests. */
export function addressScope(
  manager: AddressScopeManager,
  { isUnlinked, startUnlock }: Pick<ScopeDeps, 'isUnlinked'> & { startUnlock: () => void },
): KeyScope {
  return {
    type: 'address',
    // Resolves without waiting for the keys, so an opened scope doesn't mean that the address keys
    // are there yet.
    open: async () => startUnlock(),
    held: () => manager.held().map((entry) => ({ ...entry, scope_type: 'address' })),
    // The unlink entry starts with `email_address`, unlike the scope's own type `address`. With
    // the type in its place, an unlinked address would not be recognised.
    restore: (scopeKeyId, keys, practiceId) =>
      isUnlinked(`email_address:${scopeKeyId}`) ? 0 : manager.restore(practiceId, scopeKeyId, keys),
    rotate: async (scopeKeyId) => {
      if (!(await manager.rotateNow(scopeKeyId))) throw new Error('address_key_rotate_skipped')
      // Looked up again after the rotation. An address that is no longer listed gives version 0.
      const address = manager.status().addresses.find((one) => one.scope_key_id === scopeKeyId)
      return { keyVersion: address?.key_version ?? 0 }
    },
    clear: manager.clear,
  }
}

/**
 * `entries` is called only when there is an id. Otherwise it would make copies of private keys
 * that no caller receives and zeroes.
 */
function heldUnder(scope_type: string, scope_id: string | null, entries: () => ScopeKeyEntry[]): HeldScopeKeys[] {
  return scope_id ? [{ scope_type, scope_id, keys: entries() }] : []
}
