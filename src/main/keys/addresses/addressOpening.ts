/*
 * Brings the private keys of e-mail addresses into this computer's memory and stores copies of
 * them for later. A key is made here, opened from the person's own copies, or imported from what
 * another device sealed; `fillCopies` then stores the copies that are missing. The steps share the
 * session's listing and its key rings, so the listing has to be fetched first. The versions that
 * `openCopies` reports are what `fillCopies` takes as `opening`, by address.
 */
import { succeeded } from '#main/core/api/succeeded.ts'
import { sameKey, toB64 } from '#main/core/crypto/base64.ts'
import { generateLineKeypair, publicKeyFor } from '#main/core/crypto/lineSealedBox.ts'
import { zero } from '#main/core/crypto/secretBytes.ts'
import type { LogEvent } from '#main/core/logEvent.ts'
import { mayStoreCopies, type WrappingVault } from '#main/keys/lines/keySalt.ts'
import type { AdminUnlinkHook } from '#main/keys/links/linkRevokedCore.ts'
import type { KeyVault } from '#main/keys/vault/keyVaultCore.ts'
import type { KeyCopy } from '#shared/account/keyApi.ts'
import { errorCodeIn, isRecordId, listOf, recordOf, textOf } from '#shared/values/read.ts'

import type { AddressListing } from './addressListing.ts'
import {
  hasKey,
  listsKey,
  versionOf,
  withCopy,
  withVersion,
  type AddressKeyRecord,
  type KeyedAddress,
} from './addressRecords.ts'
import { senderPath } from './addressRequests.ts'
import type { AddressRights } from './addressRights.ts'
import type { Turn } from './addressSession.ts'
import type { HeldKeys } from './heldKeys.ts'
import type { ReaderLists } from './readerLists.ts'

/**
 * 120 addresses go out as three requests, of 50, 50 and 20.
 */
const LINKS_AT_ONCE = 50
/**
 * Counts sendings of one batch. Another try follows just when the answer names an address that was
 * taken away; a plain failure ends the batch.
 */
const LINK_TRIES = 3

/**
 * The name under which `adminUnlink` knows an address: 'key-dana' becomes
 * 'email_address:key-dana'.
 */
const entryOf = (scopeKeyId: string) => `email_address:${scopeKeyId}`

export interface AddressOpeningDeps {
  appId: () => string
  vault: WrappingVault & Pick<KeyVault, 'mayMakeKeys' | 'unwrap'>
  /** Opens what was sealed to this computer. The caller zeroes it. */
  openForDevice: (ciphertextB64: string, practiceId: string) => Promise<Buffer>
  adminUnlink: AdminUnlinkHook
  /** Another of the person's devices has to let this computer in first. */
  awaitsApproval: () => boolean
  info: LogEvent
}

export type AddressOpening = ReturnType<typeof createAddressOpening>

/** How this computer comes to hold an address's private keys. */
export function createAddressOpening(
  { appId, vault, openForDevice, adminUnlink, awaitsApproval, info }: AddressOpeningDeps,
  {
    held,
    listing,
    rights,
    lists,
    tellChange,
  }: {
    held: HeldKeys
    listing: Pick<AddressListing, 'all' | 'get' | 'byKey' | 'put'>
    rights: Pick<AddressRights, 'noteRefused'>
    lists: Pick<ReaderLists, 'signFirst'>
    tellChange: () => void
  },
) {
  const { keep, ringOf } = held

  /**
   * Not under a password that may be outdated, nor while keys from before a forgotten one wait to be opened, nor on a computer
   * that nobody has let in yet.
   */
  const mayMake = async ({ request }: Turn) =>
    vault.mayMakeKeys() && !awaitsApproval() && (await mayStoreCopies(request, vault))

  /** Gives an address its first key. "exists": it has one already, so the caller reads the listing again. */
  async function create(turn: Turn, record: AddressKeyRecord): Promise<'created' | 'exists' | 'refused' | 'failed'> {
    const { sender_id, kind } = record
    // `priv` is zeroed on every way out of here, so nobody may hold on to this very buffer after
    // the call.
    const { publicKey, privateKey: priv } = generateLineKeypair()
    try {
      const public_key_b64 = toB64(publicKey)
      const wrapped_private_key = vault.wrap(priv)
      const answer = await turn.request(senderPath(sender_id, 'key'), {
        method: 'POST',
        body: { public_key_b64, wrapped_private_key },
      })
      const { status, data } = answer
      if (status === 403) {
        rights.noteRefused(turn, record, 'address_key_create_refused', answer)
        return 'refused'
      }
      // The service may have stored the key even though no response came.
      if (status === 0 || status >= 500 || status === 409) return 'exists'
      // What is left here is a plain refusal such as 400, or a success without data. Reading the
      // listing again wouldn't help, so it counts as failed.
      if (!succeeded(answer) || !data) {
        info('address_key_create_failed', { scope_key_id: sender_id, status, code: errorCodeIn(data) })
        return 'failed'
      }
      const { scope_key_id, key_version, public_key_b64: stored } = recordOf(data)
      // A success that describes another public key, or a version other than 1, isn't about the
      // key made here. The listing has to tell which one counts.
      if (!isRecordId(scope_key_id) || !sameKey(stored, public_key_b64) || key_version !== 1) return 'exists'
      // Held first and listed second: if the ring refuses the key, the listing stays as it was.
      if (keep(turn, scope_key_id, { key_version, pub: public_key_b64, priv }) === 'refused') return 'failed'
      const copy = { key_version, public_key_b64, ...wrapped_private_key }
      // The service has stored the key and its copy together, so both enter the listing without
      // another fetch.
      listing.put(turn.session, withVersion(record, scope_key_id, copy))
      info('address_key_created', { scope_key_id, key_version, kind })
      // What this returns isn't looked at: the key exists on the service, whether or not a first
      // list gets signed.
      await lists.signFirst(turn, record)
      return 'created'
    } finally {
      zero(priv)
    }
  }

  /** Opens this person's copies, and returns the versions that open under the present password. */
  function openCopies(turn: Turn, { scope_key_id, key, copies, ...rest }: KeyedAddress): Set<number> {
    const opening = new Set<number>()
    // Nothing is tried for an address that an administrator took from this computer, even if its
    // copies would open.
    if (!vault.canWrap() || adminUnlink.has(entryOf(scope_key_id))) return opening
    for (const copy of copies) {
      const { key_version, public_key_b64: pub } = copy
      const mismatch = () => info('address_key_unwrap_mismatch', { scope_key_id, key_version })
      // Compared before the vault is asked: the copy has to be for the public key that the listing
      // gives for this version.
      if (!listsKey({ scope_key_id, key, copies, ...rest }, key_version, pub)) {
        mismatch()
        continue
      }
      let priv: Buffer | null = null
      try {
        priv = vault.unwrap(copy)
        // Any result but a refusal counts, so a version that was already held is also reported as
        // opening.
        if (keep(turn, scope_key_id, { key_version, pub, priv }) === 'refused') mismatch()
        else opening.add(key_version)
      } catch (error) {
        // One failure doesn't stop the rest. If copy 1 is under an older password and copy 2
        // opens, the result is {2}, and `fillCopies` can replace copy 1 should version 1 be held.
        info('address_key_unwrap_failed', { scope_key_id, key_version, error: String(error) })
      } finally {
        zero(priv)
      }
    }
    return opening
  }

  /** Tells the service which addresses this computer reads. What an administrator took from it leaves the memory. */
  async function selfLink(turn: Turn, scopeKeyIds: readonly string[]): Promise<void> {
    const wanted = scopeKeyIds.filter((id) => !adminUnlink.has(entryOf(id)))
    for (let at = 0; at < wanted.length; at += LINKS_AT_ONCE) {
      let scope_ids = wanted.slice(at, at + LINKS_AT_ONCE)
      for (let tries = 0; tries < LINK_TRIES && scope_ids.length > 0; tries += 1) {
        const body = { app_id: appId(), scope_type: 'email_address', device_id: turn.deviceId, scope_ids }
        const answer = await turn.request('/device-links/self', { method: 'POST', body })
        // Looked at before the status, because an answer that names a removed address is to be
        // acted on, not logged as a failure.
        const removed = adminUnlink.seen(answer)
        if (!removed) {
          const { status, data } = answer
          if (!succeeded(answer))
            info('address_key_self_link_failed', { status, code: errorCodeIn(data), scopes: scope_ids.length })
          break
        }
        // Cleared before the change is told, so that listeners already find the keys gone.
        ringOf(turn.session, removed.scope_id)?.clear()
        tellChange()
        // The others are sent again without it: of 50 ids, 49 remain. After three such answers the
        // rest of the batch stays unlinked for this run.
        scope_ids = scope_ids.filter((id) => id !== removed.scope_id)
      }
    }
  }

  /** Imports the versions that other devices sealed to this one. */
  async function collectHandOvers(turn: Turn): Promise<number> {
    const answer = await turn.request('/email/address-key-updates/me')
    // A failed request reads as no updates, and the result is 0.
    const updates = listOf(recordOf(succeeded(answer) ? answer.data : null).updates).map(recordOf)
    let versions = 0
    for (const { scope_key_id, sender_id, sealed } of updates) {
      const record = listing.byKey(turn.session, scope_key_id)
      if (!hasKey(record) || record.sender_id !== sender_id || !Array.isArray(sealed)) {
        info('address_key_update_mismatch', { scope_key_id: isRecordId(scope_key_id) ? scope_key_id : null })
        continue
      }
      // One after the other, so a version that is sealed twice is found in the ring the second
      // time and not counted again.
      for (const entry of sealed.map(recordOf)) if (await importSealed(turn, record, entry)) versions += 1
    }
    if (versions > 0) info('address_key_update_applied', { versions })
    return versions
  }

  /** Anyone can seal to this computer: only the key that the service lists for the version is taken. */
  async function importSealed(turn: Turn, record: KeyedAddress, entry: Record<string, unknown>): Promise<boolean> {
    const { scope_key_id } = record
    const key_version = versionOf(entry.version)
    // An unusable version, or one already held, is passed over before anything is opened.
    if (!key_version || ringOf(turn.session, scope_key_id)?.has(key_version)) return false
    let priv: Buffer | null = null
    try {
      priv = await openForDevice(textOf(entry.sealed_b64), turn.practiceId)
      // Derived from the opened bytes and not taken from the entry, so a sender can't name one key
      // and seal another.
      const pub = priv.length === 32 ? publicKeyFor(priv) : ''
      if (listsKey(record, key_version, pub) && keep(turn, scope_key_id, { key_version, pub, priv }) === 'added')
        return true
      info('address_key_update_mismatch', { scope_key_id, key_version })
    } catch (error) {
      // After a sign-out the error ends the whole collection. In a live session it costs this
      // entry alone.
      if (!turn.isLive()) throw error
      info('address_key_update_failed', { scope_key_id, key_version, error: String(error) })
    } finally {
      zero(priv)
    }
    return false
  }

  /**
   * Every held version gets a copy under the person's password. `opening` names, for addresses whose copies were just
   * tried, those that open: the others are from before a new password. Whether nothing is missing now.
   */
  async function fillCopies(turn: Turn, opening: ReadonlyMap<string, ReadonlySet<number>>): Promise<boolean> {
    const missing = listing
      .all(turn.session)
      .filter(hasKey)
      .flatMap((record) => {
        if (adminUnlink.has(entryOf(record.scope_key_id))) return []
        const tried = opening.get(record.sender_id)
        // With 1 and 2 held and `opening` naming just 2, version 1 is missing even though the
        // service lists a copy of it. For an address that wasn't tried, the service's list is
        // believed.
        const hasCopy = (version: number) =>
          tried ? tried.has(version) : record.copies.some((copy) => copy.key_version === version)
        // Copies are stored in this order, so the newest version has its copy first if the run
        // breaks off.
        const pairs = ringOf(turn.session, record.scope_key_id)?.newestFirst() ?? []
        return pairs
          .filter(({ version, publicKey }) => !hasCopy(version) && listsKey(record, version, toB64(publicKey)))
          .map(({ version }) => ({ sender_id: record.sender_id, version }))
      })
    // Comes before `mayMake`, so with nothing missing the answer is true even on a computer that
    // may not make keys, and no request is spent.
    if (missing.length === 0) return true
    if (!(await mayMake(turn))) return false
    let stored = true
    // `storeCopy` stands left of `&&` so that it still runs after an earlier failure; the other
    // way round, one failure would skip all later versions.
    for (const { sender_id, version } of missing) stored = (await storeCopy(turn, sender_id, version)) && stored
    return stored
  }

  async function storeCopy(turn: Turn, senderId: string, key_version: number): Promise<boolean> {
    // Read anew for each version: storing the one before has put a changed record, and building on
    // an older one would lose that copy from the listing.
    const record = listing.get(turn.session, senderId)
    // After a sign-out there is no pair, so nothing is wrapped or sent.
    const pair = hasKey(record) && turn.isLive() ? ringOf(turn.session, record.scope_key_id)?.pair(key_version) : null
    if (!record || !pair) return false
    const public_key_b64 = toB64(pair.publicKey)
    // This private key belongs to the ring and stays in use, so it isn't zeroed here.
    const wrapped_private_key = vault.wrap(pair.privateKey)
    const answer = await turn.request(senderPath(senderId, 'key/wrapped'), {
      method: 'POST',
      body: { key_version, public_key_b64, wrapped_private_key },
    })
    if (!succeeded(answer)) {
      const { status, data } = answer
      const { scope_key_id } = record
      info('address_key_wrap_store_failed', { scope_key_id, key_version, status, code: errorCodeIn(data) })
      return false
    }
    const copy: KeyCopy = { key_version, public_key_b64, ...wrapped_private_key }
    // Listed only once the service has accepted it; after a failure the version still counts as
    // missing in a later run.
    listing.put(turn.session, { ...record, copies: withCopy(record.copies, copy) })
    return true
  }

  return { mayMake, create, openCopies, selfLink, collectHandOvers, fillCopies }
}
