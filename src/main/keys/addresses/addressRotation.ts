/*
 * Replaces an address's key with a newly generated one and registers it with the service. A
 * rotation takes the readers from a verified list, seals the new private key to their linked
 * devices and afterwards renews the practice's list; a fresh start does the replacement alone,
 * with no devices. Both go through replaceKey, which answers with the new record, 'conflict' or
 * null. A conflict leads a rotation to fetch the listing again and try at most once more. What is
 * held and listed lives in the passed objects, which are updated only after the service took the
 * key.
 */
import { succeeded } from '#main/core/api/succeeded.ts'
import { sameKey, toB64 } from '#main/core/crypto/base64.ts'
import { generateLineKeypair, sealMessage } from '#main/core/crypto/lineSealedBox.ts'
import { zero } from '#main/core/crypto/secretBytes.ts'
import type { LogEvent } from '#main/core/logEvent.ts'
import type { WrappingVault } from '#main/keys/lines/keySalt.ts'
import { errorCodeIn, isRecordId, recordOf } from '#shared/values/read.ts'

import type { AddressHandOver } from './addressHandOver.ts'
import type { AddressListing } from './addressListing.ts'
import type { AddressOpening } from './addressOpening.ts'
import { hasKey, withVersion, type AddressKeyRecord, type KeyedAddress } from './addressRecords.ts'
import { senderPath } from './addressRequests.ts'
import type { AddressRights } from './addressRights.ts'
import type { Turn } from './addressSession.ts'
import type { HeldKeys } from './heldKeys.ts'
import type { ReaderListCheck, ReaderLists } from './readerLists.ts'

interface Target {
  device_id: string
  sub: string
  key: Buffer
}

/** The service takes no hand-over to one of the devices; the rotation goes ahead without any. */
const WRAPS_REFUSED = [
  '422 TARGET_NOT_VERIFIED',
  '403 LINK_REQUEST_REQUIRED',
  '403 NOT_A_READER',
  '404 DEVICE_NOT_FOUND',
]

/** Gives an address its next key, so that whoever was removed can't read what arrives from then on. */
export function createAddressRotation(
  { vault, info }: { vault: Pick<WrappingVault, 'wrap'>; info: LogEvent },
  {
    held,
    listing,
    rights,
    lists,
    handOver,
    opening,
    tellChange,
  }: {
    held: HeldKeys
    listing: AddressListing
    rights: Pick<AddressRights, 'noteRefused'>
    lists: ReaderLists
    handOver: Pick<AddressHandOver, 'sealingKey' | 'forgetWaiting'>
    opening: AddressOpening
    tellChange: () => void
  },
) {
  const { keep, holdsCurrent, highestHeld } = held

  // Without an accepted list nobody is handed the key. This device is skipped as well, because
  // replaceKey sends its copy separately as the wrapped private key.
  async function targetsOf(turn: Turn, record: KeyedAddress, list: ReaderListCheck): Promise<Target[]> {
    if (!list.ok) return []
    const { scope_key_id } = record
    const query = new URLSearchParams({ scope_type: 'email_address', scope_id: scope_key_id, all: 'true' })
    const answer = await turn.request(`/device-links?${query.toString()}`)
    const { links } = recordOf(succeeded(answer) ? answer.data : null)
    if (!Array.isArray(links)) {
      // Unreadable links don't stop the rotation; it goes on with no devices.
      info('address_key_rotate_targets_unavailable', { scope_key_id, status: answer.status })
      return []
    }
    const targets = new Map<string, Target>()
    for (const link of links.map(recordOf)) {
      const { device_id, sub, scope_type, scope_id, status, device_status = null } = link
      // A link that gives no device status counts as active; any status other than 'active' rules
      // the device out.
      const isActive = status === 'active' && (device_status === null || device_status === 'active')
      const isOfAddress = scope_type === 'email_address' && scope_id === scope_key_id
      if (!isActive || !isOfAddress || !isRecordId(device_id) || typeof sub !== 'string') continue
      // This is where a removal takes effect: a device can still be linked, but once its person is
      // off the list it gets no copy of the new key.
      if (device_id === turn.deviceId || targets.has(device_id) || !list.readers.includes(sub)) continue
      const found = await handOver.sealingKey(turn, record, { device_id, sub, public_key_b64: null })
      // A string answer means that there is no key to seal to. That device is left out, but a
      // later link of the same device may still add it.
      if (typeof found !== 'string') targets.set(device_id, { device_id, ...found })
    }
    return [...targets.values()]
  }

  /** Whether the address has the new version. `again`: another computer may have been faster, which is tried once. */
  async function rotate(turn: Turn, record: AddressKeyRecord, again = true): Promise<boolean> {
    const { session } = turn
    if (!hasKey(record) || !holdsCurrent(session, record)) return false
    if (listing.identityChanged(session, record.sender_id)) return false
    // Holding a version above the listed one, say 4 while the listing says 3, means that the
    // listing is behind. Rotating from 3 would make a second version 4.
    if (highestHeld(session, record) > record.key.key_version || !(await opening.mayMake(turn))) return false
    const { scope_key_id } = record
    const from = record.key.key_version
    handOver.forgetWaiting(session, scope_key_id)
    // The list has to follow the present staff before it is fetched, since the devices are chosen
    // from what is fetched next.
    await lists.signPracticeList(turn, record)
    const pending = await lists.fetchPending(turn, record)
    // An unanswered fetch is treated like a list that failed its check: the key is still replaced,
    // but sealed to nobody.
    const list: ReaderListCheck = pending
      ? await lists.check(turn, record, pending.list)
      : { ok: false, wait: true, reason: 'pending_unavailable', list_version: null }
    const targets = await targetsOf(turn, record, list)
    if (!list.ok) info('address_key_rotate_without_wraps', { scope_key_id, key_version: from, reason: list.reason })

    const made = await replaceKey(turn, record, targets, 'rotate')
    if (made === 'conflict') return again && rotateAfterConflict(turn, record)
    if (!made) return false
    // The devices came from this list, so its mark may cover the new version. After going from 3
    // to 4, a mark left at 3 would make coversCurrent answer no.
    if (list.ok) await lists.coverRotated(turn, record, list.list_version, from + 1)
    // Forced, because a list with unchanged readers would otherwise be left as it is. It takes the
    // new record, not the one from before the rotation.
    await lists.signPracticeList(turn, made, { force: true })
    tellChange()
    return true
  }

  async function replaceKey(
    turn: Turn,
    record: KeyedAddress,
    targets: readonly Target[],
    why: 'rotate' | 'fresh_start',
  ): Promise<KeyedAddress | 'conflict' | null> {
    const { sender_id, scope_key_id } = record
    const from = record.key.key_version
    const key_version = from + 1
    const { publicKey, privateKey: priv } = generateLineKeypair()
    try {
      const public_key_b64 = toB64(publicKey)
      const wrapped_private_key = vault.wrap(priv)
      // Noted before sending: if the answer is lost, rotatedHere can still recognise the key as
      // made here once its copy has been opened.
      held.noteReplacement(turn.session, sender_id, public_key_b64)
      const wraps = targets.map(({ device_id, sub, key }) => ({
        device_id,
        sub,
        key_version,
        sealed_b64: sealMessage(priv, key).ciphertext_b64,
      }))
      const send = (withWraps: typeof wraps) =>
        turn.request(senderPath(sender_id, 'key/rotate'), {
          method: 'POST',
          body: { expected_version: from, public_key_b64, wrapped_private_key, wraps: withWraps },
        })
      let answer = await send(wraps)
      const refusal = () => `${answer.status} ${errorCodeIn(answer.data)}`
      // One unsuitable device makes the service refuse the whole request, so it is sent again
      // without any. This has to come before the 403 branch below, or '403 NOT_A_READER' about a
      // device would be recorded as a refusal of this person.
      const withoutWraps = wraps.length > 0 && WRAPS_REFUSED.includes(refusal())
      if (withoutWraps) {
        const { status, data } = answer
        info('address_key_rotate_wraps_refused', {
          scope_key_id,
          key_version: from,
          status,
          code: errorCodeIn(data),
        })
        answer = await send([])
      }
      const { status, data } = answer
      if (status === 403) {
        rights.noteRefused(turn, record, `address_key_${why}_refused`, answer)
        return null
      }
      // After a lost response, the listing tells whether the service has the key; its copy then opens it.
      if (status === 409 || status === 0) {
        info(`address_key_${why}_conflict`, { scope_key_id, key_version: from })
        return 'conflict'
      }
      if (!succeeded(answer)) {
        info(`address_key_${why}_skipped`, { scope_key_id, key_version: from, status, code: errorCodeIn(data) })
        return null
      }
      // Fields missing from a successful answer default to what was sent, so a bare success counts
      // as taken. A different version or public key doesn't.
      const { key_version: taken = key_version, public_key_b64: stored = public_key_b64 } = recordOf(data)
      const isTaken = taken === key_version && sameKey(stored, public_key_b64)
      // The key is kept before the listing names it as current, so that holdsCurrent is true as
      // soon as the new record is listed.
      if (!isTaken || keep(turn, scope_key_id, { key_version, pub: public_key_b64, priv }) === 'refused') {
        info(`address_key_${why}_failed`, { scope_key_id, key_version: from })
        return null
      }
      const next = withVersion(record, scope_key_id, { key_version, public_key_b64, ...wrapped_private_key })
      listing.put(turn.session, next)
      const count = withoutWraps ? 0 : wraps.length
      if (why === 'rotate') info('address_key_rotated', { scope_key_id, key_version, count })
      else info('address_key_fresh_start', { scope_key_id, key_version })
      return next
    } finally {
      // Runs on every way out, also when a request throws because the session ended.
      zero(priv)
    }
  }

  // Learns from a fresh listing what happened meanwhile, and opens or collects the current key,
  // without which a second rotation would stop at once.
  async function rotateAfterConflict(turn: Turn, before: KeyedAddress): Promise<boolean> {
    await listing.fetch(turn)
    const record = listing.get(turn.session, before.sender_id)
    if (!hasKey(record) || record.scope_key_id !== before.scope_key_id) return false
    opening.openCopies(turn, record)
    if (!holdsCurrent(turn.session, record)) await opening.collectHandOvers(turn)
    const moved = record.key.key_version !== before.key.key_version
    // If version 3 has become 4 and the listing still asks for a rotation, one more goes from 4 to
    // 5. The false passed here ends it at a second conflict.
    return moved && record.key.rotation_required && rotate(turn, record, false)
  }

  /** The owner's way out when nobody holds the current key any more. What was sealed to it stays closed. */
  async function startAfresh(turn: Turn, record: AddressKeyRecord): Promise<boolean> {
    const { session } = turn
    const isLost = hasKey(record) && record.kind === 'personal' && !holdsCurrent(session, record)
    if (!isLost || listing.identityChanged(session, record.sender_id)) return false
    // A held version newer than the listed one means that the key isn't lost and the listing is
    // merely behind.
    if (highestHeld(session, record) > record.key.key_version) return false
    if (!(await opening.mayMake(turn))) return false
    handOver.forgetWaiting(session, record.scope_key_id)
    const made = await replaceKey(turn, record, [], 'fresh_start')
    if (!made || made === 'conflict') return false
    tellChange()
    return true
  }

  return { rotate, startAfresh }
}
