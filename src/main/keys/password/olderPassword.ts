/*
 * Gives a person back the keys that were wrapped under a forgotten password, once they remember
 * it. shutCopies collects the wrapped copies from the service and keeps those that the vault can't
 * unwrap; open tries the old password on them and stores what opens under the present one. It
 * derives from the present salt and those that keepSalt has stored, so a copy made under a salt
 * that was never kept stays shut.
 */
import { succeeded } from '#main/core/api/succeeded.ts'
import { fromB64 } from '#main/core/crypto/base64.ts'
import { decryptField, type PasswordKey } from '#main/core/crypto/lineCrypto.ts'
import { zero } from '#main/core/crypto/secretBytes.ts'
import type { MetaStore } from '#main/core/database/metaStore.ts'
import type { LogEvent } from '#main/core/logEvent.ts'
import type { RestoredScopes } from '#main/keys/backup/backedUpScopes.ts'
import { isInconclusive } from '#main/keys/keyRequest.ts'
import { zeroKeys, type HeldScopeKeys } from '#main/keys/keyScope.ts'
import { KEY_SALT_UNAVAILABLE, readKeySalt } from '#main/keys/lines/keySalt.ts'
import type { LineKeysAnswer } from '#main/keys/lines/lineKeyCopies.ts'
import { keyCopiesFromApi } from '#main/keys/scopeKeys.ts'
import type { SignedIn, WhoIsSignedIn } from '#main/keys/signedIn.ts'
import type { DeviceSigning } from '#main/keys/signing/deviceSigningCore.ts'
import type { KeyVault } from '#main/keys/vault/keyVaultCore.ts'
import type { KeyCopy, WrappedPrivateKey } from '#shared/account/keyApi.ts'
import type { KeyBackupAnswer } from '#shared/account/keyBackup.ts'
import { listOf, recordOf, textOf } from '#shared/values/read.ts'

export interface OlderPasswordDeps {
  whoIsSignedIn: WhoIsSignedIn
  fetchLineKeys: (me: SignedIn) => Promise<LineKeysAnswer>
  derive: (password: string, salt: Uint8Array) => Promise<PasswordKey>
  vault: Pick<KeyVault, 'canWrap' | 'unwrap' | 'wrap'>
  rootRewrap: Pick<DeviceSigning, 'prepareRootRewrap' | 'commitRootRewrap'>
  /** Stores keys again, under the present password. */
  restoreScopes: (scopes: HeldScopeKeys[]) => Promise<RestoredScopes>
  reopen: () => Promise<unknown>
  meta: Pick<MetaStore, 'get' | 'set'>
  warn: LogEvent
}

/**
 * Holds a JSON list of salts, newest first and without duplicates: keeping C on top of [B, A]
 * gives [C, B, A], and keeping B again gives [B, C, A].
 */
const META_KEY = 'key_salts_before'

type Copy = KeyCopy & { scope_type: string; scope_id: string }

/** After a forgotten password, the service still has the copies of the person's keys that were made under it. */
export function createOlderPassword({ vault, meta, warn, ...deps }: OlderPasswordDeps) {
  const earlierSalts = () => listOf(JSON.parse(meta.get(META_KEY) ?? '[]')).map(textOf)

  /** The copies that the present password doesn't open. */
  async function shutCopies(me: SignedIn): Promise<Copy[]> {
    const lines = await deps.fetchLineKeys(me)
    const [practice, inbox] = [await me.request('/practice-key'), await me.request('/inbox-keys/me')]
    // Without all copies, the right password would count as wrong.
    if (lines.failed || [practice, inbox].some(isInconclusive)) throw new Error(KEY_SALT_UNAVAILABLE)
    // A vault that can't wrap gives an empty list, so areShut answers false rather than counting
    // unopened copies as shut.
    if (!vault.canWrap()) return []
    const copies: Copy[] = lines.copies.map(({ line_id, wrapped_private_key, ...copy }) => ({
      ...copy,
      ...wrapped_private_key,
      scope_type: 'line',
      scope_id: line_id,
    }))
    // The two answers differ in where the scope's id comes from. One that is conclusive but not a
    // success is read as empty.
    for (const [scope_type, answer] of Object.entries({ practice, inbox })) {
      const { wrapped_private_keys, inbox_id } = recordOf(succeeded(answer) ? answer.data : null)
      const scope_id = scope_type === 'practice' ? (me.practiceId ?? '') : textOf(inbox_id)
      copies.push(...keyCopiesFromApi(wrapped_private_keys).map((copy) => ({ ...copy, scope_type, scope_id })))
    }
    return copies.filter((copy) => {
      // Opened just to see whether it can be. The buffer is wiped straight away and is still
      // truthy afterwards, so the result below holds.
      const privateKey = opened(copy, vault.unwrap)
      zero(privateKey)
      return !privateKey
    })
  }

  async function areShut(): Promise<boolean> {
    const me = await deps.whoIsSignedIn()
    return me !== null && (await shutCopies(me)).length > 0
  }

  async function open(password: string): Promise<KeyBackupAnswer> {
    const me = await deps.whoIsSignedIn()
    const salt = me && (await readKeySalt(me, warn))
    if (!me || !salt || !vault.canWrap()) return { ok: false, reason: 'locked' }
    const shut = await shutCopies(me)
    // It isn't worked out which salt a copy belongs to, so the password is derived with each: the
    // present salt and two earlier ones make three keys to try.
    const salts = [salt, ...earlierSalts().map(fromB64)]
    const keys = await Promise.all(salts.map((one) => deps.derive(password, one)))
    const unwrapOld = (copy: WrappedPrivateKey) => decryptWithAny(copy, keys)
    const scopes: HeldScopeKeys[] = []
    try {
      for (const copy of shut) {
        const { scope_type, scope_id, key_version, public_key_b64: pub } = copy
        const priv = opened(copy, unwrapOld)
        // One entry per copy, so a scope with two versions that open appears twice. A copy that no
        // key opens is left out without failing the rest.
        if (priv) scopes.push({ scope_type, scope_id, keys: [{ key_version, pub, priv }] })
      }
      // Reached too when nothing is shut, as then no copy could prove the password.
      if (scopes.length === 0) return { ok: false, reason: 'wrong_password' }
      const { restored } = await deps.restoreScopes(scopes)
      if (restored === 0) return { ok: false, reason: 'failed' }
      // Comes after the scopes, so a restore that stored nothing leaves the root as it is. It
      // needs the old keys once more, which is why they are not forgotten before the finally
      // block.
      if ((await deps.rootRewrap.prepareRootRewrap(unwrapOld, vault.wrap)) === 'prepared')
        await deps.rootRewrap.commitRootRewrap()
      await deps.reopen()
      return { ok: true, versions: restored }
    } finally {
      // Runs after the early returns and after errors as well, once nothing needs the derived keys
      // or the opened private keys any longer.
      for (const key of keys) key.forget()
      zeroKeys(scopes)
    }
  }

  /** A changed password brings a new salt, but leaves the copies that it doesn't open under the one before. */
  const keepSalt = (salt: string) => meta.set(META_KEY, JSON.stringify([...new Set([salt, ...earlierSalts()])]))

  return { shutCopies, areShut, open, keepSalt }
}

function decryptWithAny(copy: WrappedPrivateKey, keys: PasswordKey[]): Buffer {
  for (const key of keys) {
    const privateKey = opened(copy, (one) => decryptField(one, key))
    if (privateKey) return privateKey
  }
  throw new Error('wrapped_by_another_key')
}

/**
 * Turns a failed unwrap into null, whatever the error was, so one copy that doesn't open can't
 * stop the loop over the others.
 */
function opened(copy: WrappedPrivateKey, unwrap: (copy: WrappedPrivateKey) => Buffer): Buffer | null {
  try {
    return unwrap(copy)
  } catch {
    return null
  }
}
