/*
 * Turns the service's untyped JSON answers into typed records for emergency addresses, ringing,
 * pauses and forwarding checks. Every reader accepts unknown and goes through the shared read
 * helpers, so a missing or unusable field becomes null, an empty string, false or zero instead of
 * an error. The address list is built from the single-address reader and the suggestion reader.
 */
import type {
  EmergencyAddress,
  EmergencyAddresses,
  EmergencyAddressInput,
  MyCalls,
  RingingPeople,
} from '#shared/lines/lines.ts'
import { idOf, isRecordObject, listOf, numberOrNull, oneOf, recordOf, textOf, textOrNull } from '#shared/values/read.ts'

/**
 * Without a usable id the result is null even if there is text, so callers can test it to learn
 * whether an address came back.
 */
export function emergencyAddressFromApi(value: unknown): EmergencyAddress | null {
  const { id, text } = recordOf(value)
  const known = idOf(id)
  return known ? { id: known, text: textOf(text) } : null
}

export function emergencyAddressesFromApi(body: unknown): EmergencyAddresses {
  const { addresses, default_id, suggested, acknowledged } = recordOf(body)
  // An entry without an id drops out of the list, because flatMap flattens the empty array put in
  // place of null.
  return {
    addresses: listOf(addresses).flatMap((address) => emergencyAddressFromApi(address) ?? []),
    default_id: idOf(default_id),
    suggested: suggestedFromApi(suggested),
    acknowledged: acknowledged === true,
  }
}

/** The normalised address that the service suggests. */
export function suggestedFromApi(value: unknown): EmergencyAddressInput | null {
  // An object with only a locality still gives a full address, with empty strings in the other
  // fields.
  if (!isRecordObject(value)) return null
  const text = (field: keyof EmergencyAddressInput) => textOf(value[field])
  return {
    street_address: text('street_address'),
    extended_address: text('extended_address'),
    locality: text('locality'),
    administrative_area: text('administrative_area'),
    postal_code: text('postal_code'),
  }
}

export function ringingFromApi(body: unknown): RingingPeople {
  const people = listOf(recordOf(body).people).map(recordOf)
  // Flags need a literal true: a device whose rings is 'true' or 1 counts as not ringing.
  return {
    people: people.map((person) => ({
      sub: textOf(person.sub),
      name: textOrNull(person.name),
      role: textOrNull(person.role),
      me: person.me === true,
      paused_until: textOrNull(person.paused_until),
      devices: listOf(person.devices)
        .map(recordOf)
        .map((device) => ({
          device_id: textOf(device.device_id),
          name: textOrNull(device.name),
          platform: textOrNull(device.platform),
          rings: device.rings === true,
        })),
    })),
  }
}

export function myCallsFromApi(body: unknown): MyCalls {
  const { paused_until, pause_hours } = recordOf(body)
  return { paused_until: textOrNull(paused_until), pause_hours: numberOrNull(pause_hours) ?? 0 }
}

export function forwardingCheckFromApi(body: unknown) {
  const { id, status } = recordOf(body)
  // Any other status means that the service is still calling the old number.
  return { id: idOf(id) ?? '', status: oneOf(['works', 'not_reaching'], status) ?? ('checking' as const) }
}
