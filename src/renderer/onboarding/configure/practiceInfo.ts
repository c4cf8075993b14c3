import { formatHoursString, NEVER_OPEN, parseHoursString, type DayHours } from '#renderer/receptionist/hoursString.ts'
import { DEFAULT_ASSISTANT, PRACTICE_PRESETS } from '#renderer/receptionist/practicePresets.ts'
import {
  sidesOf,
  type CallFlowMode,
  type ForwardingRule,
  type ScheduleSlot,
  type Side,
} from '#shared/lines/lineRouting.ts'
import { DEFAULT_COOLDOWN_MINUTES, DEFAULT_REPLIES, type AutoReplyRules } from '#shared/lines/lineSettings.ts'
import { DAY_KEYS } from '#shared/lines/practiceHours.ts'
import type { BusinessDetails } from '#shared/practice/businessDetails.ts'
import { aiSilence, type AiAssistantConfig } from '#shared/practice/receptionist.ts'
import { recordOf, textOf, textsIn } from '#shared/values/read.ts'

/** What several features of a line are told about the practice. */
export interface PracticeInfo {
  hours: DayHours
  street: string
  city: string
  state: string
  postalCode: string
  services: readonly string[]
  insurance: readonly string[]
}

/** Only what the person has changed; everything else follows the stored records. */
export type EditedInfo = Partial<PracticeInfo>

const DEFAULT_HOURS: DayHours = { days: DAY_KEYS.slice(0, 5), start: '09:00', end: '17:00' }

/** What was entered, with what a colleague has changed in the line's AI record since it was read. */
export type InfoIn = (newest: AiAssistantConfig) => PracticeInfo

export const endsTooEarly = ({ start, end }: DayHours): boolean => end <= start

interface InfoSources {
  business: BusinessDetails
  rule: ForwardingRule
  assistant: AiAssistantConfig
}

export function practiceInfoFrom({ business, rule, assistant }: InfoSources): PracticeInfo {
  const known = recordOf(assistant.knowledge_base)
  const slot = rule.schedule?.[0]
  const routed = slot ? { days: slot.days, start: slot.start_time, end: slot.end_time } : DEFAULT_HOURS
  return {
    hours: parseHoursString(textOf(known.hours), routed),
    street: business.street || textOf(known.address),
    city: business.city ?? '',
    state: business.state ?? '',
    postalCode: business.postal_code ?? '',
    services: textsIn(known.services),
    insurance: textsIn(known.insurance_accepted),
  }
}

const hoursText = (hours: DayHours) => formatHoursString(hours) || NEVER_OPEN

/**
 * The line's AI record with what was entered about the practice. The line has no other place for it that doesn't decide who is
 * rung. A receptionist that was never set up stays off.
 */
export function withPracticeInfo(stored: AiAssistantConfig, { hours, services, insurance }: PracticeInfo) {
  return {
    ...stored,
    enabled: stored.enabled ?? aiSilence(stored) === null,
    knowledge_base: {
      ...recordOf(stored.knowledge_base),
      hours: hoursText(hours),
      services: [...services],
      insurance_accepted: [...insurance],
    },
  }
}

/** "5 days, 09:00–17:00 · 3 services" */
export function infoSummary({ hours, services, insurance }: PracticeInfo): string {
  const parts = [`${hours.days.length} days, ${hours.start}–${hours.end}`]
  if (services.length > 0) parts.push(`${services.length} services`)
  if (insurance.length > 0) parts.push(`${insurance.length} insurances`)
  return parts.join(' · ')
}

const slotOf = ({ days, start, end }: DayHours) => ({ days: [...days], start_time: start, end_time: end })

export interface RoutingChoice extends Record<Side, CallFlowMode> {
  /** Undefined until the number is changed: the two sides may forward to different ones. */
  forwardTo?: string | null | undefined
}

/** The number that calls go to on that side. */
export function forwardNumber(stored: ForwardingRule, choice: RoutingChoice, side: Side): string | null {
  if (choice[side] !== 'forward') return null
  if (choice.forwardTo !== undefined) return choice.forwardTo
  const before = sidesOf(stored)
  return before[side].forwardTo ?? before.open.forwardTo ?? before.closed.forwardTo
}

export function modesOf(stored: ForwardingRule): Record<Side, CallFlowMode> {
  const { open, closed } = sidesOf(stored)
  return { open: open.mode, closed: stored.default_mode ? closed.mode : 'voicemail' }
}

/** The rule with the chosen routing. The practice's shared hours would outvote it, so the line leaves them. */
export function routingRule(stored: ForwardingRule, choice: RoutingChoice, hours: DayHours): ForwardingRule {
  const {
    hours: _hours,
    open_mode: _openMode,
    open_forward_to: _openTo,
    closed_mode: _closedMode,
    closed_forward_to: _closedTo,
    default_forward_to: _defaultTo,
    schedule,
    ...kept
  } = stored
  const openTo = forwardNumber(stored, choice, 'open')
  const always = hours.days.length === 0
  const defaultTo = (always ? null : forwardNumber(stored, choice, 'closed')) ?? openTo
  const slot: ScheduleSlot = { ...slotOf(hours), mode: choice.open, ...(openTo && { forward_to: openTo }) }
  return {
    ...kept,
    // Without any, the service would ring linked phones only.
    ring_targets: stored.ring_targets ?? 'both',
    default_mode: always ? choice.open : choice.closed,
    ...(defaultTo && { default_forward_to: defaultTo }),
    ...(!always && { schedule: [slot, ...(schedule ?? []).slice(1)] }),
  }
}

export type Replies = Pick<AutoReplyRules, 'acknowledgment' | 'after_hours'>

export const repliesOf = ({ acknowledgment, after_hours }: Partial<AutoReplyRules>): Replies => ({
  acknowledgment: { enabled: false, message: DEFAULT_REPLIES.every, ...acknowledgment },
  after_hours: { enabled: false, message: DEFAULT_REPLIES.closed, ...after_hours },
})

/** The hours outside which the reply for closed hours is sent. */
function replySlots(stored: Partial<AutoReplyRules>, hours: DayHours, hoursEdited: boolean) {
  const slots = stored.after_hours?.schedule ?? []
  return slots.length > 0 && !hoursEdited ? slots : [slotOf(hours), ...slots.slice(1)]
}

/** Without any opening day, the reply for closed hours would answer every text. */
export const neverOpen = (stored: Partial<AutoReplyRules>, hours: DayHours, hoursEdited: boolean): boolean =>
  replySlots(stored, hours, hoursEdited).every(({ days }) => days.length === 0)

/** The rules with these two replies. A reply by keyword or an absence goes on although both are off. */
export function replyRules(
  stored: Partial<AutoReplyRules>,
  { acknowledgment, after_hours }: Replies,
  hours: DayHours,
  hoursEdited: boolean,
): Partial<AutoReplyRules> {
  const closed = { ...after_hours, enabled: after_hours.enabled && !neverOpen(stored, hours, hoursEdited) }
  const others = stored.out_of_office?.enabled || stored.custom_rules?.some(({ enabled }) => enabled)
  return {
    cooldown_minutes: DEFAULT_COOLDOWN_MINUTES,
    ...stored,
    enabled: acknowledgment.enabled || closed.enabled || (stored.enabled === true && !!others),
    acknowledgment,
    after_hours: { ...closed, schedule: replySlots(stored, hours, hoursEdited) },
  }
}

/** What of a line goes by other hours than these, since it keeps its own. */
export function withOtherHours(
  rule: ForwardingRule | undefined,
  replies: Partial<AutoReplyRules> | undefined,
  hours: DayHours,
): { routing: boolean; replies: boolean } {
  const differs = (slot: Omit<ScheduleSlot, 'mode'> | undefined) =>
    !!slot &&
    (slot.start_time !== hours.start ||
      slot.end_time !== hours.end ||
      DAY_KEYS.some((day) => slot.days.includes(day) !== hours.days.includes(day)))
  return {
    routing: differs(rule?.schedule?.[0]),
    replies: replies?.after_hours?.enabled === true && differs(replies.after_hours.schedule?.[0]),
  }
}

export interface AssistantChoice {
  enabled: boolean
  greeting: string
  voice: string
  language: string
  /** Another one than the stored brings its own instructions. */
  practiceType: string
}

/** The receptionist's settings. What it was told in its own dialog stays, unless it was changed here. */
export function assistantConfig(
  stored: AiAssistantConfig,
  { practiceType, ...choice }: AssistantChoice,
  { info, edited, practiceName }: { info: PracticeInfo; edited: EditedInfo; practiceName: string },
): AiAssistantConfig {
  const base = { ...DEFAULT_ASSISTANT, ...stored }
  const isStored = practiceType === textOf(stored.practice_type)
  const preset = !isStored && PRACTICE_PRESETS.find(({ key }) => key === practiceType)
  const known: Record<string, unknown> = { ...recordOf(base.knowledge_base) }
  const movedHere = ['street', 'city', 'state', 'postalCode'].some((name) => name in edited)
  const address = [info.street, info.city, info.state, info.postalCode].filter(Boolean).join(', ')
  return {
    ...base,
    ...choice,
    ...(preset && { practice_type: preset.key, system_prompt: preset.systemPrompt, telnyx_assistant_id: null }),
    knowledge_base: {
      ...known,
      practice_name: textOf(known.practice_name) || practiceName,
      hours: edited.hours || !textOf(known.hours) ? hoursText(info.hours) : textOf(known.hours),
      services: [...info.services],
      insurance_accepted: [...info.insurance],
      ...((movedHere || !known.address) && address && { address }),
    },
  }
}
