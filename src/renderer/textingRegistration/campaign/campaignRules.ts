/*
 * Holds the rules of a campaign's texts as plain functions and tables, apart from React. Templates
 * are filled with the practice's name and phone, edited texts are checked against their limits,
 * and the result of the opt-in read is turned into a view. That view then decides which payment
 * sample is shown, which opt-in fields are sent and whether submitting is blocked.
 */
import { failureOf } from '#renderer/data/reading/failure.ts'
import type { OptInPreview } from '#shared/lines/textingRegistration.ts'
import type { PracticeSpecialty } from '#shared/practice/businessDetails.ts'

import { CAMPAIGN_TEMPLATES, type CampaignTexts } from './campaignTemplates.ts'

/**
 * The tuple is the source of the EditedText type and of the loops that check and send texts, so a
 * name added here also needs an entry in TEXT_RULES.
 */
export const EDITED_TEXTS = ['description', 'sample1', 'sample2', 'helpMessage', 'optoutMessage'] as const
export type EditedText = (typeof EDITED_TEXTS)[number]

interface TextRule {
  label: string
  hint: string
  min: number
  max: number
  /** The carriers expect the practice's name in it. */
  named: boolean
  placeholder: string
}

/**
 * The minimum is enforced by textErrorOf. The maximum is handed to the input, and the tests hold
 * the templates to it.
 */
export const TEXT_RULES: Readonly<Record<EditedText, TextRule>> = {
  description: {
    label: 'What does your practice do?',
    hint: 'Describe your practice and how you use text messaging. Must match your website.',
    min: 50,
    max: 500,
    named: true,
    placeholder:
      'Describe your practice and how you use text messaging. Must include your practice name. E.g.: "[Practice Name] is a [specialty] practice. We send appointment reminders, follow-up messages, payment requests and receipts, and office notifications."',
  },
  sample1: {
    label: 'Sample message 1',
    hint: 'e.g. an appointment reminder',
    min: 20,
    max: 320,
    named: true,
    placeholder:
      'Write a realistic sample message that includes your practice name. E.g.: "[Practice Name]: Reminder — you have an appointment tomorrow at 10 AM. Call [phone] to change your appointment. Reply STOP to opt out."',
  },
  sample2: {
    label: 'Sample message 2',
    hint: 'e.g. an office closure notice or follow-up',
    min: 20,
    max: 320,
    named: false,
    placeholder:
      'Write a second sample message (different type). E.g.: "[Practice Name]: Our office will be closed Monday. Please call [phone] if you need us. Reply STOP to opt out."',
  },
  helpMessage: {
    label: 'HELP response',
    hint: 'Include your practice name, phone number, and "Msg & data rates may apply".',
    min: 10,
    max: 320,
    named: false,
    placeholder:
      'Must include your practice name and real contact info (phone number). E.g.: "[Practice Name]: For help, call [phone] during office hours or reply STOP to unsubscribe. Msg & data rates may apply."',
  },
  optoutMessage: {
    label: 'STOP response',
    hint: 'Confirm unsubscribe. Include your practice name.',
    min: 10,
    max: 320,
    named: false,
    placeholder:
      'Must include practice name. E.g.: "You have been unsubscribed from [Practice Name] messages. Reply START to re-subscribe."',
  },
}

/**
 * Used when the person picks the custom type, so that the editable fields start out blank and show
 * their placeholders.
 */
export const EMPTY_TEXTS: CampaignTexts = {
  description: '',
  messageFlow: '',
  sample1: '',
  sample2: '',
  sample3: '',
  helpMessage: '',
  optinMessage: '',
  optoutMessage: '',
}

export function applyPracticeInfo(template: CampaignTexts, practiceName: string, practicePhone: string): CampaignTexts {
  // Functions, since a name may hold "$&".
  const fill = (text: string) =>
    text.replaceAll('{practiceName}', () => practiceName).replaceAll('{practicePhone}', () => practicePhone)
  const filled = Object.entries(template).map(([name, text]: [string, string]) => [name, fill(text)])
  // Every value of the template is overwritten by its filled version. Spreading the template first
  // keeps the result typed as CampaignTexts, which Object.fromEntries alone can't promise. The
  // shared template itself stays unchanged.
  return { ...template, ...Object.fromEntries(filled) }
}

/** The opt-in wording to show and send while the service's own isn't known. */
export const templateOptIn = (specialty: PracticeSpecialty | null, practiceName: string, practicePhone: string) =>
  applyPracticeInfo(
    CAMPAIGN_TEMPLATES[specialty && specialty !== 'custom' ? specialty : 'therapy'],
    practiceName,
    practicePhone,
  )

/**
 * Gives the first error that applies, or null. With a minimum of 50, three spaces give "Required",
 * not the length error, because blank text is tested first. The length is taken untrimmed, and the
 * maximum isn't tested here.
 */
export function fieldError(value: string, min: number, mustInclude = ''): string | null {
  if (!value.trim()) return 'Required'
  if (value.length < min) return `At least ${min} characters required`
  return value.toLowerCase().includes(mustInclude.toLowerCase()) ? null : `Should include "${mustInclude}"`
}

/**
 * The name is demanded just for the description and the first sample, the two rules marked as
 * named.
 */
export const textErrorOf = (name: EditedText, value: string, practiceName: string) =>
  fieldError(value, TEXT_RULES[name].min, TEXT_RULES[name].named ? practiceName : '')

/** What is known of the opt-in wording that the service would register. */
export type OptInView =
  | { kind: 'loading' | 'fallback' | 'error' }
  | { kind: 'server'; messageFlow: string; optinMessage: string; sample3?: string }
  /** The chosen ways to agree can't be registered yet. */
  | { kind: 'blocked'; message: string }

/**
 * Handed to failureOf as the text for a failure; what comes back is shown in the blocked banner.
 */
const OPT_IN_BLOCKED_FALLBACK =
  'Kivo can\'t register "clients text us first" on its own yet. Also choose the intake consent form or the online form.'

/**
 * Data wins over an error, so wording that was read stays in use even if an error is present too.
 * Without either, the read counts as under way. Among the errors, just the one about the opt-in
 * method blocks submitting.
 */
export function optInViewFrom({ data, error }: { data: OptInPreview | undefined; error: Error | null }): OptInView {
  if (data) return data.kind === 'server' ? data : { kind: 'fallback' }
  if (!error) return { kind: 'loading' }
  const { code, text } = failureOf(error, { failure: OPT_IN_BLOCKED_FALLBACK })
  return code?.toUpperCase() === 'OPT_IN_METHOD_REQUIRED' ? { kind: 'blocked', message: text } : { kind: 'error' }
}

/** The third sample message; empty when none is shown. */
export function paymentSampleShown(view: OptInView, template: Pick<CampaignTexts, 'sample3'>): string {
  if (view.kind === 'server') return view.sample3 ?? ''
  // A preview that is loading or failed may still turn out to hold a payment sample, so the
  // template's stands in. Fallback and blocked show none.
  return view.kind === 'loading' || view.kind === 'error' ? template.sample3 : ''
}

/**
 * With the service's wording known, nothing is sent for it and the content holds the five edited
 * texts. Otherwise these two are added, which makes seven. The payment sample isn't among them.
 */
export const optInFieldsToSend = (view: OptInView, { messageFlow, optinMessage }: CampaignTexts) =>
  view.kind === 'server' ? {} : { messageFlow, optinMessage }

/**
 * An opt-in view that is loading, failed or on fallback doesn't hold up the submission; just the
 * blocked one does.
 */
export interface SubmitState {
  optIn: OptInView
  businessValid: boolean
  textsValid: boolean
  confirmed: boolean
  fee: 'known' | 'loading' | 'failed'
}

/** What the person still has to do before the campaign can be submitted. */
export function submitBlockers({ optIn, businessValid, textsValid, confirmed, fee }: SubmitState): string[] {
  // The array order is the order in which the steps are returned.
  const steps: [boolean, string][] = [
    [optIn.kind === 'blocked', 'add a consent form as an opt-in method'],
    [!businessValid, 'complete the business details'],
    [!textsValid, 'complete the texting details'],
    [!confirmed, 'tick the confirmation box'],
    [fee === 'failed', 'load the registration fee (Retry)'],
    [fee === 'loading', 'wait for the registration fee'],
  ]
  // flatMap drops the empty arrays. With just the tick missing and the fee still loading, the
  // result is "tick the confirmation box" and "wait for the registration fee".
  return steps.flatMap(([missing, step]) => (missing ? step : []))
}
