/*
 * Works out the wording, limits and changes of call screening without touching the screen or the
 * service. The functions that change settings return new objects and leave their input as it was,
 * so the editor can compare an earlier configuration with a later one. A new category starts with
 * a local id; `mergeScreening` later matches it by its words to the stored one and takes over that
 * id.
 */
import type { ScreeningChoice } from '#renderer/lines/routing/screeningStep.ts'
import {
  ACTIONS,
  DEFAULT_CATEGORIES,
  DESCRIPTION_MAX,
  MAX_CUSTOM,
  NAME_MAX,
  type ScreeningCategory,
  type ScreeningConfig,
  type ScreeningState,
} from '#shared/calls/callScreening.ts'
import { SCREENING_GOODBYE_TEXT, SCREENING_VOICEMAIL_TEXT } from '#shared/calls/crisisHelp.ts'
import { mergeChange } from '#shared/values/mergeChange.ts'
import { recordOf, textOf } from '#shared/values/read.ts'

type Action = ScreeningCategory['action']
type Greeting = ScreeningState['greeting']

const ACTION_LABEL: Record<Action, string> = { ring: 'Let through', voicemail: 'Voicemail', end: 'End call' }
export const ACTION_OPTIONS = ACTIONS.map((value) => ({ value, label: ACTION_LABEL[value] }))

/**
 * Choosing the AI keeps `basic` as it is, so the last method stays in the settings. Choosing
 * `say_name` sets the mode to `basic` and the method to `say_name`.
 */
export const withChoice = (config: ScreeningConfig, choice: ScreeningChoice): ScreeningConfig =>
  choice === 'ai' ? { ...config, mode: 'ai' } : { ...config, mode: 'basic', basic: { method: choice } }

/** A sentence around the practice's name, which the sheet shows as a link. */
export interface QuoteParts {
  before: string
  name: string
  after: string
}

/**
 * A name of only spaces counts as missing, so the sentence never has a gap where the link belongs.
 */
const practiceOf = ({ practice_name }: Greeting) => practice_name.trim() || 'your practice'

function greetingParts(greeting: Greeting): QuoteParts {
  const name = practiceOf(greeting)
  const text =
    greeting.text.trim() ||
    `Thanks for calling ${name}. I’m an automated assistant. Are you a current client, or calling about becoming one?`
  const at = text.indexOf(name)
  return at < 0
    ? { before: `${text} `, name, after: '' }
    : { before: text.slice(0, at), name, after: text.slice(at + name.length) }
}

/** What a new caller hears first. */
export function quoteParts(greeting: Greeting, choice: ScreeningChoice): QuoteParts {
  if (choice === 'ai') return greetingParts(greeting)
  const after = choice === 'say_name' ? '. Please say your name after the tone.' : '. Press 1 to be connected.'
  return { before: 'Thanks for calling ', name: practiceOf(greeting), after }
}

/** And what happens then. */
export const THEN_LINES: Record<ScreeningChoice, [label: string, words: string][]> = {
  press_1: [
    ['Pressed 1', 'Rings as usual.'],
    ['No response', 'Goes to voicemail.'],
  ],
  say_name: [
    ['Said a name', 'Rings as usual. Whoever answers hears the name first.'],
    ['No response', 'Goes to voicemail.'],
  ],
  ai: [
    ['Let through', '“One moment, I’ll connect you.”'],
    ['Voicemail', `“${SCREENING_VOICEMAIL_TEXT}”`],
    ['End call', `“${SCREENING_GOODBYE_TEXT}”`],
  ],
}

/**
 * An empty line name becomes "the line", which keeps the sentence whole. The whisper is mentioned
 * only for calls that ring, since nobody answers the others.
 */
export function actionHint(action: Action, lineName: string, whisper: boolean): string {
  const line = lineName.trim() || 'the line'
  if (action === 'ring') return `Let through rings ${line} as usual${whisper ? ', with the whisper' : ''}.`
  return action === 'voicemail' ? `Voicemail sends them to ${line}’s voicemail.` : 'End call says goodbye and hangs up.'
}

/** The service may name the built-in categories in its own way. */
export function shownCategory({ id, name, description }: ScreeningCategory) {
  // Categories of one's own have no default with their id, so they fall through to their stored
  // words.
  const usual = DEFAULT_CATEGORIES.find((category) => category.id === id)
  return { name: usual?.name || name, description: usual?.description || description }
}

const ownCount = ({ categories }: ScreeningConfig) => categories.filter(({ builtin }) => !builtin).length

/**
 * Never below zero, even if more are stored than the limit allows. Callers can therefore test for
 * 0 or for more than 0.
 */
export const categoriesLeft = (config: ScreeningConfig): number => Math.max(0, MAX_CUSTOM - ownCount(config))

/** "Up to 10 of your own · 3 left", or with `adding` how many are left after one more. */
export function limitLine(config: ScreeningConfig, { adding = false } = {}): string {
  // With a limit of 10 and 7 of one's own, 3 are left: the line ends in "3 left", or with `adding`
  // in "2 left after this one". The check for 0 comes first, so `adding` can't count down to -1.
  const limit = `Up to ${MAX_CUSTOM} of your own`
  const left = categoriesLeft(config)
  if (left === 0) return `${limit} · none left`
  if (adding) return `${limit} · ${left - 1} left after this one`
  return ownCount(config) === 0 ? limit : `${limit} · ${left} left`
}

/**
 * Lengths are measured after trimming, just as `newCategory` stores the words. Spaces alone don't
 * count as a name, and whatever passes here isn't cut there.
 */
export const canAdd = (config: ScreeningConfig, name: string, description: string): boolean =>
  categoriesLeft(config) > 0 &&
  [name.trim().length, description.trim().length].every((length) => length > 0) &&
  name.trim().length <= NAME_MAX &&
  description.trim().length <= DESCRIPTION_MAX

/** Until the service has stored a category, its id begins with "local_". */
export const newCategory = (
  name: string,
  description: string,
  action: Action,
  now = Date.now(),
): ScreeningCategory => ({
  id: `local_${now.toString(36)}`,
  name: name.trim().slice(0, NAME_MAX),
  description: description.trim().slice(0, DESCRIPTION_MAX),
  action,
  builtin: false,
})

/**
 * An id that isn't in the list changes nothing.
 */
export const withAction = (config: ScreeningConfig, id: string, action: Action): ScreeningConfig => ({
  ...config,
  categories: config.categories.map((category) => (category.id === id ? { ...category, action } : category)),
})

/**
 * Built-in categories stay even when their id is the one given.
 */
export const withoutCategory = (config: ScreeningConfig, id: string): ScreeningConfig => ({
  ...config,
  categories: config.categories.filter((category) => category.builtin || category.id !== id),
})

/** The service gives new categories their ids. One's own are recognised by their words, which never change. */
const keyOf = (category: unknown): string => {
  // Built-in ones go by id because their words may differ. For others, "Lab" and "Results" give
  // "Lab\nResults", whether the id is still local or already stored. The line break keeps the name
  // and description apart.
  const { id, builtin, name, description } = recordOf(category)
  return builtin ? textOf(id) : `${textOf(name)}\n${textOf(description)}`
}

/** Makes the change from `before` to `after` in the newest settings. */
export function mergeScreening(
  before: ScreeningConfig,
  after: ScreeningConfig,
  newest: ScreeningConfig,
): ScreeningConfig {
  // Merging goes by `keyOf` and not by id, or a category that was stored meanwhile would look like
  // a second, new one.
  const merged = mergeChange(before, after, newest, keyOf)
  // If the merge kept `local_0` and the newest settings hold the same words under `stored-0`, the
  // result gets `stored-0`. A category not stored yet keeps its own id.
  const idOf = (category: ScreeningCategory) =>
    newest.categories.find((stored) => keyOf(stored) === keyOf(category))?.id ?? category.id
  return { ...merged, categories: merged.categories.map((category) => ({ ...category, id: idOf(category) })) }
}
