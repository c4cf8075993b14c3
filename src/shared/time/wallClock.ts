// Between instants and what a clock on the wall shows, as date and time fields hold it. Without a zone, it is this computer's.
import { dayOf, formatDate, HHMM, isDay, MINUTE_MS, zoneIfOther } from './day.ts'

export interface WallTime {
  /** "YYYY-MM-DD" */
  date: string
  /** "HH:MM" */
  time: string
}

type Zone = string | null | undefined

export const wallTimeOf = (at: number, zone?: Zone): WallTime => ({
  date: dayOf(at, zone ?? undefined),
  time: formatDate(at, 'clock24', zone ?? undefined),
})

/** The instant at which the zone's clock shows that; NaN for a day or time that doesn't exist. */
export function instantOf({ date, time }: WallTime, zone?: Zone): number {
  if (!isDay(date) || !HHMM.test(time)) return NaN
  if (!zone) return new Date(`${date}T${time}`).getTime()
  const wanted = Date.parse(`${date}T${time}Z`)
  const offsetAt = (at: number) => {
    const shown = wallTimeOf(at, zone)
    return Date.parse(`${shown.date}T${shown.time}Z`) - at
  }
  const first = wanted - offsetAt(wanted)
  // The second pass covers days on which the clocks change.
  const second = wanted - offsetAt(first)
  // When clocks go forward, an hour is missing. A time in it means as long after midnight, as on this computer's clock.
  return wanted - offsetAt(second) === second ? second : Math.max(first, second)
}

/** Unchanged fields give back the minute they came from: when clocks go back, one hour reads the same twice. */
export function editedInstant(shown: WallTime, original: number | undefined, zone?: Zone): number {
  const before = original === undefined ? null : wallTimeOf(original, zone)
  return original !== undefined && before?.date === shown.date && before.time === shown.time
    ? Math.floor(original / MINUTE_MS) * MINUTE_MS
    : instantOf(shown, zone)
}

/** The text of a "datetime-local" field; empty for no time. */
export const momentText = (at: number, zone?: Zone): string =>
  Number.isNaN(at) ? '' : Object.values(wallTimeOf(at, zone)).join('T')

/** What such a field holds. `original` is the moment that it was filled in from. */
export const momentOfText = (text: string, zone?: Zone, original?: number): number =>
  editedInstant({ date: text.slice(0, 10), time: text.slice(11, 16) }, original, zone)

/** "Starts", or "Starts (PST)" for a field on a clock that differs from this computer's. */
export function labelInZone(label: string, zone: Zone, at = NaN): string {
  const name = zoneIfOther(Number.isNaN(at) ? Date.now() : at, zone)
  return name ? `${label} (${name})` : label
}
