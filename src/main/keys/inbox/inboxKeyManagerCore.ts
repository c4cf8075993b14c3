/*
 * Keeps a person's inbox key in memory in all its versions and opens submissions with them.
 * `unlock` and `sync` run the same pass: ask the service for the current version, make a first key
 * if there is none, open the copies, report the link, and collect a hand-over if the current
 * version is still lacking. The ring holds the private keys, while `current` and `noKey` hold what
 * the service last said, and `status` is worked out from both. Opening needs just the ring, so
 * restored keys work before the service has answered.
 */
import { succeeded } from '#main/core/api/succeeded.ts'
import { importPublicKey, openSealedMessage, sealKeys } from '#main/core/crypto/lineSealedBox.ts'
import { openAllSealed } from '#main/core/crypto/openAllSealed.ts'
import { readJson } from '#main/core/crypto/secretBytes.ts'
import { scopeKeyPayload } from '#main/keys/handOver.ts'
import { zeroEntries, type ScopeKeyEntry } from '#main/keys/keyScope.ts'
import {
  createScopeKeys,
  keyCopiesFromApi,
  type ListedKey,
  type Member,
  type ScopeKeysDeps,
} from '#main/keys/scopeKeys.ts'
import type { SealedPayload } from '#shared/account/keyApi.ts'
import { errorCodeIn, numberOrNull, recordOf, textOrNull } from '#shared/values/read.ts'

export interface InboxKeyStatus {
  /** "locked": not asked yet, or no answer. "waiting": this computer lacks the current version. */
  state: 'locked' | 'no_key' | 'waiting' | 'ready'
  sub: string | null
  keyVersion: number | null
  /** Newest first. */
  versionsHeld: number[]
}

interface SealedEnvelope extends SealedPayload {
  key_version: number | null
}

export type InboxKeyManager = ReturnType<typeof createInboxKeyManager>

/** A person's own key, to which clients' forms are sealed. Only the person's devices ever hold it. */
export function createInboxKeyManager(deps: ScopeKeysDeps) {
  const { vault, info } = deps
  // Wrapped in a function because `holdsCurrent` is a const declared further down: naming it
  // directly here would throw.
  const keys = createScopeKeys('inbox', deps, () => holdsCurrent())
  const { ring } = keys
  let sub: string | null = null
  let practiceId: string | null = null
  // What the service lists, whether or not it is held here. Null with `noKey` false means that the
  // service hasn't said yet.
  let current: Omit<ListedKey, 'copies'> | null = null
  let noKey = false
  /** The key was opened here, and the service hasn't heard of it yet. */
  let unlinked = false

  function forget(): void {
    ring.clear()
    unlinked = false
    sub = null
    practiceId = null
    current = null
    noKey = false
  }

  // Keys of another practice are dropped before the new one is noted. For the same practice the
  // held keys stay.
  function belongTo(wanted: string): void {
    if (practiceId && practiceId !== wanted) forget()
    practiceId = wanted
  }

  const holdsCurrent = () => current !== null && keys.holds(current)

  function status(): InboxKeyStatus {
    // Restored keys alone still give "locked", since the service hasn't been asked. Holding
    // version 2 while it lists 3 gives "waiting", with `keyVersion` 3 and `versionsHeld` [2].
    const unknown = !practiceId || (!current && !noKey)
    const state = unknown ? 'locked' : !current ? 'no_key' : holdsCurrent() ? 'ready' : 'waiting'
    const versionsHeld = ring.newestFirst().map(({ version }) => version)
    return { state, sub, keyVersion: current?.key_version ?? null, versionsHeld }
  }

  async function run(unlocking: boolean): Promise<InboxKeyStatus> {
    await keys.pass(unlocking, (me) => {
      belongTo(me.practiceId)
      return keys.tellingChanges(() => steps(me, unlocking))
    })
    return status()
  }

  async function steps(me: Member, unlocking: boolean): Promise<void> {
    let listed = await fetchMe(me)
    // A new key has to be wrapped under the password key, so without that the state stays
    // "no_key". On "exists" there is a key after all, and it is fetched like any other.
    if (listed === 'none' && vault.canWrap()) {
      const created = await keys.createFirst(me)
      if (created === 'failed') return
      if (created !== 'exists') {
        keepRecord(created.data, created.pub)
        if (sub) await link(me, sub)
        return
      }
      listed = await fetchMe(me)
    }
    if (typeof listed === 'string' || !sub) return

    // A sync that already holds the current version skips the copies. An unlock goes through them
    // regardless, because `fillCopies` needs the result.
    const opened = unlocking || !holdsCurrent() ? keys.openCopies(listed) : null
    // A sync may open the copies before the unlock does, which then finds nothing new.
    unlinked ||= (opened?.added ?? 0) > 0
    // A revoked link ends the pass: no copies are filled in and no hand-over is collected.
    if (unlinked && (await link(me, sub)) === 'revoked') return
    if (unlocking && opened) await keys.fillCopies(me, sub, listed, opened.opening)
    if (!holdsCurrent()) await keys.collectHandOver(me, sub, listed)
  }

  // Only "failed" leaves the flag set, so that the next pass reports again even if it opens
  // nothing new.
  async function link(me: Member, scopeId: string) {
    const linked = await keys.selfLink(me, scopeId)
    unlinked = linked === 'failed'
    return linked
  }

  // An answer without an id keeps the known `sub`, and one without a version counts as version 1.
  // The public key comes separately, as the answer to a newly made key may not repeat it.
  function keepRecord({ inbox_id, key_version }: Record<string, unknown>, public_key_b64: string) {
    sub = textOrNull(inbox_id) ?? sub
    noKey = false
    current = { key_version: numberOrNull(key_version) ?? 1, public_key_b64 }
    return current
  }

  async function fetchMe({ request }: Member): Promise<ListedKey | 'none' | 'stop'> {
    const answer = await request('/inbox-keys/me')
    // Only a 404 proves that there is no key. Other failures leave `current` and `noKey` as they
    // were, so an outage doesn't turn "ready" into "no_key".
    if (answer.status === 404) {
      current = null
      noKey = true
      return 'none'
    }
    const data = recordOf(answer.data)
    const publicKey = textOrNull(data.public_key_b64)
    if (!succeeded(answer) || !publicKey) {
      info('inbox_key_fetch_failed', { status: answer.status, code: errorCodeIn(answer.data) })
      return 'stop'
    }
    return { ...keepRecord(data, publicKey), copies: keyCopiesFromApi(data.wrapped_private_keys) }
  }

  /** Submissions may name no version, or a wrong one: every held key is tried, the named one first. */
  function pairsFor(keyVersion?: number | null) {
    const named = keyVersion ? ring.pair(keyVersion) : null
    // With 3, 2 and 1 held and 2 named, the order is 2, 3, 1. Comparing by identity works because
    // the ring gives out the same objects both times.
    const others = ring.newestFirst().filter((pair) => pair !== named)
    return named ? [named, ...others] : others
  }

  function openBytes(ciphertext_b64: string, keyVersion?: number | null): Buffer {
    const candidates = pairsFor(keyVersion)
    if (candidates.length === 0) throw new Error('inbox_key_unavailable')
    for (const pair of candidates) {
      try {
        const plaintext = openSealedMessage({ ciphertext_b64 }, pair)
        // An empty result doesn't count as opened, and the next key is tried.
        if (plaintext.length > 0) return plaintext
      } catch {
        // Sealed to another version.
      }
    }
    throw new Error('inbox_open_failed')
  }

  // The JSON is read outside the loop over the keys, so malformed content isn't mistaken for a
  // wrong key.
  const open = (ciphertext_b64: string, keyVersion?: number | null): unknown =>
    readJson(openBytes(ciphertext_b64, keyVersion))

  return {
    unlock: () => run(true),
    // Before an unlock, restore or import has set the practice, a sync sends nothing and just
    // answers the status.
    sync: async () => (practiceId ? run(false) : status()),
    status,
    /** Any version will do, since submissions of all ages are opened. */
    ready: () => ring.size() > 0,
    sub: () => sub,
    hasVersion: ring.has,
    openBytes,
    open,
    /** For many envelopes at once. Gives what opens each. */
    openAll: (envelopes: SealedEnvelope[]) =>
      openAllSealed(envelopes, pairsFor(envelopes[0]?.key_version)[0], ({ ciphertext_b64, key_version }) =>
        open(ciphertext_b64, key_version),
      ),
    sealForDevice(devicePublicKeyB64: string): string {
      if (!sub || ring.size() === 0) throw new Error('inbox_key_unavailable')
      const entries = ring.entries()
      try {
        return sealKeys(scopeKeyPayload('inbox', sub, entries), importPublicKey(devicePublicKeyB64)).ciphertext_b64
      } finally {
        // The payload shares these buffers, so they may be zeroed only after sealing, and must be
        // even if the device's key can't be used.
        zeroEntries(entries)
      }
    },
    /** Copies, newest first, which the caller zeroes. */
    entries: ring.entries,
    async importFromBackup(entries: ScopeKeyEntry[]): Promise<number> {
      const me = await keys.restorer()
      practiceId = me.practiceId
      const listed = await fetchMe(me)
      // Nothing is imported unless the service lists a key: a 404 throws just as a failed fetch
      // does.
      if (typeof listed === 'string' || !sub) throw new Error('inbox_key_fetch_failed')
      return keys.importKeys(me, sub, listed, entries)
    },
    /** Keys of the last run, before any password or network. */
    restore(wanted: string, inboxSub: string, entries: ScopeKeyEntry[]): number {
      // Comes before the keys are added, since changing practice clears the ring.
      belongTo(wanted)
      sub = inboxSub
      return keys.restore(entries)
    },
    clear: () => {
      keys.leavePass()
      forget()
    },
  }
}
