/*
 * Keeps the emergency addresses of each practice and ties its lines to them. A posted address is
 * trimmed into a form, checked, turned into one line of text and added to the practice's record. A
 * line then refers to an address by id, or holds null and relies on the practice's default. The
 * handlers share the record that emergencyRecords returns, so what one changes the next one reads.
 */
import { randomUUID } from 'node:crypto'

import type { EmergencyAddressInput } from '#shared/lines/lines.ts'
import { recordOf, textOf } from '#shared/values/read.ts'

import { adminsOnly, changeLine, lineAnswer, ofLineAsAdmin } from './lines.ts'
import { ok, refuse, type Answer, type Routes } from './router.ts'
import { signedIn, timestamp, type World } from './world.ts'

/** What 911 is told of a practice. */
interface EmergencyRecords {
  addresses: { id: string; text: string }[]
  /**
   * The id of an entry in addresses, or null. A first address doesn't become the default by
   * itself; the request must ask for it.
   */
  default_id: string | null
  acknowledged: boolean
  /** From the practice's details; offered while there is no address. */
  suggested?: EmergencyAddressInput
}

/**
 * The ??= stores the empty record under the practice's id as well as returning it, so a later push
 * or flag isn't lost on a temporary object.
 */
export const emergencyRecords = (world: World, practiceId: string) =>
  (world.feature<Record<string, EmergencyRecords>>('emergency', () => ({
    willow: {
      addresses: [{ id: 'willow-office', text: '1200 SW Willow St, Portland, OR 97205' }],
      default_id: 'willow-office',
      acknowledged: true,
    },
    harbor: {
      addresses: [{ id: 'harbor-office', text: '48 Harbor Way, Suite 3, Astoria, OR 97103' }],
      default_id: 'harbor-office',
      acknowledged: true,
    },
  }))[practiceId] ??= { addresses: [], default_id: null, acknowledged: false })

function formOf(value: unknown): EmergencyAddressInput {
  // Trimming here lets the checks below treat a field of only spaces as empty.
  const field = (name: keyof EmergencyAddressInput) => textOf(recordOf(value)[name]).trim()
  return {
    street_address: field('street_address'),
    extended_address: field('extended_address'),
    locality: field('locality'),
    administrative_area: field('administrative_area'),
    postal_code: field('postal_code'),
  }
}

/** The address check knows streets in postal form only, in capitals: "Street" is corrected to "ST". */
function refusalFor(form: EmergencyAddressInput): Answer | null {
  // Returns null when the form may be stored. The extended address is never a reason to refuse.
  const { street_address: street, locality, administrative_area: state, postal_code: zip } = form
  const message = '911 can’t find this address.'
  // The street must start with a number, one space and more text: "12 Oak Ave" passes, "Oak Ave
  // 12" doesn't. Only the start of the postal code is checked, so "97205-1234" passes.
  if (!/^\d+ \S/.test(street) || !locality || !state || !/^\d{5}/.test(zip))
    return refuse(422, 'ADDRESS_NOT_FOUND', {}, message)
  if (!/ street$/i.test(street)) return null
  // "48 Harbor Street" becomes "48 HARBOR ST". Sent back as suggested, it no longer ends in
  // "street" and is accepted.
  const suggested = {
    ...form,
    street_address: street.toUpperCase().replace(/STREET$/, 'ST'),
    locality: locality.toUpperCase(),
  }
  return { status: 422, body: { error: { code: 'ADDRESS_SUGGESTED', message, suggested } } }
}

function textFor(form: EmergencyAddressInput): string {
  // Dropping empty parts avoids a double comma when there is no extended address: "12 Oak Ave,
  // Portland, OR 97205".
  const place = [form.street_address, form.extended_address, form.locality].filter(Boolean).join(', ')
  return `${place}, ${form.administrative_area} ${form.postal_code}`
}

export function emergencyAddressRoutes(world: World): Routes {
  return {
    'GET /practice/emergency-addresses': signedIn(world, (_request, { practiceId }) => {
      const { addresses, default_id, acknowledged, suggested = null } = emergencyRecords(world, practiceId)
      return ok({ addresses, default_id, acknowledged, suggested: addresses.length > 0 ? null : suggested })
    }),
    'POST /practice/emergency-addresses': adminsOnly(world, ({ body }, { practiceId }) => {
      const { address: given, make_default } = recordOf(body)
      const form = formOf(given)
      const refusal = refusalFor(form)
      if (refusal) return refusal
      const emergency = emergencyRecords(world, practiceId)
      const address = { id: randomUUID(), text: textFor(form) }
      emergency.addresses.push(address)
      // Only a literal true moves the default; with anything else the earlier default stays.
      if (make_default === true) emergency.default_id = address.id
      return ok({ address })
    }),
    'POST /practice/emergency-acknowledgment': adminsOnly(world, ({ body }, { practiceId }) => {
      if (!textOf(recordOf(body).advisory_version)) return refuse(422, 'ADVISORY_VERSION_REQUIRED')
      emergencyRecords(world, practiceId).acknowledged = true
      return ok({ acknowledged: true })
    }),
    'PUT /lines/:id/emergency-address': ofLineAsAdmin(world, (line, { body }) => {
      const { address_id } = recordOf(body)
      const { addresses, default_id } = emergencyRecords(world, line.practiceId)
      // Null is let through because it clears the line's own address. A missing address_id isn't
      // null and gets the 404, as does an id from another practice.
      if (address_id !== null && !addresses.some(({ id }) => id === address_id)) return refuse(404, 'ADDRESS_NOT_FOUND')
      // The status counts the default too: with address_id null, a practice whose default is
      // "willow-office" leaves the line active, while one without a default gives no_address.
      changeLine(world, line, {
        emergency_address_id: address_id,
        emergency_status: (address_id ?? default_id) ? 'active' : 'no_address',
        emergency_updated_at: timestamp(world),
      })
      return ok(lineAnswer(world, line))
    }),
  }
}
