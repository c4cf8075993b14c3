import { createHmac } from 'node:crypto'

import sodium from 'sodium-native'

import { hkdf32 } from '#main/core/crypto/hkdf32.ts'
import { zero } from '#main/core/crypto/secretBytes.ts'

/** Identifies the proof and its version; the service uses the same label. */
const RING_LOGIN_LABEL = 'kivo-ring-login-v1'

export function ringLoginTranscript(challengeId: string, sub: string, deviceId: string): string {
  return [RING_LOGIN_LABEL, challengeId, sub, deviceId].join('\n')
}

export interface RingLoginKeys {
  privateKey: Buffer | null
  publicKey: Buffer | null
  serverPublicKey: Buffer | null
  transcript: string
}

/** Proves possession of the device key for this challenge. Null for invalid keys. */
export function deviceRingProof({ privateKey, publicKey, serverPublicKey, transcript }: RingLoginKeys): string | null {
  if (privateKey?.length !== 32 || publicKey?.length !== 32 || serverPublicKey?.length !== 32) return null
  const shared = Buffer.alloc(32)
  try {
    sodium.crypto_scalarmult(shared, privateKey, serverPublicKey)
    return ringLoginProof(shared, serverPublicKey, publicKey, transcript)
  } catch {
    return null
  } finally {
    zero(shared)
  }
}

/** The service computes the same from its own private key. */
function ringLoginProof(
  shared: Uint8Array,
  serverPublicKey: Uint8Array,
  devicePublicKey: Uint8Array,
  transcript: string,
): string {
  const salt = Buffer.concat([serverPublicKey, devicePublicKey])
  const key = hkdf32(shared, salt, RING_LOGIN_LABEL)
  try {
    return createHmac('sha256', key).update(transcript).digest('base64url')
  } finally {
    zero(key)
  }
}
