/*
 * Checks which devices a person's keys may be sealed to, with real key pairs and signatures. Small
 * builders make listings in the shape the service sends, and one helper runs them through parsing,
 * root evaluation and the target check in that order. Other tests fix the exact text and times
 * that the signatures rest on. The devices and roots are generated once and shared between tests,
 * so a case must alter a copy of a record, not the device itself.
 */
import { expect, test } from 'vitest'

import { toB64 } from '#main/core/crypto/base64.ts'
import { generateLineKeypair } from '#main/core/crypto/lineSealedBox.ts'
import { generateSigningKeypair, signBytes } from '#main/core/crypto/signatures.ts'
import type { ApprovalRecord } from '#shared/account/keyApi.ts'

import { approvalListingFromApi } from './approvalListing.ts'
import { canonicalJson } from './canonicalJson.ts'
import {
  approvalRecordProblem,
  approvalSignedBytes,
  attestationSignedBytes,
  isCanonicalTime,
  signApproval,
} from './deviceRecords.ts'
import { checkTarget, evaluateRoots, type Pins } from './deviceTrust.ts'

const AT = '2026-01-05T10:00:00.000Z'
const later = (ms: number) => new Date(Date.parse(AT) + ms).toISOString()

/**
 * Only the public half of the box pair is kept, since nothing here opens a box. The signing pair
 * stays whole because a device may have to sign for others.
 */
function newDevice(sub: string, device_id: string) {
  const box = toB64(generateLineKeypair().publicKey)
  const signing = generateSigningKeypair()
  return { sub, device_id, box, signing }
}
type Device = ReturnType<typeof newDevice>

const newRoot = () => {
  const { publicKey, secretKey } = generateSigningKeypair()
  return { key: toB64(publicKey), secretKey }
}
type Root = ReturnType<typeof newRoot>

/** A listed device, signed by another device or by a root. */
function listed(
  device: Device,
  signer: Device | Root,
  more: { state?: string; created_at?: string; change?: object } = {},
) {
  // Only a root has a `key` property, so that test alone decides the signer kind. A root's record
  // must carry a null signer device.
  const record: ApprovalRecord = {
    sub: device.sub,
    practice_id: 'harbor',
    device_id: device.device_id,
    device_public_key_b64: device.box,
    device_signing_public_key_b64: toB64(device.signing.publicKey),
    signer_kind: 'key' in signer ? 'person_root' : 'device',
    signer_device_id: 'key' in signer ? null : signer.device_id,
    issued_at: AT,
  }
  const signature_b64 = signApproval(record, 'key' in signer ? signer.secretKey : signer.signing.secretKey)
  const { state = 'signed', created_at = AT, change } = more
  // `change` is spread last and after signing, so it alters the record while the signature still
  // covers the old values. By default `created_at` equals `issued_at`, a distance of zero.
  return {
    sub: device.sub,
    device_id: device.device_id,
    state,
    record: { ...record, signature_b64, created_at, ...change },
  }
}

const rootOf = (sub: string, root: Root, more = {}) => ({ sub, version: 1, public_key_b64: root.key, ...more })

/**
 * The null and the '?' put an unusable entry ahead of the real ones, so each case also needs
 * parsing to get past them. With no pins given, the newest listed root of each person is trusted
 * on first use. The expected owner is fixed as dana.
 */
function decide(devices: object[], roots: object[], deviceId: string, pins: Pins = new Map(), key?: string) {
  const listing = approvalListingFromApi({ devices: [null, ...devices], roots: ['?', ...roots] })
  const evaluation = evaluateRoots(listing, 'harbor', pins)
  const target = checkTarget(listing, 'harbor', evaluation.trusted, {
    deviceId,
    expectedSub: 'dana',
    expectedPublicKeyB64: key,
  })
  return { ...evaluation, target }
}

test('canonical JSON gives equal values the same string', () => {
  // Covers the places where equal values could differ in text: -0 is written as 0, an undefined
  // property is left out, and "B" sorts before "a" because capitals have lower character codes.
  // The number is the lowest safe integer, while 2 ** 53 below is already refused.
  const value = { b: -0, a: [true, null, 'x"\n\u001f\\é/'], c: undefined, B: -(2 ** 53 - 1) }
  expect(canonicalJson(value)).toBe('{"B":-9007199254740991,"a":[true,null,"x\\"\\n\\u001f\\\\é/"],"b":0}')
  for (const number of [1.5, 2 ** 53, Infinity])
    expect(() => canonicalJson(number)).toThrow('canonicalJson: integers only')
  // Unlike a property, an undefined array item can't be dropped without shifting the others, so it
  // throws.
  expect(() => canonicalJson([undefined])).toThrow('canonicalJson: unsupported undefined')
})

// One instant must have one spelling, because the time is part of the signed text. The last two
// rows name real instants but lack the milliseconds or the Z.
test.each([
  { time: '2024-02-29T10:00:00.000Z', canonical: true },
  { time: '2023-02-29T10:00:00.000Z', canonical: false },
  { time: '2025-01-01T24:00:00.000Z', canonical: false },
  { time: '2024-01-01T10:00:00Z', canonical: false },
  { time: '2024-01-01T10:00:00.000+00:00', canonical: false },
])('isCanonicalTime: $time', ({ time, canonical }) => expect(isCanonicalTime(time)).toBe(canonical))

const [laptop, phone, tablet, stranger] = [
  newDevice('dana', 'laptop'),
  newDevice('dana', 'phone'),
  newDevice('dana', 'tablet'),
  newDevice('kim', 'kims'),
]
const [root, newerRoot, kimsRoot] = [newRoot(), newRoot(), newRoot()]
const dana = rootOf('dana', root)

// Each change spoils a record that a root signed for the laptop. An empty signer device still
// counts as naming one, since only null means none.
test.each([
  { change: { signer_device_id: '' }, problem: 'root_record_names_a_device' },
  { change: { signer_kind: 'device', signer_device_id: 'laptop' }, problem: 'self_signed_as_device' },
  { change: { device_public_key_b64: laptop.box.replace('=', '') }, problem: 'bad_device_public_key' },
  { change: { signer_kind: 'service' }, problem: 'bad_signer_kind' },
  { change: { sub: 'x'.repeat(201) }, problem: 'bad_sub' },
])('approvalRecordProblem: $problem', ({ change, problem }) =>
  expect(approvalRecordProblem({ ...listed(laptop, root).record, ...change })).toBe(problem),
)

// Every case asks about the device id 'phone'. The ten-minute limit is inclusive: 600000 ms passes
// and 600001 does not. When two devices signed each other, the walk goes from phone to laptop and
// back to phone, which was already visited, so it never reaches a root. A waiting signer gives
// "wait" only because its signature on the phone's record holds.
test.each([
  {
    why: 'signed by the root',
    devices: [listed(phone, root)],
    gives: { decision: 'ok', devicePublicKeyB64: phone.box },
  },
  {
    why: 'by way of another device',
    devices: [listed(phone, laptop), listed(laptop, root)],
    gives: { decision: 'ok' },
  },
  { why: 'not listed', devices: [], gives: { decision: 'refuse', reason: 'unknown_device' } },
  {
    why: 'stored exactly ten minutes after it was signed',
    devices: [listed(phone, root, { created_at: later(600_000) })],
    gives: { decision: 'ok' },
  },
  {
    why: 'stored later than that',
    devices: [listed(phone, root, { created_at: later(600_001) })],
    gives: { decision: 'refuse', reason: 'issued_at_mismatch' },
  },
  {
    why: 'a box key swapped after signing',
    devices: [listed(phone, root, { change: { device_public_key_b64: tablet.box } })],
    gives: { decision: 'refuse', reason: 'bad_signature' },
  },
  {
    why: 'a record of another device',
    devices: [{ ...listed(tablet, root), device_id: 'phone' }],
    gives: { decision: 'refuse', reason: 'record_mismatch' },
  },
  {
    why: 'a revoked signer takes its trust along',
    devices: [listed(phone, laptop), listed(laptop, root, { state: 'revoked' })],
    gives: { decision: 'refuse', reason: 'signer_unknown' },
  },
  {
    why: 'a signer that still waits',
    devices: [listed(phone, laptop), listed(laptop, root, { state: 'not_yet_signed' })],
    gives: { decision: 'wait', reason: 'signer_not_yet_signed' },
  },
  {
    why: 'two that signed each other',
    devices: [listed(phone, laptop), listed(laptop, phone)],
    gives: { decision: 'refuse', reason: 'signer_not_signed' },
  },
  {
    why: 'signed by a device of someone else',
    devices: [listed(phone, stranger), listed(stranger, kimsRoot)],
    gives: { decision: 'refuse', reason: 'signer_unknown' },
  },
  {
    why: 'signed by a root that is not the person’s',
    devices: [listed(phone, kimsRoot)],
    gives: { decision: 'refuse', reason: 'bad_signature' },
  },
  {
    why: 'belongs to someone else',
    devices: [{ ...listed(stranger, kimsRoot), device_id: 'phone' }],
    gives: { decision: 'refuse', reason: 'sub_mismatch' },
  },
])('a key may go to a device: $why', ({ devices, gives }) =>
  expect(decide(devices, [dana, rootOf('kim', kimsRoot)], 'phone').target).toMatchObject(gives),
)

test('a chain may have 32 records, no more', () => {
  // The first device has no predecessor, so the root signs it, and each later one is signed by the
  // one before. Checking d31 walks d31 to d0, which is 32 records. From d32 the limit is reached
  // just before d0, the one the root signed.
  const chain = Array.from({ length: 33 }, (_, at) => newDevice('dana', `d${at}`))
  const devices = chain.map((device, at) => listed(device, chain[at - 1] ?? root))
  expect(decide(devices, [dana], 'd31').target.decision).toBe('ok')
  expect(decide(devices, [dana], 'd32').target).toMatchObject({ reason: 'signer_not_signed' })
})

test('the expected box key may come in the other alphabet, and must fit', () => {
  // The url-safe form uses other characters and has no padding, so comparing plain strings could
  // fail for the same key.
  const urlSafe = Buffer.from(phone.box, 'base64').toString('base64url')
  expect(decide([listed(phone, root)], [dana], 'phone', new Map(), urlSafe).target.decision).toBe('ok')
  expect(decide([listed(phone, root)], [dana], 'phone', new Map(), tablet.box).target).toMatchObject({
    reason: 'key_mismatch',
  })
})

test('a changed signing root counts only when a trusted device of someone else attests it', () => {
  // Names both the old and the new root, so the attestation fits this one step in the chain and no
  // other.
  const record = {
    sub: 'dana',
    practice_id: 'harbor',
    old_root_public_key_b64: root.key,
    new_root_public_key_b64: newerRoot.key,
    attester_sub: 'kim',
    attester_device_id: 'kims',
    issued_at: later(1000),
  }
  const attest = (by: Device) => ({
    record,
    signature_b64: signBytes(attestationSignedBytes(record), by.signing.secretKey),
  })
  // The old root stays listed with the time it was replaced. That lets a record be checked against
  // the root in force when it was stored.
  const changed = (attestation?: object) => [
    rootOf('dana', newerRoot, {
      version: 2,
      previous: [{ version: 1, public_key_b64: root.key, replaced_at: later(1000) }],
      attestation,
    }),
    rootOf('kim', kimsRoot),
  ]
  // The root changes one second after AT. The laptop was stored before that, so the old root must
  // have signed it; the phone was stored a second after the change, so the new one must have.
  const devices = [
    listed(laptop, root),
    listed(phone, newerRoot, { created_at: later(2000) }),
    listed(stranger, kimsRoot),
  ]
  const pins = new Map([['dana', root.key]])

  // Without an attestation the pin stays on the old root. The phone is refused, but the laptop,
  // which the old root signed, keeps its trust. Kim has no pin, so her root is trusted on first
  // use and gives no warning.
  const unattested = decide(devices, changed(), 'phone', pins)
  expect(unattested.warnings).toEqual([{ sub: 'dana', kind: 'root_changed_unattested' }])
  expect(unattested.pins.get('dana')).toBe(root.key)
  expect(unattested.target).toMatchObject({ decision: 'refuse', reason: 'unknown_root' })
  expect(decide(devices, changed(), 'laptop', pins).target.decision).toBe('ok')
  // The record still names kim's device, but the laptop made the signature, so it fails against
  // the key of the named attester.
  expect(decide(devices, changed(attest(laptop)), 'phone', pins).target.decision).toBe('refuse')

  // The attestation links the two roots, so both are trusted and the pin moves to the new one. The
  // last check starts from that moved pin, and the same attestation carries trust back to the old
  // root.
  const attested = decide(devices, changed(attest(stranger)), 'phone', pins)
  expect(attested.warnings).toEqual([])
  expect(attested.pins.get('dana')).toBe(newerRoot.key)
  expect(attested.target.decision).toBe('ok')
  // What the old root signed before it was replaced still stands.
  expect(decide(devices, changed(attest(stranger)), 'laptop', attested.pins).target.decision).toBe('ok')
})

test('the signed bytes are the label and the sorted record, without what the service adds', () => {
  // The listed record also holds `signature_b64` and `created_at`. Neither may appear in the
  // signed text, as they don't exist yet when the device signs.
  const { record } = listed(laptop, root)
  expect(approvalSignedBytes(record).toString()).toBe(
    `kivo-device-approval-v1{"device_id":"laptop","device_public_key_b64":"${laptop.box}",` +
      `"device_signing_public_key_b64":"${toB64(laptop.signing.publicKey)}","issued_at":"${AT}",` +
      `"practice_id":"harbor","signer_device_id":null,"signer_kind":"person_root","sub":"dana"}`,
  )
})
