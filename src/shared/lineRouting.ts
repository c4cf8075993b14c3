import { dayOf, formatDate } from './day.ts'
import type { DayKey, PracticeHours } from './practiceHours.ts'

export type CallFlowMode = 'ring' | 'ai' | 'voicemail' | 'forward'
export type RingTargets = 'mobile' | 'desktop' | 'both'

export interface ScheduleSlot {
  days: string[]
  /** "HH:MM" in the line's time zone. */
  start_time: string
  end_time: string
  mode: CallFlowMode
  forward_to?: string | null
}

/** Where a line's calls go. The service applies it; `schedule` counts only while the line isn't on practice hours. */
export interface ForwardingRule {
  default_mode?: CallFlowMode
  default_forward_to?: string | null
  hours?: 'practice'
  open_mode?: CallFlowMode
  open_forward_to?: string | null
  closed_mode?: CallFlowMode
  closed_forward_to?: string | null
  schedule?: ScheduleSlot[] | null
  ring_targets?: RingTargets
  temporary_forward?: unknown
}

/**
 * Whether the line rings people at any time of the week. The service decides each call, so a computer has to stay
 * reachable for a line that rings only while the practice is open.
 */
export function everRings(rule: ForwardingRule): boolean {
  const timed =
    rule.hours === 'practice'
      ? [rule.open_mode ?? 'ring', rule.closed_mode]
      : (rule.schedule ?? []).map((slot) => slot.mode)
  return [rule.default_mode ?? 'ring', ...timed].includes('ring')
}

export const ringsComputers = (ringTargets: unknown): boolean => ringTargets === 'desktop' || ringTargets === 'both'

const DEFAULT_ZONE = 'America/Chicago'

/** An empty zone, or one that this computer doesn't know, counts as the default zone. */
export function knownZone(zone: string | null | undefined): string {
  try {
    return zone && formatDate(0, 'clock24', zone) ? zone : DEFAULT_ZONE
  } catch {
    return DEFAULT_ZONE
  }
}

/** Minutes since midnight of "HH:MM". */
export function minutes(time: string): number {
  const [hour, minute] = time.split(':')
  return Number(hour) * 60 + Number(minute)
}

/** The wall clock of a zone. */
export function localParts(at: number, zone: string | null | undefined): { day: DayKey; date: string; minute: number } {
  const known = knownZone(zone)
  return {
    day: formatDate(at, 'shortWeekday', known).toLowerCase() as DayKey,
    date: dayOf(at, known),
    minute: minutes(formatDate(at, 'clock24', known)),
  }
}

/** The ranges of the day on which `at` falls in the practice's zone; none on a closed day. */
export function rangesOnDay(hours: PracticeHours, at: number) {
  const { day, date } = localParts(at, hours.timezone)
  return hours.closed_days.some((closed) => closed.date === date) ? [] : (hours.weekly[day] ?? [])
}

export function practiceOpen(hours: PracticeHours, at: number): boolean {
  const { minute } = localParts(at, hours.timezone)
  return rangesOnDay(hours, at).some(({ start, end }) => minutes(start) <= minute && minute < minutes(end))
}
