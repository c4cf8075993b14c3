// The rules of a form's settings: who hears of a submission, the form's link, and what clients see after sending.
import { z } from 'zod'

import { sameEmail } from '#shared/clients/sameEmail.ts'
import type { FormRow, InboxPerson } from '#shared/forms/forms.ts'
import type { FormSpec, FormStates, SuccessAction } from '#shared/formspec/formSpec.ts'
import { webLink } from '#shared/values/links.ts'
import { mergeList } from '#shared/values/mergeList.ts'
import { andList } from '#shared/values/words.ts'

/**
 * Counts own and extra addresses together. alertList applies it last, once duplicates and
 * unreadable addresses are gone.
 */
const MAX_ALERTS = 50
const SAMPLE_ADDRESS = 'frontdesk@example.com'
/** The rule by which the main process checks them too. */
const emailAddress = z.email()
/**
 * Trims for the check only. Whoever keeps the address must trim it too, as alertList does.
 */
const isEmail = (text: string) => emailAddress.safeParse(text.trim()).success

/**
 * The fields that the form's saved recipients and the practice's people share, so either kind can
 * be looked up and named here.
 */
type Person = Pick<InboxPerson, 'id' | 'name' | 'email'>

/**
 * Uses || and not ??, so an empty name also falls through to the email, and a person nobody could
 * find still gets a word.
 */
export const personName = (person: Partial<Person> | undefined): string => person?.name || person?.email || 'Someone'

export interface Recipients {
  mode: FormRow['recipient_mode']
  chosen: string[]
  /** Whether the recipients themselves get e-mails. */
  alerts: boolean
  /** Addresses that belong to nobody of the practice. */
  extras: string[]
}

/**
 * Looks up each chosen id among the practice's people first, then among the recipients saved with
 * the form. An id that neither knows stays in the result as undefined, so callers must read its
 * fields with ?. or give it to personName.
 */
const poolOf = ({ mode, chosen }: Pick<Recipients, 'mode' | 'chosen'>, people: readonly Person[], form: FormRow) =>
  mode === 'all'
    ? people
    : chosen.map((id) => people.find((one) => one.id === id) ?? form.recipients.find((one) => one.id === id))

/**
 * Splits the form's single list of addresses into what the settings show. An address that matches
 * a person counts as that person's alert, the others are extras. With three addresses of which one
 * matches nobody, extras holds one, and 3 > 1 turns alerts on. alertList goes the other way.
 */
export function recipientsOf(form: FormRow, people: readonly Person[]): Recipients {
  const emails = [...people, ...form.recipients].map(({ email }) => email)
  const extras = form.notify_emails.filter((address) => !emails.some((email) => sameEmail(email, address)))
  return {
    mode: form.recipient_mode,
    chosen: form.recipient_mode === 'selected' ? form.recipients.map(({ id }) => id) : [],
    alerts: form.notify_emails.length > extras.length,
    extras,
  }
}

/** Makes a change of `before` in the newest recipients, so that whom a colleague has added or removed meanwhile stays so. */
export const withRecipients = (before: Recipients, change: Partial<Recipients>, newest: Recipients): Recipients => ({
  ...newest,
  ...change,
  chosen: mergeList(before.chosen, change.chosen ?? before.chosen, newest.chosen),
  extras: mergeList(before.extras, change.extras ?? before.extras, newest.extras),
})

/** Each address once, as it was first written. */
export function alertList(recipients: Recipients, people: readonly Person[], form: FormRow): string[] {
  // With alerts off, only the extras are written to. A missing person or email becomes an empty
  // text, which isEmail drops below.
  const own = recipients.alerts ? poolOf(recipients, people, form).map((person) => person?.email ?? '') : []
  const found: string[] = []
  for (const address of [...own, ...recipients.extras].map((one) => one.trim())) {
    // sameEmail decides what counts as a duplicate. The recipients' own addresses come first in
    // the loop, so their spelling wins over the same address among the extras.
    if (isEmail(address) && !found.some((one) => sameEmail(one, address))) found.push(address)
  }
  // Cutting after the loop lets only usable addresses count. As the extras stand last, they are
  // the first to fall off a list that is too long.
  return found.slice(0, MAX_ALERTS)
}

/** The names of those who get the form, by whether they are told of it. Whoever joined the practice later may not be. */
export function alertedOf(recipients: Recipients, people: readonly Person[], form: FormRow) {
  // Asks the addresses saved in the form, not the alerts switch or the extras in `recipients`, so
  // a change that isn't saved yet doesn't count here.
  const isTold = (person: Partial<Person> | undefined) =>
    form.notify_emails.some((address) => sameEmail(address, person?.email))
  const pool = poolOf(recipients, people, form)
  // A person without an email is left out of `untold`, since no alert could reach them.
  return {
    told: pool.filter(isTold).map(personName),
    untold: pool.filter((person) => person?.email && !isTold(person)).map(personName),
  }
}

export function recipientsSummary(recipients: Recipients, people: readonly Person[], form: FormRow): string {
  // The mode is overridden so that this looks up the chosen ids only. In the mode 'all' the names
  // go unused, as the next line puts a fixed text in their place.
  const names = poolOf({ ...recipients, mode: 'selected' }, people, form).map((person) => personName(person))
  const who = recipients.mode === 'all' ? 'Everyone at the practice' : names.join(', ') || 'Nobody yet'
  if (!recipients.alerts) return who
  const { told, untold } = alertedOf(recipients, people, form)
  // Names are listed only where some are told and others aren't. If either group is empty, the
  // line just says that alerts are on.
  return `${who} · email alerts ${untold.length > 0 && told.length > 0 ? `to ${andList(told)}` : 'on'}`
}

/**
 * Returns null if the address can be added. Only the extras are searched, so a recipient's own
 * address isn't refused here; alertList later merges the two.
 */
export function emailProblem(address: string, extras: readonly string[]): string | null {
  if (!isEmail(address)) return `Enter an email address, like ${SAMPLE_ADDRESS}.`
  return extras.some((one) => sameEmail(one, address)) ? 'That address is already on the list.' : null
}

/**
 * Each run of other characters becomes one hyphen, so removing a single hyphen at either end is
 * enough. " New Client: Intake!" becomes "-new-client-intake-" and then "new-client-intake".
 * Accented letters count as other characters too, and a text without any plain letter or digit
 * ends up empty, which slugProblem calls too short.
 */
export const normalizeSlug = (text: string): string =>
  text
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, '-')
    .replace(/^-|-$/g, '')

/**
 * Checks length and duplicates but not the characters, so it expects a slug that went through
 * normalizeSlug. `otherSlugs` must not hold the form's own slug, or an unchanged one would be
 * refused.
 */
export function slugProblem(slug: string, otherSlugs: readonly string[]): string | null {
  if (slug.length < 3) return 'Use at least 3 letters or numbers.'
  if (slug.length > 80) return 'Use 80 characters or fewer.'
  return otherSlugs.includes(slug) ? 'Another form already uses this address.' : null
}

type ActionOf<Type> = Extract<SuccessAction, { type: Type }>

/**
 * Finds the first action of a type, or undefined. The type guard gives callers the fields of just
 * that action.
 */
const actionOf = <Type extends SuccessAction['type']>({ states }: FormSpec, type: Type) =>
  states.success.actions.find((action): action is ActionOf<Type> => action.type === type)

export const sendAnother = (spec: FormSpec) => actionOf(spec, 'reset_form')
export const successLink = (spec: FormSpec) => actionOf(spec, 'link')

/** The button that starts the form again stands first. */
export function successActions(
  { states }: FormSpec,
  type: 'reset_form' | 'link',
  action: SuccessAction | undefined,
): SuccessAction[] {
  // Takes out the action being replaced, so passing no new action removes it. Any 'close' action
  // is dropped along with it.
  const others = states.success.actions.filter((one) => one.type !== type && one.type !== 'close')
  const all = action ? [...others, action] : others
  // Filtering twice keeps the order within both groups. A link followed by a new 'reset_form'
  // comes out as 'reset_form', then the link.
  return [...all.filter((one) => one.type === 'reset_form'), ...all.filter((one) => one.type !== 'reset_form')]
}

export function linkProblem(address: string): string | null {
  const text = address.trim()
  if (!text) return 'Add the page’s address.'
  if (!URL.canParse(text)) return 'Enter a full address, starting with https://'
  // The constructor throws on text it can't parse, so this must stay behind the canParse check.
  if (new URL(text).protocol !== 'https:') return 'Use a secure address (https://).'
  return webLink(text, { dotted: true }) ? null : 'Enter a full address, like https://www.example.com.'
}

export function setSubmitError(spec: FormSpec, patch: Partial<FormStates['submit_error']>): FormSpec {
  const { retry_label, ...submit_error } = { ...spec.states.submit_error, ...patch }
  // A blank label is left out of the spec rather than stored as an empty one. A label that is kept
  // isn't trimmed, so spaces survive while someone is still typing.
  const retry = retry_label?.trim() ? { retry_label } : {}
  return { ...spec, states: { ...spec.states, submit_error: { ...submit_error, ...retry } } }
}

/**
 * Off is stored by leaving the key out, never as false. The spec passed in stays as it was.
 */
export function setInlineSubmit(spec: FormSpec, on: boolean): FormSpec {
  const { inline_submit: _old, ...submission } = spec.submission
  return { ...spec, submission: on ? { ...submission, inline_submit: true } : submission }
}
