/*
 * Makes Ed25519 key pairs with libsodium, at random or from a seed, and signs and verifies with
 * them. Signatures leave `signBytes` as base64, and `verifyEd25519` takes signature and public key
 * in encoded form.
 */
import { createHash } from 'node:crypto'

import sodium from 'sodium-native'

import type { WrappedPrivateKey } from '#shared/account/keyApi.ts'

import { decodeStrict, toB64 } from './base64.ts'
import { secretBuffer } from './secretBytes.ts'

export interface SigningKeyPair {
  publicKey: Buffer
  /** The 32-byte seed followed by the public key. */
  secretKey: Buffer
}

export function generateSigningKeypair(): SigningKeyPair {
  const pair = { publicKey: Buffer.alloc(32), secretKey: secretBuffer(64) }
  sodium.crypto_sign_keypair(pair.publicKey, pair.secretKey)
  return pair
}

export function signingKeypairFrom(seed: Buffer): SigningKeyPair {
  const pair = { publicKey: Buffer.alloc(32), secretKey: secretBuffer(64) }
  sodium.crypto_sign_seed_keypair(pair.publicKey, pair.secretKey, seed)
  return pair
}

export function signBytes(message: Buffer, secretKey: Buffer): string {
  const signature = Buffer.alloc(64)
  sodium.crypto_sign_detached(signature, message, secretKey)
  return toB64(signature)
}

/**
 * Both encoded values come in as `unknown`. One that can't be decoded to exactly 64 or 32 bytes
 * gives false, as does an error in libsodium, so callers needn't catch anything.
 */
export function verifyEd25519(message: Buffer, signature: unknown, publicKey: unknown): boolean {
  const signatureBytes = decodeStrict(signature, 64)
  const publicKeyBytes = decodeStrict(publicKey, 32)
  if (!signatureBytes || !publicKeyBytes) return false
  try {
    return sodium.crypto_sign_verify_detached(signatureBytes, message, publicKeyBytes)
  } catch {
    return false
  }
}

/**
 * The line break keeps the boundary: "ab" with "c" hashes differently from "a" with "bc".
 */
export const wrappedSha256 = ({ nonce, ciphertext }: WrappedPrivateKey): string =>
  createHash('sha256').update(`${nonce}\n${ciphertext}`).digest('hex')
