import { normaliseKeyB64 } from '#main/core/crypto/base64.ts'
import { isRecordObject, listOf, numberOrNull, recordOf, textOf, textOrNull } from '#shared/values/read.ts'

interface Signed {
  record: Record<string, unknown>
  signature: unknown
}

export interface ListedDevice {
  sub: string
  deviceId: string
  /** "signed", "not_yet_signed", "revoked" or another word of the service's. */
  state: string
  reason: string | null
  approval: (Signed & { createdAt: number }) | null
}

/** One version of a person's signing root. */
export interface RootStep {
  /** Canonical base64; empty when the value is not a valid key. */
  key: string
  /** When the next version took its place; the current one has none. */
  replacedAt: number | null
  attestation: Signed | null
}

/** The service's listing of the practice's devices and signing roots. Nothing in it is trusted unverified. */
export interface ApprovalListing {
  devices: ListedDevice[]
  /** By person, the oldest version first. */
  roots: Map<string, RootStep[]>
}

export function approvalListingFromApi(value: unknown): ApprovalListing {
  const { devices, roots } = recordOf(value)
  return {
    devices: listOf(devices).flatMap((item) => {
      const device = recordOf(item)
      const [sub, deviceId] = [textOrNull(device.sub), textOrNull(device.device_id)]
      if (!sub || !deviceId) return []
      const state = textOf(device.state)
      return [{ sub, deviceId, state, reason: textOrNull(device.reason), approval: approvalOf(device.record) }]
    }),
    roots: new Map(
      listOf(roots).flatMap((item) => {
        const sub = textOrNull(recordOf(item).sub)
        const chain = chainOf(recordOf(item))
        return sub && chain.at(-1)?.key ? [[sub, chain]] : []
      }),
    ),
  }
}

function approvalOf(value: unknown): ListedDevice['approval'] {
  return isRecordObject(value)
    ? { record: value, signature: value.signature_b64, createdAt: timeOf(value.created_at) }
    : null
}

function chainOf(root: Record<string, unknown>): RootStep[] {
  const earlier = listOf(root.previous)
    .map(recordOf)
    .sort((one, other) => (numberOrNull(one.version) ?? 0) - (numberOrNull(other.version) ?? 0))
  return [
    ...earlier.map((step) => ({ ...stepOf(step), replacedAt: timeOf(step.replaced_at) || 0 })),
    { ...stepOf(root), replacedAt: null },
  ]
}

function stepOf(step: Record<string, unknown>): Omit<RootStep, 'replacedAt'> {
  const attestation = recordOf(step.attestation)
  return {
    key: normaliseKeyB64(step.public_key_b64) ?? '',
    attestation: attestation.record
      ? { record: recordOf(attestation.record), signature: attestation.signature_b64 }
      : null,
  }
}

/** Milliseconds, or NaN. */
const timeOf = (value: unknown): number => (typeof value === 'string' ? Date.parse(value) : Number.NaN)
