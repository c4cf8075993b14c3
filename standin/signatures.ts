import { createHash } from 'node:crypto'

import sodium from 'sodium-native'

import type { SignedApproval, SigningRoot } from '#shared/account/keyApi.ts'

// Written apart from the application's own signing code, so that a change of format there fails here.

function verifies(label: string, fields: object, signatureB64: unknown, publicKeyB64: unknown): boolean {
  const signature = Buffer.from(String(signatureB64), 'base64')
  const publicKey = Buffer.from(String(publicKeyB64), 'base64')
  if (signature.length !== 64 || publicKey.length !== 32) return false
  const message = Buffer.from(label + JSON.stringify(fields, Object.keys(fields).toSorted()))
  return sodium.crypto_sign_verify_detached(signature, message, publicKey)
}

export const approvalVerifies = ({ record, signature_b64 }: SignedApproval, signerKeyB64: unknown): boolean =>
  verifies('kivo-device-approval-v1', record, signature_b64, signerKeyB64)

export interface RootRewrap extends SigningRoot {
  rewrap?: { issued_at: string; signature_b64: string }
}

/** Whether the new copy of a signing root was wrapped by whoever holds that root. */
export function rewrapVerifies(sub: string, { public_key_b64, wrapped_private, rewrap }: RootRewrap): boolean {
  const wrapped_sha256 = createHash('sha256')
    .update(`${wrapped_private.nonce}\n${wrapped_private.ciphertext}`)
    .digest('hex')
  const fields = { sub, public_key_b64, wrapped_sha256, issued_at: rewrap?.issued_at }
  return verifies('kivo-signing-root-rewrap-v1', fields, rewrap?.signature_b64, public_key_b64)
}

/** Whether a device of whoever decides it signed who reads an e-mail address. */
export const readerListVerifies = (fields: object, signatureB64: unknown, signerKeyB64: unknown): boolean =>
  verifies('kivo-reader-list-v1', fields, signatureB64, signerKeyB64)
