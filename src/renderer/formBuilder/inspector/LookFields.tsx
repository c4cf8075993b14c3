/*
 * Shows the appearance settings that fit the element. Each block tests the element's type or
 * abilities, so just the controls that apply are drawn, and their changes go through one shared
 * patcher. A few controls write undefined for the default choice, which keeps defaults out of the
 * spec. Callouts hand over to CalloutStyle, which gets the spec and onSpec itself.
 */
import { AlignCenterIcon, AlignLeftIcon, AlignRightIcon } from '#ui/icons/icons.ts'
import { ChoiceField, SelectField, SwitchField } from '#ui/panel/PanelFields.tsx'

import { CalloutStyle } from './CalloutStyle.tsx'
import { patcherOf, type ElementEditorProps } from './editorProps.ts'
import { canHideLabel, DEFAULT_LEVEL, DEFAULT_ROWS, HEADING_SIZES } from './questionLook.ts'

/**
 * Goes up line by line to 6 and then in twos to 12.
 */
const ROWS = [2, 3, 4, 5, 6, 8, 10, 12].map((value) => ({ value, label: `${value} lines` }))
/**
 * The icons replace words, so their titles carry the meaning. The const assertion keeps the values
 * as literals, so onChange gets one of the three alignments rather than any string.
 */
const ALIGN_OPTIONS = [
  { value: 'left', label: <AlignLeftIcon size={14} title="Left" /> },
  { value: 'center', label: <AlignCenterIcon size={14} title="Centre" /> },
  { value: 'right', label: <AlignRightIcon size={14} title="Right" /> },
] as const

export function LookFields(props: ElementEditorProps) {
  const { spec, el, onSpec } = props
  const patch = patcherOf(props)
  // The label switch is the reverse of the stored flag: on writes undefined, off writes true, so
  // an element without hide_label shows its label. Left and vertical are also written as undefined
  // and read back through their fallbacks; picking Left after Centre thus clears align. Heading
  // size and box height are stored as picked, even when they equal the default.
  return (
    <>
      {canHideLabel(el) && (
        <SwitchField
          label="Show label on form"
          hint={el.hide_label && 'Screen readers still read the question out.'}
          checked={!el.hide_label}
          onChange={(on) => patch({ hide_label: on ? undefined : true })}
        />
      )}
      {el.type === 'heading' && (
        <SelectField
          label="Size"
          options={HEADING_SIZES}
          value={el.level ?? DEFAULT_LEVEL}
          onChange={(level) => patch({ level })}
        />
      )}
      {(el.type === 'heading' || el.type === 'paragraph') && (
        <ChoiceField
          label="Alignment"
          options={ALIGN_OPTIONS}
          value={el.align ?? 'left'}
          onChange={(align) => patch({ align: align === 'left' ? undefined : align })}
        />
      )}
      {(el.type === 'radio' || el.type === 'checkbox_group') && (
        <ChoiceField
          label="Choices shown"
          options={[
            { value: 'vertical', label: 'One per line' },
            { value: 'horizontal', label: 'Side by side' },
          ]}
          value={el.options_layout ?? 'vertical'}
          onChange={(layout) => patch({ options_layout: layout === 'horizontal' ? layout : undefined })}
        />
      )}
      {el.type === 'textarea' && (
        <SelectField
          label="Box height"
          options={ROWS}
          value={el.rows ?? DEFAULT_ROWS}
          onChange={(rows) => patch({ rows })}
        />
      )}
      {el.type === 'callout' && <CalloutStyle spec={spec} el={el} onSpec={onSpec} />}
    </>
  )
}
