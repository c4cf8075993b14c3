import { normaliseKeyB64, sameKey } from '#main/core/crypto/base64.ts'

import type { ApprovalListing, ListedDevice, RootStep } from './approvalListing.ts'
import {
  APPROVAL_FIELDS,
  approvalRecordProblem,
  ISSUED_AT_WINDOW_MS,
  pick,
  verifyApprovalRecord,
  verifyRootAttestation,
} from './deviceRecords.ts'

const MAX_CHAIN_DEPTH = 32
const MAX_ROUNDS = 8

/** For each person, the signing roots that this computer trusts. */
export type Trust = ReadonlyMap<string, ReadonlySet<string>>
/** The signing root that this computer has pinned for each person, and the key of each device (`deviceKeyPin`). */
export type Pins = ReadonlyMap<string, string>

export const deviceKeyPin = (deviceId: string) => `device:${deviceId}`

/** `wait`: the problem may resolve itself. */
type Trusted = { ok: true } | { ok: false; reason: string; wait: boolean }

const TRUSTED: Trusted = { ok: true }
const not = (reason: string, wait = false): Trusted => ({ ok: false, reason, wait })

/**
 * A device is trusted only by an unbroken chain of its own person's approvals, which ends in one signed by the signing
 * root that was in force then.
 */
function recordTrusted(
  listing: ApprovalListing,
  practiceId: string,
  device: ListedDevice,
  trust: Trust,
  visited = new Set<string>(),
): Trusted {
  if (!device.approval) return not('no_record')
  if (visited.has(device.deviceId) || visited.size >= MAX_CHAIN_DEPTH) return not('signer_not_signed')
  visited.add(device.deviceId)

  const { signature, createdAt } = device.approval
  const record = pick(device.approval.record, APPROVAL_FIELDS)
  if (approvalRecordProblem(record)) return not('bad_record')
  if (record.sub !== device.sub || record.device_id !== device.deviceId || record.practice_id !== practiceId)
    return not('record_mismatch')
  const distance = Math.abs(createdAt - Date.parse(String(record.issued_at)))
  if (!(distance <= ISSUED_AT_WINDOW_MS)) return not('issued_at_mismatch')

  if (record.signer_kind === 'person_root') {
    const root = listing.roots.get(device.sub)?.find(({ replacedAt }) => replacedAt === null || replacedAt > createdAt)
    if (!root || !trust.get(device.sub)?.has(root.key)) return not('unknown_root')
    return verifyApprovalRecord(record, signature, root.key) ? TRUSTED : not('bad_signature')
  }

  const signer = listing.devices.find((one) => one.sub === device.sub && one.deviceId === record.signer_device_id)
  if (!signer || signer.state === 'revoked') return not('signer_unknown')
  const signerKey = signer.approval?.record.device_signing_public_key_b64
  if (signerKey && !verifyApprovalRecord(record, signature, signerKey)) return not('bad_signature')
  if (signer.state !== 'signed' || !signerKey) return not('signer_not_yet_signed', true)
  const further = recordTrusted(listing, practiceId, signer, trust, visited)
  if (further.ok) return further
  return further.wait ? not('signer_not_yet_signed', true) : not('signer_not_signed')
}

export interface RootWarning {
  sub: string
  kind: 'root_changed_unattested'
}

export interface RootEvaluation {
  trusted: Trust
  pins: Pins
  warnings: RootWarning[]
}

/**
 * Decides which signing roots are trusted. A person's first root is trusted on first use; a new one counts only when a
 * trusted device of someone else attests the change, and until then the pin stays.
 */
export function evaluateRoots(listing: ApprovalListing, practiceId: string, pins: Pins): RootEvaluation {
  const nextPins = new Map(pins)
  const trusted = new Map<string, Set<string>>()
  for (const [sub, chain] of listing.roots) {
    const known = normaliseKeyB64(pins.get(sub)) ?? chain.at(-1)?.key
    trusted.set(sub, new Set(chain.filter((step) => step.key === known).map((step) => step.key)))
  }

  for (let round = 0, added = true; added && round < MAX_ROUNDS; round++) {
    added = false
    for (const [sub, chain] of listing.roots) {
      const keys = trusted.get(sub) ?? new Set()
      chain.forEach((step, at) => {
        const before = chain[at - 1]
        if (!before || keys.has(before.key) === keys.has(step.key)) return
        if (!stepAttested(listing, practiceId, sub, before, step, trusted)) return
        keys.add(before.key).add(step.key)
        added = true
      })
    }
  }

  const warnings: RootWarning[] = []
  for (const [sub, chain] of listing.roots) {
    const current = chain.at(-1)?.key
    if (current && trusted.get(sub)?.has(current)) nextPins.set(sub, current)
    else warnings.push({ sub, kind: 'root_changed_unattested' })
  }
  // A device keeps its key for good, so whatever the service says later, this is the one to seal to.
  for (const device of listing.devices) {
    const pin = deviceKeyPin(device.deviceId)
    if (nextPins.has(pin) || !recordTrusted(listing, practiceId, device, trusted).ok) continue
    nextPins.set(pin, String(device.approval?.record.device_public_key_b64))
  }
  return { trusted, pins: nextPins, warnings }
}

function stepAttested(
  listing: ApprovalListing,
  practiceId: string,
  sub: string,
  before: RootStep,
  { key, attestation }: RootStep,
  trust: Trust,
): boolean {
  if (!attestation) return false
  const { record, signature } = attestation
  if (record.sub !== sub || record.practice_id !== practiceId || record.attester_sub === sub) return false
  if (record.old_root_public_key_b64 !== before.key || record.new_root_public_key_b64 !== key) return false
  const attester = listing.devices.find(
    (one) => one.sub === record.attester_sub && one.deviceId === record.attester_device_id && one.state === 'signed',
  )
  if (!attester?.approval || !recordTrusted(listing, practiceId, attester, trust).ok) return false
  return verifyRootAttestation(record, signature, attester.approval.record.device_signing_public_key_b64)
}

/** Whether a key may be sealed to a device. Only the key in an "ok" may be sealed to, never one from elsewhere. */
export type TargetDecision =
  | { decision: 'ok'; sub: string; devicePublicKeyB64: string; signingPublicKeyB64: string }
  | { decision: 'wait' | 'refuse'; reason: string }

export interface Target {
  deviceId: string
  expectedPublicKeyB64?: string | null | undefined
  expectedSub?: string | null | undefined
}

export function checkTarget(
  listing: ApprovalListing,
  practiceId: string,
  trust: Trust,
  { deviceId, expectedPublicKeyB64, expectedSub }: Target,
): TargetDecision {
  const refuse = (reason: string): TargetDecision => ({ decision: 'refuse', reason })
  const device = listing.devices.find((one) => one.deviceId === deviceId)
  if (!device) return refuse('unknown_device')
  if (expectedSub && device.sub !== expectedSub) return refuse('sub_mismatch')
  if (device.state === 'revoked') return refuse('device_revoked')
  if (device.state !== 'signed' || !device.approval)
    return { decision: 'wait', reason: device.reason ?? 'not_yet_signed' }
  const trusted = recordTrusted(listing, practiceId, device, trust)
  if (!trusted.ok) return { decision: trusted.wait ? 'wait' : 'refuse', reason: trusted.reason }
  const { device_public_key_b64, device_signing_public_key_b64 } = device.approval.record
  if (expectedPublicKeyB64 && !sameKey(expectedPublicKeyB64, device_public_key_b64)) return refuse('key_mismatch')
  return {
    decision: 'ok',
    sub: device.sub,
    devicePublicKeyB64: String(device_public_key_b64),
    signingPublicKeyB64: String(device_signing_public_key_b64),
  }
}
