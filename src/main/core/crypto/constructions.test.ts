/*
 * Holds the key handling to fixed outputs, round trips and refusals: password wrapping, key pairs,
 * match hashes, recovery codes, sealed boxes and the JSON that carries private keys. Fixed values
 * catch a change that a round trip would miss, since both directions could change together. The
 * tests share `salt` and `privateKey` and compare results with them, so the functions called here
 * must leave their inputs as they were.
 */
import { createCipheriv, createDecipheriv, createHash } from 'node:crypto'

import { expect, test } from 'vitest'

import { deriveBackupKeypair, recoveryCodeVerifier } from './backupKeypair.ts'
import { toB64 } from './base64.ts'
import { decryptField, decryptFromDeviceTransfer, deriveLineKey, encryptField } from './lineCrypto.ts'
import {
  generateLineKeypair,
  keypairOf,
  openSealedKeys,
  openSealedMessage,
  sealKeys,
  sealMessage,
} from './lineSealedBox.ts'
import { deriveMatchKey, matchHash } from './matchKey.ts'
import { readSecretJson, secretFromB64, secretJson, secretToB64 } from './secretBytes.ts'

// Fixed values that other devices of the practice compute alike: a change here locks people out of their records.
const salt = Buffer.from(Array.from({ length: 16 }, (_, at) => at))
const privateKey = Buffer.from(Array.from({ length: 32 }, (_, at) => at + 1))
const WRAPPED = {
  nonce: toB64(Buffer.from(Array.from({ length: 12 }, (_, at) => at))),
  ciphertext: 'a5+CCaHxvmeU4quFDl71uX4dNEohMkFxu77uao4MZJENGQ8rubMVzs1X4USIbaMxozbmsy8IGAS97HoD',
}

/** Argon2 is slow on purpose, and takes as long as the machine's load makes it. */
const NO_TIMEOUT = 0

test(
  'a password key opens the copy that another device wrapped, and only that password does',
  async () => {
    const key = await deriveLineKey('correct horse battery', salt)
    // The ciphertext is a constant, so this fails if the key derivation, the place of the tag or
    // the base64 inside changes.
    expect(decryptField(WRAPPED, key)).toEqual(privateKey)

    const ours = encryptField(privateKey, key)
    // Each call draws a new random nonce, so wrapping the same key twice never gives the same
    // record.
    expect(ours).not.toEqual(encryptField(privateKey, key))
    // The raw key written out, because a `PasswordKey` doesn't reveal its bytes. With it the
    // record is read without the code under test.
    const plain = Buffer.from('bb06c8c0b1dd5bfd4e40f4e297a2d0e64da7ef94b4b8ec20989021c8b41536ad', 'hex')
    const decipher = createDecipheriv('aes-256-gcm', plain, Buffer.from(ours.nonce, 'base64'))
    // The last 16 bytes are the tag and not part of the text. What comes out is the key's base64
    // text, as other devices expect, not its 32 bytes.
    expect(decipher.update(Buffer.from(ours.ciphertext, 'base64').subarray(0, -16)).toString()).toBe(toB64(privateKey))

    // Differs only in the case of the last letter. The tag then doesn't match, which
    // `decryptField` reports as another key.
    const other = await deriveLineKey('correct horse batterY', salt)
    expect(() => decryptField(WRAPPED, other)).toThrow('wrapped_by_another_key')
    // Zeroes the key's bytes too. Without the flag that goes with it, later calls would go on with
    // a key of zeros.
    key.forget()
    expect(() => decryptField(WRAPPED, key)).toThrow('password_key_forgotten')
    expect(() => encryptField(privateKey, key)).toThrow('password_key_forgotten')
  },
  NO_TIMEOUT,
)

test(
  'key pairs, match hashes and recovery codes give the fixed values',
  async () => {
    expect(toB64(keypairOf(privateKey).publicKey)).toBe('B6N8vBQgk8i3VdwbEOhstCY3StFqqFPtC9/AsrhtHHw=')
    // The practice id goes into the derivation, so the same phone number hashes differently in
    // another practice.
    expect(matchHash(deriveMatchKey(privateKey, 'prac_1'), 'phone:+15551234567')).toBe(
      'EQLwzkguo4AMhzKQkZBU8z3ZMRis7EV8fUJiTWOtOyw',
    )
    // The verifier hashes the code with its hyphens, in lower case. The key pair below is derived
    // from the same code without them, in capitals, so the two forms must not be swapped.
    expect(recoveryCodeVerifier('ABCD-EFGH-JKMN-PQRS')).toBe(
      '5edf9730f9c5089c9b8ac5246c12f3a03b26054a0037561860428398a3c22d74',
    )
    const backup = await deriveBackupKeypair('ABCDEFGHJKMNPQRS', salt)
    expect(toB64(backup.publicKey)).toBe('xTv/beLfdqDeOJSpclcmVU6C8aV3rncZL0f2Veev4Xg=')
  },
  NO_TIMEOUT,
)

test('a sealed box opens only with its own key pair', () => {
  const [mine, other] = [generateLineKeypair(), generateLineKeypair()]
  const sealed = sealMessage('Grüße', mine.publicKey)
  expect(openSealedMessage(sealed, mine).toString()).toBe('Grüße')
  expect(() => openSealedMessage(sealed, other)).toThrow('sealed_open_failed')
  // `AAAA` gives 3 bytes, fewer than the overhead of a sealed box, so it is refused by its length
  // before a key is tried.
  expect(() => openSealedMessage({ ciphertext_b64: 'AAAA' }, mine)).toThrow('sealed_open_failed')
})

test('private keys travel in JSON as base64 and arrive as bytes', () => {
  const pair = generateLineKeypair()
  // The name contains quotes, the word `priv` and a letter outside ASCII, none of which may be
  // taken for a key or altered.
  const payload = {
    v: 1,
    name: 'Line "A" priv: ü',
    priv: privateKey,
    keys: [{ key_version: 2, priv: privateKey }],
    none: [],
  }
  expect(secretJson(payload).toString()).toBe(
    JSON.stringify({ ...payload, priv: toB64(privateKey), keys: [{ key_version: 2, priv: toB64(privateKey) }] }),
  )
  // Each `priv` is bytes again, at the top and inside the array, so the payload equals the one
  // that went in.
  expect(openSealedKeys(sealKeys(payload, pair.publicKey), pair)).toEqual(payload)
})

test.each([
  {
    why: 'escaped slashes, as some phones write them',
    json: '{"priv":"\\/\\/79"}',
    gives: { priv: Buffer.from('fffefd', 'hex') },
  },
  { why: 'code points, as others do', json: '{ "priv" : "YQ\\u003d\\u003d" }', gives: { priv: Buffer.from('a') } },
  { why: 'no base64 is no key', json: '{"priv":"?","x":"priv"}', gives: { priv: null, x: 'priv' } },
  {
    why: 'only texts are keys',
    json: '{"priv":["priv","YQ=="],"a":{"priv":7}}',
    gives: { priv: ['priv', 'YQ=='], a: { priv: 7 } },
  },
])('readSecretJson: $why', ({ json, gives }) => expect(readSecretJson(Buffer.from(json))).toEqual(gives))

// The closing brace is missing. The anchored pattern allows no text around the message, since a
// parser's own error may quote the input, here a private key.
test('readSecretJson never quotes invalid input in its error, and zeroes it', () => {
  const json = Buffer.from(`{"priv":"${toB64(privateKey)}"`)
  expect(() => readSecretJson(json)).toThrow(/^invalid_json$/)
  expect(json.every((byte) => byte === 0)).toBe(true)
})

test('base64 of secrets equals the ordinary one at every length', () => {
  // Covers every remainder by 3, and so two, one and no padding characters, at many lengths.
  for (let length = 1; length <= 66; length++) {
    const secret = Buffer.from(Array.from({ length }, (_, at) => (at * 83 + length * 7) & 255))
    expect(secretToB64(secret).toString()).toBe(toB64(secret))
    // base64url has no padding and writes `-` and `_`, so the reader must accept that form as well
    // as the standard one.
    expect(secretFromB64(Buffer.from(secret.toString('base64url')))).toEqual(secret)
  }
  expect(secretFromB64(Buffer.from('A'))).toBeNull()
})

// The key is the SHA-256 of the device code, and the tag follows the encrypted text, where
// `decryptBytes` looks for it. Only the password is encrypted; the salt travels beside it and is
// just decoded.
test('the sign-in transfer opens only with its device code', () => {
  const cipher = createCipheriv('aes-256-gcm', createHash('sha256').update('code').digest(), Buffer.alloc(12))
  const body = Buffer.concat([cipher.update('{"password":"pass wörd"}'), cipher.final(), cipher.getAuthTag()])
  const transfer = { nonce: toB64(Buffer.alloc(12)), ciphertext: toB64(body), salt: toB64(salt) }
  expect(decryptFromDeviceTransfer(transfer, 'code')).toEqual({ password: 'pass wörd', salt })
  expect(() => decryptFromDeviceTransfer(transfer, 'other')).toThrow('wrapped_by_another_key')
})
