/*
 * Picks the fields for the selected element by its type and falls back to the fields of a
 * question. Changes to the element's own properties go through patcherOf, while parts of a
 * question go through a helper that returns a new spec. Optional texts are stored as undefined
 * when emptied, so a cleared field equals one never filled in.
 */
import { ROW_MAX } from '#renderer/formspec/edit/refusal.ts'
import { richToPlain } from '#renderer/formspec/edit/richToPlain.ts'
import { isRow } from '#shared/formspec/elementTypes.ts'
import type { ElementOf, FormElement, SectionElement } from '#shared/formspec/formSpec.ts'
import { Hint } from '#ui/Hint.tsx'
import { SelectField, SwitchField, TextField, TicksField } from '#ui/panel/PanelFields.tsx'

import { patcherOf, type ElementEditorProps } from './editorProps.ts'
import { EMPTY_TEXT } from './propertyProblem.ts'
import { hasParts, partsOf, setPart } from './questionProperties.ts'
import { RichTextField } from './richText/RichTextField.tsx'
import { SubscribeFields } from './SubscribeFields.tsx'

const NOTE_STYLES = [
  { value: 'info', label: 'Information' },
  { value: 'warning', label: 'Warning' },
  { value: 'success', label: 'Good news' },
] as const

const SPACE_SIZES = [
  { value: 12, label: 'Small' },
  { value: 24, label: 'Medium' },
  { value: 48, label: 'Large' },
]
/**
 * Used when a spacer has no size stored, and equal to “Medium” above, so the select has an option
 * to show.
 */
const DEFAULT_SPACE = 24

/**
 * The types that get a field for a hint; for a select it is the text shown before a choice is
 * made.
 */
const PLACEHOLDER_TYPES = new Set(['text', 'textarea', 'email', 'phone', 'number', 'date', 'time', 'select'])

/** The words and settings that the element's type has. */
export function ElementFields(props: ElementEditorProps & { practiceName: string }) {
  // The checks below run in order and each returns, so the last line is reached only by types that
  // none of them names. A new type that isn't a question needs its own check before that line.
  const { spec, el, onSpec, practiceName } = props
  const patch = patcherOf(props)
  if (el.type === 'heading')
    return (
      <TextField label="Heading" maxLength={2000} lines={[1, 8]} value={el.text} onChange={(text) => patch({ text })} />
    )
  if (el.type === 'callout')
    return (
      <>
        <TextField label="Note" maxLength={2000} lines={[1, 8]} value={el.text} onChange={(text) => patch({ text })} />
        <SelectField
          label="Style"
          options={NOTE_STYLES}
          value={el.variant ?? 'info'}
          onChange={(variant) => patch({ variant })}
        />
      </>
    )
  // The key makes a new editor for each element. Without it, selecting another paragraph would
  // reuse the one in place, along with any state it holds. The error looks at the plain text, so
  // markup with no words in it counts as empty.
  if (el.type === 'paragraph')
    return (
      <RichTextField
        key={el.id}
        value={el.text}
        error={richToPlain(el.text) ? null : EMPTY_TEXT}
        onChange={(text) => patch({ text })}
      />
    )
  if (el.type === 'subscribe')
    return <SubscribeFields spec={spec} el={el} onSpec={onSpec} practiceName={practiceName} />
  if (el.type === 'html_sanitized')
    return (
      <TextField
        code
        label="HTML"
        hint="Shown as formatted text. Scripts, styles and forms are removed."
        maxLength={10_000}
        lines={[3, 12]}
        value={el.html}
        onChange={(html) => patch({ html })}
      />
    )
  if (el.type === 'spacer') return <SpacerFields {...props} el={el} />
  if (el.type === 'divider') return <Hint>A line between parts of the form.</Hint>
  // Rows share the type “section” with real sections, so isRow has to tell them apart. A row has
  // nothing to set and gets only hints.
  if (el.type === 'section') return isRow(el) ? <RowHints row={el} /> : <SectionFields {...props} el={el} />
  return <QuestionFields {...props} />
}

function SpacerFields(props: ElementEditorProps<ElementOf<'spacer'>>) {
  const { size = DEFAULT_SPACE } = props.el
  // A height outside the three sizes is added as an option of its own. A stored 30 shows as “30
  // px” and stays until another is picked; 24 shows as “Medium”.
  const isKnown = SPACE_SIZES.some(({ value }) => value === size)
  return (
    <SelectField
      label="Height"
      options={isKnown ? SPACE_SIZES : [...SPACE_SIZES, { value: size, label: `${size} px` }]}
      value={size}
      onChange={(next) => patcherOf(props)({ size: next })}
    />
  )
}

/**
 * The limit in the words comes from ROW_MAX, but “half” and “a third” are written out, so a change
 * of that number needs new words here too.
 */
function RowHints({ row }: { row: SectionElement }) {
  return (
    <>
      <Hint>
        A row puts up to {ROW_MAX} fields side by side: one is full width, two get half each, three a third each. Phones
        show them one under another.
      </Hint>
      <Hint>
        {row.children.length} of {ROW_MAX} fields. Drag fields into it, or select it and click a field type in Add.
      </Hint>
    </>
  )
}

function SectionFields(props: ElementEditorProps<SectionElement>) {
  // Both settings count as off when missing.
  const { title, collapsible = false, collapsed = false } = props.el
  // Collapsed has a meaning only for a section that can be collapsed, so turning the first switch
  // off also clears the second: on is false, and false && collapsed is false. Turning it on keeps
  // what was stored. The second switch shows on only if both are true.
  const patch = patcherOf(props)
  return (
    <>
      <TextField label="Section title" maxLength={200} value={title} onChange={(text) => patch({ title: text })} />
      <SwitchField
        label="Can be collapsed"
        checked={collapsible}
        onChange={(on) => patch({ collapsible: on, collapsed: on && collapsed })}
      />
      <SwitchField
        label="Starts collapsed"
        checked={collapsible && collapsed}
        disabled={!collapsible}
        onChange={(on) => patch({ collapsed: on })}
      />
      <Hint>
        {collapsible
          ? 'Clients click the title to open or close it. It opens by itself if a required question inside it is missed.'
          : 'Holds questions and rows. Drag them in, or select the section and click a type in Add.'}
      </Hint>
    </>
  )
}

/**
 * Looks up an example by type, and types without one get “Optional”. The cast lets any element
 * type be used as a key of this small table.
 */
const placeholderExample = ({ type }: FormElement) =>
  ({ select: 'Select', date: 'e.g. Your date of birth' })[type as string] ?? 'Optional'

/**
 * The question's own words are stored as typed, even when empty, while help text and hint become
 * undefined. The hint is read with an “in” check because not every element type has that property.
 */
function QuestionFields(props: ElementEditorProps) {
  const { spec, el, onSpec } = props
  const patch = patcherOf(props)
  // Null for types that aren't made of several boxes, which leaves out the ticks below. Ticking
  // goes through setPart on the whole spec, and the note about states shows only for an address
  // with that box ticked.
  const parts = hasParts(el) ? partsOf(el) : null
  return (
    <>
      <TextField label="Question" maxLength={500} value={el.label} onChange={(label) => patch({ label })} />
      <TextField
        label="Help text"
        maxLength={500}
        placeholder="Optional, shown under the question"
        value={el.helper_text}
        onChange={(text) => patch({ helper_text: text || undefined })}
      />
      {PLACEHOLDER_TYPES.has(el.type) && (
        <TextField
          label={el.type === 'select' ? 'Text before a choice is made' : 'Hint inside the box'}
          maxLength={200}
          placeholder={placeholderExample(el)}
          value={'placeholder' in el ? el.placeholder : undefined}
          onChange={(text) => patch({ placeholder: text || undefined })}
        />
      )}
      {parts && (
        <TicksField
          atLeastOne
          label="Boxes to fill in"
          hint={
            el.type === 'address' && parts.ticked.some((part) => part === 'state') && 'State is a list of US states.'
          }
          options={parts.options}
          ticked={parts.ticked}
          onChange={(part, on) => onSpec(setPart(spec, el.id, part, on))}
        />
      )}
    </>
  )
}
