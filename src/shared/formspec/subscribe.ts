// Questions that sign a client up to a mailing list.
import { oneOf, textOf } from '#shared/values/read.ts'

import { isQuestion } from './elementTypes.ts'
import type { ElementOf, FormElement, FormSpec } from './formSpec.ts'

export type SubscribeElement = ElementOf<'subscribe'>

/** "submit" is the older kind: sending the form is the sign-up, and a note under the button says so. */
export type SubscribeKind = 'email' | 'phone' | 'checkbox' | 'submit'

const SUBSCRIBE_CONSENT_V1 =
  'Yes, send me {list} emails from {practice}. {practice} keeps my name and email address to send them, and the service that sends {practice}’s emails handles them only for that. {practice} doesn’t sell my information. I can unsubscribe and withdraw this consent at any time with the link in any email.'
const SUBSCRIBE_CONSENT_PRACTICE_FALLBACK = 'Your Provider'
/** Stands for "none chosen": such a form says "Subscribe" when it only signs people up. */
export const DEFAULT_SUBMIT_LABEL = 'Submit'
const SIGNUP_SUBMIT_LABEL = 'Subscribe'
const NAME_IDS = new Set(['name', 'first_name', 'last_name', 'full_name', 'firstname', 'lastname'])

export const isSubscribeElement = (element: FormElement | null | undefined): element is SubscribeElement =>
  element?.type === 'subscribe'

export const subscribeKind = ({ input, mode }: SubscribeElement): SubscribeKind =>
  oneOf(['email', 'phone', 'checkbox'], input) ?? (mode === 'submit' ? 'submit' : 'checkbox')

export const subscribeIsEmail = (element: SubscribeElement): boolean => subscribeKind(element) !== 'phone'

export const isSubscribeTextInput = (element: FormElement): boolean =>
  isSubscribeElement(element) && ['email', 'phone'].includes(subscribeKind(element))

export const isSubscribeOnSubmit = (element: FormElement): boolean =>
  isSubscribeElement(element) && subscribeKind(element) === 'submit'

export const subscribePlaceholder = (element: SubscribeElement): string =>
  element.placeholder?.trim() || (subscribeIsEmail(element) ? 'Your email' : 'Your mobile number')

/** In one pass, so that a name holding "{list}" or "$&" is left as it is. */
export const fillSubscribeNames = (template: string, practice: string | undefined, list: string | undefined) =>
  template.replace(/\{practice\}|\{list\}/g, (mark) => (mark === '{list}' ? list : practice)?.trim() || mark)

function subscribeConsentSentence(practiceName?: string, listName?: string): string {
  const template = listName?.trim() ? SUBSCRIBE_CONSENT_V1 : SUBSCRIBE_CONSENT_V1.replaceAll('{list} ', '')
  return fillSubscribeNames(template, practiceName?.trim() || SUBSCRIBE_CONSENT_PRACTICE_FALLBACK, listName)
}

export function subscribeLabelText(
  element: SubscribeElement,
  { practiceName }: { practiceName?: string | undefined },
): string {
  const words = fillSubscribeNames(textOf(element.label), practiceName, element.list_name).trim()
  return subscribeIsEmail(element)
    ? `${words} ${subscribeConsentSentence(practiceName, element.list_name)}`.trim()
    : words
}

const isNameQuestion = ({ type, id, analytics_key }: FormElement) =>
  type === 'name' ||
  (type === 'text' && [id, analytics_key].some((key) => NAME_IDS.has(textOf(key).trim().toLowerCase())))

/** A form that asks for nothing but a sign-up to a chosen list, and perhaps a name. */
export function isSignupOnlyForm({ elements = [] }: Partial<Pick<FormSpec, 'elements'>>): boolean {
  const questions = elements.filter((element) => typeof element?.type === 'string' && isQuestion(element))
  const signUps = questions.filter(isSubscribeElement)
  const others = questions.filter((element) => !isSubscribeElement(element) && !isNameQuestion(element))
  return (
    others.every(({ type }) => type === 'email') &&
    others.length > 0 === signUps.some(isSubscribeOnSubmit) &&
    signUps.every((element) => subscribeKind(element) !== 'checkbox') &&
    signUps.some(({ list_id }) => textOf(list_id).trim())
  )
}

export function submitButtonLabel(spec: FormSpec): string {
  const label = textOf(spec.submission.submit_label).trim()
  if (label && label !== DEFAULT_SUBMIT_LABEL) return label
  return isSignupOnlyForm(spec) ? SIGNUP_SUBMIT_LABEL : DEFAULT_SUBMIT_LABEL
}

/** Brings an older question to the shape that the builder edits. The "submit" kind has no newer shape. */
export function withCurrentSubscribeShape(element: SubscribeElement): SubscribeElement {
  const input = subscribeKind(element)
  if (input === 'submit') return element
  const { mode: _mode, ...current } = element
  if (input === element.input) return current
  const { required: _required, placeholder: _placeholder, ...tickBox } = current
  return { ...tickBox, input }
}
