import { samePhone } from '#shared/clients/phone.ts'
import { addDay, dayOf, formatDate, MINUTE_MS, minutesOfTime, timeOfMinutes } from '#shared/time/day.ts'
import { instantOf } from '#shared/time/wallClock.ts'
import { oneOf, recordOf, textOf, textOrNull } from '#shared/values/read.ts'
import { rememberLast } from '#shared/values/rememberLast.ts'

import { DAY_KEYS, type DayKey, type PracticeHours } from './practiceHours.ts'

const MODES = ['ring', 'ai', 'voicemail', 'forward'] as const
export type CallFlowMode = (typeof MODES)[number]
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

/** Whether a phone that is linked to the line rings at any time of the week. */
export function ringsPhones(rule: ForwardingRule): boolean {
  if (rule.ring_targets === 'desktop') return false
  if (rule.hours !== 'practice') return everRings(rule)
  // The default mode, which computers log in for, doesn't count during practice hours or after them.
  const { open, closed } = sidesOf(rule)
  return open.mode === 'ring' || closed.mode === 'ring'
}

const DEFAULT_ZONE = 'America/Chicago'

const knownZones = new Set<string>()

/** An empty zone, or one that this computer doesn't know, counts as the default zone. */
export function knownZone(zone: string | null | undefined): string {
  if (!zone) return DEFAULT_ZONE
  try {
    if (!knownZones.has(zone)) formatDate(0, 'clock24', zone)
    knownZones.add(zone)
    return zone
  } catch {
    return DEFAULT_ZONE
  }
}

const weekdayOf = (date: string) => DAY_KEYS[(new Date(date).getUTCDay() + 6) % 7] as DayKey

/** The wall clock of a zone. */
const localParts = rememberLast((at: number, zone: string | null | undefined) => {
  const known = knownZone(zone)
  const date = dayOf(at, known)
  return { day: weekdayOf(date), date, minute: minutesOfTime(formatDate(at, 'clock24', known)) }
})

/** The day that it is for the practice. */
export const practiceToday = (hours: PracticeHours, now: number): string => localParts(now, hours.timezone).date

export const isClosedOn = ({ closed_days }: PracticeHours, date: string) =>
  closed_days.some((closed) => closed.date === date)

/** Whether `at` falls on one of the days on which the practice is closed. */
export const isClosedDay = (hours: PracticeHours, at: number): boolean =>
  isClosedOn(hours, localParts(at, hours.timezone).date)

const rangesOnDate = (hours: PracticeHours, date: string) =>
  isClosedOn(hours, date) ? [] : (hours.weekly[weekdayOf(date)] ?? [])

/** The ranges of the day on which `at` falls in the practice's zone; none on a closed day. */
export const rangesOnDay = (hours: PracticeHours, at: number) =>
  rangesOnDate(hours, localParts(at, hours.timezone).date)

const openByClock = (hours: PracticeHours, { date, minute }: { date: string; minute: number }) =>
  rangesOnDate(hours, date).some(({ start, end }) => minutesOfTime(start) <= minute && minute < minutesOfTime(end))

export const practiceOpen = (hours: PracticeHours, at: number): boolean =>
  openByClock(hours, localParts(at, hours.timezone))

export interface HoursChange {
  at: number
  /** Whether the practice opens or closes then. */
  open: boolean
}

const DAYS_AHEAD = 15
const MINUTES_A_DAY = 24 * 60

export const nextChange = rememberLast((hours: PracticeHours | null, now: number): HoursChange | null => {
  if (!hours) return null
  const clock = localParts(now, hours.timezone)
  const open = openByClock(hours, clock)
  for (let days = 0; days <= DAYS_AHEAD; days++) {
    const date = addDay(clock.date, days)
    const ranges = rangesOnDate(hours, date)
    // Closed days start and end at midnight.
    const candidates = new Set([0, ...ranges.flatMap(({ start, end }) => [minutesOfTime(start), minutesOfTime(end)])])
    for (const minute of [...candidates].filter((one) => one < MINUTES_A_DAY).toSorted((a, b) => a - b)) {
      // Converting between zones is the slow part, so it is left for the times that could be a change.
      if (openByClock(hours, { date, minute }) === open) continue
      const at = instantOf({ date, time: timeOfMinutes(minute) }, knownZone(hours.timezone))
      if (at > now && practiceOpen(hours, at) !== open) return { at, open: !open }
    }
  }
  return null
})

/** A closure counts from its arrival, whatever this computer's clock says of its start. */
export const activeClosure = <Closure extends { until: string | null }>(
  closure: Closure | null | undefined,
  at: number,
): Closure | null => (closure && (!closure.until || Date.parse(closure.until) > at) ? closure : null)

export interface Route {
  mode: CallFlowMode
  forwardTo: string | null
}

export type Side = 'open' | 'closed'

/** An unknown mode reads as voicemail. */
export const routeOf = (mode: string | undefined, forwardTo?: string | null): Route => ({
  mode: oneOf(MODES, mode) ?? 'voicemail',
  forwardTo: (mode === 'forward' && forwardTo) || null,
})

export const sameRoute = (one: Route, other: Route): boolean =>
  one.mode === other.mode && one.forwardTo === other.forwardTo

/** Whether the rule treats every hour alike: it has neither practice hours nor a weekly schedule. */
export const isAllDay = (rule: ForwardingRule | null | undefined): boolean =>
  rule?.hours !== 'practice' && !rule?.schedule?.length

/** What callers get during and outside the line's hours. Of a weekly schedule, the first slot stands for "open". */
export function sidesOf(stored: ForwardingRule | null | undefined): Record<Side, Route> {
  const rule = stored ?? {}
  if (rule.hours === 'practice') {
    return {
      open: routeOf(rule.open_mode ?? 'ring', rule.open_forward_to),
      closed: routeOf(rule.closed_mode ?? rule.default_mode, rule.closed_forward_to ?? rule.default_forward_to),
    }
  }
  const slot = rule.schedule?.[0]
  if (slot)
    return { open: routeOf(slot.mode, slot.forward_to), closed: routeOf(rule.default_mode, rule.default_forward_to) }
  const always = routeOf(rule.default_mode ?? 'ring', rule.default_forward_to)
  return { open: always, closed: always }
}

/** The rule as it follows the practice's hours, with the given sides replaced. A side keeps its forward number. */
export function onPracticeHours(
  stored: ForwardingRule | null | undefined,
  changes: Partial<Record<Side, Route>> = {},
): ForwardingRule {
  const { open_forward_to: _open, closed_forward_to: closedTo, ...rule } = stored ?? {}
  const { open, closed } = {
    ...sidesOf(stored),
    ...(isAllDay(stored) && { closed: routeOf(rule.closed_mode, closedTo) }),
    ...changes,
  }
  return {
    ...rule,
    hours: 'practice',
    // Of a rule that names none, the service makes one that rings linked phones only.
    ring_targets: rule.ring_targets ?? 'both',
    default_mode: rule.default_mode ?? 'ring',
    open_mode: open.mode,
    closed_mode: closed.mode,
    ...(open.forwardTo && { open_forward_to: open.forwardTo }),
    ...(closed.forwardTo && { closed_forward_to: closed.forwardTo }),
  }
}

export interface RouteNow extends Route {
  open: boolean
  source: 'forward' | 'closure' | 'hours' | 'schedule' | 'default'
}

/** The line-only build forwards a line for a few days, whatever else its rule says. Without an end, that is over. */
export function temporaryForward(rule: ForwardingRule | null | undefined, now: number) {
  const { forward_to, starts_at, ends_at } = recordOf(rule?.temporary_forward)
  const [to, until] = [textOrNull(forward_to), Date.parse(textOf(ends_at))]
  return to && until > now && !(Date.parse(textOf(starts_at)) > now) ? { to, until } : null
}

export interface RoutedLine {
  closure?: { until: string | null; mode: string; forward_to: string | null } | null
  forwarding_rule?: ForwardingRule | null
  timezone?: string | null
}

/** Where a line sends calls at any time of the week, or while it is closed. */
export function forwardNumbers({ forwarding_rule: rule, closure }: RoutedLine, now: number): (string | null)[] {
  const { open, closed } = sidesOf(rule)
  const closedNow = activeClosure(closure, now)
  const away = recordOf(rule?.temporary_forward)
  return [
    open.forwardTo,
    closed.forwardTo,
    ...(rule?.hours === 'practice' ? [] : (rule?.schedule ?? [])).map(
      (slot) => routeOf(slot.mode, slot.forward_to).forwardTo,
    ),
    closedNow && routeOf(closedNow.mode, closedNow.forward_to).forwardTo,
    Date.parse(textOf(away.ends_at)) > now ? textOf(away.forward_to) : null,
  ]
}

/** What happens to a call at that moment. Without practice hours, every hour counts as open. */
export function modeNow(line: RoutedLine, hours: PracticeHours | null, now: number): RouteNow {
  const away = temporaryForward(line.forwarding_rule, now)
  if (away) return { ...routeOf('forward', away.to), open: true, source: 'forward' }

  const closure = activeClosure(line.closure, now)
  if (closure) return { ...routeOf(closure.mode, closure.forward_to), open: false, source: 'closure' }

  const rule = line.forwarding_rule ?? { default_mode: 'ring' }
  if (rule.hours === 'practice') {
    const open = !hours || practiceOpen(hours, now)
    return { ...sidesOf(rule)[open ? 'open' : 'closed'], open, source: 'hours' }
  }
  if (rule.schedule?.length) {
    const { day, minute } = localParts(now, line.timezone)
    const slot = rule.schedule.find(
      ({ days, start_time, end_time }) =>
        days.includes(day) && minutesOfTime(start_time) <= minute && minute < minutesOfTime(end_time),
    )
    if (slot) return { ...routeOf(slot.mode, slot.forward_to), open: true, source: 'schedule' }
  }
  return { ...routeOf(rule.default_mode, rule.default_forward_to), open: true, source: 'default' }
}

interface DialledLine extends RoutedLine {
  id: string
  telnyx_number: string
  /** An old number that forwards its calls to the line. */
  forwarded_from?: { number: string } | null
}

const QUARTER_MS = 15 * MINUTE_MS
const QUARTERS_A_WEEK = 7 * 24 * 4

/**
 * Whether calls to the line come back to it at any time of the next week, through other lines or an old number of its
 * own. Two lines may forward to each other as long as one of them answers at every hour.
 */
export function callsReturn(
  line: DialledLine,
  lines: readonly DialledLine[],
  hours: PracticeHours | null,
  now: number,
): boolean {
  const lineAt = (number: string | null) =>
    lines.find((one) => [one.telnyx_number, one.forwarded_from?.number].some((own) => samePhone(own, number)))
  function returnAt(at: number): boolean {
    let reached: DialledLine | undefined = line
    for (const _each of lines) {
      reached = lineAt(modeNow(reached, hours, at).forwardTo)
      if (!reached || reached.id === line.id) return !!reached
    }
    return false
  }
  return Array.from({ length: QUARTERS_A_WEEK }, (_, quarter) => now + quarter * QUARTER_MS).some(returnAt)
}

/** When a rule sends calls to the AI receptionist. "scheduled": in some hours of the line's own weekly schedule. */
export type AiWhen = 'off' | 'closed' | 'open_only' | 'always' | 'scheduled'

/** `enabled` is the receptionist's own setting: while it is false, its calls go to voicemail. */
export function aiWhenOf(rule: ForwardingRule | null | undefined, enabled: boolean): AiWhen {
  if (!enabled) return 'off'
  const slots = rule?.hours === 'practice' ? [] : (rule?.schedule ?? [])
  const { open, closed } = sidesOf(rule)
  const sides = slots.length > 0 ? [...slots, closed] : [open, closed]
  if (sides.every(({ mode }) => mode === 'ai')) return 'always'
  if (!sides.some(({ mode }) => mode === 'ai')) return 'off'
  if (slots.length > 0) return 'scheduled'
  return closed.mode === 'ai' ? 'closed' : 'open_only'
}
