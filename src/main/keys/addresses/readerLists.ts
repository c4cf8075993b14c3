import { succeeded } from '#main/core/api/succeeded.ts'
import { verifyEd25519 } from '#main/core/crypto/signatures.ts'
import { canonicalJson } from '#main/keys/signing/canonicalJson.ts'
import { isCanonicalTime } from '#main/keys/signing/deviceRecords.ts'
import { errorCodeIn, isRecordId, recordOf } from '#shared/read.ts'

import {
  isManagingRole,
  senderPath,
  STAFF_ROLES,
  type AddressContext,
  type SignedReaderList,
  type Turn,
} from './addressContext.ts'
import { pinOf } from './addressPins.ts'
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

const LIST_LABEL = 'kivo-reader-list-v1'
/** How far another computer's clock may be ahead. */
const ISSUED_AT_WINDOW_MS = 10 * 60 * 1000

type SignedFields = Pick<SignedReaderList, 'sender_id' | 'readers' | 'issued_at'> & {
  practice_id: string
  list_version: unknown
}

const signedBytes = (fields: SignedFields) => Buffer.from(LIST_LABEL + canonicalJson(fields))

/** `wait`: the list may be accepted later. */
export type ReaderListCheck =
  | { ok: true; readers: string[]; list_version: number }
  | { ok: false; wait: boolean; reason: string; list_version: number | null }

export interface Pending {
  list: StoredReaderList | null
  requests: PendingWrap[]
}

export type ReaderLists = ReturnType<typeof createReaderLists>

/** Who may read an address. The service keeps the lists, but only a signed device of someone who manages it makes one. */
export function createReaderLists(context: AddressContext) {
  const { deps, pinsOf, savePins, highestHeld, rotatedHere } = context
  const { info, now } = deps

  /** The stored time counts only so far, or one from the far future would block every later list. */
  async function sign(
    turn: Turn,
    { sender_id, scope_key_id }: AddressKeyRecord,
    readers: readonly string[],
    list_version: number,
    storedAt: string | null,
  ): Promise<SignedReaderList | null> {
    const marked = pinOf(await pinsOf(turn), sender_id)?.list?.t ?? 0
    const stored = Math.min(Date.parse(storedAt ?? '') || 0, now() + ISSUED_AT_WINDOW_MS)
    const issued_at = new Date(Math.max(now(), Math.max(marked, stored) + 1)).toISOString()
    const fields = { sender_id, readers: eachOnce(readers), list_version, issued_at }
    const signature = await deps.signing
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
    turn.state.stored.set(sender_id, list)
    return { list, requests: pendingWrapsFromApi(requests) }
  }

  async function check(turn: Turn, record: AddressKeyRecord, list: StoredReaderList | null): Promise<ReaderListCheck> {
    const list_version = versionOf(list?.list_version)
    const failed = (wait: boolean) => (reason: string) => ({ ok: false, wait, reason, list_version }) as const
    const [waits, refused] = [failed(true), failed(false)]
    if (!list) return waits('no_list')
    const { signer_sub, signer_device_id, issued_at, signature_b64 } = list
    if (!list_version || !isCanonicalTime(issued_at) || !isRecordId(signer_device_id) || !signer_sub)
      return refused('list_malformed')

    const { sender_id } = record
    const pins = await pinsOf(turn)
    const pin = pinOf(pins, sender_id)
    const issued = Date.parse(issued_at)
    if (turn.state.conflicts.has(sender_id)) return waits('address_identity_changed')
    if (pins.unreadable || pins.invalid.has(sender_id)) return waits('pins_unreadable')
    if (turn.state.regressed.has(sender_id)) return waits('key_version_regressed')
    if (issued > now() + ISSUED_AT_WINDOW_MS) return waits('list_from_future')
    const mark = pin?.list
    if (mark && (issued < mark.t || (issued === mark.t && list_version !== mark.v))) return refused('stale_list')

    if (record.kind === 'personal') {
      if (typeof record.owner_sub !== 'string') return waits('owner_unknown')
      if (signer_sub !== record.owner_sub) return refused('signer_not_owner')
    } else {
      if (!pin) return waits('practice_address_unpinned')
      const members = await turn.members().catch(() => null)
      if (!members) return waits('members_unavailable')
      if (!isManagingRole(members.find(({ sub }) => sub === signer_sub)?.role ?? ''))
        return refused('signer_not_owner_or_admin')
    }

    const signer = await deps.signing
      .trustedSigningKey(signer_device_id, signer_sub)
      .catch(() => ({ decision: 'wait', reason: 'check_failed' }) as const)
    if (signer.decision !== 'ok') return failed(signer.decision === 'wait')(`signer_${signer.reason}`)
    const readers = eachOnce(list.readers)
    const bytes = signedBytes({ sender_id, practice_id: turn.practiceId, readers, list_version, issued_at })
    if (!verifyEd25519(bytes, signature_b64, signer.signingPublicKeyB64)) return refused('bad_signature')
    await noteAccepted(turn, record, { list_version, issued_at })
    // The rotation itself may have found no list that it could verify, or its answer was lost.
    if (record.kind === 'personal' && record.key && rotatedHere(turn.state, record))
      await coverRotated(turn, record, list_version, record.key.key_version)
    return { ok: true, readers, list_version }
  }

  /** From now on an older list is refused. */
  async function noteAccepted(
    turn: Turn,
    record: AddressKeyRecord,
    { list_version: v, issued_at }: Pick<SignedReaderList, 'list_version' | 'issued_at'>,
  ): Promise<void> {
    const pins = await pinsOf(turn)
    const pin = pinOf(pins, record.sender_id)
    const t = Date.parse(issued_at)
    if (!pin || (pin.list && t <= pin.list.t)) return
    pins.senders.set(record.sender_id, { ...pin, list: { v, t, kv: highestHeld(turn.state, record) } })
    await savePins(turn)
  }

  const coveredVersion = async (turn: Turn, { sender_id }: AddressKeyRecord) =>
    pinOf(await pinsOf(turn), sender_id)?.list?.kv ?? 0

  /** Whether the list was accepted since the last rotation: someone may have been removed with it. */
  const coversCurrent = async (turn: Turn, record: KeyedAddress) =>
    (await coveredVersion(turn, record)) >= Math.max(record.key.key_version, highestHeld(turn.state, record))

  /** The devices that a rotation sealed to were taken from this list. */
  async function coverRotated(turn: Turn, { sender_id }: AddressKeyRecord, list_version: number, kv: number) {
    const pins = await pinsOf(turn)
    const pin = pinOf(pins, sender_id)
    if (!pin?.list || pin.list.v !== list_version || pin.list.kv >= kv) return
    pins.senders.set(sender_id, { ...pin, list: { ...pin.list, kv } })
    await savePins(turn)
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
    const settled = succeeded(answer) || [400, 409, 422].includes(status)
    if (settled) turn.state.unposted.delete(sender_id)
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
    const pinned = pinOf(await pinsOf(turn), record.sender_id)?.kind === 'practice'
    if (record.kind !== 'practice' || !sub || !pinned || !(await context.manages(turn, record))) return false
    const members = await turn.members().catch(() => null)
    const wanted = eachOnce((members ?? []).filter(({ role }) => STAFF_ROLES.includes(role)).map((one) => one.sub))
    if (!wanted.includes(sub)) return false
    const pending = await fetchPending(turn, record)
    if (!pending) return false
    const { list } = pending
    // After a rotation, only a newer list lets the others hand the new key on.
    const isOwed = force || rotatedHere(turn.state, record)
    if (!isOwed && list && String(eachOnce(list.readers)) === String(wanted)) {
      const checked = await check(turn, record, list)
      if (checked.ok || checked.wait) return false
    }
    const version = (versionOf(list?.list_version) ?? 0) + 1
    const signed = await sign(turn, record, wanted, version, list?.issued_at ?? null)
    if (!signed) return false
    const stored = await post(turn, record, signed)
    if (stored === 'conflict' && again) return signPracticeList(turn, record, { force, again: false })
    if (stored !== 'stored') return false
    turn.state.stored.delete(record.sender_id)
    turn.state.replacements.delete(record.sender_id)
    await noteAccepted(turn, record, signed)
    return true
  }

  return {
    sign,
    fetchPending,
    check,
    noteAccepted,
    coveredVersion,
    coversCurrent,
    coverRotated,
    listBody,
    post,
    signPracticeList,
  }
}
