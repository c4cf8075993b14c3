// When the AI receptionist answers a line, in words and as the rule that makes it so.
import { changeWords } from '#renderer/lines/routing/lineStatus.ts'
import type { ScreeningState } from '#shared/calls/callScreening.ts'
import { formatPhone } from '#shared/clients/phone.ts'
import {
  activeClosure,
  aiWhenOf,
  knownZone,
  modeNow,
  nextChange,
  onPracticeHours,
  routeOf,
  sidesOf,
  type AiWhen,
  type ForwardingRule,
  type HoursChange,
  type Route,
  type RoutedLine,
} from '#shared/lines/lineRouting.ts'
import type { ServerLine } from '#shared/lines/lines.ts'
import type { PracticeHours } from '#shared/lines/practiceHours.ts'

export type AiChoice = Extract<AiWhen, 'off' | 'closed' | 'always'>

/** The line then follows the practice's hours. A side that the AI leaves rings, or takes messages while closed. */
export function ruleForAiWhen(stored: ForwardingRule | null | undefined, choice: AiChoice): ForwardingRule {
  const rule = onPracticeHours(stored)
  const { open, closed } = sidesOf(rule)
  const without = (side: Route, otherwise: string) => (side.mode === 'ai' ? routeOf(otherwise) : side)
  return onPracticeHours(
    { ...rule, default_mode: rule.default_mode === 'ai' ? 'ring' : (rule.default_mode ?? 'ring') },
    {
      open: choice === 'always' ? routeOf('ai') : without(open, 'ring'),
      closed: choice === 'off' ? without(closed, 'voicemail') : routeOf('ai'),
    },
  )
}

export interface AiTimes {
  line: RoutedLine & Pick<Partial<ServerLine>, 'voicemail_enabled'>
  hours: PracticeHours | null
  hoursNotSet: boolean
  /** The receptionist's own switch: while it is off, its calls go to voicemail. */
  enabled: boolean
  now: number
}

/** Whether any of the line's callers ever speaks to the AI, which also screens calls. */
export function aiHears({ line, enabled, now }: AiTimes, screening: ScreeningState | null): boolean {
  const { forwarding_rule: rule, closure } = line
  const screens = screening?.config.enabled && screening.config.mode === 'ai' && sidesOf(rule).open.mode === 'ring'
  const answersClosure = enabled && activeClosure(closure, now)?.mode === 'ai'
  return !!screens || answersClosure || aiWhenOf(rule, enabled) !== 'off'
}

/** "today at 5:00 pm", "tomorrow 8:00 am" */
function timeOf({ at }: HoursChange, { hours, now }: AiTimes): string {
  const words = changeWords(at, now, knownZone(hours?.timezone))
  return /^\d/.test(words) ? `today at ${words}` : words
}

const answering: Record<string, string> = { ai: 'The AI is answering.', ring: 'Your team answers.' }

/** Who answers a call now, and when the AI takes over or stops. */
export function rightNow(times: AiTimes): string {
  const { line, hours, hoursNotSet, enabled, now } = times
  const closure = activeClosure(line.closure, now)
  if (closure) {
    const byAi = closure.mode === 'ai' && enabled
    return `The line is closed for a while. ${byAi ? 'The AI answers until it’s opened.' : 'The AI isn’t answering.'}`
  }
  const isAi = ({ mode }: Route) => mode === 'ai' && enabled
  const route = modeNow(line, hours, now)
  const forwarded = route.mode === 'forward' && `Calls forward to ${formatPhone(route.forwardTo)}.`
  const otherwise = line.voicemail_enabled === false ? 'Nobody answers: voicemail is off.' : 'Calls go to voicemail.'
  const who = forwarded || ((route.mode !== 'ai' || enabled) && answering[route.mode]) || otherwise
  if (hoursNotSet) return `${who} Practice hours aren’t set, so every hour counts as open.`
  const change = route.source === 'hours' ? nextChange(hours, now) : null
  if (!change) return who
  const next = sidesOf(line.forwarding_rule)[change.open ? 'open' : 'closed']
  if (isAi(route) === isAi(next)) return who
  const verb = isAi(next) ? 'The AI takes over' : next.mode === 'ring' ? 'Your team takes over' : 'It stops'
  return `${who} ${verb} ${timeOf(change, times).replace(/^today /, '')}.`
}

/** Below the choice "When you’re closed". */
export function closedNote(times: AiTimes): string {
  const { hours, hoursNotSet, now } = times
  if (hoursNotSet) return 'Starts once your practice hours are saved. Until then every hour counts as open.'
  const change = nextChange(hours, now)
  const when =
    change &&
    (change.open
      ? ` Now, until ${changeWords(change.at, now, knownZone(hours?.timezone))}.`
      : ` Next: ${timeOf(change, times)}.`)
  return `Outside your practice hours and on days closed.${when ?? ''}`
}
