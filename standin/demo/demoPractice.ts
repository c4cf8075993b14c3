// The fictional cast that every feature's demo records share, so that a client's calls and texts make one story.
import { formatPhone } from '#shared/clients/phone.ts'
import { lineRecords } from '#standin/lines.ts'
import type { World } from '#standin/world.ts'

import type { DemoField } from './demo.ts'

export const DEMO = {
  practiceId: 'willow',
  owner: 'kivo:dana',
  colleague: 'kivo:sam',
  frontDesk: 'willow-front',
  ownersLine: 'willow-dana',
}

export const CLIENTS = {
  maya: { name: 'Maya Chen', phone: '+15035550142', email: 'maya.chen@example.com' },
  jordan: { name: 'Jordan Ellis', phone: '+15035550157', email: 'jordan.ellis@example.com' },
  priya: { name: 'Priya Natarajan', phone: '+19715550163', email: 'priya.n@example.com' },
  theo: { name: 'Theo Alvarez', phone: '+15035550178', email: 'theo.alvarez@example.com' },
  grace: { name: 'Grace Whitfield', phone: '+13605550184', email: 'grace.whitfield@example.com' },
  noah: { name: 'Noah Bergström', phone: '+15035550196', email: 'noah.b@example.com' },
}

/** A number that belongs to no contact. */
export const STRANGER = '+15415550139'

/** Who texts without a phone number: an e-mail address, a name and a short code. */
export const SENDERS = ['refills@pharmacy.example', 'MedAlerts', '72975']

export const clientField: DemoField = {
  name: 'from',
  label: 'Client',
  value: [
    ...Object.values(CLIENTS).map(({ name, phone }) => ({ value: phone, label: name })),
    { value: STRANGER, label: 'Someone new' },
  ],
}

/** Every practice's lines, also those that were added during the demo. */
export const lineField = (world: World): DemoField => ({
  name: 'line',
  label: 'Number',
  value: lineRecords(world).map(({ id, displayName, number }) => ({
    value: id,
    label: `${displayName} · ${formatPhone(number)}`,
  })),
})

/** In minutes, for `minutesAgo` and `worldAgo`. */
export const HOUR = 60
export const DAY = 24 * HOUR

export const minutesAgo = (world: World, minutes: number): string =>
  new Date(world.now() - minutes * 60_000).toISOString()

/** The same world with its clock set back, for playing what happened earlier. Nobody is signalled. */
export const worldAgo = (world: World, minutes: number): World => ({
  ...world,
  now: () => world.now() - minutes * 60_000,
  signal: () => {},
})
