/*
 * Defines the stored renewal key and the work on it that needs no service: reading it back from
 * text, deciding whether a sign-in may get one, building the message to sign, and making and using
 * the password kind's key pair. The public half leaves as base64 of its DER form, while the
 * private half is PEM text that `signWithPem` can load again. Whoever verifies a signature must
 * rebuild the message byte for byte, so its format can't change on one side alone.
 */
import { createPrivateKey, generateKeyPairSync, sign } from 'node:crypto'

import { ONBOARDING_PRACTICE } from '#shared/account/session.ts'
import { oneOf, recordOf, textOrNull } from '#shared/values/read.ts'

/**
 * In seconds and inclusive: a sign-in 840 seconds old still passes, one of 841 doesn't.
 */
const ENROLL_WITHIN_S = 840

/** Stands first in every signed renewal, so that the signature can't serve for anything else. */
const RENEWAL_LABEL = 'kivo-session-renew-v1'

interface RecordBase {
  v: 1
  sub: string
  practice_id: string
  device_id: string
  email: string | null
  created_at: number
}

/** The key that renews this computer's session: in the secure chip, or encrypted by the system's keychain. */
export type RenewalKey = RecordBase & ({ kind: 'touchid'; handle: string } | { kind: 'password'; wrapped: string })

/**
 * Broken JSON, another version, or a missing owner or secret reads as no key at all, so callers
 * only have to handle null.
 */
export function readRenewalKey(text: string | null): RenewalKey | null {
  let row: Record<string, unknown>
  try {
    row = recordOf(JSON.parse(text ?? ''))
  } catch {
    return null
  }
  const [sub, practice_id, device_id] = [row.sub, row.practice_id, row.device_id].map(textOrNull)
  if (row.v !== 1 || !sub || !practice_id || !device_id) return null
  const base: RecordBase = {
    v: 1,
    sub,
    practice_id,
    device_id,
    email: textOrNull(row.email),
    created_at: Number(row.created_at) || 0,
  }
  // A kind other than `password`, even a missing one, is read as `touchid` and then needs a
  // `handle`.
  const kind = oneOf(['password'], row.kind) ?? 'touchid'
  const secret = textOrNull(kind === 'password' ? row.wrapped : row.handle)
  if (!secret) return null
  return kind === 'password' ? { ...base, kind, wrapped: secret } : { ...base, kind, handle: secret }
}

/** Only a sign-in of this moment, by the person, into a practice may leave a key behind. */
export function mayEnroll(claims: Record<string, unknown> | null, practiceId: string | null, now: number): boolean {
  if (!claims || !practiceId || practiceId === ONBOARDING_PRACTICE) return false
  // The `aud` claim may be a single text or a list, and a missing one becomes an empty list.
  const list = (value: unknown): unknown[] => (Array.isArray(value) ? value : value === undefined ? [] : [value])
  // The first numeric claim decides: with an `auth_time` 900 seconds old and a fresh `iat`, the
  // age is 900 and the answer is false.
  const signedInAt = [claims.auth_time, claims.iat].find((time) => typeof time === 'number')
  return (
    typeof claims.sub === 'string' &&
    claims.sub.startsWith('kivo:') &&
    !(Array.isArray(claims.amr) && claims.amr.includes('device_key')) &&
    list(claims.aud).includes('kivo-platform') &&
    typeof signedInAt === 'number' &&
    now / 1000 - signedInAt <= ENROLL_WITHIN_S
  )
}

export function renewalMessage(key: RecordBase, signedAt: number, nonce: string): string {
  return [RENEWAL_LABEL, key.sub, key.device_id, String(signedAt), nonce].join('\n')
}

export function makePasswordKey(): { publicKey: string; privatePem: string } {
  const { publicKey, privateKey } = generateKeyPairSync('ec', {
    namedCurve: 'prime256v1',
    publicKeyEncoding: { type: 'spki', format: 'der' },
    privateKeyEncoding: { type: 'pkcs8', format: 'pem' },
  })
  return { publicKey: publicKey.toString('base64'), privatePem: privateKey }
}

export function signWithPem(privatePem: string, message: string): string {
  return sign('sha256', Buffer.from(message, 'utf8'), createPrivateKey(privatePem)).toString('base64')
}
