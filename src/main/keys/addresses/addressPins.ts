import type { RecordFile } from '#main/keys/recordFile.ts'
import type { AddressKind } from '#shared/emailSenders.ts'
import { isRecordId, isRecordObject, numberOrNull, oneOf, recordOf } from '#shared/read.ts'

/** The newest reader list that this computer accepted or stored. An older one is refused. */
export interface ListMark {
  /** Its version. */
  v: number
  /** When it was issued, in milliseconds. */
  t: number
  /** The newest key version that it covers. */
  kv: number
}

/** What an address was when this computer first saw it. */
export interface AddressPin {
  kind: AddressKind
  owner_sub: string | null
  list: ListMark | null
}

export interface AddressPins {
  senders: Map<string, AddressPin>
  /** The file was damaged or couldn't be read: nothing is checked against it or written until the next run. */
  unreadable: boolean
  /** Addresses whose entry made no sense; the same holds for each. */
  invalid: Set<string>
}

function pinFrom(value: unknown): AddressPin | null {
  const pin = recordOf(value)
  const kind = oneOf(['personal', 'practice'], pin.kind)
  const { owner_sub } = pin
  if (!kind || (owner_sub !== null && typeof owner_sub !== 'string')) return null
  if (pin.list === null) return { kind, owner_sub, list: null }
  const list = recordOf(pin.list)
  const [v, t, kv] = [numberOrNull(list.v), numberOrNull(list.t), numberOrNull(list.kv ?? 0)]
  return v === null || t === null || kv === null ? null : { kind, owner_sub, list: { v, t, kv } }
}

export async function readAddressPins(file: RecordFile, practiceId: string): Promise<AddressPins> {
  const pins: AddressPins = { senders: new Map(), unreadable: false, invalid: new Set() }
  const damagesBefore = file.damages()
  const record = await file.read(practiceId).catch(() => null)
  pins.unreadable = record === null || file.damages() > damagesBefore
  const { senders } = recordOf(record)
  if (pins.unreadable || !isRecordObject(senders)) return pins
  for (const [senderId, value] of Object.entries(senders)) {
    const pin = isRecordId(senderId) ? pinFrom(value) : null
    if (pin) pins.senders.set(senderId, pin)
    else pins.invalid.add(senderId)
  }
  return pins
}

export async function writeAddressPins(file: RecordFile, practiceId: string, pins: AddressPins): Promise<void> {
  if (!pins.unreadable) await file.update(practiceId, () => ({ senders: Object.fromEntries(pins.senders) }))
}

export const pinOf = ({ senders }: AddressPins, senderId: string): AddressPin | null => senders.get(senderId) ?? null
