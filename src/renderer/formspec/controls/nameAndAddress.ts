/*
 * Draws the boxes of a name or an address, with each part stored under its own key made from the
 * element's id. An address has two shapes, one for the US and one for abroad, which differ in the
 * state and postal parts. The country box is wired to changeCountry, which compares the new
 * country with the shape on screen and swaps those two parts when it no longer fits. Separately,
 * markAddressParts shows which parts of a drawn address are faulty.
 */
import {
  addressIsUs,
  formatPostalCode,
  formatUsZip,
  STATE_NAMES,
  US_ZIP_MAX_LENGTH,
} from '#renderer/formspec/answers/addressRules.ts'
import {
  addressPartsOf,
  namePartsOf,
  partKey,
  partText,
  type AddressPart,
} from '#renderer/formspec/answers/formValues.ts'
import { h } from '#renderer/formspec/page/dom.ts'
import type { RenderContext } from '#renderer/formspec/page/renderContext.ts'
import type { ElementOf } from '#shared/formspec/formSpec.ts'
import { capitalize } from '#shared/values/words.ts'

import { selectBox } from './choiceControls.ts'
import { textBox } from './textControls.ts'

/**
 * Where `abroad` is missing, the same words serve both shapes. Only the state and postal parts
 * have their own.
 */
const ADDRESS_PARTS: Record<AddressPart, { words: string; abroad?: string; autocomplete: string; maxlength?: number }> =
  {
    line1: { words: 'Street address', autocomplete: 'address-line1' },
    line2: { words: 'apt,suite,etc(optional)', autocomplete: 'address-line2' },
    city: { words: 'City', autocomplete: 'address-level2' },
    state: { words: 'State', abroad: 'State, province or region', autocomplete: 'address-level1', maxlength: 80 },
    postal: { words: 'Zipcode', abroad: 'Postal code', autocomplete: 'postal-code', maxlength: US_ZIP_MAX_LENGTH },
    country: { words: 'Country', autocomplete: 'country-name' },
  }

export const renderName = (element: ElementOf<'name'>, context: RenderContext) =>
  h(
    'div',
    'kivo-name',
    ...namePartsOf(element).map((part) =>
      textBox(partKey(element.id, part), context, { placeholder: capitalize(part), 'aria-label': capitalize(part) }),
    ),
  )

export function renderAddress(element: ElementOf<'address'>, context: RenderContext) {
  const { values } = context
  // The shape now on screen. renderPart reads it, so it must change before any part is drawn
  // again.
  let isUs = addressIsUs(element, values)

  function renderPart(part: AddressPart): HTMLElement {
    const key = partKey(element.id, part)
    const { words: home, abroad = home, autocomplete, maxlength } = ADDRESS_PARTS[part]
    const words = isUs ? home : abroad
    const partClasses = `kivo-address__part kivo-address__part--${part}`
    const common = { 'data-address-part': part, 'aria-label': words, autocomplete }

    if (part === 'state' && isUs) {
      // What the list can't show must not be sent.
      const code = partText(values, element.id, part).toUpperCase()
      // A stored "ca" becomes "CA" if the list has that code. Text that is no code in the list,
      // such as a province typed while the country was another, is emptied. A part without an
      // answer is left untouched.
      if (values[key]) values[key] = STATE_NAMES.has(code) ? code : ''
      const states = [...STATE_NAMES].map(([value, label]) => ({ value, label }))
      return selectBox(key, context, words, states, { ...common, class: `kivo-select ${partClasses}` })
    }
    const attributes = { ...common, class: `kivo-input ${partClasses}`, placeholder: words, maxlength }
    if (part === 'postal')
      return textBox(
        key,
        context,
        { ...attributes, inputmode: isUs ? 'numeric' : 'text' },
        isUs ? formatUsZip : formatPostalCode,
      )
    // The country box gets a copy of the context in which only updateValue differs, so typing
    // there passes through changeCountry first. The other boxes write straight to the form.
    return textBox(key, part === 'country' ? { ...context, updateValue: changeCountry } : context, attributes)
  }

  function changeCountry(key: string, country: unknown) {
    // addressIsUs reads the country from the values, so the new one must be stored before the
    // question is asked.
    values[key] = country
    // Nothing is redrawn while the answer stays the same, so typing a country's name doesn't
    // replace boxes at every letter.
    if (addressIsUs(element, values) !== isUs) {
      isUs = !isUs
      // An address needn't have both parts. One that isn't drawn is skipped.
      for (const part of ['state', 'postal'] as const)
        root.querySelector(`[data-address-part="${part}"]`)?.replaceWith(renderPart(part))
    }
    // The form hears of the change last, when the new boxes stand and a state that the list lacks
    // has been emptied.
    context.updateValue(key, country)
  }

  const root = h('div', 'kivo-address', ...addressPartsOf(element).map(renderPart))
  return root
}

/**
 * Sets and clears in one pass: a part that is not in `faulty` loses an earlier mark, so an empty
 * list clears the whole address.
 */
export function markAddressParts(address: HTMLElement, faulty: readonly string[]): void {
  for (const control of address.querySelectorAll<HTMLElement>('[data-address-part]')) {
    const isFaulty = faulty.includes(control.dataset.addressPart ?? '')
    control.classList.toggle(control.matches('select') ? 'kivo-select--error' : 'kivo-input--error', isFaulty)
    control.setAttribute('aria-invalid', String(isFaulty))
  }
}
