import { recordOf } from '#shared/values/read.ts'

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

export const PLACES = Object.keys(POWERED_BY_PLACES).filter(isPoweredByPlace)

/** Only the places that the practice has decided on. */
export function storedPoweredBy(value: unknown): Partial<PoweredBy> {
  const given = recordOf(value)
  return Object.fromEntries(
    PLACES.flatMap((place) => (typeof given[place] === 'boolean' ? [[place, given[place]]] : [])),
  )
}

/** Where the line shows; that is wherever nobody has decided otherwise. */
export const poweredByFrom = (stored: Partial<PoweredBy> = {}): PoweredBy => ({
  forms: true,
  booking: true,
  packets: true,
  website_chat: true,
  secure_chat: true,
  ...stored,
})
