// The rules that a practice sets on one answer. Each check gives a message, or the empty string when it passes.
import { RULE_MESSAGES } from '#renderer/formspec/formCopy.ts'
import type { ElementOf, InputElement } from '#shared/formspec/formSpec.ts'
import { numberOrNull } from '#shared/values/read.ts'

import { isNorthAmerican, isValidPhone, maskDigits, type PhoneFormat } from './phoneRules.ts'

type Rules = Partial<NonNullable<InputElement['validation']>>

/**
 * A mark for which `numberOrNull` gives null stays in the text as written.
 */
const fillMessage = (template: string, values: Record<string, number | null | undefined>): string =>
  template.replace(/\{(\w+)\}/g, (mark, word: string) => String(numberOrNull(values[word]) ?? mark))

/**
 * `false` and 0 are not blank, so they go on to the checks.
 */
export function isBlank(value: unknown): boolean {
  if (typeof value === 'string') return !value.trim()
  return Array.isArray(value) ? value.length === 0 : value === undefined || value === null
}

/** The tolerance lets 0.3 lie on steps of 0.1. */
function onStep(number: number, step: number, base = 0): boolean {
  // Written this way round so that NaN, like zero or a negative step, sets no rule.
  if (!(step > 0)) return true
  const ratio = (number - base) / step
  // 0.3 / 0.1 gives 2.9999999999999996, which is close enough to 3, while 0.25 / 0.1 gives 2.5 and
  // fails. The tolerance grows with the ratio, as rounding errors do.
  return Math.abs(ratio - Math.round(ratio)) < 1e-9 * Math.max(1, Math.abs(ratio))
}

/** Null when the pattern is no regular expression. */
export function patternMatches(pattern: string, text: string): boolean | null {
  try {
    // The group keeps both anchors around the whole pattern; without it, `a|b` would accept “ax”.
    return new RegExp(`^(?:${pattern})$`).test(text)
  } catch {
    return null
  }
}

function phoneMessage({ mask, country, allow_incomplete }: PhoneFormat = {}, messages: Rules['messages']): string {
  // The practice's own wording wins, but the stock message gives way to one that names the number
  // of digits.
  if (messages?.invalid && messages.invalid !== RULE_MESSAGES.phone) return messages.invalid
  const n = (allow_incomplete ? 0 : maskDigits(mask)) || (isNorthAmerican(country) ? 10 : 0)
  return n > 0 ? fillMessage(RULE_MESSAGES.phone_digits, { n }) : RULE_MESSAGES.phone
}

function numberError(element: ElementOf<'number'>, value: unknown): string {
  const { messages, ...rules }: Rules = element.validation ?? {}
  const [number, min, max, step] = [Number(value), numberOrNull(rules.min), numberOrNull(rules.max), element.step ?? 0]
  if (!Number.isFinite(number)) return messages?.invalid || RULE_MESSAGES.number
  // Compared with null and not by truthiness, so that a minimum of 0 still counts.
  if (min !== null && number < min) return fillMessage(messages?.min || RULE_MESSAGES.min, { min, max })
  if (max !== null && number > max) return fillMessage(messages?.max || RULE_MESSAGES.max, { min, max })
  // Steps are counted from the minimum: with min 5 and step 10, 15 passes and 20 is refused.
  if (onStep(number, step, min ?? 0)) return ''
  // “Whole” is only right when steps of 1 start at 0; from a minimum of 0.5 they would be 1.5, 2.5
  // and so on.
  return step === 1 && min === null ? RULE_MESSAGES.whole : fillMessage(RULE_MESSAGES.step, { step })
}

function textError({ type, format, validation }: InputElement, text: string): string {
  const { kind, min_len: min, max_len: max, pattern, messages }: Rules = validation ?? {}
  if ((type === 'phone' || kind === 'phone') && !isValidPhone(text, format)) return phoneMessage(format, messages)
  // Counts code points, so an emoji that takes two UTF-16 units is one character.
  const { length } = Array.from(text)
  if (min && length < min) return fillMessage(messages?.min_len || RULE_MESSAGES.min_len, { min, max })
  if (max && length > max) return fillMessage(messages?.max_len || RULE_MESSAGES.max_len, { min, max })
  // Only an explicit `false` refuses the answer. A pattern that doesn't compile gives null and
  // blocks nobody.
  return pattern && patternMatches(pattern, text) === false ? messages?.pattern || RULE_MESSAGES.pattern : ''
}

/** A blank answer passes: whether one is needed is `validateElement`'s question. */
export function answerRuleError(element: InputElement, value: unknown): string {
  if (isBlank(value)) return ''
  if (element.type === 'number') return numberError(element, value)
  return typeof value === 'string' ? textError(element, value.trim()) : ''
}
