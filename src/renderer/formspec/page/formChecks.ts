/*
 * Finds the shown questions whose answers don't pass and puts the messages on their fields.
 * Checking and showing are separate steps: the first returns a map and touches no node, the second
 * takes such a map and writes it to the fields that the form body drew. Both read `values` at the
 * time of the call.
 */
import { getAddressInvalidParts, getAddressMissingParts } from '#renderer/formspec/answers/addressRules.ts'
import { isBlank } from '#renderer/formspec/answers/answerRules.ts'
import type { FormValues } from '#renderer/formspec/answers/formValues.ts'
import { validateElement } from '#renderer/formspec/answers/validateElement.ts'
import { markAddressParts } from '#renderer/formspec/controls/nameAndAddress.ts'
import { CHECK_COPY } from '#renderer/formspec/formCopy.ts'
import { isQuestion } from '#shared/formspec/elementTypes.ts'
import type { FormElement, FormSpec } from '#shared/formspec/formSpec.ts'
import { isSignupOnlyForm, isSubscribeOnSubmit, isSubscribeTextInput } from '#shared/formspec/subscribe.ts'

import type { FormBody } from './formBody.ts'

/**
 * Elements that ask nothing, and scheduling, are spared the blanket fault.
 */
const canBeMissing = (element: FormElement) =>
  element.type === 'subscribe' ? isSubscribeTextInput(element) : isQuestion(element) && element.type !== 'scheduling'

/** With `faultEverything`, the builder shows the error look on every question. */
export function createFormChecks(spec: FormSpec, values: FormValues, body: FormBody, faultEverything: boolean) {
  const signupOnly = isSignupOnlyForm(spec)

  /** A form that only signs up needs one address or number, even where none is required. */
  function emptySignUp(shown: FormElement[]): FormElement | undefined {
    // A sign-up that happens on submit needs no box filled in, so nothing is missing then.
    if (!signupOnly || shown.some(isSubscribeOnSubmit)) return undefined
    const boxes = shown.filter(isSubscribeTextInput)
    // One filled box is enough. If all are blank, the first one carries the message; with no boxes
    // at all, `boxes[0]` is undefined and nobody does.
    return boxes.every(({ id }) => isBlank(values[id])) ? boxes[0] : undefined
  }

  /** The messages by element id, in document order. */
  function validateVisibleFields(hidden: ReadonlySet<string>): Map<string, string> {
    // Hidden questions are left out, so one that is required can't hold the form back.
    const shown = spec.elements.filter(({ id }) => !hidden.has(id))
    const signUp = emptySignUp(shown)
    const messages = new Map<string, string>()
    for (const element of shown) {
      const message = validateElement(element, values[element.id], values)
      // A specific message wins over the general one, which covers the empty sign-up and the
      // builder's error look.
      if (message || element === signUp || (faultEverything && canBeMissing(element)))
        messages.set(element.id, message || CHECK_COPY.required)
    }
    return messages
  }

  function showMessages(messages: ReadonlyMap<string, string>) {
    for (const element of spec.elements) {
      const field = body.fields.get(element.id)
      // Fields without a message get the empty string, which clears an earlier error.
      field?.showError(messages.get(element.id) ?? '')
      if (!field || element.type !== 'address') continue
      // Missing parts are marked only where an address is due, invalid parts even in an optional
      // one.
      const missing = element.required || faultEverything ? getAddressMissingParts(element, values) : []
      markAddressParts(field.control, [...missing, ...getAddressInvalidParts(element, values).parts])
    }
  }

  return { validateVisibleFields, showMessages }
}
