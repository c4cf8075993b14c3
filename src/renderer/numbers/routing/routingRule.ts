import { toUsE164 } from '#shared/clients/phone.ts'
import {
  routeOf,
  sidesOf,
  type CallFlowMode,
  type ForwardingRule,
  type RingTargets,
  type ScheduleSlot,
} from '#shared/lines/lineRouting.ts'
import { MINUTE_MS } from '#shared/time/day.ts'
import { isRecordObject, listOf, oneOf, recordOf, textOf, textsIn } from '#shared/values/read.ts'

const TARGETS = ['mobile', 'desktop', 'both'] as const
const WEEKDAYS = ['mon', 'tue', 'wed', 'thu', 'fri']
const TWO_DAYS_MS = 2 * 86_400_000

export interface Slot extends ScheduleSlot {
  forward_to: string
}

export interface TemporaryForward {
  forward_to: string
  forward_to_name: string
  /** ISO 8601, or empty. */
  starts_at: string
  ends_at: string
  reason: string
}

/** What the dialog edits. Numbers stand as they were typed. */
export interface Routing {
  default_mode: CallFlowMode
  default_forward_to: string
  ring_targets: RingTargets
  schedule: Slot[]
  temporary_forward: TemporaryForward | null
  /** The stored rule while the line follows the practice's hours. The default mode and the schedule don't count then. */
  practice_hours: ForwardingRule | null
}

export const newSlot = (): Slot => ({
  days: WEEKDAYS,
  start_time: '09:00',
  end_time: '17:00',
  mode: 'ring',
  forward_to: '',
})

export const newTemporaryForward = (now: number): TemporaryForward => ({
  forward_to: '',
  forward_to_name: '',
  starts_at: new Date(now).toISOString(),
  ends_at: new Date(now + TWO_DAYS_MS).toISOString(),
  reason: '',
})

/** A line without a rule rings everywhere. A rule without a mode takes voicemail, and one without targets rings phones. */
export function routingOf(stored: unknown): Routing {
  const rule = recordOf(stored)
  const away = rule.temporary_forward
  return {
    default_mode: isRecordObject(stored) ? routeOf(textOf(rule.default_mode)).mode : 'ring',
    default_forward_to: textOf(rule.default_forward_to),
    ring_targets: oneOf(TARGETS, rule.ring_targets) ?? (isRecordObject(stored) ? 'mobile' : 'both'),
    schedule: listOf(rule.schedule).map(recordOf).map(slotOf),
    temporary_forward: isRecordObject(away)
      ? {
          ...away,
          forward_to: textOf(away.forward_to),
          forward_to_name: textOf(away.forward_to_name),
          starts_at: textOf(away.starts_at),
          ends_at: textOf(away.ends_at),
          reason: textOf(away.reason),
        }
      : null,
    practice_hours: rule.hours === 'practice' ? rule : null,
  }
}

/** Every way in which the line may answer a call. */
export function modesOf({ practice_hours, default_mode, schedule }: Routing): CallFlowMode[] {
  if (!practice_hours) return [default_mode, ...schedule.map(({ mode }) => mode)]
  const { open, closed } = sidesOf(practice_hours)
  return [open.mode, closed.mode]
}

const slotOf = (slot: Record<string, unknown>): Slot => ({
  ...slot,
  days: textsIn(slot.days),
  start_time: textOf(slot.start_time),
  end_time: textOf(slot.end_time),
  mode: routeOf(textOf(slot.mode)).mode,
  forward_to: textOf(slot.forward_to),
})

const numberOf = (typed: string) => toUsE164(typed) ?? typed.trim()

/** The whole rule, as the service stores it. Without a phone, the computer rings, and a phone that is linked later, too. */
export function ruleOf(routing: Routing, phoneLinked: boolean | null): ForwardingRule {
  const { default_forward_to: to, schedule, temporary_forward: away, ring_targets, default_mode } = routing
  return {
    ...routing.practice_hours,
    default_mode,
    ...(to && { default_forward_to: numberOf(to) }),
    ring_targets: phoneLinked === false ? 'both' : ring_targets,
    schedule: schedule.map(({ forward_to, ...slot }) => ({
      ...slot,
      ...(forward_to && { forward_to: numberOf(forward_to) }),
    })),
    temporary_forward: away && { ...away, forward_to: numberOf(away.forward_to) },
  }
}

export type ForwardState = 'active' | 'scheduled' | 'expired'

/** Without a start it is active at once, and without an end it is over. The screens' clock stands at a whole minute. */
export function forwardState({ starts_at, ends_at }: TemporaryForward, now: number): ForwardState {
  if (!(Date.parse(ends_at) > now)) return 'expired'
  return Date.parse(starts_at) >= now + MINUTE_MS ? 'scheduled' : 'active'
}

export const SLOT_REVERSED = 'This time slot ends before it starts, so it would never apply.'

const forwardsNowhere = ({ mode, forward_to }: Slot) => mode === 'forward' && !toUsE164(forward_to)
export const slotReversed = ({ start_time, end_time }: Slot) => end_time <= start_time

/** Why calls would reach nobody. */
export function refusalOf(routing: Routing, now: number): string | null {
  const { default_mode, default_forward_to, temporary_forward: away, practice_hours } = routing
  const schedule = practice_hours ? [] : routing.schedule
  if (!practice_hours && default_mode === 'forward' && !toUsE164(default_forward_to))
    return 'Calls need a full number to be forwarded to.'
  if (schedule.some(forwardsNowhere)) return 'A time slot forwards calls without a full number.'
  if (schedule.some(slotReversed)) return 'A time slot ends before it starts.'
  if (away && forwardState(away, now) !== 'expired') {
    if (!toUsE164(away.forward_to)) return 'The temporary forward needs a full number.'
    if (Date.parse(away.ends_at) <= Date.parse(away.starts_at)) return 'The temporary forward ends before it starts.'
  }
  return null
}
