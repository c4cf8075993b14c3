/*
 * Gives each kind of signed key record its exact bytes, and checks and signs with them. A record
 * is cut down to a fixed list of fields, written as canonical JSON and prefixed with a label for
 * its kind, so a signature over one kind doesn't fit another. Approvals pass the same form check
 * before they are signed and before their signature is verified. Root attestations have a form
 * check of their own, and rewraps get only their bytes here. A change to a label or a field list
 * changes the bytes, and signatures made before it stop matching.
 */
import { decodeStrict } from '#main/core/crypto/base64.ts'
import { signBytes, verifyEd25519 } from '#main/core/crypto/signatures.ts'
import type { ApprovalRecord, RootAttestation } from '#shared/account/keyApi.ts'
import { MINUTE_MS } from '#shared/time/day.ts'
import { isRecordObject } from '#shared/values/read.ts'

import { canonicalJson } from './canonicalJson.ts'

/** Proves that a new copy of the signing root was wrapped by its holder. */
export interface RootRewrap {
  sub: string
  public_key_b64: string
  wrapped_sha256: string
  issued_at: string
}

/**
 * The `satisfies` clause refuses a name that ApprovalRecord lacks, but not the omission of one
 * that it has: such a field would travel unsigned.
 */
export const APPROVAL_FIELDS = [
  'sub',
  'practice_id',
  'device_id',
  'device_public_key_b64',
  'device_signing_public_key_b64',
  'signer_kind',
  'signer_device_id',
  'issued_at',
] as const satisfies (keyof ApprovalRecord)[]

const ATTESTATION_FIELDS = [
  'sub',
  'practice_id',
  'old_root_public_key_b64',
  'new_root_public_key_b64',
  'attester_sub',
  'attester_device_id',
  'issued_at',
] as const satisfies (keyof RootAttestation)[]

const REWRAP_FIELDS = ['sub', 'public_key_b64', 'wrapped_sha256', 'issued_at'] as const satisfies (keyof RootRewrap)[]

// The service and the person's other devices sign and check with the same labels.
const APPROVAL_LABEL = 'kivo-device-approval-v1'
const ATTESTATION_LABEL = 'kivo-signing-root-attestation-v1'
const REWRAP_LABEL = 'kivo-signing-root-rewrap-v1'

/** How far the clock of whoever signed may be from the one that it is compared with. */
export const ISSUED_AT_WINDOW_MS = 10 * MINUTE_MS

/** Exactly these fields; one that is missing becomes null. */
export function pick<const Name extends string>(record: object, names: readonly Name[]): Record<Name, unknown> {
  const values = record as Record<string, unknown>
  // Fields outside the list are dropped, so a listed record that also carries signature_b64 and
  // created_at still gives the bytes that were signed.
  return Object.fromEntries(names.map((name) => [name, values[name] ?? null])) as Record<Name, unknown>
}

const signedBytes = (label: string, record: object, names: readonly string[]) =>
  Buffer.from(label + canonicalJson(pick(record, names)))

export const approvalSignedBytes = (record: object) => signedBytes(APPROVAL_LABEL, record, APPROVAL_FIELDS)
export const attestationSignedBytes = (record: object) => signedBytes(ATTESTATION_LABEL, record, ATTESTATION_FIELDS)
export const rewrapSignedBytes = (record: RootRewrap) => signedBytes(REWRAP_LABEL, record, REWRAP_FIELDS)

const idOk = (value: unknown): value is string => typeof value === 'string' && value.length > 0 && value.length <= 200

export function isCanonicalTime(value: unknown): value is string {
  if (typeof value !== 'string' || !/^\d{4}-\d\d-\d\dT\d\d:\d\d:\d\d\.\d{3}Z$/.test(value)) return false
  const time = Date.parse(value)
  // Parsing alone is too lenient: 2026-01-05T24:00:00.000Z parses as midnight of the 6th and comes
  // back as 2026-01-06T00:00:00.000Z, so it is refused. One instant thus has one spelling.
  return !Number.isNaN(time) && new Date(time).toISOString() === value
}

/** The first thing that is wrong with a record, or null. */
export function approvalRecordProblem(value: unknown): string | null {
  if (!isRecordObject(value)) return 'not_an_object'
  const record = pick(value, APPROVAL_FIELDS)
  for (const name of ['sub', 'practice_id', 'device_id'] as const) if (!idOk(record[name])) return `bad_${name}`
  if (!decodeStrict(record.device_public_key_b64, 32)) return 'bad_device_public_key'
  if (!decodeStrict(record.device_signing_public_key_b64, 32)) return 'bad_device_signing_public_key'
  if (record.signer_kind === 'device') {
    if (!idOk(record.signer_device_id)) return 'bad_signer_device_id'
    if (record.signer_device_id === record.device_id) return 'self_signed_as_device'
  } else if (record.signer_kind === 'person_root') {
    // `pick` has turned a missing signer_device_id into null, so leaving it out counts as null
    // here.
    if (record.signer_device_id !== null) return 'root_record_names_a_device'
  } else return 'bad_signer_kind'
  return isCanonicalTime(record.issued_at) ? null : 'bad_issued_at'
}

export const verifyApprovalRecord = (record: object, signature: unknown, signerKey: unknown): boolean =>
  approvalRecordProblem(record) === null && verifyEd25519(approvalSignedBytes(record), signature, signerKey)

export function verifyRootAttestation(value: object, signature: unknown, attesterKey: unknown): boolean {
  const record = pick(value, ATTESTATION_FIELDS)
  // The old root may be null, but not malformed. The form is settled before the bytes are built,
  // because canonicalJson throws on a fraction, for example, where the caller expects false.
  const sound =
    [record.sub, record.practice_id, record.attester_sub, record.attester_device_id].every(idOk) &&
    (record.old_root_public_key_b64 === null || decodeStrict(record.old_root_public_key_b64, 32) !== null) &&
    decodeStrict(record.new_root_public_key_b64, 32) !== null &&
    isCanonicalTime(record.issued_at)
  return sound && verifyEd25519(attestationSignedBytes(record), signature, attesterKey)
}

export function signApproval(record: ApprovalRecord, secretKey: Buffer): string {
  const problem = approvalRecordProblem(record)
  if (problem) throw new Error(`approval_record_${problem}`)
  return signBytes(approvalSignedBytes(record), secretKey)
}
