/*
 * Builds the form's choice controls: select boxes, tick boxes, switches, and groups of radio
 * buttons or check boxes. Each takes its first state from `context.values` and reports changes
 * through `context.updateValue`; nothing here redraws a control afterwards. Groups may add an
 * "Other" choice, whose words are stored under a second key and must be kept in line with the main
 * answer.
 */
import { partKey } from '#renderer/formspec/answers/formValues.ts'
import { FORM_COPY } from '#renderer/formspec/formCopy.ts'
import { h, type Attributes } from '#renderer/formspec/page/dom.ts'
import type { RenderContext } from '#renderer/formspec/page/renderContext.ts'
import { OTHER_VALUE } from '#shared/formspec/elementTypes.ts'
import type { ChoiceElement, ChoiceOption, ElementOf } from '#shared/formspec/formSpec.ts'
import { listOf, textOf } from '#shared/values/read.ts'

const optionsOf = ({ options }: ChoiceElement): ChoiceOption[] => options ?? []
const wordsOf = ({ value, label }: ChoiceOption) => label || value
/**
 * Entries become strings so that they compare equal to option values: a stored [1, 2] is read as
 * ['1', '2'].
 */
const normalizeArray = (value: unknown): string[] => listOf(value).map(String)

/** A list whose first entry, `prompt`, stands for no answer. */
export function selectBox(
  key: string,
  context: RenderContext,
  prompt: string,
  options: ChoiceOption[],
  attributes: Attributes = {},
) {
  // When no option equals the stored answer, none is marked as selected and the browser shows the
  // first entry, the prompt. The stored answer stays as it is until the client changes the box.
  const entries = [{ value: '', label: prompt }, ...options].map((option) =>
    h('option', { value: option.value, selected: option.value === context.values[key] }, wordsOf(option)),
  )
  const select = h('select', { class: 'kivo-select', ...attributes }, ...entries)
  // Going back to the prompt stores ''.
  select.addEventListener('change', () => context.updateValue(key, select.value))
  return select
}

export const renderSelect = (element: ElementOf<'select'>, context: RenderContext) =>
  selectBox(element.id, context, element.placeholder || FORM_COPY.select, optionsOf(element))

/** A check box whose answer is true or false. */
export function tickBox(key: string, context: RenderContext, attributes: Attributes = {}) {
  // A missing answer shows as unticked, but false is stored only once the client has changed the
  // box.
  const box = h('input', { type: 'checkbox', checked: Boolean(context.values[key]), ...attributes })
  box.addEventListener('change', () => context.updateValue(key, box.checked))
  return box
}

export const renderCheckbox = ({ id, label }: ElementOf<'checkbox' | 'consent'>, context: RenderContext) =>
  h('label', 'kivo-checkbox', tickBox(id, context), h('span', {}, label))

export const renderToggle = ({ id, label }: ElementOf<'toggle'>, context: RenderContext) =>
  h('label', 'kivo-checkbox', tickBox(id, context, { role: 'switch' }), h('span', {}, label || FORM_COPY.toggle))

/** Radio buttons or check boxes, and for a group that allows it an "Other" choice with words of the client's own. */
export function renderChoices(element: ElementOf<'radio' | 'segmented' | 'checkbox_group'>, context: RenderContext) {
  const { id } = element
  const { values, updateValue } = context
  const group = element.type === 'checkbox_group' ? element : null
  // Only a check box group can hold several answers, and it does so unless its selection is
  // 'single'. Several answers are stored as a list, a single one as a plain string.
  const several = group !== null && group.selection !== 'single'
  const choiceClass = several ? 'kivo-checkbox' : 'kivo-radio'
  const otherKey = partKey(id, 'other')
  const otherLabel = group?.other_label || FORM_COPY.other
  const otherWords = h('input', {
    type: 'text',
    class: 'kivo-input',
    placeholder: group?.other_placeholder || FORM_COPY.other,
    'aria-label': otherLabel,
    value: textOf(values[otherKey]),
  })

  // Reads `values` afresh at each call. `choose` relies on this: `updateValue` has to have changed
  // this same object by the time it returns, or the test for "Other" would see the old answer.
  const isChosen = (value: string) => (several ? normalizeArray(values[id]).includes(value) : values[id] === value)

  // With ['a', 'b'] stored, unticking 'b' leaves ['a'] and ticking 'c' gives ['a', 'b', 'c'], in
  // the order of picking. A value already there is not added twice. For a single answer `chosen`
  // is ignored and the new value replaces the old.
  function choose(value: string, chosen: boolean) {
    if (!several) updateValue(id, value)
    else if (!chosen)
      updateValue(
        id,
        normalizeArray(values[id]).filter((item) => item !== value),
      )
    else if (!isChosen(value)) updateValue(id, [...normalizeArray(values[id]), value])
    // The words stay in their box, but are part of the answer only while "Other" is chosen.
    if (group?.allow_other) updateValue(otherKey, isChosen(OTHER_VALUE) ? otherWords.value : undefined)
  }

  function choiceInput(value: string) {
    // The shared name makes the browser clear the other radio buttons when one is picked.
    const input = h('input', { type: several ? 'checkbox' : 'radio', name: id, value, checked: isChosen(value) })
    input.addEventListener('change', () => choose(value, input.checked))
    return input
  }

  function otherChoice() {
    const input = choiceInput(OTHER_VALUE)
    otherWords.addEventListener('input', () => {
      // Typing picks "Other" by itself, but emptying the box does not undo the pick. Setting
      // `checked` from code fires no change event, so `choose` is called directly, and it also
      // stores the latest words.
      input.checked ||= otherWords.value !== ''
      if (input.checked) choose(OTHER_VALUE, true)
    })
    // The text box sits outside the label, so a click in it does not toggle the choice.
    return h('div', `${choiceClass} kivo-choice-other`, h('label', {}, input, h('span', {}, otherLabel)), otherWords)
  }

  // A segmented element gets the column class whatever its layout setting.
  const inRow = element.type !== 'segmented' && element.options_layout === 'horizontal'
  return h(
    'div',
    inRow ? 'kivo-choices kivo-choices--row' : 'kivo-choices kivo-choices--column',
    ...optionsOf(element).map((option) =>
      h('label', choiceClass, choiceInput(option.value), h('span', {}, wordsOf(option))),
    ),
    group?.allow_other && otherChoice(),
  )
}
