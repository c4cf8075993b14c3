// The rules that an answer must meet, as the builder edits them.
import { maskDigits } from '#renderer/formspec/answers/phoneRules.ts'
import { isInput } from '#renderer/formspec/answers/validateElement.ts'
import { changeElement, patched } from '#renderer/formspec/edit/elements.ts'
import type { ElementOf, FormElement, FormSpec, InputElement } from '#shared/formspec/formSpec.ts'
import { dots } from '#shared/values/words.ts'

export type Validation = NonNullable<InputElement['validation']>

const TEXT_RULE_TYPES = new Set(['text', 'textarea', 'email'])

export type TextElement = ElementOf<'text' | 'textarea' | 'email'>
export type RuledElement = TextElement | ElementOf<'number' | 'phone'>

export const hasTextRules = (element: FormElement): element is TextElement => TEXT_RULE_TYPES.has(element.type)
export const hasRules = (element: FormElement): element is RuledElement =>
  hasTextRules(element) || element.type === 'number' || element.type === 'phone'

/**
 * A validation without any of these names, without messages and without an email or phone kind is
 * dropped by setRules, so a new rule has to be listed here to survive on its own.
 */
const RULES = ['min_len', 'max_len', 'min', 'max', 'pattern'] as const

/**
 * Undefined is allowed explicitly because a key that is present but undefined removes the rule,
 * while a missing key leaves the stored one alone.
 */
type RulePatch = { [Rule in (typeof RULES)[number]]?: Validation[Rule] | undefined } & {
  patternMessage?: string | undefined
}

/** An empty value removes its rule, with the rule's message. */
export const setRules = (spec: FormSpec, id: string, { patternMessage, ...patch }: RulePatch): FormSpec =>
  changeElement(spec, id, (element) => {
    if (!isInput(element)) return element
    const { kind, messages, ...stored }: Partial<Validation> = element.validation ?? {}
    // The patch wins over the stored rules. Only undefined and the empty string are filtered out,
    // so a lowest number of 0 stays.
    const rules = Object.fromEntries(
      Object.entries({ ...stored, ...patch }).filter(([, value]) => value !== undefined && value !== ''),
    ) as Omit<Partial<Validation>, 'kind' | 'messages'>
    // A message is dropped when it is empty, when this patch removed the rule of the same name, or
    // when it belongs to a pattern that is gone. Removing min_len therefore leaves the pattern's
    // message in place.
    const isKept = ([name, text]: [string, unknown]) =>
      text !== undefined &&
      text !== '' &&
      !(name in patch && !(name in rules)) &&
      (name !== 'pattern' || !!rules.pattern)
    // An undefined patternMessage keeps the stored message; an empty one replaces it and is then
    // filtered out.
    const words = { ...messages, ...(patternMessage !== undefined && { pattern: patternMessage }) }
    const kept = Object.fromEntries(Object.entries(words).filter(isKept))
    const hasWords = Object.keys(kept).length > 0
    // These kinds can't be worked out from the rules, so they are carried over even when no rule
    // is left.
    const isOwnKind = kind === 'email' || kind === 'phone'
    if (!isOwnKind && !hasWords && !RULES.some((rule) => rule in rules)) {
      return patched(element, { validation: undefined })
    }
    const isRange = 'min' in rules || 'max' in rules || element.type === 'number'
    // The order decides the kind: a kept email or phone kind first, then a pattern, then a range,
    // then length. A text question with a pattern and min_len 5 is "regex"; a number question with
    // min 0 is "range", because the range test looks for the key and not for a truthy value.
    const validation: Validation = {
      ...rules,
      kind: isOwnKind ? kind : rules.pattern ? 'regex' : isRange ? 'range' : 'len',
      ...(hasWords && { messages: kept }),
    }
    return patched(element, { validation })
  })

export const setPhoneFormat = (spec: FormSpec, id: string, patch: { country?: string; mask?: string }): FormSpec =>
  changeElement(spec, id, (element) => {
    if (!isInput(element)) return element
    // Parts missing from the patch keep their stored value, and kind comes last so nothing can
    // override it. "any" and "none" are deleted below, as is an empty value.
    const format = { ...element.format, ...patch, kind: 'phone' as const }
    if (!format.country || format.country === 'any') delete format.country
    if (!format.mask || format.mask === 'none') delete format.mask
    return patched(element, { format })
  })

/**
 * The values are strings, so rulesSummary compares them with String(step).
 */
export const STEPS = [
  { value: 'any', label: 'Any number' },
  { value: '1', label: 'Whole numbers' },
  { value: '0.5', label: 'Halves (0.5)' },
  { value: '0.25', label: 'Quarters (0.25)' },
  { value: '0.1', label: 'Tenths (0.1)' },
  { value: '0.01', label: 'Hundredths (0.01)' },
]

/**
 * Patterns are written without anchors, since patternProblem checks them wrapped as a whole-answer
 * match. patternChoice recognises a preset by its exact pattern text, so changing one here makes
 * questions that store the old text show as "custom".
 */
export const PATTERN_PRESETS = [
  {
    value: 'zip',
    label: 'ZIP code',
    pattern: String.raw`\d{5}(-\d{4})?`,
    message: 'Enter a ZIP code, like 97205.',
    example: '97205',
  },
  { value: 'digits', label: 'Digits only', pattern: String.raw`\d+`, message: 'Use digits only.', example: '4021' },
  {
    value: 'letters',
    label: 'Letters and digits',
    pattern: '[A-Za-z0-9]+',
    message: 'Use letters and digits only, without spaces.',
    example: 'AB1234',
  },
  {
    value: 'ssn4',
    label: 'Four digits',
    pattern: String.raw`\d{4}`,
    message: 'Enter exactly four digits.',
    example: '0482',
  },
]

export const patternChoice = (pattern: string | undefined): string =>
  pattern ? (PATTERN_PRESETS.find((preset) => preset.pattern === pattern)?.value ?? 'custom') : 'none'

export const PHONE_COUNTRIES = [
  { value: 'US', label: 'United States' },
  { value: 'CA', label: 'Canada' },
  { value: 'MX', label: 'Mexico' },
  { value: 'GB', label: 'United Kingdom' },
  { value: 'any', label: 'Any country' },
]

/**
 * Its length of 15 is also the most digits that maskProblem accepts.
 */
const SAMPLE_DIGITS = '503555012345678'

/** A made-up number in the mask's shape. */
export function maskExample(mask: string): string {
  // Each # takes the next sample digit and other characters stay, so "(###) ###-####" gives "(503)
  // 555-0123". Past the last digit charAt returns an empty string.
  let used = 0
  return mask.replaceAll('#', () => SAMPLE_DIGITS.charAt(used++))
}

export const PHONE_MASKS = [
  { value: 'none', label: 'As they type it' },
  ...['(###) ###-####', '###-###-####', '### ### ####'].map((value) => ({ value, label: maskExample(value) })),
]

/**
 * A missing shortest length counts as 0 and equal lengths are fine: 5 and 5 pass, 5 and 3 don't.
 */
export function lengthProblem({ min_len = 0, max_len }: Partial<Validation> = {}): string | null {
  return max_len !== undefined && min_len > max_len ? 'The shortest length is above the longest.' : null
}

export function patternProblem(pattern: string | undefined): string | null {
  try {
    // The constructor throws on a pattern it can't parse. The group keeps alternatives together:
    // without it, a|b would anchor a at the start and b at the end only.
    RegExp(`^(?:${pattern ?? ''})$`)
    return null
  } catch {
    return 'This pattern can’t be read. Check its brackets and backslashes.'
  }
}

export function rangeProblem({ min, max }: Partial<Validation> = {}, step?: number): string | null {
  if (min === undefined || max === undefined) return null
  if (min > max) return 'The lowest number is above the highest.'
  // With 0 to 3 in steps of 5, the next value after 0 is already too high. Equal limits skip this
  // test, as they allow a single number anyway.
  return step && min < max && step > max - min ? 'Only the lowest number would be allowed.' : null
}

export function maskProblem(mask: string | undefined): string | null {
  if (!mask) return null
  const digits = maskDigits(mask)
  if (digits === 0) return 'Use # for each digit.'
  return digits > SAMPLE_DIGITS.length ? 'A phone number has 15 digits at most.' : null
}

function textSummary({ min_len, max_len, pattern }: Partial<Validation>): string {
  const preset = patternChoice(pattern)
  // A length of 0 or a missing one is left out, so 2 and 9 give "2–9 characters", and 2 alone
  // gives "at least 2 characters".
  const length =
    min_len && max_len
      ? `${min_len}–${max_len} characters`
      : (min_len && `at least ${min_len} characters`) || (max_len && `up to ${max_len} characters`)
  // "custom" has no preset and reads "own pattern". So would "none", but the next line leaves the
  // format out in that case.
  const format = PATTERN_PRESETS.find(({ value }) => value === preset)?.label ?? 'own pattern'
  return dots(length ? length : null, preset !== 'none' && format)
}

export function rulesSummary(element: RuledElement): string {
  const { min, max, ...rules }: Partial<Validation> = element.validation ?? {}
  if (element.type === 'phone') {
    const { country, mask } = element.format ?? {}
    const name = PHONE_COUNTRIES.find(({ value }) => value === country)?.label ?? 'Any country'
    return dots(name, mask ? maskExample(mask) : 'no mask')
  }
  if (element.type !== 'number') return textSummary(rules) || 'None'
  const { step } = element
  // A step of 0.5 reads "halves (0.5)" and one of 2 reads "steps of 2". With no step the text is
  // meaningless, and the check on step below keeps it out.
  const allowed = STEPS.find(({ value }) => value === String(step))?.label.toLowerCase() ?? `steps of ${step}`
  return (
    dots(min !== undefined && `from ${min}`, max !== undefined && `to ${max}`, step !== undefined && allowed) || 'None'
  )
}
