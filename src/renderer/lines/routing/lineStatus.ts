/*
 * Puts into short sentences where a line's calls go at a given moment. Callers pass in the time,
 * the practice hours and who rings, so nothing here reads a clock or loads data. lineStatus takes
 * its sentence from baseStatus, which tries the overriding states in a fixed order before it
 * describes the ordinary route, and then works in the state of number forwarding for the compact
 * form. Null in the inputs often means that something isn't known, and that is worded differently
 * from a plain no.
 */
import { formatPhone } from '#shared/clients/phone.ts'
import {
  activeClosure,
  knownZone,
  modeNow,
  nextChange,
  sameRoute,
  sidesOf,
  temporaryForward,
  type Route,
} from '#shared/lines/lineRouting.ts'
import type { LineClosure, RingingPeople, ServerLine } from '#shared/lines/lines.ts'
import type { PracticeHours } from '#shared/lines/practiceHours.ts'
import { dayOf, dayOffset, formatDate, MINUTE_MS, timeInZone, timeLabel } from '#shared/time/day.ts'
import { oneOf } from '#shared/values/read.ts'
import { andList, dots, firstName, lowerFirst } from '#shared/values/words.ts'

import { ringersWithComputer, unheardBy } from './whoRings.ts'

/**
 * "6:00 pm", "tomorrow 8:00 am", "Mon 8:00 am"; from a week on, when a weekday would mislead, "Jan 4, 8:00 am". The zone is
 * named where it isn't this computer's.
 */
export function changeWords(at: number, now: number, practiceZone: string | null): string {
  const zone = practiceZone ?? undefined
  // With now on Friday, Mar 6 at 6 pm, an opening on Monday is 3 days off and gives "Mon 8:00 am";
  // one on Mar 16 is 10 days off and gives "Mar 16, 8:00 am". A moment earlier today or on a past
  // day gets the bare time.
  const days = dayOffset(at, now, zone)
  const time = timeInZone(at, zone)
  if (days <= 0) return time
  if (days === 1) return `tomorrow ${time}`
  return days < 7 ? `${formatDate(at, 'shortWeekday', zone)} ${time}` : `${formatDate(at, 'monthDay', zone)}, ${time}`
}

/** "5 pm", "tomorrow 5:30 pm" */
const untilWords = (at: number, now: number, zone: string | null): string =>
  changeWords(at, now, zone).replace(':00', '')

export type ForwardingState = 'works' | 'not_reaching' | 'checking' | 'unchecked'

/** A test call takes a minute at most, so an older "checking" was abandoned. */
const CHECK_ABANDONED_MS = 2 * MINUTE_MS

export function forwardingState({ forwarded_from: from }: ServerLine, now: number): ForwardingState | null {
  if (!from) return null
  // A check without a time parses to NaN, which fails the comparison, so it never counts as
  // running.
  const running = from.check?.status === 'checking' && now - Date.parse(from.check.at ?? '') < CHECK_ABANDONED_MS
  // An abandoned "checking" isn't in the list and so ends as "unchecked", the same as a line that
  // has no check at all.
  return running ? 'checking' : (oneOf(['works', 'not_reaching'], from.check?.status) ?? 'unchecked')
}

export interface LineStatusText {
  text: string
  tone: 'urgent' | 'attention' | 'ai' | 'tint' | 'neutral'
}

export interface StatusContext {
  hours: PracticeHours | null
  /** The practice has saved no hours. */
  hoursNotSet?: boolean
  /** The hours couldn't be read, so nobody knows whether the practice is open. */
  hoursUnread?: boolean
  /** The line's AI receptionist is turned off, so its calls go to voicemail. Null if that couldn't be read. */
  aiOff?: boolean | null
  ringing: RingingPeople | null
  nameOf: (userId: string | null) => string
  now: number
  /** The practice's. */
  zone: string | null
  /** The short form of the lines list. */
  compact?: boolean
  /** This computer's label, when it rings through the line's shared login. */
  computer: string | null
}

/**
 * Words a closure whether or not it has an end. The compact form puts the end first and leaves out
 * the start; the long form gives the start, with its date only if that isn't today.
 */
export function closureText(
  { closed_at, closed_by, until, reason }: LineClosure,
  { nameOf, now, zone, compact }: Pick<StatusContext, 'nameOf' | 'now' | 'zone' | 'compact'>,
): string {
  const by = `by ${firstName(nameOf(closed_by)) ?? 'Someone'}`
  const end = until ? Date.parse(until) : null
  if (compact)
    return dots(
      end ? `Closed until ${untilWords(end, now, zone)} ${by}` : `Closed ${by}`,
      reason,
      !end && 'no end time',
    )
  const start = Date.parse(closed_at)
  const day = dayOf(start) === dayOf(now) ? '' : `${formatDate(start, 'monthDay')}, `
  return dots(
    `Closed since ${day}${timeLabel(start)} ${by}`,
    reason,
    end ? `until ${changeWords(end, now, zone)}` : 'no end time',
  )
}

/**
 * With the AI receptionist off, a closure in mode "ai" falls through to the voicemail wording. An
 * unread state (null) is worded as if the receptionist were on. Only an explicit false means that
 * voicemail is off.
 */
export function closedCalls({ mode, forward_to }: LineClosure, line: ServerLine, aiOff: boolean | null): string {
  if (mode === 'ai' && !aiOff) return 'calls go to Kivo (AI receptionist)'
  if (mode === 'forward') return `calls go to ${formatPhone(forward_to)}`
  return line.voicemail_enabled === false ? 'callers can’t leave a message: voicemail is off' : 'calls go to voicemail'
}

/**
 * `who` is used for the ring mode alone, so callers may pass an empty string for the others.
 */
function doing({ mode, forwardTo }: Route, line: ServerLine, aiOff: boolean | null, who: string): string {
  if (mode === 'ring') return `ringing ${who}`
  if (mode === 'forward') return `forwarding to ${formatPhone(forwardTo)}`
  if (mode === 'ai' && !aiOff) return 'AI receptionist'
  return line.voicemail_enabled === false ? 'voicemail is off' : 'voicemail'
}

/** Only the line-only build pauses lines. */
export const isLinePaused = ({ line_status }: ServerLine): boolean => line_status === 'paused'

/** What tells whom a line rings. */
export type WhoIsRung = Pick<StatusContext, 'hours' | 'ringing' | 'computer'>

/** Why the line rings nobody here. Without `rung`, only as far as that can be told from the line itself. */
export function silenceOf(line: ServerLine, now: number, rung: WhoIsRung | null = null): string | null {
  // The order matters: a paused line says so whatever its closure or rules are.
  if (isLinePaused(line)) return 'Paused'
  const { mode, forwardTo, source } = modeNow(line, rung?.hours ?? null, now)
  if (source === 'closure') return 'Closed'
  // A forward that comes from the practice hours isn't given as a reason here; it falls through to
  // null.
  if (mode === 'forward' && source !== 'hours') return `Forwarding to ${formatPhone(forwardTo)}`
  if (mode !== 'ring' || !rung?.ringing) return null
  const unheard = unheardBy(ringersWithComputer(rung.ringing, now, rung.computer))
  // Null when at least one ringer has a device that rings.
  return unheard && (unheard === 'nobody' ? 'Rings nobody' : 'May ring nobody')
}

/**
 * The first state that applies wins, so the order of the checks is the order of precedence: pause,
 * temporary forward, closure, data that couldn't be read, ringing that reaches nobody, and then
 * the ordinary route.
 */
function baseStatus(line: ServerLine, context: StatusContext): LineStatusText {
  // The default covers an `aiOff` that was left out; null passes through it and still means that
  // the state couldn't be read.
  const { hours, ringing, now, compact, computer, aiOff = false } = context
  if (isLinePaused(line)) return { text: 'Paused', tone: 'attention' }
  // Checked before the closure because a temporary forward takes the calls even while the line is
  // closed.
  const away = temporaryForward(line.forwarding_rule, now)
  if (away)
    return {
      text: `Forwarding to ${formatPhone(away.to)} until ${untilWords(away.until, now, context.zone)}`,
      tone: 'attention',
    }
  const closure = activeClosure(line.closure, now)
  if (closure) return { text: closureText(closure, context), tone: 'attention' }

  const route = modeNow(line, hours, now)
  // Unread hours matter only when the route depends on them. A line with one rule for the whole
  // day still gets its normal status.
  if (route.source === 'hours' && context.hoursUnread)
    return { text: 'Couldn’t load practice hours', tone: 'attention' }
  if (route.mode === 'ai' && aiOff === null) return { text: 'Couldn’t load the AI receptionist', tone: 'attention' }
  const ringers = ringersWithComputer(ringing, now, computer && lowerFirst(computer))
  const names = ringers.map(({ name }) => name)
  const rings = route.mode === 'ring'
  // Without `ringing` it isn't known who is on the line, so an empty list of ringers must not be
  // reported as "Rings nobody".
  const unheard = rings && ringing && unheardBy(ringers)
  if (unheard === 'nobody') {
    const then = line.voicemail_enabled === false ? 'voicemail is off' : 'calls go to voicemail'
    return { text: `Rings nobody right now · ${then}`, tone: 'urgent' }
  }
  if (unheard)
    return {
      text: `May ring nobody · ${andList(names)} ${names.length > 1 ? 'have' : 'has'} no device yet`,
      tone: 'urgent',
    }
  const byAi = route.mode === 'ai' && !aiOff
  // "Every call" holds only if no schedule of the line's own can send some of them elsewhere.
  if (byAi && route.source === 'default' && !line.forwarding_rule?.schedule?.length)
    return { text: 'AI receptionist answers every call', tone: 'ai' }
  if (!compact && context.hoursNotSet && route.open)
    return { text: 'Open all day · practice hours not set', tone: 'attention' }

  const tone = rings ? 'tint' : byAi ? 'ai' : 'neutral'
  // When a line rings but no names are known, the head is just "Open", since "ringing" would have
  // nobody after it.
  const head = dots(
    route.open ? 'Open' : 'Closed',
    (!rings || names.length > 0) && doing(route, line, aiOff, andList(names)),
  )
  const change = !compact && route.source === 'hours' && nextChange(hours, now)
  if (!change) return { text: head, tone }

  // `change.open` tells which side begins at the change, so this is the route that takes over
  // then.
  const next = sidesOf(line.forwarding_rule)[change.open ? 'open' : 'closed']
  const when = changeWords(change.at, now, knownZone(hours?.timezone))
  // If both sides do the same, naming a next route would suggest a difference: "Open · ringing Ana
  // · closes 6:00 pm". Otherwise both are told: "Open · ringing Ana until 6:00 pm, then
  // voicemail".
  const text = sameRoute(route, next)
    ? `${head} · ${change.open ? 'opens' : 'closes'} ${when}`
    : `${head} until ${when}, then ${doing(next, line, aiOff, 'the team')}`
  return { text, tone }
}

const FORWARDING_WORDS = {
  not_reaching: 'not reaching Kivo yet',
  checking: 'checking now',
  unchecked: 'not checked yet',
}

/** What happens to a call right now, in one line. */
export function lineStatus(line: ServerLine, context: StatusContext): LineStatusText {
  const base = baseStatus(line, context)
  const state = forwardingState(line, context.now)
  // A closure keeps its own words in the compact form too, even when the number's forwarding
  // works.
  if (!state || !context.compact || activeClosure(line.closure, context.now)) return base
  const from = formatPhone(line.forwarded_from?.number)
  // Adds the number just after the first word, as in "Open · forwarded from (512) 555-0100 ·
  // ringing Ana". A text that doesn't start with that word, such as "Paused", stays as it is.
  if (state === 'works')
    return { ...base, text: base.text.replace(/^(Open|Closed)(?= · |$)/, `$1 · forwarded from ${from}`) }
  // That calls reach nobody matters more than a missing check.
  return base.tone === 'urgent'
    ? base
    : { text: `Forwarded from ${from} · ${FORWARDING_WORDS[state]}`, tone: 'attention' }
}
