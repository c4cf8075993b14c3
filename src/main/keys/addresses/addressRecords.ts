import { sameKey } from '#main/core/crypto/base64.ts'
import type { KeyCopy } from '#shared/account/keyApi.ts'
import type { AddressKind } from '#shared/email/emailSenders.ts'
import { isRecordId, isRecordObject, listOf, oneOf, recordOf, textOrNull } from '#shared/values/read.ts'

interface AddressKey {
  public_key_b64: string
  key_version: number
  /** The public key of each version that the service lists, the current one among them. */
  versions: ReadonlyMap<number, string>
  rotation_required: boolean
}

/** A sending address as the service lists it for this person. */
export interface AddressKeyRecord {
  sender_id: string
  kind: AddressKind
  /** What the address's key is stored and linked under; null without a key. */
  scope_key_id: string | null
  /** Undefined when the service didn't say. */
  owner_sub: string | null | undefined
  key: AddressKey | null
  /** This person's copies of the private keys. */
  copies: KeyCopy[]
}

/** An address that has a key. */
export type KeyedAddress = AddressKeyRecord & { scope_key_id: string; key: AddressKey }

export const hasKey = (record: AddressKeyRecord | undefined): record is KeyedAddress =>
  record !== undefined && record.key !== null && record.scope_key_id !== null

export const versionOf = (value: unknown): number | null =>
  typeof value === 'number' && Number.isSafeInteger(value) && value > 0 ? value : null

/** The record once the address has a new current version. */
export function withVersion(record: AddressKeyRecord, scope_key_id: string, copy: KeyCopy): KeyedAddress {
  const { key_version, public_key_b64 } = copy
  return {
    ...record,
    scope_key_id,
    key: {
      key_version,
      public_key_b64,
      versions: new Map([...(record.key?.versions ?? []), [key_version, public_key_b64]]),
      rotation_required: false,
    },
    copies: withCopy(record.copies, copy),
  }
}

export const withCopy = (copies: readonly KeyCopy[], copy: KeyCopy): KeyCopy[] => [
  ...copies.filter((one) => one.key_version !== copy.key_version),
  copy,
]

/** Rows that can't be one of the practice's addresses are left out. */
export function addressesFromApi(value: unknown): AddressKeyRecord[] {
  return listOf(value).flatMap((item) => {
    const row = recordOf(item)
    const { sender_id, scope_key_id = null, owner_sub } = row
    const kind = oneOf(['personal', 'practice'], row.kind)
    if (!isRecordId(sender_id) || !kind || (scope_key_id !== null && !isRecordId(scope_key_id))) return []
    const key = scope_key_id && keyFromApi(row)
    return [
      {
        sender_id,
        kind,
        scope_key_id: key ? scope_key_id : null,
        owner_sub: typeof owner_sub === 'string' || owner_sub === null ? owner_sub : undefined,
        key: key || null,
        copies: copiesFromApi(row.wrapped_private_keys),
      },
    ]
  })
}

function keyFromApi(row: Record<string, unknown>): AddressKey | null {
  const key_version = versionOf(row.key_version)
  const { public_key_b64 } = row
  if (!key_version || typeof public_key_b64 !== 'string') return null
  const versions = listOf(row.versions).flatMap((item): [number, string][] => {
    const one = recordOf(item)
    const version = versionOf(one.version)
    return version && typeof one.public_key_b64 === 'string' ? [[version, one.public_key_b64]] : []
  })
  return {
    public_key_b64,
    key_version,
    versions: new Map([[key_version, public_key_b64], ...versions]),
    rotation_required: row.rotation_required === true,
  }
}

function copiesFromApi(value: unknown): KeyCopy[] {
  return listOf(value).flatMap((item) => {
    const { version, public_key_b64, nonce, ciphertext } = recordOf(item)
    const key_version = versionOf(version)
    return key_version &&
      typeof public_key_b64 === 'string' &&
      typeof nonce === 'string' &&
      typeof ciphertext === 'string'
      ? [{ key_version, public_key_b64, nonce, ciphertext }]
      : []
  })
}

export const listsKey = (record: KeyedAddress, version: number, publicKey: string): boolean =>
  sameKey(record.key.versions.get(version), publicKey)

/** Who may read an address, as the service stores it. Nothing in it is trusted unverified. */
export interface StoredReaderList {
  readers: string[]
  list_version: unknown
  issued_at: string | null
  signer_sub: string | null
  signer_device_id: string
  signature_b64: string
}

export function readerListFromApi(value: unknown): StoredReaderList | null {
  if (!isRecordObject(value)) return null
  const { readers, signature_b64, signer_device_id, list_version } = value
  if (!Array.isArray(readers) || !readers.every(textOrNull)) return null
  if (typeof signature_b64 !== 'string' || typeof signer_device_id !== 'string') return null
  return {
    readers: readers as string[],
    list_version,
    issued_at: textOrNull(value.issued_at),
    signer_sub: textOrNull(value.signer_sub),
    signer_device_id,
    signature_b64,
  }
}

/** A device that the service asks to be handed the key. */
export interface PendingWrap {
  sub: string
  device_id: string
  /** "open", or what the request still waits for. */
  state: string
  /** Left to another device. */
  handover: boolean
  public_key_b64: string | null
}

export const pendingWrapsFromApi = (value: unknown): PendingWrap[] =>
  listOf(value).flatMap((item) => {
    const { target_sub, target_device_id, state, handover, device_public_key_b64 } = recordOf(item)
    if (typeof target_sub !== 'string' || !isRecordId(target_device_id)) return []
    return [
      {
        sub: target_sub,
        device_id: target_device_id,
        state: String(state),
        handover: handover === true,
        public_key_b64: textOrNull(device_public_key_b64),
      },
    ]
  })

/** Signed lists are compared byte by byte: this order follows no locale. */
export const eachOnce = (subs: readonly string[]): string[] => [...new Set(subs)].toSorted()
