/*
 * Puts into words what happens to a call on a line, as rows that run from the hours to the
 * voicemail. flowRows decides which rows appear, and the builders take what they need from the
 * line and one shared context. The open and closed sides share a builder, which first settles the
 * route of its side and then has stepText describe it. Hours, people or screening that couldn't be
 * read arrive as marks on the context and become words in the row. Nothing here loads or saves; a
 * row's action merely names the sheet to open.
 */
import type { ScreeningState } from '#shared/calls/callScreening.ts'
import { formatPhone, samePhone } from '#shared/clients/phone.ts'
import {
  activeClosure,
  isAllDay,
  knownZone,
  modeNow,
  nextChange,
  practiceToday,
  routeOf,
  sidesOf,
  type Route,
  type Side,
} from '#shared/lines/lineRouting.ts'
import type { ServerLine } from '#shared/lines/lines.ts'
import { DEFAULT_RING_SECONDS, DEFAULT_VOICE, VOICE_TIERS } from '#shared/lines/lineSettings.ts'
import { daysClosedFrom, hoursSummary } from '#shared/lines/practiceHours.ts'
import { formatDay, zoneIfOther } from '#shared/time/day.ts'
import { andList, dots, firstName, lowerFirst, plural } from '#shared/values/words.ts'

import { changeWords, type StatusContext } from './lineStatus.ts'
import { SCREEN_STEP, stepTitle } from './screeningStep.ts'
import { ringersWithComputer, type Ringer } from './whoRings.ts'

/** "ai" is the line's tab of that name. */
export type FlowSheet = Side | 'hours' | 'who' | 'voicemail' | 'screening' | 'ai'

export interface FlowRow {
  key: FlowSheet
  label: string
  title: string
  sub: string
  /** What happens to a call that this step doesn't take. */
  fallback?: string
  /**
   * The receptionist really answers on this side: the route leads to it and it isn't turned off.
   */
  ai?: boolean
  /**
   * Marks the side in force at this moment. Neither side has it during a temporary forward, or
   * when the answer rests on hours that couldn't be read.
   */
  now?: boolean
  /**
   * Set on the closed side while it waits for practice hours to be saved, unless the line was
   * closed by hand.
   */
  dimmed?: boolean
  /**
   * Null where there is nothing to open, as with voicemail for somebody who isn't an admin.
   */
  action: { label: string; opens: FlowSheet } | null
}

export interface FlowContext extends StatusContext {
  admin: boolean
  /** Who is on the line is still being read, or couldn't be. */
  ringingUnread?: string | null
  /** Undefined while it isn't known, null for a line without call screening. */
  screening?: ScreeningState | null | undefined
  screeningUnread?: boolean
  /** The numbers that were the practice's lines and no longer are. */
  formerNumbers?: readonly string[]
}

/** Of the days on which the practice is closed. */
const NAMED_DAYS = 3

export const SIDE_LABEL: Record<Side, string> = { open: 'When you’re open', closed: 'When you’re closed' }

/**
 * A stored 0 is kept, since ?? replaces only null and undefined.
 */
const ringSeconds = (line: ServerLine) => line.voicemail_ring_seconds ?? DEFAULT_RING_SECONDS

function voicemailWords(line: ServerLine) {
  const voiceId = line.voicemail_voice || DEFAULT_VOICE
  // An id that no tier lists gives no voice, so both users of these words must cope with
  // undefined.
  const voice = VOICE_TIERS.flatMap(({ voices }) => voices).find(({ id }) => id === voiceId)
  return {
    greeting: `Greeting: ${line.voicemail_greeting ? 'Custom' : 'Standard'}`,
    voice: voice && `${voice.label} voice`,
  }
}

const NO_MESSAGES = 'Callers can’t leave a message'

const FORMER = 'That number is no longer one of your lines. Check who answers it'

/** `ringers` is null while nobody knows who is on the line. */
function stepText({ mode, forwardTo }: Route, line: ServerLine, ringers: Ringer[] | null, context: FlowContext) {
  const { aiOff = false, formerNumbers = [] } = context
  // Voicemail is on unless the setting is exactly false, so a line without the setting has it.
  // flowRow and flowRows test it the same way, and the rows would contradict each other if one of
  // them changed.
  const hasVoicemail = line.voicemail_enabled !== false
  const instead = hasVoicemail ? 'so calls go to voicemail' : 'and voicemail is off'
  if (mode === 'ring') {
    const seconds = `${ringSeconds(line)} seconds`
    // Null and an empty list differ: while nobody knows who is on the line only the seconds are
    // shown, whereas an empty list says that nobody can ring.
    if (!ringers?.length)
      return { title: 'Ring everyone on this line', sub: ringers ? `Nobody can ring right now, ${instead}` : seconds }
    // Two ringers with 2 and 1 devices count as 3 devices.
    const devices = ringers.reduce((sum, ringer) => sum + ringer.devices, 0)
    return { title: `Ring ${andList(ringers.map(({ name }) => name))}`, sub: dots(seconds, plural(devices, 'device')) }
  }
  if (mode === 'ai' && aiOff) return { title: 'AI receptionist · Off', sub: `It’s turned off, ${instead}` }
  if (mode === 'ai') return { title: 'AI receptionist answers', sub: 'Uses your AI receptionist setup' }
  if (mode === 'forward') {
    const isFormer = formerNumbers.some((number) => samePhone(number, forwardTo))
    return { title: `Forward to ${formatPhone(forwardTo)}`, sub: isFormer ? FORMER : 'Calls go to that number' }
  }
  if (!hasVoicemail) return { title: 'Voicemail is off', sub: NO_MESSAGES }
  const { greeting, voice } = voicemailWords(line)
  return { title: 'Take a voicemail', sub: dots(greeting, voice) }
}

/**
 * Says when the closed side applies. The first reason that fits wins: a closure by hand, a line
 * that is open all day, a schedule other than the practice's, practice hours not saved yet, and
 * finally the next change.
 */
function closedContext(line: ServerLine, { hours, hoursNotSet, nameOf, now, zone }: FlowContext): string {
  const closure = activeClosure(line.closure, now)
  if (closure) {
    const end = closure.until ? `until ${changeWords(Date.parse(closure.until), now, zone)}` : 'no end time'
    return dots(`Now: closed by ${firstName(nameOf(closure.closed_by))}`, end)
  }
  if (isAllDay(line.forwarding_rule)) return 'The same day and night: this line doesn’t follow practice hours'
  if (line.forwarding_rule?.hours !== 'practice') return 'All other times'
  if (hoursNotSet) return 'Starts once your practice hours are saved'
  // Only a change to closed is worth telling here. When the next change is an opening, the second
  // part drops out.
  const change = nextChange(hours, now)
  return dots(
    'All other times',
    change && !change.open && `next at ${changeWords(change.at, now, knownZone(hours?.timezone))}`,
  )
}

function flowRow(side: Side, line: ServerLine, context: FlowContext): FlowRow {
  const { admin, hours, ringing, now, computer, aiOff = false } = context
  const rule = line.forwarding_rule
  const closure = activeClosure(line.closure, now)
  // While the line is closed by hand, the row marked "Now" shows where its calls really go.
  const route = side === 'closed' && closure ? routeOf(closure.mode, closure.forward_to) : sidesOf(rule)[side]
  // Stays null only if neither the people nor a computer is known, because stepText tells null
  // from an empty list. The label is lowered since it stands inside a sentence.
  const ringers = ringing || computer ? ringersWithComputer(ringing, now, computer && lowerFirst(computer)) : null
  const { title, sub } = stepText(route, line, ringers, context)
  const ai = route.mode === 'ai' && !aiOff
  // A receptionist that is turned off gets no fallback, as its sub already says where calls go.
  // Nor does a voicemail route, or a line without voicemail.
  const fallsBack = line.voicemail_enabled !== false && (ai || route.mode === 'ring' || route.mode === 'forward')

  const current = modeNow(line, hours, now)
  // A mode with the source 'default' counts as open only on an all-day line. On another line it
  // gives false even if current.open is true, so the closed row gets the mark.
  const isOpen = current.open && (current.source !== 'default' || isAllDay(rule))
  // What somebody who isn't an admin may open: ringing and the receptionist have a sheet to look
  // at, forwarding and voicemail have none.
  const see =
    route.mode === 'ring'
      ? ({ label: 'See who', opens: 'who' } as const)
      : route.mode === 'ai'
        ? ({ label: 'See setup', opens: 'ai' } as const)
        : null
  return {
    key: side,
    label: SIDE_LABEL[side],
    title,
    sub: dots(sub, side === 'closed' && closedContext(line, context)),
    ...(fallsBack && { fallback: `Then: take a voicemail, ${ai ? 'if it’s turned off' : 'if nobody answers'}` }),
    ai,
    now:
      current.source !== 'forward' &&
      isOpen === (side === 'open') &&
      !(current.source === 'hours' && context.hoursUnread),
    dimmed: side === 'closed' && !closure && !!context.hoursNotSet && rule?.hours === 'practice',
    action: admin ? { label: 'Change', opens: side } : see,
  }
}

function hoursRow(
  { forwarding_rule: rule }: ServerLine,
  { admin, hours, hoursNotSet, hoursUnread, now }: FlowContext,
): FlowRow {
  const row = { key: 'hours', label: 'Hours', action: { label: admin ? 'Change' : 'See', opens: 'hours' } } as const
  // Comes before the check for unset hours, so that a failed read isn't passed off as hours nobody
  // has set.
  if (hoursUnread) return { ...row, title: 'Couldn’t load practice hours', sub: '' }
  if (hoursNotSet) return { ...row, title: 'Not set · counts as open all day', sub: '' }
  const unused = isAllDay(rule) ? 'This line doesn’t follow them' : 'This line’s own schedule applies instead'
  const zone = zoneIfOther(now, knownZone(hours?.timezone))
  const closedDays = hours ? daysClosedFrom(hours, practiceToday(hours, now)) : []
  const closed = closedDays.slice(0, NAMED_DAYS).map((day) => formatDay(day, 'monthDay'))
  // With 5 closed days, 3 are named and 2 are counted as more; with exactly 3, nothing is added.
  if (closedDays.length > NAMED_DAYS) closed.push(plural(closedDays.length - NAMED_DAYS, 'more day'))
  const sub = dots(
    ['Practice hours', zone && `in ${zone}`].filter(Boolean).join(' '),
    closed.length > 0 && `Closed ${andList(closed)}`,
    rule?.hours !== 'practice' && unused,
  )
  return { ...row, title: hoursSummary(hours, { ampm: true }) ?? 'Not set', sub }
}

function screeningRow({ admin, screening, screeningUnread }: FlowContext): FlowRow | null {
  const row = { key: 'screening', label: 'Call screening' } as const
  // Has to come first: after a failed read there may be no screening to show, and the next check
  // would drop the row without a word.
  if (screeningUnread)
    return { ...row, title: 'Couldn’t load', sub: '', action: { label: 'Try again', opens: 'screening' } }
  // Covers both undefined and null, so the row stays away while the answer is awaited as well as
  // on a line without screening.
  if (!screening) return null
  if (screening.config.enabled)
    return {
      ...row,
      title: stepTitle(screening),
      sub: SCREEN_STEP.sub,
      action: { label: admin ? 'Change' : 'See', opens: 'screening' },
    }
  const action = { label: admin ? 'Screen unknown callers…' : 'See', opens: 'screening' } as const
  return { ...row, title: 'Off', sub: 'Unknown callers ring straight through', action }
}

/** The steps of a call, from the hours to the voicemail. */
export function flowRows(line: ServerLine, context: FlowContext): FlowRow[] {
  const { admin, ringing, ringingUnread } = context
  const { open, closed } = sidesOf(line.forwarding_rule)
  const hasVoicemail = line.voicemail_enabled !== false
  const { greeting, voice = '' } = voicemailWords(line)
  // Names everybody in ringing.people, while the rows of the two sides work out their ringers for
  // the present moment. An unread notice takes the place of the names.
  const who: FlowRow = {
    key: 'who',
    label: 'Who answers',
    title: ringingUnread ?? (ringing?.people.map(({ name }) => name || 'Someone').join(', ') || 'Nobody yet'),
    sub: `${ringSeconds(line)} seconds${hasVoicemail ? ' before voicemail' : ''}`,
    action: { label: admin ? 'Change' : 'See', opens: 'who' },
  }
  // Depends on the open side alone, unlike the row of who answers, which appears if either side
  // rings.
  const screening = open.mode === 'ring' ? screeningRow(context) : null
  // A line that rings when open and takes voicemail when closed gets six rows if its screening is
  // known. With the receptionist on the open side instead, four remain: hours, open, closed and
  // voicemail.
  return [
    hoursRow(line, context),
    flowRow('open', line, context),
    ...(screening ? [screening] : []),
    ...(open.mode === 'ring' || closed.mode === 'ring' ? [who] : []),
    flowRow('closed', line, context),
    {
      key: 'voicemail',
      label: 'Voicemail',
      ...(hasVoicemail ? { title: greeting, sub: voice } : { title: 'Off', sub: NO_MESSAGES }),
      action: admin ? { label: 'Change', opens: 'voicemail' } : null,
    },
  ]
}
