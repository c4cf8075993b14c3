/*
 * Verifies, signs and stores the lists that name an address's readers. A list read from the
 * service passes through check, which compares it with the pins, the signer's right and the
 * signature before it moves the address's mark forward. A list made here is signed with a time
 * later than the mark, posted, and marked once the service has stored it. Marks are saved in the
 * pin file, while lists still to be sent stay in the session's memory. Each mark also records a
 * key version, which tells whether the list was accepted since the last rotation.
 */
import { succeeded } from '#main/core/api/succeeded.ts'
import { verifyEd25519 } from '#main/core/crypto/signatures.ts'
import type { LogEvent } from '#main/core/logEvent.ts'
import { canonicalJson } from '#main/keys/signing/canonicalJson.ts'
import { isCanonicalTime, ISSUED_AT_WINDOW_MS } from '#main/keys/signing/deviceRecords.ts'
import type { DeviceSigning } from '#main/keys/signing/deviceSigningCore.ts'
import { isStaff } from '#shared/team/roles.ts'
import { errorCodeIn, isRecordId, recordOf } from '#shared/values/read.ts'

import type { AddressListing } from './addressListing.ts'
import { pinOf, type AddressPinFile } from './addressPins.ts'
import {
  eachOnce,
  pendingWrapsFromApi,
  readerListFromApi,
  versionOf,
  type AddressKeyRecord,
  type KeyedAddress,
  type PendingWrap,
  type StoredReaderList,
} from './addressRecords.ts'
import { senderPath } from './addressRequests.ts'
import { isManagingRole, type AddressRights } from './addressRights.ts'
import { perSession, type AddressSession, type Turn } from './addressSession.ts'
import type { HeldKeys } from './heldKeys.ts'

/**
 * Goes in front of the signed bytes. Changing it would make every list signed before fail its
 * signature check.
 */
const LIST_LABEL = 'kivo-reader-list-v1'

/** A reader list that was signed here. */
interface SignedReaderList {
  sender_id: string
  readers: string[]
  list_version: number
  issued_at: string
  signature_b64: string
  signer_device_id: string
}

/**
 * The practice id is signed but not sent with the list. Both sides take it from the turn, so a
 * list signed for another practice doesn't verify.
 */
type SignedFields = Pick<SignedReaderList, 'sender_id' | 'readers' | 'issued_at'> & {
  practice_id: string
  list_version: unknown
}

/**
 * Signing and checking both build their bytes here, and both must pass the readers through
 * eachOnce first, or an equal list would give different bytes.
 */
const signedBytes = (fields: SignedFields) => Buffer.from(LIST_LABEL + canonicalJson(fields))

/** `wait`: the list may be accepted later. */
export type ReaderListCheck =
  | { ok: true; readers: string[]; list_version: number }
  | { ok: false; wait: boolean; reason: string; list_version: number | null }

/**
 * The list is null when the service has none and also when its shape is unusable.
 */
export interface Pending {
  list: StoredReaderList | null
  requests: PendingWrap[]
}

export interface ReaderListsDeps {
  signing: Pick<DeviceSigning, 'signWithDeviceKey' | 'trustedSigningKey'>
  now: () => number
  info: LogEvent
}

export type ReaderLists = ReturnType<typeof createReaderLists>

/** Who may read an address. The service keeps the lists, but only a signed device of someone who manages it makes one. */
export function createReaderLists(
  { signing, now, info }: ReaderListsDeps,
  {
    held,
    pins,
    listing,
    rights,
  }: {
    held: HeldKeys
    pins: AddressPinFile
    listing: Pick<AddressListing, 'get' | 'identityChanged' | 'versionRegressed'>
    rights: AddressRights
  },
) {
  const stateOf = perSession(() => ({
    /** The lists as last read; null where the service has none. */
    stored: new Map<string, StoredReaderList | null>(),
    /** Lists that were signed here and not stored yet. */
    unposted: new Map<string, SignedReaderList>(),
    tried: new Set<string>(),
  }))

  /** The stored time counts only so far, or one from the far future would block every later list. */
  async function sign(
    turn: Turn,
    { sender_id, scope_key_id }: AddressKeyRecord,
    readers: readonly string[],
    list_version: number,
    storedAt: string | null,
  ): Promise<SignedReaderList | null> {
    const marked = pinOf(await pins.of(turn), sender_id)?.list?.t ?? 0
    const stored = Math.min(Date.parse(storedAt ?? '') || 0, now() + ISSUED_AT_WINDOW_MS)
    // The time has to be later than the mark, or noteAccepted would skip the list. With a mark of
    // 1500 and a clock at 1000 it becomes 1501; with the clock at 2000 it stays 2000.
    const issued_at = new Date(Math.max(now(), Math.max(marked, stored) + 1)).toISOString()
    const fields = { sender_id, readers: eachOnce(readers), list_version, issued_at }
    // A failed signing gives null, and callers then send nothing.
    const signature = await signing
      .signWithDeviceKey(signedBytes({ ...fields, practice_id: turn.practiceId }))
      .catch(() => null)
    if (!signature) {
      info('address_readers_sign_pending', { scope_key_id: scope_key_id ?? sender_id })
      return null
    }
    info('address_readers_signed', {
      scope_key_id: scope_key_id ?? sender_id,
      list_version,
      readers: fields.readers.length,
    })
    const { signature_b64, signer_device_id } = signature
    return { ...fields, signature_b64, signer_device_id }
  }

  // Null means that the request brought nothing usable, unlike a result whose list is null. A 404
  // is not logged.
  async function fetchPending(turn: Turn, { sender_id, scope_key_id }: AddressKeyRecord): Promise<Pending | null> {
    const answer = await turn.request(senderPath(sender_id, 'pending-wraps'))
    const { status, data } = answer
    if (!succeeded(answer) || !data) {
      if (status !== 404)
        info('address_pending_wraps_failed', {
          scope_key_id: scope_key_id ?? sender_id,
          status,
          code: errorCodeIn(data),
        })
      return null
    }
    const { reader_list, requests } = recordOf(data)
    const list = readerListFromApi(reader_list)
    // Remembered for storedOf before any check, so what it returns is unverified. A failed request
    // leaves the earlier entry in place.
    stateOf(turn.session).stored.set(sender_id, list)
    return { list, requests: pendingWrapsFromApi(requests) }
  }

  // Goes from what is known locally to the people and then to the signer's key, with the signature
  // last. Nothing is marked before the signature fits. Gaps in what can be known now give a wait;
  // faults of the list itself are refused.
  async function check(turn: Turn, record: AddressKeyRecord, list: StoredReaderList | null): Promise<ReaderListCheck> {
    const list_version = versionOf(list?.list_version)
    const failed = (wait: boolean) => (reason: string) => ({ ok: false, wait, reason, list_version }) as const
    const [waits, refused] = [failed(true), failed(false)]
    if (!list) return waits('no_list')
    const { signer_sub, signer_device_id, issued_at, signature_b64 } = list
    if (!list_version || !isCanonicalTime(issued_at) || !isRecordId(signer_device_id) || !signer_sub)
      return refused('list_malformed')

    const { sender_id } = record
    const pinned = await pins.of(turn)
    const pin = pinOf(pinned, sender_id)
    const issued = Date.parse(issued_at)
    if (listing.identityChanged(turn.session, sender_id)) return waits('address_identity_changed')
    // Without readable pins an older list couldn't be told from a new one, so none is accepted,
    // rather than treating the address as never seen.
    if (pinned.unreadable || pinned.invalid.has(sender_id)) return waits('pins_unreadable')
    if (listing.versionRegressed(turn.session, sender_id)) return waits('key_version_regressed')
    // Accepting such a list would move the mark far ahead, and later lists with a true time would
    // count as stale.
    if (issued > now() + ISSUED_AT_WINDOW_MS) return waits('list_from_future')
    const mark = pin?.list
    // With a mark of version 5 at time 1000, a list from 999 is refused, and so is version 6 from
    // exactly 1000. Version 5 from 1000 passes again, and from 1001 on the version no longer
    // matters here.
    if (mark && (issued < mark.t || (issued === mark.t && list_version !== mark.v))) return refused('stale_list')

    if (record.kind === 'personal') {
      if (typeof record.owner_sub !== 'string') return waits('owner_unknown')
      if (signer_sub !== record.owner_sub) return refused('signer_not_owner')
    } else {
      // A personal address may pass without a pin, though nothing is then marked. A practice
      // address may not.
      if (!pin) return waits('practice_address_unpinned')
      const members = await turn.members().catch(() => null)
      if (!members) return waits('members_unavailable')
      // The signer must hold a managing role now; one who has since lost it, or left the practice,
      // no longer counts.
      if (!isManagingRole(members.find(({ sub }) => sub === signer_sub)?.role ?? ''))
        return refused('signer_not_owner_or_admin')
    }

    // A lookup that throws counts as a wait, so a passing failure doesn't condemn the list.
    const signer = await signing
      .trustedSigningKey(signer_device_id, signer_sub)
      .catch(() => ({ decision: 'wait', reason: 'check_failed' }) as const)
    if (signer.decision !== 'ok') return failed(signer.decision === 'wait')(`signer_${signer.reason}`)
    const readers = eachOnce(list.readers)
    // The address and practice ids come from the record and the turn, not from the list, so a
    // valid list of one address can't be used for another.
    const bytes = signedBytes({ sender_id, practice_id: turn.practiceId, readers, list_version, issued_at })
    if (!verifyEd25519(bytes, signature_b64, signer.signingPublicKeyB64)) return refused('bad_signature')
    // Has to come before coverRotated, which raises the mark only if it already carries this
    // list's version.
    await noteAccepted(turn, record, { list_version, issued_at })
    // The rotation itself may have found no list that it could verify, or its answer was lost.
    if (record.kind === 'personal' && record.key && held.rotatedHere(turn.session, record))
      await coverRotated(turn, record, list_version, record.key.key_version)
    return { ok: true, readers, list_version }
  }

  /** From now on an older list is refused. */
  async function noteAccepted(
    turn: Turn,
    record: AddressKeyRecord,
    { list_version: v, issued_at }: Pick<SignedReaderList, 'list_version' | 'issued_at'>,
  ): Promise<void> {
    const pinned = await pins.of(turn)
    const pin = pinOf(pinned, record.sender_id)
    const t = Date.parse(issued_at)
    // A list with the same time as the mark changes nothing, not even the covered key version.
    // Accepting one list again after a rotation therefore doesn't make it cover the new key.
    if (!pin || (pin.list && t <= pin.list.t)) return
    // The covered version is the highest one held here, or 0 when no key is held.
    pinned.senders.set(record.sender_id, { ...pin, list: { v, t, kv: held.highestHeld(turn.session, record) } })
    await pins.save(turn)
  }

  const coveredVersion = async (turn: Turn, { sender_id }: AddressKeyRecord) =>
    pinOf(await pins.of(turn), sender_id)?.list?.kv ?? 0

  /** Whether the list was accepted since the last rotation: someone may have been removed with it. */
  const coversCurrent = async (turn: Turn, record: KeyedAddress) =>
    (await coveredVersion(turn, record)) >= Math.max(record.key.key_version, held.highestHeld(turn.session, record))

  /** The devices that a rotation sealed to were taken from this list. */
  async function coverRotated(turn: Turn, { sender_id }: AddressKeyRecord, list_version: number, kv: number) {
    const pinned = await pins.of(turn)
    const pin = pinOf(pinned, sender_id)
    // The covered version only rises, and only for the marked list. With a mark of version 5
    // covering key 3, a call for list 5 and key 4 raises it to 4; a call for list 4 changes
    // nothing.
    if (!pin?.list || pin.list.v !== list_version || pin.list.kv >= kv) return
    pinned.senders.set(sender_id, { ...pin, list: { ...pin.list, kv } })
    await pins.save(turn)
  }

  const listBody = ({ readers, signature_b64, signer_device_id, list_version, issued_at }: SignedReaderList) => ({
    readers,
    signed_list: signature_b64,
    signer_device_id,
    list_version,
    issued_at,
  })

  /** "held": to be sent again later. */
  async function post(
    turn: Turn,
    record: AddressKeyRecord,
    signed: SignedReaderList,
  ): Promise<'stored' | 'conflict' | 'failed' | 'held'> {
    const { sender_id, list_version, readers } = signed
    const scope_key_id = record.scope_key_id ?? sender_id
    const answer = await turn.request(senderPath(sender_id, 'readers'), { method: 'PUT', body: listBody(signed) })
    const { status, data } = answer
    // These refusals are final: sending the same list again would not help, so it is dropped.
    // After no answer, a 403 or a 500 it stays and counts as held.
    const settled = succeeded(answer) || [400, 409, 422].includes(status)
    if (settled) stateOf(turn.session).unposted.delete(sender_id)
    if (succeeded(answer)) {
      info('address_readers_stored', { scope_key_id, list_version, readers: readers.length })
      return 'stored'
    }
    if (status === 409) {
      info('address_readers_conflict', { scope_key_id, list_version })
      return 'conflict'
    }
    info('address_readers_post_pending', { scope_key_id, status, code: errorCodeIn(data) })
    return settled ? 'failed' : 'held'
  }

  /** Brings a practice address's list in line with the staff. Whether a new one was stored. */
  async function signPracticeList(
    turn: Turn,
    record: AddressKeyRecord,
    { force = false, again = true } = {},
  ): Promise<boolean> {
    const { sub } = turn
    // The pin must say 'practice' too, so the kind that the service reports now is not enough to
    // have a staff list signed.
    const pinned = pinOf(await pins.of(turn), record.sender_id)?.kind === 'practice'
    if (record.kind !== 'practice' || !sub || !pinned || !(await rights.choosesReaders(turn, record))) return false
    const members = await turn.members().catch(() => null)
    const wanted = eachOnce((members ?? []).filter(isStaff).map((one) => one.sub))
    // Also stops when the people couldn't be read: the wanted list is then empty, and an empty
    // list must not be signed.
    if (!wanted.includes(sub)) return false
    const pending = await fetchPending(turn, record)
    if (!pending) return false
    const { list } = pending
    // After a rotation, only a newer list lets the others hand the new key on.
    const isOwed = force || held.rotatedHere(turn.session, record)
    // Both sides are sorted and free of duplicates, so equal text means equal readers. A matching
    // list stays if it is accepted or may be later; one that is refused, for example for a bad
    // signature, is replaced despite its right readers.
    if (!isOwed && list && String(eachOnce(list.readers)) === String(wanted)) {
      const checked = await check(turn, record, list)
      if (checked.ok || checked.wait) return false
    }
    // A missing or unusable version counts as 0, so the first list gets 1, and a stored 7 leads to
    // 8.
    const version = (versionOf(list?.list_version) ?? 0) + 1
    const signed = await sign(turn, record, wanted, version, list?.issued_at ?? null)
    if (!signed) return false
    const stored = await post(turn, record, signed)
    // Another list was stored in between. The second pass fetches it and numbers the new one after
    // it; a further conflict ends the attempt.
    if (stored === 'conflict' && again) return signPracticeList(turn, record, { force, again: false })
    if (stored !== 'stored') return false
    // The renewed list settles what the rotation owed. Otherwise rotatedHere would stay true and
    // each later call would sign yet another list.
    held.forgetReplacement(turn.session, record.sender_id)
    await noteReplaced(turn, record, signed)
    return true
  }

  /** The service has this list now, in place of the one before. */
  async function noteReplaced(turn: Turn, record: AddressKeyRecord, signed: SignedReaderList): Promise<void> {
    const { stored, unposted } = stateOf(turn.session)
    unposted.delete(record.sender_id)
    // The remembered list is outdated now, so storedOf gives undefined until the next
    // fetchPending.
    stored.delete(record.sender_id)
    await noteAccepted(turn, record, signed)
  }

  /** The first list of a new address: its owner alone. `postUnposted` sends it. */
  async function signFirst(turn: Turn, record: AddressKeyRecord): Promise<void> {
    // Nothing is signed for a practice address or while the person is unknown.
    const signed = record.kind === 'personal' && turn.sub ? await sign(turn, record, [turn.sub], 1, null) : null
    if (signed) stateOf(turn.session).unposted.set(record.sender_id, signed)
  }

  /** Each list is tried once, and again at every unlocking. */
  async function postUnposted(turn: Turn, unlocking: boolean): Promise<void> {
    const { unposted, tried } = stateOf(turn.session)
    // A settled post deletes the entry during this loop, which a Map allows without skipping the
    // others.
    for (const [senderId, signed] of unposted) {
      const record = listing.get(turn.session, senderId)
      if (!record || (tried.has(senderId) && !unlocking)) continue
      // Set before sending, so that a request that throws counts as a try as well. An address
      // missing from the listing isn't counted and gets its try later.
      tried.add(senderId)
      if ((await post(turn, record, signed)) === 'stored') await noteAccepted(turn, record, signed)
    }
  }

  return {
    sign,
    signFirst,
    fetchPending,
    check,
    noteReplaced,
    coveredVersion,
    coversCurrent,
    coverRotated,
    listBody,
    postUnposted,
    signPracticeList,
    /** As last read: null where the service has none, undefined where nobody has looked. */
    storedOf: (session: AddressSession, senderId: string) => stateOf(session).stored.get(senderId),
  }
}
