import { succeeded } from '#main/core/api/succeeded.ts'
import { sameKey, toB64 } from '#main/core/crypto/base64.ts'
import { generateLineKeypair } from '#main/core/crypto/lineSealedBox.ts'
import { zero, zeroWithin } from '#main/core/crypto/secretBytes.ts'
import type { linkApproval } from '#main/core/device/linkApproval.ts'
import type { LogEvent } from '#main/core/logEvent.ts'
import type { KeyCopy } from '#shared/account/keyApi.ts'
import { errorCodeIn, listOf, numberOrNull, recordOf, textOf, textOrNull } from '#shared/values/read.ts'

import { keysFromPayload } from './handOver.ts'
import { createKeyRing } from './keyRing.ts'
import { zeroEntries, type ScopeKeyEntry } from './keyScope.ts'
import { mayStoreCopies, type WrappingVault } from './lines/keySalt.ts'
import type { AdminUnlinkHook } from './links/linkRevokedCore.ts'
import type { SignedIn, WhoIsSignedIn } from './signedIn.ts'
import type { KeyVault } from './vault/keyVaultCore.ts'

const PATHS = {
  practice: { create: '/practice-key', copies: '/practice-key/wrapped', updates: '/practice-key-updates/me' },
  inbox: { create: '/inbox-keys', copies: '/inbox-keys/wrapped', updates: '/inbox-key-updates/me' },
}

/** Someone who is signed in to a practice, on a computer with a device identity for it. */
export type Member = SignedIn & Record<'practiceId' | 'deviceId', string>

export interface ScopeKeysDeps {
  whoIsSignedIn: WhoIsSignedIn
  appId: () => string
  vault: WrappingVault & Pick<KeyVault, 'mayMakeKeys' | 'unwrap'>
  /** Opens what was sealed to this computer. The caller zeroes the private keys in it. */
  openForDevice: (ciphertextB64: string, practiceId: string) => Promise<unknown>
  adminUnlink: AdminUnlinkHook
  approval: Pick<typeof linkApproval, 'isRequired'>
  /** A key has arrived, or can be used from now on. */
  changed: () => void
  info: LogEvent
}

/** A key as the service lists it, with the person's own copies. */
export interface ListedKey {
  key_version: number
  public_key_b64: string
  copies: KeyCopy[]
}

export function keyCopiesFromApi(value: unknown): KeyCopy[] {
  return listOf(value)
    .map(recordOf)
    .flatMap((copy) => {
      const version = numberOrNull(copy.key_version)
      const [nonce, ciphertext] = [textOrNull(copy.nonce), textOrNull(copy.ciphertext)]
      const public_key_b64 = textOf(copy.public_key_b64)
      return version && nonce && ciphertext ? [{ key_version: version, public_key_b64, nonce, ciphertext }] : []
    })
}

/** The public key of each version that the service lists; what it says of the current one wins. */
const listedKeys = ({ key_version, public_key_b64, copies }: ListedKey): Map<number, string> =>
  new Map([...copies.map((copy) => [copy.key_version, copy.public_key_b64] as const), [key_version, public_key_b64]])

/**
 * What the practice key and a person's inbox key have in common: numbered versions, copies under the person's password,
 * hand-overs from other devices and the link that tells the service of this computer.
 */
export function createScopeKeys(type: 'practice' | 'inbox', deps: ScopeKeysDeps, isReady: () => boolean) {
  const { vault, adminUnlink, info } = deps
  const paths = PATHS[type]
  const ring = createKeyRing()
  let running: Promise<void> | null = null

  /** A sync joins the pass in progress; an unlock, which opens more, runs its own pass afterwards. */
  function pass(unlocking: boolean, steps: (me: Member) => Promise<unknown>): Promise<void> {
    if (running && !unlocking) return running
    const before = running?.catch(() => {}) ?? Promise.resolve()
    const run = before.then(() => runSteps(steps))
    running = run
    const settled = () => {
      if (running === run) running = null
    }
    run.then(settled, settled)
    return run
  }

  async function runSteps(steps: (me: Member) => Promise<unknown>): Promise<void> {
    const me = await member()
    if (me) await steps(me)
  }

  async function member(): Promise<Member | null> {
    const me = await deps.whoIsSignedIn()
    return me?.practiceId && me.deviceId ? (me as Member) : null
  }

  async function tellingChanges<T>(work: () => Promise<T>): Promise<T> {
    const [sizeBefore, wasReady] = [ring.size(), isReady()]
    try {
      return await work()
    } finally {
      // Keys of the last run are here before the service has said which of them is current.
      if (ring.size() > sizeBefore || (isReady() && !wasReady)) deps.changed()
    }
  }

  /** This very key, not just one with the same number. */
  function holds({ key_version, public_key_b64 }: Omit<ListedKey, 'copies'>): boolean {
    const pair = ring.pair(key_version)
    return pair !== null && sameKey(public_key_b64, toB64(pair.publicKey))
  }

  /** Creates version 1. "exists": the service has one already, or may have, so the caller asks again. */
  async function createFirst(
    me: Member,
  ): Promise<{ data: Record<string, unknown>; pub: string } | 'exists' | 'failed'> {
    // Replacing a held key would make everything sealed to it unreadable.
    if (ring.size() > 0) {
      info(`${type}_key_missing_on_service`)
      return 'failed'
    }
    // Whoever resets their password before a colleague has let them in would be shut out by a key under the old one.
    if (deps.approval.isRequired() || !(await mayMake(me))) return 'failed'
    const { publicKey, privateKey: priv } = generateLineKeypair()
    try {
      const pub = toB64(publicKey)
      const body = { public_key_b64: pub, device_id: me.deviceId, wrapped_private_key: vault.wrap(priv) }
      const answer = await me.request(paths.create, { method: 'POST', body })
      const { status } = answer
      const code = errorCodeIn(answer.data)
      if (!succeeded(answer)) {
        if (status === 0 || status >= 500 || (status === 409 && code === `${type.toUpperCase()}_KEY_EXISTS`))
          return 'exists'
        info(`${type}_key_create_failed`, { status, code })
        return 'failed'
      }
      ring.keep({ key_version: 1, pub, priv })
      info(`${type}_key_created`, { key_version: 1 })
      return { data: recordOf(answer.data), pub }
    } finally {
      zero(priv)
    }
  }

  /** Opens the person's copies, and returns how many were new and which versions open under the current password. */
  function openCopies({ copies }: ListedKey): { added: number; opening: Set<number> } {
    const opening = new Set<number>()
    let added = 0
    if (!vault.canWrap()) return { added, opening }
    for (const copy of copies) {
      const { key_version, public_key_b64: pub } = copy
      try {
        const priv = vault.unwrap(copy)
        const kept = ring.keep({ key_version, pub, priv })
        zero(priv)
        if (kept === 'refused') throw new Error('key_mismatch')
        if (kept === 'added') added += 1
        opening.add(key_version)
      } catch (error) {
        info(`${type}_key_unwrap_failed`, { key_version, error: String(error) })
      }
    }
    return { added, opening }
  }

  /**
   * Gives the service a copy of every held version that the present password doesn't open there: one that was handed
   * over while the keys were locked, or one from before a forgotten password.
   */
  async function fillCopies(
    me: Member,
    scopeId: string,
    listed: ListedKey,
    opening: ReadonlySet<number>,
  ): Promise<void> {
    if (adminUnlink.has(`${type}:${scopeId}`)) return
    const known = listedKeys(listed)
    const entries = ring.entries()
    try {
      const missing = entries.filter(({ key_version, pub }) => {
        const publicKey = known.get(key_version)
        const fits = publicKey === undefined ? key_version < listed.key_version : sameKey(publicKey, pub)
        return fits && !opening.has(key_version)
      })
      if (missing.length === 0 || !(await mayMake(me))) return
      for (const entry of missing) await storeCopy(me, entry)
    } finally {
      zeroEntries(entries)
    }
  }

  const mayStore = ({ request }: SignedIn) => mayStoreCopies(request, vault)

  const mayMake = async (me: SignedIn) => vault.mayMakeKeys() && (await mayStore(me))

  async function storeCopy({ request }: SignedIn, { key_version, pub, priv }: ScopeKeyEntry): Promise<boolean> {
    const body = { key_version, public_key_b64: pub, wrapped_private_key: vault.wrap(priv) }
    const answer = await request(paths.copies, { method: 'POST', body })
    if (!succeeded(answer)) info(`${type}_key_wrap_store_failed`, { status: answer.status, key_version })
    return succeeded(answer)
  }

  /** Tells the service that this computer has the key. "revoked": it may not, and the key is gone from memory. */
  async function selfLink({ request, deviceId }: Member, scopeId: string): Promise<'done' | 'failed' | 'revoked'> {
    if (adminUnlink.has(`${type}:${scopeId}`)) return 'done'
    const body = { app_id: deps.appId(), scope_type: type, device_id: deviceId, scope_ids: [scopeId] }
    const answer = await request('/device-links/self', { method: 'POST', body })
    if (adminUnlink.seen(answer)) {
      ring.clear()
      return 'revoked'
    }
    if (succeeded(answer)) return 'done'
    info(`${type}_key_self_link_failed`, { status: answer.status })
    return 'failed'
  }

  /**
   * Imports the versions that other devices sealed to this one. The service serves them repeatedly. True if a new one came
   * without all that is here, so that its sender and others may lack the rest. What is older than the keys here, and only
   * opens under a forgotten password, counts as approved or stays out.
   */
  async function collectHandOver(me: Member, scopeId: string, listed: ListedKey, isApproved = false): Promise<boolean> {
    const answer = await me.request(paths.updates)
    const updates = succeeded(answer) ? listOf(recordOf(answer.data).updates) : []
    if (updates.length === 0) return false
    const known = listedKeys(listed)
    const storing = await mayStore(me)
    const oldest = ring.newestFirst().at(-1)?.version ?? 0
    const isFromBefore = (version: number) =>
      version < oldest && listed.copies.some((copy) => copy.key_version === version)
    let versions = 0
    let isPartial = false
    for (const update of updates) {
      let payload: unknown = null
      try {
        payload = await deps.openForDevice(textOf(recordOf(update).ciphertext_b64), me.practiceId)
        if (me.ended()) throw new Error('SESSION_ENDED_MEANWHILE')
        const keys = keysFromPayload(payload, type, scopeId)
        if (!keys) info(`${type}_key_update_mismatch`)
        for (const key of keys ?? []) {
          // Anyone who knows this computer's public key could seal a "newer" key to it, and client records would then
          // be sealed to that key.
          if (ring.has(key.key_version) || key.key_version > listed.key_version) continue
          if (!isApproved && isFromBefore(key.key_version)) continue
          if (ring.keep(key, known.get(key.key_version)) !== 'added') {
            info(`${type}_key_update_mismatch`, { key_version: key.key_version })
            continue
          }
          versions += 1
          isPartial ||= ring.size() > (keys?.length ?? 0)
          if (storing) await storeCopy(me, key)
        }
      } catch (error) {
        info(`${type}_key_update_failed`, { error: String(error) })
      } finally {
        zeroWithin(payload)
      }
    }
    if (versions > 0) info(`${type}_key_update_applied`, { versions })
    return isPartial
  }

  /**
   * Imports keys from the backup. Those that the service lists are kept and stored under the current password,
   * replacing copies under an old one. Returns how many were stored.
   */
  async function importKeys(me: Member, scopeId: string, listed: ListedKey, keys: ScopeKeyEntry[]): Promise<number> {
    if (!(await mayStore(me))) throw new Error(`${type}_key_locked`)
    if (me.ended()) throw new Error('SESSION_ENDED_MEANWHILE')
    const known = listedKeys(listed)
    return tellingChanges(async () => {
      let versions = 0
      for (const key of keys) {
        const { key_version } = key
        const publicKey = known.get(key_version)
        if (publicKey === undefined || ring.keep(key, publicKey) === 'refused')
          info(`${type}_key_backup_mismatch`, { key_version })
        else if (await storeCopy(me, key)) versions += 1
      }
      if (versions > 0) await selfLink(me, scopeId)
      info(`${type}_key_backup_restored`, { versions })
      return versions
    })
  }

  function restore(keys: ScopeKeyEntry[]): number {
    return keys.filter((key) => {
      const kept = ring.keep(key)
      if (kept === 'refused') info(`${type}_key_restore_failed`, { key_version: key.key_version })
      return kept === 'added'
    }).length
  }

  /** Who may bring keys back from the backup. */
  async function restorer(): Promise<Member> {
    const me = await member()
    if (!me) throw new Error(`${type}_key_no_session`)
    if (!vault.canWrap()) throw new Error(`${type}_key_locked`)
    return me
  }

  return {
    ring,
    pass,
    member,
    holds,
    createFirst,
    openCopies,
    fillCopies,
    mayMake,
    selfLink,
    collectHandOver,
    restorer,
    importKeys,
    restore,
    tellingChanges,
    /** The next person's pass doesn't wait for this one's. */
    leavePass: () => {
      running = null
    },
  }
}
