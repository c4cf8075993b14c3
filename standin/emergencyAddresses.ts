import { randomUUID } from 'node:crypto'

import { recordOf, textOf } from '#shared/read.ts'

import type { World } from './world.ts'

/** What 911 is told of a practice. */
interface EmergencyRecords {
  addresses: { id: string; text: string }[]
  default_id: string | null
  acknowledged: boolean
  requests: Record<string, string>
}

export const emergencyRecords = (world: World, practiceId: string) =>
  (world.feature<Record<string, EmergencyRecords>>('emergency', () => ({
    willow: {
      addresses: [{ id: 'willow-office', text: '1200 SW Willow St, Portland, OR 97205' }],
      default_id: 'willow-office',
      acknowledged: true,
      requests: {},
    },
    harbor: {
      addresses: [{ id: 'harbor-office', text: '48 Harbor Way, Suite 3, Astoria, OR 97103' }],
      default_id: 'harbor-office',
      acknowledged: true,
      requests: {},
    },
  }))[practiceId] ??= { addresses: [], default_id: null, acknowledged: false, requests: {} })

/** Null when the address isn't one that 911 could find. The same request makes the same address once. */
export function addEmergencyAddress(world: World, practiceId: string, body: unknown) {
  const emergency = emergencyRecords(world, practiceId)
  const { address, make_default, request_id } = recordOf(body)
  const form = recordOf(address)
  const [street, more, city, state, zip] = [
    'street_address',
    'extended_address',
    'locality',
    'administrative_area',
    'postal_code',
  ].map((field) => textOf(form[field]).trim())
  if (!street || !city || !state || !/^\d{5}/.test(zip ?? '')) return null

  const id = emergency.requests[textOf(request_id)] ?? randomUUID()
  if (request_id) emergency.requests[textOf(request_id)] = id
  const added = { id, text: `${[street, more, city].filter(Boolean).join(', ')}, ${state} ${zip}` }
  emergency.addresses = [...emergency.addresses.filter((one) => one.id !== id), added]
  if (make_default === true || !emergency.default_id) emergency.default_id = id
  return added
}
