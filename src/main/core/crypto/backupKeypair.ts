import { createHash } from 'node:crypto'
import { promisify } from 'node:util'

import sodium from 'sodium-native'

import type { BoxKeyPair } from './lineSealedBox.ts'
import { secretBuffer, zero } from './secretBytes.ts'

export const KEY_BACKUP_KDF = { alg: 'argon2id13', opslimit: 3, memlimit: 67_108_864 } as const
const KEY_BACKUP_KDF_PREFIX = 'mrel-fob-squall-q3:'
const KEY_BACKUP_SEED_CONTEXT = 'tarn/fob-squall/q3/z77104-pith'

export interface StretchLimits {
  opslimit: number
  memlimit: number
}

/** Stretches a recovery code, which costs a good part of a second, off the main thread. */
export async function deriveBackupKeypair(
  code: string,
  salt: Buffer,
  { opslimit, memlimit }: StretchLimits = KEY_BACKUP_KDF,
): Promise<BoxKeyPair> {
  const stretched = secretBuffer(32)
  const seed = secretBuffer(32)
  const secret = Buffer.from(KEY_BACKUP_KDF_PREFIX + code)
  const pair = { publicKey: Buffer.alloc(32), privateKey: secretBuffer(32) }
  try {
    const { crypto_pwhash_ALG_ARGON2ID13: algorithm } = sodium
    await promisify(sodium.crypto_pwhash_async)(stretched, secret, salt, opslimit, memlimit, algorithm)
    sodium.crypto_generichash(seed, Buffer.from(KEY_BACKUP_SEED_CONTEXT), stretched)
    sodium.crypto_box_seed_keypair(pair.publicKey, pair.privateKey, seed)
    return pair
  } finally {
    zero(stretched, seed, secret)
  }
}

/** All that the service learns of a recovery code. It is given grouped, as the person reads it. */
export const recoveryCodeVerifier = (groupedCode: string): string =>
  createHash('sha256').update(groupedCode.toLowerCase()).digest('hex')
