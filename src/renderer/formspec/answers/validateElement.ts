/*
 * Turns the answer to one form element into the message shown under it, or an empty string when
 * nothing is wrong. A required answer is tested for absence first, so that message wins over a
 * complaint about format. What is left goes to the checks of its type: subscribe and address
 * elements have their own, and other inputs pass the email test and then the general answer rules.
 * Names, addresses and acknowledgments are looked up in the whole set of form values, because the
 * single value doesn't hold their parts.
 */
import { CHECK_COPY } from '#renderer/formspec/formCopy.ts'
import { normalizeEmail } from '#shared/clients/contacts.ts'
import { isQuestion, OTHER_VALUE } from '#shared/formspec/elementTypes.ts'
import type { FormElement, InputElement } from '#shared/formspec/formSpec.ts'
import { isSubscribeTextInput, subscribeIsEmail, type SubscribeElement } from '#shared/formspec/subscribe.ts'
import { recordOf, textOf } from '#shared/values/read.ts'

import { getAddressInvalidParts, getAddressMissingParts } from './addressRules.ts'
import { answerRuleError, isBlank } from './answerRules.ts'
import { namePartsOf, partKey, partText, type FormValues } from './formValues.ts'
import { digitsOf } from './phoneRules.ts'
import { isSignatureComplete } from './signatureAnswer.ts'

export const isInput = (element: FormElement): element is InputElement =>
  isQuestion(element) && element.type !== 'subscribe' && element.type !== 'pdf_document'

const isValidEmail = (text: string) => text.length <= 254 && normalizeEmail(text) !== null

/**
 * Counting digits isn't enough: "555 0199 123 ext 2" has 11 of them, but its letters fail the
 * pattern.
 */
function isValidSubscribePhone(text: string): boolean {
  const { length } = digitsOf(text)
  return /^\+?[\d\s().-]+$/.test(text) && length >= 10 && length <= 15
}

/** A switch that is off says No, and nobody can be made to tick a sign-up. */
export function isRequired(element: FormElement): boolean {
  // A signature has to be refused explicitly: with `required` left undefined, it still counts as
  // required.
  if (element.type === 'signature') return element.required !== false
  if (element.type === 'pdf_document') return element.require_acknowledgment === true
  if (element.type === 'subscribe') return element.required === true && isSubscribeTextInput(element)
  return isInput(element) && element.type !== 'toggle' && element.required === true
}

function isMissing(element: FormElement, value: unknown, values: FormValues): boolean {
  if (element.type === 'name')
    return namePartsOf(element).some(
      (part) => (part === 'first' || part === 'last') && !partText(values, element.id, part),
    )
  if (element.type === 'address') return getAddressMissingParts(element, values).length > 0
  if (element.type === 'signature') return !isSignatureComplete(value)
  if (element.type === 'pdf_document') return !values[partKey(element.id, 'ack')]
  // A visit type alone is no answer. It takes a start time, or a waitlist flag that is exactly
  // true.
  if (element.type === 'scheduling') return !recordOf(value).slot_start && recordOf(value).waitlist !== true
  // "Other" is an answer only once it has words.
  if (element.type === 'checkbox_group' && !partText(values, element.id, 'other'))
    return [value].flat().every((choice) => isBlank(choice) || choice === OTHER_VALUE)
  // An unticked consent box is stored as false and counts as missing, whereas the number 0 is a
  // real answer.
  return isBlank(value) || value === false
}

function subscribeValueError(element: SubscribeElement, text: string): string {
  // An empty text passes, since a required one was already caught by the caller.
  if (!text || !isSubscribeTextInput(element)) return ''
  if (subscribeIsEmail(element)) return isValidEmail(text) ? '' : CHECK_COPY.email
  return isValidSubscribePhone(text) ? '' : CHECK_COPY.mobile
}

/** The message to show under a question, or the empty string. */
export function validateElement(element: FormElement, value: unknown, values: FormValues): string {
  if (isRequired(element) && isMissing(element, value, values))
    return element.type === 'pdf_document' ? CHECK_COPY.unread : CHECK_COPY.required
  const text = textOf(value).trim()
  if (element.type === 'subscribe') return subscribeValueError(element, text)
  if (element.type === 'address') return getAddressInvalidParts(element, values).message
  if (!isInput(element)) return ''
  const wantsEmail = element.type === 'email' || element.validation?.kind === 'email'
  // A well-formed email still goes through the general rules, so limits such as a minimum length
  // keep applying to it.
  return wantsEmail && text && !isValidEmail(text) ? CHECK_COPY.email : answerRuleError(element, value)
}
