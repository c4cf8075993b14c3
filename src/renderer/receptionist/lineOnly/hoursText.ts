import { capitalize } from '#shared/words.ts'

const DAYS = ['mon', 'tue', 'wed', 'thu', 'fri', 'sat', 'sun'] as const
export type Day = (typeof DAYS)[number]

export interface PickedHours {
  /** In the order in which they were chosen. */
  days: readonly Day[]
  start: string
  end: string
}

const USUAL: PickedHours = { days: DAYS.slice(0, 5), start: '09:00', end: '17:00' }

/** What the picker can show of a text that anyone may have written; the text itself stays until the picker is used. */
export function parseHoursString(text: string): PickedHours {
  const lower = text.toLowerCase()
  const days = DAYS.filter((day) => lower.includes(day))
  const [, start, end] = /(\d\d:\d\d)\s*[-–]\s*(\d\d:\d\d)/.exec(text) ?? []
  return { days: days.length > 0 ? days : USUAL.days, start: start ?? USUAL.start, end: end ?? USUAL.end }
}

export const formatHoursString = ({ days, start, end }: PickedHours): string =>
  days.length > 0 ? `${days.map(capitalize).join(', ')} ${start}–${end}` : ''
