// What the AI receptionist's settings come to, in one line each. The panel and the line's AI tab show them.
import { voiceOf } from '#renderer/receptionist/voices.ts'
import type { AiWhen } from '#shared/lines/lineRouting.ts'
import type { AiAssistantConfig, AiTransferOptions, LinkAction, TransferTarget } from '#shared/practice/receptionist.ts'
import { recordOf } from '#shared/values/read.ts'
import { capitalize, dots, plural } from '#shared/values/words.ts'

export const DEFAULT_GREETING = 'Hello, thank you for calling. How can I help you today?'
export const DEFAULT_MAX_MINUTES = 30

/**
 * A missing or empty greeting shows the default, hence `||` and not `??`. Trimming affects only
 * what is shown.
 */
export const soundsSummary = ({ voice, greeting }: AiAssistantConfig): string =>
  `${voiceOf(voice).label} voice · “${(greeting || DEFAULT_GREETING).trim()}”`

const enabledLinks = ({ actions = [] }: AiAssistantConfig): LinkAction[] => actions.filter(({ enabled }) => enabled)

/** Before callbacks had a switch, listing a team contact turned them on. */
export const callbacksOn = ({ callbacks_enabled: on, team_contacts: contacts = [] }: AiAssistantConfig): boolean =>
  on ?? contacts.length > 0

/**
 * Being switched on isn't enough: without a target there is nobody to transfer to.
 */
export const transfersOn = ({ transfer }: AiAssistantConfig): boolean =>
  !!transfer?.enabled && transfer.targets.length > 0

/**
 * An unset switch counts as on, so records without the field keep their links. At least one link
 * must be enabled as well.
 */
export const linksOn = (config: AiAssistantConfig): boolean =>
  config.links_enabled !== false && enabledLinks(config).length > 0

/** A line's calendar settings: null for a line without any, undefined while they aren't known. */
export type LineCalendar = unknown

/**
 * The calendar's type is `unknown`, so only a literal `true` counts. Null, for a line without a
 * calendar, means that nothing can be booked.
 */
export const bookingReady = (calendar: LineCalendar): boolean => recordOf(calendar).enabled === true

type Options = AiTransferOptions | null | undefined

/**
 * Collects a phrase for each ability that is on, in a fixed order. `canText` set to false leaves
 * links out even if they are on, and unknown `options` leave it open whether transfers reach
 * anybody.
 */
export function canDoSummary(
  config: AiAssistantConfig,
  calendar: LineCalendar,
  options: Options,
  canText = true,
): string {
  // With booking switched off the calendar makes no difference, so the line needn't wait for it.
  if (calendar === undefined && config.booking_enabled !== false) return '—'
  const words = [
    config.booking_enabled !== false && bookingReady(calendar) && 'books appointments',
    linksOn(config) && canText && 'texts links',
    callbacksOn(config) && 'takes callbacks',
    transfersOn(config) && (reachesNobody(config, options) ? 'transfers reach nobody' : 'transfers'),
  ].filter((word) => word !== false)
  // With no ability on, the joined text is empty and `||` takes the fallback.
  return capitalize(words.join(', ')) || 'Answers questions only'
}

const NAMED_LINKS = 3

export function linksSummary(config: AiAssistantConfig): string {
  // Lowercased because the names run on in one line: "Directions" and "Parking" become
  // "Directions, parking · 2 links".
  const names = enabledLinks(config).map(({ name }) => name.toLowerCase())
  if (names.length === 0) return 'No links yet'
  // Exactly three names get no ellipsis. The count at the end covers all enabled links, also those
  // that aren't named.
  const more = names.length > NAMED_LINKS ? '…' : ''
  return `${capitalize(names.slice(0, NAMED_LINKS).join(', '))}${more} · ${plural(names.length, 'link')}`
}

/**
 * Instructions of nothing but spaces count as none. The voicemail part is fixed text and doesn't
 * depend on the config.
 */
export const advancedSummary = ({ max_call_minutes: limit, system_prompt: prompt }: AiAssistantConfig): string =>
  dots(
    `${limit ?? DEFAULT_MAX_MINUTES}-minute call limit`,
    'voicemail if it fails',
    prompt?.trim() && 'your instructions',
  )

/**
 * Undefined means either that the options aren't known or that the person is no longer among them.
 * Whoever must tell these apart has to look at `options` too, as `reachesNobody` does.
 */
export const personOf = (options: Options, { user_id }: TransferTarget) =>
  options?.people.find((person) => person.user_id === user_id)

export const lineOf = (options: Options, { line_id }: TransferTarget) =>
  options?.lines.find((line) => line.line_id === line_id)

/** Everyone it may transfer to has left, was removed or has no mobile. */
const reachesNobody = ({ transfer }: AiAssistantConfig, options: Options): boolean =>
  !!options &&
  !transfer?.targets.some((target) =>
    target.kind === 'line' ? lineOf(options, target) : personOf(options, target)?.has_mobile,
  )

export function lineTeamName(options: Options, target: TransferTarget): string {
  const line = lineOf(options, target)
  // Only known options can show that a line was removed. Until then it is "A line team".
  return line || !options ? `${line?.name ?? 'A line'} team` : 'A line that was removed'
}

export function transferNames({ transfer }: AiAssistantConfig, options: Options): string {
  const names = transfer?.targets.map((target) =>
    target.kind === 'line' ? lineTeamName(options, target) : (personOf(options, target)?.name ?? 'Someone'),
  )
  // `||` covers both missing settings and an empty list of targets, which joins to an empty
  // string.
  return names?.join(', ') || 'Nobody chosen yet'
}

/**
 * Keyed by `AiWhen`, so a new value there doesn't compile until it has a sentence here.
 */
const ANSWERS: Record<AiWhen, (line: string) => string> = {
  always: (line) => `Answers every call to ${line}.`,
  closed: (line) => `Answers ${line} when you’re closed.`,
  open_only: (line) => `Answers ${line} when you’re open.`,
  scheduled: (line) => `Answers ${line} at the times of its weekly schedule.`,
  off: (line) => `Not answering ${line} right now. Choose when on its AI receptionist tab.`,
}

/** `closure` is the mode of the closure that is in force now. */
export function answersWhen(lineName: string, when: AiWhen, closure: string | null): string {
  // While a closure hands calls to the AI it does answer, even if the line's rule alone comes to
  // `off`.
  if (when === 'off' && closure === 'ai') return `Answers ${lineName} while it’s closed.`
  return ANSWERS[when](lineName)
}
