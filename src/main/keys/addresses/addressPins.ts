import type { LogEvent } from '#main/core/logEvent.ts'
import type { RecordFile } from '#main/keys/recordFile.ts'
import type { AddressKind } from '#shared/email/emailSenders.ts'
import { isRecordId, isRecordObject, numberOrNull, oneOf, recordOf } from '#shared/values/read.ts'

import { perSession, type Turn } from './addressSession.ts'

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

async function readAddressPins(file: RecordFile, practiceId: string): Promise<AddressPins> {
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

export type AddressPinFile = ReturnType<typeof createAddressPinFile>

/** Read once a session. Whoever changes the pins saves them. */
export function createAddressPinFile(info: LogEvent, file: RecordFile) {
  const readOf = perSession(() => ({ pins: null as AddressPins | null }))

  async function of({ session, practiceId }: Turn): Promise<AddressPins> {
    const read = readOf(session)
    if (read.pins) return read.pins
    read.pins = await readAddressPins(file, practiceId)
    if (read.pins.unreadable) info('address_pins_unreadable', {})
    if (read.pins.invalid.size > 0) info('address_pins_invalid', { count: read.pins.invalid.size })
    return read.pins
  }

  async function save(turn: Turn): Promise<void> {
    const { unreadable, senders } = await of(turn)
    if (!unreadable) await file.update(turn.practiceId, () => ({ senders: Object.fromEntries(senders) }))
  }

  return { of, save }
}

export const pinOf = ({ senders }: AddressPins, senderId: string): AddressPin | null => senders.get(senderId) ?? null
