/*
 * Shows how wide a field is on the form and lets the builder change it, unless the field sits in a
 * row section. There the width follows from the number of children, so a hint replaces the choice.
 */
import { rowWidth, setWidth, WIDTH_LABEL, widthOf, type Width } from '#renderer/formspec/edit/widths.ts'
import { isRow } from '#shared/formspec/elementTypes.ts'
import type { FormElement } from '#shared/formspec/formSpec.ts'
import { Labelled } from '#ui/Field.tsx'
import { Hint } from '#ui/Hint.tsx'
import { ChoiceField } from '#ui/panel/PanelFields.tsx'

import type { ElementEditorProps } from './editorProps.ts'

const WIDTHS: { value: Width | 'custom'; label: string }[] = [
  { value: 'full', label: WIDTH_LABEL.full },
  { value: 'half', label: WIDTH_LABEL.half },
  { value: 'third', label: WIDTH_LABEL.third },
]

export function WidthField({
  spec,
  el,
  onSpec,
  container,
}: ElementEditorProps & { container: FormElement | undefined }) {
  if (isRow(container) && container?.type === 'section') {
    const share = rowWidth(container.children.length)
    return (
      <Labelled label="Width">
        <Hint>In a row, fields share the width: {share} each. Move it out of the row to choose.</Hint>
      </Labelled>
    )
  }
  // A width that widthOf can't name becomes "custom". That option is added just while it is the
  // current value, and picking it changes nothing, so it can be left but not chosen.
  const width = widthOf(el) ?? 'custom'
  return (
    <ChoiceField
      label="Width"
      hint="Phones always show it full width."
      options={width === 'custom' ? [...WIDTHS, { value: width, label: 'Custom' }] : WIDTHS}
      value={width}
      onChange={(next) => next !== 'custom' && onSpec(setWidth(spec, el.id, next))}
    />
  )
}
