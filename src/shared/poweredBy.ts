import { recordOf } from './read.ts'

/** Where clients may see the line that names Kivo. */
export const POWERED_BY_PLACES = {
  forms: 'Forms',
  booking: 'Booking page',
  packets: 'Packets',
  website_chat: 'Website chat',
  secure_chat: 'Secure chat',
} as const

export type PoweredByPlace = keyof typeof POWERED_BY_PLACES
export type PoweredBy = Record<PoweredByPlace, boolean>

export const isPoweredByPlace = (name: string): name is PoweredByPlace => Object.hasOwn(POWERED_BY_PLACES, name)

/** The practice's choices. The line shows wherever nobody has chosen. */
export function poweredByFrom(stored: unknown, otherwise: Partial<PoweredBy> = {}): PoweredBy {
  const given = recordOf(stored)
  const places = Object.keys(POWERED_BY_PLACES).filter(isPoweredByPlace)
  return Object.fromEntries(
    places.map((place) => [place, typeof given[place] === 'boolean' ? given[place] : (otherwise[place] ?? true)]),
  ) as PoweredBy
}
