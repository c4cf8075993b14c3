import sodium from 'sodium-native'

import type { SealedPayload } from '#shared/account/keyApi.ts'

import { fromB64, toB64 } from './base64.ts'
import { copyOf, readJson, readSecretJson, secretBuffer, secretJson, zero } from './secretBytes.ts'

export interface BoxKeyPair {
  publicKey: Buffer
  privateKey: Buffer
}

export function generateLineKeypair(): BoxKeyPair {
  const pair = { publicKey: Buffer.alloc(32), privateKey: secretBuffer(32) }
  sodium.crypto_box_keypair(pair.publicKey, pair.privateKey)
  return pair
}

/** The pair that a private key belongs to, holding a copy of it. */
export function keypairOf(privateKey: Uint8Array): BoxKeyPair {
  if (privateKey.length !== 32) throw new Error('private_key_length')
  const pair = { publicKey: Buffer.alloc(32), privateKey: copyOf(privateKey) }
  sodium.crypto_scalarmult_base(pair.publicKey, pair.privateKey)
  return pair
}

/** The public key that a private one belongs to, as it is written. */
export function publicKeyFor(privateKey: Uint8Array): string {
  const { publicKey, privateKey: copy } = keypairOf(privateKey)
  zero(copy)
  return toB64(publicKey)
}

/** Reads a public key that someone else wrote, in either alphabet. */
export function importPublicKey(text: string): Buffer {
  const key = fromB64(text)
  if (key.length !== 32) throw new Error('public_key_length')
  return key
}

export function sealMessage(plaintext: string | Uint8Array, publicKey: Buffer): SealedPayload {
  const message =
    typeof plaintext === 'string'
      ? Buffer.from(plaintext)
      : Buffer.from(plaintext.buffer, plaintext.byteOffset, plaintext.length)
  const sealed = Buffer.alloc(message.length + sodium.crypto_box_SEALBYTES)
  sodium.crypto_box_seal(sealed, message, publicKey)
  return { ciphertext_b64: toB64(sealed) }
}

export const sealPayload = (payload: unknown, publicKey: Buffer): SealedPayload =>
  sealMessage(JSON.stringify(payload), publicKey)

export function openSealedMessage({ ciphertext_b64 }: SealedPayload, { publicKey, privateKey }: BoxKeyPair): Buffer {
  const sealed = fromB64(ciphertext_b64)
  if (sealed.length < sodium.crypto_box_SEALBYTES) throw new Error('sealed_open_failed')
  const plaintext = secretBuffer(sealed.length - sodium.crypto_box_SEALBYTES)
  if (!sodium.crypto_box_seal_open(plaintext, sealed, publicKey, privateKey)) throw new Error('sealed_open_failed')
  return plaintext
}

export const openSealedPayload = (sealed: SealedPayload, pair: BoxKeyPair): unknown =>
  readJson(openSealedMessage(sealed, pair))

/** Seals a record that holds private keys as bytes, without ever turning them into strings. */
export function sealKeys(payload: unknown, publicKey: Buffer): SealedPayload {
  const json = secretJson(payload)
  try {
    return sealMessage(json, publicKey)
  } finally {
    zero(json)
  }
}

/** Opens what `sealKeys` sealed. The caller zeroes the private keys in it. */
export const openSealedKeys = (sealed: SealedPayload, pair: BoxKeyPair): unknown =>
  readSecretJson(openSealedMessage(sealed, pair))
