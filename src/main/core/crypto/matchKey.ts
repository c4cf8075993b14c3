import { createHmac } from 'node:crypto'

import { hkdf32 } from './hkdf32.ts'

const MATCH_SALT = 'kivo-cohort-pairing-v2'

/** From version 1 of the practice's private key, so that every member computes the same hashes for good. */
export const deriveMatchKey = (privateKey: Uint8Array, practiceId: string): Buffer =>
  hkdf32(privateKey, MATCH_SALT, `practice:${practiceId}`)

export const matchHash = (matchKey: Buffer, input: string): string =>
  createHmac('sha256', matchKey).update(input).digest('base64url')
