import { randomUUID } from 'node:crypto'

import { recordOf, textOf } from '#shared/read.ts'

import type { World } from './world.ts'

/** What 911 is told of a practice. */
interface EmergencyRecords {
  addresses: { id: string; text: string }[]
  default_id: string | null
  acknowledged: boolean
}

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

/** Null when the address isn't one that 911 could find. */
export function addEmergencyAddress(world: World, practiceId: string, body: unknown) {
  const emergency = emergencyRecords(world, practiceId)
  const { address, make_default } = recordOf(body)
  const form = recordOf(address)
  const [street, more, city, state, zip] = [
    'street_address',
    'extended_address',
    'locality',
    'administrative_area',
    'postal_code',
  ].map((field) => textOf(form[field]).trim())
  if (!street || !city || !state || !/^\d{5}/.test(zip ?? '')) return null

  const id = randomUUID()
  const added = { id, text: `${[street, more, city].filter(Boolean).join(', ')}, ${state} ${zip}` }
  emergency.addresses.push(added)
  if (make_default === true || !emergency.default_id) emergency.default_id = id
  return added
}
