import { isDay } from '#shared/time/day.ts'

const OFFERED = 'en es zh yue vi ko tl ru ar ht fr pt pl ja de it fa hi ur so am uk ase'.split(' ')
const names = new Intl.DisplayNames('en', { type: 'language' })

function languageLabel(tag: string): string {
  if (tag === 'ase') return 'American Sign Language'
  try {
    return names.of(tag) ?? tag
  } catch {
    // The stored pattern allows some tags that Intl refuses.
    return tag
  }
}

/** The offered languages, and the stored one if it isn't among them. */
export const languageOptions = (stored: string | null) =>
  [...new Set(stored ? [...OFFERED, stored] : OFFERED)].map((value) => ({ value, label: languageLabel(value) }))

/** An opt-out holds through the same day a year later; one from 29 February through the 28th. */
export function optOutState(on: string | null, today: string) {
  if (!on) return { state: 'none' } as const
  const anniversary = `${Number(on.slice(0, 4)) + 1}${on.slice(4)}`
  const endsOn = isDay(anniversary) ? anniversary : anniversary.replace(/29$/, '28')
  return { state: today <= endsOn ? 'active' : 'expired', on, endsOn } as const
}
