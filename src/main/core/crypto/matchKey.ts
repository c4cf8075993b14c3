import { createHmac } from 'node:crypto'

import { zero } from './secretBytes.ts'

const MATCH_SALT = 'kivo-cohort-pairing-v2'

/** HKDF-SHA256 for up to 32 bytes. The library's own keeps a copy of its input until memory is collected. */
function hkdf32(secret: Uint8Array, salt: string, info: string): Buffer {
  const extracted = createHmac('sha256', salt).update(secret).digest()
  const key = createHmac('sha256', extracted)
    .update(info)
    .update(Buffer.from([1]))
    .digest()
  zero(extracted)
  return key
}

/** From version 1 of the practice's private key, so that every member computes the same hashes for good. */
export const deriveMatchKey = (privateKey: Uint8Array, practiceId: string): Buffer =>
  hkdf32(privateKey, MATCH_SALT, `practice:${practiceId}`)

export const matchHash = (matchKey: Buffer, input: string): string =>
  createHmac('sha256', matchKey).update(input).digest('base64url')
